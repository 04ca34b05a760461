// Whole runs with open boundaries, against what theory says of them.
#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numeric>

#include "base/calendar.h"
#include "boundary/tides/tidal_database.h"
#include "datafile/plain_hdf5.h"
#include "datafile/zelb.h"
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

// Cards that write the levels at the times "start end increment", in hours.
std::string level_output(const std::string& times) {
    return "KOR_VERSION 4.1\nSIMULATION_LABEL Run\nTIME_LIST_1 1 " + times + " hrs\nWSE_OUT_TIMES_LIST 1\n";
}

std::string run_case(const temp_folder& folder, const std::string& cards) {
    folder.write("case.korcards", "STARTING_DATE_TIME \"2020-03-01 06:00:00\"\n" + level_output("0 1 1") +
                                      cards + "END_PARAMETERS\n");
    const program_run result = run_kor(folder, "case.korcards");
    EXPECT_EQ(result.status, 0) << result.console;
    EXPECT_EQ(result.console.find("Problem distributing flow"), std::string::npos);
    return result.console;
}

// What they wrote: a row of all cells for each time.
std::vector<std::vector<double>> written_levels(const temp_folder& folder) {
    const std::string file = folder.file("case_wse.h5");
    const std::vector<double> values = plain_file_values(file, "Run/Water_Elevation/Values");
    std::vector<std::vector<double>> rows(plain_file_values(file, "Run/Water_Elevation/Times").size());
    for (std::size_t n = 0; n < values.size(); ++n)
        rows[n / (values.size() / rows.size())].push_back(values[n]);
    return rows;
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
        EXPECT_NEAR(last_volume_balance(console).gained, 5.0 * 3600.0, 5.0) << basin.name;
    }
}

TEST(OpenBoundaries, TheLevelsOfABasinHoldTheWaterOfItsDischarge) {
    const std::pair<const char*, const char*> strings[] = {
        {"a side", "4 cells\n9 17 25 33"},
        {"round a corner", "5 cells\n17 9 1 2 3"},
        {"with a cell twice", "5 cells\n9 17 17 25 33"},
    };
    for (const auto& [name, string] : strings) {
        const temp_folder folder;
        write_basin(folder, 8, 6, 100.0f, 2.0f);
        folder.write("sides.bid", std::string("1 string\n") + string + "\n");
        folder.write("flood.xys", "XYS 1 3 \"flood\"\n0 0\n1 20\n2 0\n");
        run_case(folder, cartesian + level_output("3 3 0") + "HYDRO_TIMESTEP 60 sec\nDURATION_RUN 3\n" +
                             boundary("CELLSTRING sides.bid 1",
                                      "FLUX_BEGIN\nCURVE flood.xys\nUNITS 'm^3/s'\nFLUX_END"));
        const std::vector<double> levels = written_levels(folder).back();
        EXPECT_NEAR(1e4 * std::accumulate(levels.begin(), levels.end(), 0.0), 20.0 * 3600.0, 1.0) << name;
    }
}

// A tide of 0.1 m and 12 hours at the mouth of a channel, 60 km long and 10 m deep, with friction r h u
TEST(OpenBoundaries, ATideEntersAChannelAsALongWave) {
    const temp_folder folder;
    write_basin(folder, 60, 3, 1000.0f, 10.0f);
    folder.write("mouth.bid", "1 string\n3 cells\n1 61 121\n");
    run_case(
        folder,
        cartesian + level_output("61 72 1") +
            "HYDRO_TIMESTEP 5 min\nDURATION_RUN 72\nDURATION_RAMP 12 hrs\nTEMPORAL_SCHEME THREE-LEVEL\n"
            "LINEAR_FRICTION_COEF_CONSTANT 1.0E-4\nUSE_ADVECTION_TERMS OFF\nUSE_WALL_FRICTION_TERMS OFF\n" +
            boundary("CELLSTRING mouth.bid 1", "HARMONIC_BEGIN\nHARMONIC 30 0.1 0\nHARMONIC_END"));
    const auto levels = written_levels(folder);
    ASSERT_EQ(levels.size(), 12u);

    using namespace std::complex_literals;
    const double speed = 2.0 * M_PI / (12.0 * 3600.0);
    const std::complex<double> k = std::sqrt(1i * speed * (1i * speed + 1e-4) / (9.81 * 10.0));
    for (int column = 0; column < 60; ++column) {
        std::complex<double> wave;
        for (int n = 0; n < 12; ++n)
            wave += levels[n][60 + column] * std::exp(-1i * speed * 3600.0 * (61.0 + n)) / 6.0;
        // The level is given at the centre of the cell outside, 500 m before the mouth.
        const double to_end = 59500.0 - 1000.0 * column;
        const std::complex<double> theory = 0.1 * std::cosh(k * to_end) / std::cosh(k * 60500.0);
        EXPECT_NEAR(std::abs(wave / theory), 1.0, 0.003) << column;
        EXPECT_NEAR(std::arg(wave / theory), 0.0, 0.005) << column;
    }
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

// A basin of one kilometre follows the sea within millimetres, and all ways to give that sea agree closer.
void expect_basin_to_follow(const std::function<double(double hours)>& sea,
                            const std::function<void(const temp_folder&)>& write_series,
                            const std::vector<std::string>& boundaries) {
    std::vector<std::vector<double>> first;
    for (const std::string& cards : boundaries) {
        const temp_folder folder;
        write_basin(folder, 5, 3, 200.0f, 5.0f);
        folder.write("sides.bid", "1 string\n3 cells\n1 6 11\n");
        write_series(folder);
        run_case(folder,
                 cartesian + level_output("2 18 1") + "HYDRO_TIMESTEP 15 min\nDURATION_RUN 18\n" + cards);
        const auto levels = written_levels(folder);
        ASSERT_EQ(levels.size(), 17u) << cards;
        if (first.empty()) first = levels;
        for (std::size_t n = 0; n < levels.size(); ++n) {
            EXPECT_NEAR(levels[n].back(), sea(2.0 + double(n)), 0.001) << cards << n;
            EXPECT_NEAR(levels[n].back(), first[n].back(), 1e-4) << cards << n;
        }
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
    const std::string string = "CELLSTRING sides.bid 1";
    expect_basin_to_follow(
        level, [&](const temp_folder& folder) { folder.write("tide.xys", curve); },
        {
            boundary(string,
                     wse("WSE_CONSTITUENTS TIDAL") + "\nTIDAL_BEGIN\nCONSTITUENT M2 0.5 40\nTIDAL_END"),
            "TIDAL_" + string +
                "\nTIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_M2 0.5 40\nTIDAL_CONSTITUENTS_END\n",
            boundary(string, wse("WSE_CONSTITUENTS HARMONIC") + "\nHARMONIC_BEGIN\nHARMONIC " + harmonic +
                                 "\nHARMONIC_END"),
            "HARMONIC_BEGIN\nM2 " + harmonic + "\nHARMONIC_END\nHARMONIC_" + string + "\n",
            boundary(string, wse("WSE_CURVE tide.xys")),
        });
}

// A rising sea whose record begins 13 h 7 min before the run and ends 10 h 53 min into it
TEST(OpenBoundaries, SeriesOfEveryFileKeepTheClockOfTheRun) {
    const auto level = [](double hours) { return 0.3 * std::min(hours, 10.0 + 53.0 / 60.0); };
    const auto write_series = [&](const temp_folder& folder) {
        std::vector<float> hours, levels;
        std::string curve = "XYS 1 5 \"sea\"\n", table = "TIME_SERIES\nsea m 4 5 \"02/29/2020 16:53:00\"\n";
        for (int n = 0; n < 5; ++n) {
            hours.push_back(float(6 * n - 13 - 7.0 / 60.0));
            levels.push_back(float(level(hours.back())));
            const std::string value = " " + std::to_string(levels.back());
            curve += std::to_string(hours.back()) + value + "\n";
            table += std::to_string(6 * 3600 * n) + value + value + value + "\n";
        }
        folder.write("sea.xys", curve);
        folder.write("sea.tsd", table);
        zl_file file;
        zl_group sea, of_cells;
        const int cells[] = {1, 6, 11};
        ASSERT_GE(zlCreateFile(folder.file("sea.h5"), file.out(), true), 0);
        ASSERT_GE(zlCreateGenericGroup(file, "Sea", sea.out()), 0);
        ASSERT_GE(zlCreateGenericGroup(file, "Sea/WSE", of_cells.out()), 0);
        ASSERT_GE(zlWriteIntProperty(sea, "Cells", 3, cells, -1), 0);
        ASSERT_GE(zlWriteFloatProperty(sea, "Times", 5, hours.data(), -1), 0);
        ASSERT_GE(zlWriteFloatProperty(sea, "WaterLevel", 5, levels.data(), -1), 0);
        for (const int cell : cells)
            ASSERT_GE(
                zlWriteFloatProperty(of_cells, "WaterLevel_" + std::to_string(cell), 5, levels.data(), -1),
                0);
    };
    const std::string string = "CELLSTRING sides.bid 1";
    expect_basin_to_follow(
        level, write_series,
        {boundary(string, wse("WSE_CURVE sea.xys")), boundary(string, wse("WSE_CURVE sea.tsd")),
         boundary(string, wse("WSE_DATA sea.tsd")), "HDRIVER_CELLSTRING sea.h5 Sea\n",
         "MULTI_HDRIVER_CELLSTRING sea.h5 Sea\n"});
}

// The slope drives a current that linear friction balances.
TEST(OpenBoundaries, TwoLevelsGiveALinearProfile) {
    for (const bool eastward : {true, false}) {
        const temp_folder folder;
        write_basin(folder, 20, 3, 100.0f, 5.0f);
        folder.write("sides.bid", "2 strings\n3 cells\n1 21 41\n3 cells\n20 40 60\n");
        const std::string console = run_case(
            folder,
            cartesian + level_output("6 6 0") +
                "HYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 1 hrs\n"
                "LINEAR_FRICTION_COEF_CONSTANT 4.0E-4\nUSE_WALL_FRICTION_TERMS OFF\n" +
                boundary("CELLSTRING sides.bid " + std::string(eastward ? "1" : "2"),
                         wse("WSE_CONSTANT 0.042")) +
                boundary("CELLSTRING sides.bid " + std::string(eastward ? "2" : "1"), wse("WSE_CONSTANT 0")));
        const step_line last = step_lines(console).back();
        const std::vector<double> levels = written_levels(folder).back();
        for (int cell = 0; cell < 60; ++cell)  // 2 mm from centre to centre
            EXPECT_NEAR(levels[cell], 0.002 * (eastward ? 20 - cell % 20 : 1 + cell % 20), 1e-4) << cell;
        EXPECT_NEAR(last.u, (eastward ? 1.0 : -1.0) * 9.81 * 2e-5 / 4e-4, 0.003);
        EXPECT_NEAR(last.v, 0.0, 0.001);
    }
}

// A box of 6 by 4 km in the open sea, open all round: a plane tide that slopes to the north-east, a wind and
// the edge of a low at the same time, on the turning earth. The air pressure drives nothing, the rest one
// current.
struct sea_box {
    std::string name, grid;
    std::function<void(const temp_folder&)> write;
    std::vector<std::vector<int>> sides;  // from the south anticlockwise
    double beyond;                        // how far outside the edge levels act, m
};
std::vector<sea_box> sea_boxes() {
    const test_grid_options cells = {
        .depth = [](double, double) { return 20.0; }, .cell_size = 500.0, .uniform = true};
    // Sides of a lattice whose row j begins with first(j)
    const auto sides = [](int columns, int rows, const std::function<int(int)>& first) {
        std::vector<std::vector<int>> found(4);
        for (int i = 0; i < columns; ++i) {
            found[0].push_back(first(0) + i);
            found[2].push_back(first(rows) - 1 - i);
        }
        for (int j = 0; j < rows; ++j) {
            found[1].push_back(first(j + 1) - 1);
            found[3].push_back(first(rows - 1 - j));
        }
        return found;
    };
    return {
        {"squares", cartesian, [](const temp_folder& folder) { write_basin(folder, 12, 8, 500.0f, 20.0f); },
         sides(12, 8, [](int j) { return 1 + 12 * j; }), 250.0},
        {"telescoping", "TELESCOPING case.tel\n",
         [=](const temp_folder& folder) { folder.write("case.tel", telescoping_grid_text(12, 8, cells)); },
         sides(12, 8, [](int j) { return 1 + 12 * (j + std::clamp(j - 2, 0, 3)); }), 250.0},
        {"triangles", "GRID_FILE case.2dm\n",
         [=](const temp_folder& folder) { folder.write("case.2dm", mesh_grid_text(12, 8, cells)); },
         sides(13, 9, [](int j) { return 1 + 13 * j; }), 500.0 / 3.0}};
}

TEST(OpenBoundaries, TideWindAndLowCrossABoxInTheOpenSea) {
    // Friction and the earth's rotation balance the slope and the wind.
    const double friction = 4e-4, coriolis = 1.0313e-4, slope = -1e-5, stress = 2e-3;
    const std::complex<double> current =
        std::complex(-9.81 * slope + stress / 20.0, -9.81 * slope) / std::complex(friction, coriolis);
    for (const sea_box& box : sea_boxes())
        for (const bool one_string : {true, false}) {
            const temp_folder folder;
            box.write(folder);
            const std::string mesh = box.name == "triangles" ? "NODESTRING" : "CELLSTRING";
            std::vector<std::vector<int>> strings = box.sides;
            if (one_string) {
                strings.resize(1);
                for (int side = 1; side < 4; ++side)
                    strings[0].insert(strings[0].end(), box.sides[side].begin() + 1, box.sides[side].end());
            }
            std::string bid = std::to_string(strings.size()) + " strings\n", cards;
            // Where the sides' middle cells have their levels, above that of the southern one
            const double x[] = {2750, 6000 + box.beyond, 3250, -box.beyond},
                         y[] = {-box.beyond, 1750, 4000 + box.beyond, 2250};
            for (std::size_t s = 0; s < strings.size(); ++s) {
                bid += std::to_string(strings[s].size()) + "\n";
                for (const int number : strings[s]) bid += std::to_string(number) + "\n";
                const double level = slope * (x[s] - x[0] + y[s]);
                cards += boundary(
                    mesh + " sea.bid " + std::to_string(s + 1),
                    wse("WSE_CONSTANT " + std::to_string(level) + "\nWSE_GRADIENTS -1.0E-5 -1.0E-5"));
            }
            folder.write("sea.bid", bid);
            folder.write("low.txt", "2e-3 0 101325\n2e-3 0 101125\n2e-3 0 101325\n2e-3 0 101125\n");
            run_case(folder,
                     box.grid + cards + level_output("6 6 0") +
                         "VEL_OUT_TIMES_LIST 1\nHYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 1 hrs\n"
                         "AVERAGE_LATITUDE 45\nLINEAR_FRICTION_COEF_CONSTANT 4.0E-4\n"
                         "STRESS_PRESSURE_SINGLE_FILE low.txt\n"
                         "STRESS_PRESSURE_GRID_PARAMETERS 2 2 10000 -5000 20000 20000\n");
            const std::vector<double> found =
                plain_file_values(folder.file("case_vel.h5"), "Run/Current_Velocity/Values");
            double apart = 0.0;
            for (std::size_t n = 0; n < found.size(); n += 2)
                apart = std::max(apart, std::abs(std::complex(found[n], found[n + 1]) - current));
            EXPECT_LT(apart, 0.01) << box.name << one_string;
        }
}

// A beach between two cross-shore boundaries, with the tide or a sloping sea on its southern side. It may be
// turned by an angle. The cards can name a wind of 12 m/s straight onto it, and an air pressure that falls by
// 0.5 hPa per km to the east.
const std::string onshore_wind = "WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE from.xys\n";
const std::string low_in_the_east =
    "STRESS_PRESSURE_SINGLE_FILE low.txt\nSTRESS_PRESSURE_GRID_PARAMETERS 2 2 2000 -1000 3000 3000\n";

std::string run_beach(const std::string& sea, bool open_sides, int angle = 0, const std::string& cards = "") {
    const temp_folder folder;
    const double c = std::cos(angle * M_PI / 180.0), s = std::sin(angle * M_PI / 180.0);
    write_cartesian_grid(
        folder.file("case_grid.h5"), 8, 10,
        {.depth = [=](double x, double y) { return 5.0 - 0.004 * (c * y - s * (x - 400.0)); },
         .cell_size = 100.0,
         .uniform = true});
    folder.write("speed.xys", "XYS 1 2 \"speed\"\n0 12\n6 12\n");
    const std::string from = std::to_string(180 - angle) + "\n";
    folder.write("from.xys", "XYS 1 2 \"from\"\n0 " + from + "6 " + from);
    folder.write("low.txt", "0 0 101350\n0 0 101200\n0 0 101350\n0 0 101200\n");
    folder.write("sides.bid",
                 "3 strings\n8 cells\n1 2 3 4 5 6 7 8\n10 cells\n1 9 17 25 33 41 49 57 65 73\n"
                 "10 cells\n8 16 24 32 40 48 56 64 72 80\n");
    return run_case(folder,
                    std::string(cartesian) +
                        "HYDRO_TIMESTEP 5 min\nDURATION_RUN 6\nDURATION_RAMP 2 hrs\nWATER_BALANCE ON\n" +
                        boundary("CELLSTRING sides.bid 1", sea) +
                        (open_sides ? "CROSS-SHORE_CELLSTRING sides.bid 2\n"
                                      "CROSS-SHORE_CELLSTRING sides.bid 3\n"
                                    : "") +
                        cards);
}

const std::string tide =
    wse("WSE_CONSTITUENTS HARMONIC") + "\nHARMONIC_BEGIN\nHARMONIC 30 0.5 0\nHARMONIC_END";

TEST(OpenBoundaries, CrossShoreBoundariesLetTheFlowAlongTheShorePass) {
    // A tide that is the same along the shore does not notice them.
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

// The wind raises the water at the shore, and nothing flows.
TEST(OpenBoundaries, CrossShoreBoundariesAtASlantToTheBeachMakeNoCurrent) {
    for (const int angle : {20, -10}) {
        const step_line last = step_lines(run_beach(wse("WSE_CONSTANT 0"), true, angle, onshore_wind)).back();
        EXPECT_GT(last.level, 0.003) << angle;
        EXPECT_LT(std::hypot(last.u, last.v), 0.03) << angle;
    }
}

// The water stands higher where the pressure is low, by 2 mm in 400 m, and nothing flows.
TEST(OpenBoundaries, AirPressureTiltsTheSeaBesideAnOpenBeach) {
    for (const int angle : {0, 20}) {
        const step_line last =
            step_lines(run_beach(wse("WSE_CONSTANT 0"), true, angle, low_in_the_east)).back();
        EXPECT_NEAR(last.level, 0.002, 5e-4) << angle;
        EXPECT_LT(std::hypot(last.u, last.v), 0.005) << angle;
    }
}

// Also in steps in which it rises by more than 0.1 m
TEST(OpenBoundaries, TheTidePassesACrossShoreBoundaryAtASlantToTheBeach) {
    const std::string console = run_beach(tide, true, 20, "HYDRO_TIMESTEP 30 min\n");
    EXPECT_EQ(step_lines(console).size(), 12u);  // without a reduced time step
    const volume_balance balance = last_volume_balance(console);
    EXPECT_NEAR(balance.gained + balance.out, 0.0, 100.0);
}

// A table of values for each cell that stay the same for a day
void write_steady_series(const std::string& file, const std::vector<float>& values) {
    array1<float> row(int(values.size()));
    std::copy(values.begin(), values.end(), row.begin());
    tsd_write_header(file, "Forcing", "m", row.extent(), 2, cal2realday({2020, 3, 1, 6, 0, 0}));
    for (const float time : {0.0f, 86400.0f}) tsd_write_row(file, row.extent(), time, row);
}

// Along a channel, with a velocity across it where the water comes in
TEST(OpenBoundaries, LevelsAndVelocitiesOfEachCellEnterTheChannel) {
    const temp_folder folder;
    write_basin(folder, 20, 3, 100.0f, 5.0f);
    folder.write("sides.bid", "2 strings\n3 cells\n1 21 41\n3 cells\n20 40 60\n");
    write_steady_series(folder.file("west_level.tsd"), {0.042f, 0.042f, 0.042f});
    write_steady_series(folder.file("east_level.tsd"), {0.0f, 0.0f, 0.0f});
    write_steady_series(folder.file("west_velocity.tsd"), {0.49f, 0.0f, 0.49f, 0.1f, 0.49f, 0.0f});
    write_steady_series(folder.file("east_velocity.tsd"), {0.49f, 0.0f, 0.49f, 0.1f, 0.49f, 0.0f});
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

// Levels from a coarse parent may jump beside a coast. The current that this drives along the edge must not
// come in with the water again: then it would be as fast as if the whole jump were its velocity head, 1.7
// m/s.
TEST(OpenBoundaries, AJumpOfTheLevelsFeedsNoJetAlongTheEdge) {
    const temp_folder folder;
    constexpr int columns = 16, rows = 16;
    write_basin(folder, columns, rows, 50.0f, 8.0f);
    std::string strings = "2 strings\n";
    for (const int first : {1, columns}) {
        strings += std::to_string(rows) + " cells\n";
        for (int j = 0; j < rows; ++j) strings += std::to_string(first + columns * j) + " ";
        strings += "\n";
    }
    folder.write("sides.bid", strings);
    std::vector<float> levels(rows, 0.0f);
    levels.back() = 0.15f;
    write_steady_series(folder.file("west.tsd"), levels);
    const std::string cards = "HYDRO_TIMESTEP 10 min\nDURATION_RUN 6\nDURATION_RAMP 1 hrs\n" +
                              boundary("CELLSTRING sides.bid 1", wse("WSE_DATA west.tsd")) +
                              boundary("CELLSTRING sides.bid 2", wse("WSE_VALUE 0"));
    const step_line last = step_lines(run_case(folder, cartesian + cards)).back();
    EXPECT_LT(std::hypot(last.u, last.v), 1.3);
}

std::string repeated(const std::string& line, int times) {
    std::string text;
    while (times-- > 0) text += line;
    return text;
}

// The boundary cards begin in the first line of the card file, or in the second behind this start date.
TEST(OpenBoundaries, ABoundaryThatCannotWorkTellsItsCard) {
    const std::string date = "STARTING_DATE_TIME 2020-03-01 06:00:00\n", west = "CELLSTRING sides.bid 1",
                      level = wse("WSE_VALUE 0.1"), at_west = "case.korcards, line 2: " + west,
                      tide = "HARMONIC_BEGIN\nHARMONIC 30 0.1 0\nHARMONIC_END",
                      table =
                          "TIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_M2 0.1 0\nTIDAL_CONSTITUENTS_END\n";
    struct {
        std::string cards;
        int status;
        std::string message, place;
    } const cases[] = {
        {"HDRIVER_CELLSTRING none.h5 Sea\n", 1, "none.h5", "case.korcards, line 1"},
        {boundary(west, wse("WSE_CURVE none.xys")), 1, "none.xys", "case.korcards, line 4"},
        {boundary("", level), 1, "Missing Boundary ID file", "case.korcards, line 6"},
        {boundary("CELLSTRING sides.bid 4", level), 1, "larger than the number",
         "line 2: CELLSTRING sides.bid 4"},
        {boundary("CELLSTRING sides.bid 3", level), 1, "edge of the grid", "line 2: CELLSTRING sides.bid 3"},
        {"QDRIVER_" + west + "\n", 1, "Unsupported file for the series", "line 1: QDRIVER_" + west},
        {boundary(west, wse("WSE_CURVE case_grid.h5 Sea")), 1, "case_grid.h5", at_west},
        {boundary(west, wse("WSE_CURVE backwards.xys")), 1, "backwards.xys\n  Its times must increase",
         at_west},
        {boundary(west, level + "\nFLUX_BEGIN\nVALUE 1\nFLUX_END"), 1, "Cannot specify both", at_west},
        {date + "TIDAL_" + west + "\n", 1, "Missing tidal constituents", "line 2: TIDAL_" + west},
        {date + table, 0, "Missing cell string", "line 2: TIDAL_CONSTITUENTS_BEGIN"},
        {date + "TIDAL_" + west + "\nTIDAL_CELLSTRING sides.bid 2\n" + table, 0, "without constituents",
         "line 2: TIDAL_" + west},
        {date + "TIDAL_" + west + "\n" + table.substr(0, table.rfind("TIDAL")) +
             repeated("! more cards\n", 40),
         0, "without its end card", "line 3: TIDAL_CONSTITUENTS_BEGIN"},
        {boundary(west, tide + "\n" + wse("OFFSET 0.1")), 0, "without forcing", at_west},
        {boundary(west, "WSE_BEGN\nWSE_VALUE 0.1\nWSE_END"), 0, "without forcing", at_west},
        {boundary(west, tide + "\n" + level), 0, "Ignored: its constituents", at_west},
        {boundary(west, level + "\n" + tide), 0, "Ignored: its water level values", at_west},
        {boundary(west, "VEL_BEGIN\nVEL_END\n" + level), 0, "Ignored: its velocities", at_west},
        {boundary(west + "\nCELLSTRING sides.bid 2", level), 0, "A later string", at_west},
        {boundary(west, "FLUX_BEGIN\nFLUX_VALUE\nFLUX_END"), 0, "Missing Card Value", "line 4: FLUX_VALUE"},
        {boundary(west, level) + boundary(west, tide), 0, "same cell faces", at_west},
        {"BOUNDARY_BEGIN\n" + west + "\n" + level + "\n" + boundary("CELLSTRING sides.bid 2", level), 0,
         "Missing BOUNDARY_END before BOUNDARY_BEGIN\n  case.korcards, line 6",
         "Single Water Level Boundary:  2"},
    };
    const temp_folder folder;
    write_basin(folder, 5, 3, 200.0f, 5.0f);
    folder.write("sides.bid", "3 strings\n3 cells\n1 6 11\n3 cells\n5 10 15\n2 cells\n7 8\n");
    folder.write("backwards.xys", "XYS 1 3 \"sea\"\n0 0\n2 0.1\n1 0.2\n");
    for (const auto& c : cases) {
        folder.write("case.korcards", c.cards + cartesian + date + level_output("0 1 0.5") +
                                          "HYDRO_TIMESTEP 15 min\nDURATION_RUN 0.5\nEND_PARAMETERS\n");
        const program_run result = run_kor(folder, "case.korcards");
        EXPECT_EQ(result.status, c.status) << c.cards << result.console;
        const std::size_t report = result.console.find(c.status == 0 ? "WARNING" : "ERROR");
        EXPECT_NE(result.console.find(c.message, report), std::string::npos) << c.cards << result.console;
        EXPECT_NE(result.console.find(c.place, report), std::string::npos) << c.cards << result.console;
    }
}

}  // namespace
}  // namespace kor
