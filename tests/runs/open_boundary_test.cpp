// Whole runs with open boundaries, against what theory says of them.
#include <gtest/gtest.h>

#include <cmath>
#include <complex>

#include "base/calendar.h"
#include "boundary/tidal_database.h"
#include "io/series.h"
#include "step_lines.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

constexpr const char* cartesian = R"(GRID_FILE case_grid.h5
BATHYMETRY_DATASET case_grid.h5 "TestGrid/Datasets/Depth"
GRID_CELL_TYPES "TestGrid/PROPERTIES/CellTypes"
)";

std::string boundary(const std::string& string, const std::string& forcing) {
    return "BOUNDARY_BEGIN\n" + string + "\n" + forcing + "\nBOUNDARY_END\n";
}

std::string wse(const std::string& card) { return "WSE_BEGIN\n" + card + "\nWSE_END"; }

// A grid of square cells, some of them land
void write_basin(const temp_folder& folder, int ni, int nj, float size, float depth,
                 const std::function<bool(int i, int j)>& is_land = {}) {
    std::vector<float> x, y;
    for (int i = 1; i <= ni; ++i) x.push_back(size * float(i));
    for (int j = 1; j <= nj; ++j) y.push_back(size * float(j));
    std::vector<int> types;
    for (int j = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i) types.push_back(is_land && is_land(i, j) ? 0 : 1);
    write_cartesian_grid(folder.file("case_grid.h5"), x, y, types, std::vector<float>(types.size(), depth));
}

std::string run_case(const temp_folder& folder, const std::string& cards) {
    folder.write("case.korcards",
                 "STARTING_DATE_TIME \"2020-03-01 06:00:00\"\n" + cards + "END_PARAMETERS\n");
    const program_run result = run_kor(folder, "case.korcards");
    EXPECT_EQ(result.status, 0) << result.console;
    EXPECT_EQ(result.console.find("Problem distributing flow"), std::string::npos);
    return result.console;
}

// Open boundaries of every shape
struct basin_case {
    std::string name, grid, string;
    double area;  // m2
    std::function<void(const temp_folder&)> write;
};
std::vector<basin_case> basins() {
    return {
        {"straight", cartesian, "CELLSTRING sides.bid 1", 48e4,
         [](const temp_folder& folder) {
             write_basin(folder, 8, 6, 100.0f, 2.0f);
             folder.write("sides.bid", "1 string\n4 cells\n9 17 25 33\n");
         }},
        {"across the corners of a coast", cartesian, "CELLSTRING sides.bid 1", 49e4,
         [](const temp_folder& folder) {
             write_basin(folder, 8, 8, 100.0f, 2.0f, [](int i, int j) { return i + j < 7; });
             folder.write("sides.bid", "1 string\n6 cells\n6 13 20 27 34 41\n");
         }},
        {"along a change of cell size", "TELESCOPING case.tel\n", "CELLSTRING sides.bid 1", 12e4,
         [](const temp_folder& folder) {
             folder.write("case.tel", telescoping_grid_text(6, 2, {.cell_size = 100.0, .uniform = true}));
             folder.write("sides.bid", "1 string\n8 cells\n1 2 3 4 7 8 11 12\n");
         }},
        {"oblique mesh", "GRID_FILE case.2dm\n", "NODESTRING case.2dm 1", 48e4,
         [](const temp_folder& folder) {
             folder.write("case.2dm", mesh_grid_text(8, 6, on_the_map({.cell_size = 100.0})));
         }},
    };
}

TEST(OpenBoundaries, ADischargeFillsABasinByItsVolume) {
    for (const basin_case& basin : basins()) {
        const temp_folder folder;
        basin.write(folder);
        const std::string console =
            run_case(folder, basin.grid + "HYDRO_TIMESTEP 60 sec\nDURATION_RUN 1\nWATER_BALANCE ON\n" +
                                 boundary(basin.string, "FLUX_BEGIN\nFLUX_VALUE 5 \"m^3/s\"\nFLUX_END"));
        EXPECT_NEAR(last_volume_balance(console).gained, 5.0 * 3600.0, 20.0) << basin.name;
    }
}

// A tide of 0.1 m at the mouth of a channel, 60 km long and 10 m deep, with friction r h u
TEST(OpenBoundaries, ATideEntersAChannelAsALongWave) {
    const temp_folder folder;
    write_basin(folder, 60, 1, 1000.0f, 10.0f);
    folder.write("mouth.bid", "1 string\n1 cell\n1\n");
    const std::string console = run_case(
        folder,
        std::string(cartesian) +
            "HYDRO_TIMESTEP 5 min\nDURATION_RUN 72\nDURATION_RAMP 12 hrs\nTEMPORAL_SCHEME THREE-LEVEL\n"
            "LINEAR_FRICTION_COEF_CONSTANT 1.0E-4\nUSE_ADVECTION_TERMS OFF\nNARROW_CHANNELS ON\n" +
            boundary("CELLSTRING mouth.bid 1",
                     wse("WSE_CONSTITUENTS HARMONIC") +
                         "\nHARMONIC_BEGIN\nHARMONIC 28.984104 0.1 0\nHARMONIC_END"));

    // The level is given at the centre of the cell outside, 500 m before the mouth.
    using namespace std::complex_literals;
    const double speed = 28.984104 * M_PI / 180.0 / 3600.0;
    const std::complex<double> k = std::sqrt(1i * speed * (1i * speed + 1e-4) / (9.81 * 10.0));
    const std::complex<double> end = 0.1 * std::cosh(k * 500.0) / std::cosh(k * 60500.0);
    step_line high;
    for (const step_line& step : step_lines(console))
        if (step.time > 60.0 * 3600.0 && step.level > high.level) high = step;
    EXPECT_EQ(high.level_cell, 60);
    EXPECT_NEAR(high.level, std::abs(end), 0.001);
    EXPECT_NEAR(std::remainder(speed * high.time + std::arg(end), 2.0 * M_PI), 0.0, 0.03);
}

// A basin small enough to follow the sea
TEST(OpenBoundaries, ABasinTakesTheLevelOfItsBoundary) {
    for (const basin_case& basin : basins()) {
        const temp_folder folder;
        basin.write(folder);
        const std::string console = run_case(
            folder, basin.grid +
                        "HYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 3 hrs\nWATER_BALANCE ON\n" +
                        boundary(basin.string, wse("WSE_CONSTANT 0.3")));
        const step_line last = step_lines(console).back();
        EXPECT_NEAR(last.level, 0.3, 2e-4) << basin.name;
        EXPECT_NEAR(last.u, 0.0, 2e-3) << basin.name;
        EXPECT_NEAR(last_volume_balance(console).gained, 0.3 * basin.area, 0.001 * basin.area) << basin.name;
    }
}

TEST(OpenBoundaries, OneTideComesFromConstituentsHarmonicsAndSeries) {
    const tide_constituent m2 = tide_const_table(2020).front();
    const double amp = 0.5, phase = 40.0, before = (31 + 29) * 24.0 + 6.0;  // hours of the year
    const auto level = [&](double hours) {
        const double argument = m2.speed * (before + hours) + m2.eq_arg - phase;
        return m2.nodal_f * amp * std::cos(argument * M_PI / 180.0);
    };
    std::string curve = "XYS 1 81 \"tide\"\n";
    for (int i = 0; i <= 80; ++i)
        curve += std::to_string(i / 4.0) + " " + std::to_string(level(i / 4.0)) + "\n";
    const std::string harmonic = std::to_string(m2.speed) + " " + std::to_string(m2.nodal_f * amp) + " " +
                                 std::to_string(phase - m2.eq_arg - m2.speed * before);
    const std::string forcings[] = {
        wse("WSE_CONSTITUENTS TIDAL") +
            "\nTIDAL_CONSTITUENTS_BEGIN\nCONSTITUENT M2 0.5 40\nTIDAL_CONSTITUENTS_END",
        wse("WSE_CONSTITUENTS HARMONIC") + "\nHARMONIC_BEGIN\nHARMONIC " + harmonic + "\nHARMONIC_END",
        wse("WSE_CURVE tide.xys"),
    };
    for (const std::string& forcing : forcings) {
        const temp_folder folder;
        write_basin(folder, 5, 3, 200.0f, 5.0f);
        folder.write("sides.bid", "1 string\n3 cells\n1 6 11\n");
        folder.write("tide.xys", curve);
        const std::string console =
            run_case(folder, std::string(cartesian) + "HYDRO_TIMESTEP 15 min\nDURATION_RUN 18\n" +
                                 boundary("CELLSTRING sides.bid 1", forcing));
        const auto steps = step_lines(console);
        ASSERT_EQ(steps.size(), 72u) << forcing;
        // A basin of one kilometre follows the sea within millimetres.
        for (std::size_t n = 8; n < steps.size(); ++n)
            EXPECT_NEAR(steps[n].level, level(steps[n].time / 3600.0), 0.003) << forcing << steps[n].time;
    }
}

// The slope drives a current that linear friction balances: the largest current equals that of the mean
// slope, so the slope is the same everywhere.
TEST(OpenBoundaries, TwoLevelsGiveALinearProfile) {
    for (const bool eastward : {true, false}) {
        const temp_folder folder;
        write_basin(folder, 20, 3, 100.0f, 5.0f);
        folder.write("sides.bid", "2 strings\n3 cells\n1 21 41\n3 cells\n20 40 60\n");
        const std::string console = run_case(
            folder,
            std::string(cartesian) +
                "HYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 1 hrs\n"
                "LINEAR_FRICTION_COEF_CONSTANT 4.0E-4\nUSE_WALL_FRICTION_TERMS OFF\n" +
                boundary("CELLSTRING sides.bid " + std::string(eastward ? "1" : "2"),
                         wse("WSE_CONSTANT 0.042")) +
                boundary("CELLSTRING sides.bid " + std::string(eastward ? "2" : "1"), wse("WSE_CONSTANT 0")));
        const step_line last = step_lines(console).back();
        EXPECT_EQ(last.level_cell % 20, eastward ? 1 : 0);
        EXPECT_NEAR(last.level, 0.042 - 0.002, 1e-4);  // 2 mm from centre to centre
        EXPECT_NEAR(last.u, (eastward ? 1.0 : -1.0) * 9.81 * 2e-5 / 4e-4, 0.003);
        EXPECT_NEAR(last.v, 0.0, 0.001);
    }
}

// A beach between two cross-shore boundaries, with the tide or a sloping sea on its southern side
std::string run_beach(const std::string& sea, bool open_sides) {
    const temp_folder folder;
    write_cartesian_grid(
        folder.file("case_grid.h5"), 8, 10,
        {.depth = [](double, double y) { return 5.0 - 0.004 * y; }, .cell_size = 100.0, .uniform = true});
    folder.write("sides.bid",
                 "3 strings\n8 cells\n1 2 3 4 5 6 7 8\n10 cells\n1 9 17 25 33 41 49 57 65 73\n"
                 "10 cells\n8 16 24 32 40 48 56 64 72 80\n");
    return run_case(folder,
                    std::string(cartesian) +
                        "HYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 2 hrs\nWATER_BALANCE ON\n" +
                        boundary("CELLSTRING sides.bid 1", sea) +
                        (open_sides ? "CROSS-SHORE_CELLSTRING sides.bid 2\n"
                                      "CROSS-SHORE_CELLSTRING sides.bid 3\n"
                                    : ""));
}

TEST(OpenBoundaries, CrossShoreBoundariesLetTheFlowAlongTheShorePass) {
    // A tide that is the same along the shore does not notice them.
    const std::string tide =
        wse("WSE_CONSTITUENTS HARMONIC") + "\nHARMONIC_BEGIN\nHARMONIC 30 0.5 0\nHARMONIC_END";
    const auto closed = step_lines(run_beach(tide, false)), open = step_lines(run_beach(tide, true));
    ASSERT_EQ(open.size(), closed.size());
    for (std::size_t n = 0; n < open.size(); ++n)
        EXPECT_NEAR(open[n].level, closed[n].level, 2e-4) << open[n].time;

    // A sea that slopes down to the east drives a current that leaves there.
    const std::string console = run_beach(wse("WSE_CONSTANT 0\nWSE_GRADIENTS -2.0E-5 0"), true);
    const auto steps = step_lines(console);
    EXPECT_EQ(steps.size(), 72u);  // without a reduced time step
    EXPECT_GT(steps.back().u, 0.1);
    const volume_balance balance = last_volume_balance(console);  // of 3 million m3
    EXPECT_NEAR(balance.gained + balance.out, 0.0, 100.0);
}

// Along a channel, with a velocity across it where the water comes in
TEST(OpenBoundaries, LevelsAndVelocitiesOfEachCellEnterTheChannel) {
    const temp_folder folder;
    write_basin(folder, 20, 3, 100.0f, 5.0f);
    folder.write("sides.bid", "2 strings\n3 cells\n1 21 41\n3 cells\n20 40 60\n");
    const auto write_series = [&](const std::string& name, std::vector<float> values) {
        array1<float> row(int(values.size()));
        std::copy(values.begin(), values.end(), row.begin());
        tsd_write_header(folder.file(name), "Forcing", "m", row.extent(), 2,
                         cal2realday({2020, 3, 1, 6, 0, 0}));
        for (const float time : {0.0f, 86400.0f}) tsd_write_row(folder.file(name), row.extent(), time, row);
    };
    write_series("west_level.tsd", {0.042f, 0.042f, 0.042f});
    write_series("east_level.tsd", {0.0f, 0.0f, 0.0f});
    write_series("west_velocity.tsd", {0.49f, 0.0f, 0.49f, 0.1f, 0.49f, 0.0f});
    write_series("east_velocity.tsd", {0.49f, 0.0f, 0.49f, 0.1f, 0.49f, 0.0f});
    std::string cards =
        "HYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 1 hrs\n"
        "LINEAR_FRICTION_COEF_CONSTANT 4.0E-4\nUSE_WALL_FRICTION_TERMS OFF\n";
    int number = 0;
    for (const std::string side : {"west", "east"})
        cards += boundary("CELLSTRING sides.bid " + std::to_string(++number),
                          wse("WSE_DATA " + side + "_level.tsd") + "\nVEL_BEGIN\nVEL_DATA " + side +
                              "_velocity.tsd\nVEL_END");
    const step_line last = step_lines(run_case(folder, cartesian + cards)).back();
    EXPECT_NEAR(last.level, 0.042 - 0.002, 2e-3);
    EXPECT_NEAR(last.u, 9.81 * 2e-5 / 4e-4, 0.01);
    EXPECT_EQ(last.v_cell, 21);  // the middle cell at the western end
    EXPECT_GT(last.v, 0.01);
}

}  // namespace
}  // namespace kor
