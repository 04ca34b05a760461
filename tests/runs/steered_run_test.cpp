// Flow and waves together on small beaches: the balances of forces, every way to choose the run, every kind
// of grid, falling tides, repeated steps and hot starts.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "channel_grids.h"
#include "damaged_input.h"
#include "datafile/plain_hdf5.h"
#include "step_lines.h"
#include "support/test_grids.h"
#include "support/wave_case.h"

namespace kor {
namespace {

constexpr double g = 9.81, degree = std::numbers::pi / 180.0, cell_size = 10.0;
using values = std::vector<double>;

const std::string steering = "WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 1\n";
const std::string still_sea = "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END";
const std::string open_sides = "CROSS-SHORE_CELLSTRING ends.bid 2\nCROSS-SHORE_CELLSTRING ends.bid 3\n";
const std::string linear_friction = "LINEAR_FRICTION_COEF_CONSTANT 0.005\nUSE_WALL_FRICTION_TERMS OFF\n";

std::string schedule(double hours, int seconds, double ramp = 0.25, double output_interval = 0.5) {
    using std::to_string;
    return "DURATION_RUN " + to_string(hours) + "\nDURATION_RAMP " + to_string(ramp) +
           " hrs\nHYDRO_TIMESTEP " + to_string(seconds) + " sec\nTIME_LIST_1 1 0 " + to_string(hours) + " " +
           to_string(output_interval) + " hrs\n";
}

// A beach with the sea in the south, in cells of 10 m. The wave grid has the same cells, turned by a quarter
// so that its first axis points to the shore; its waves of 8 s come from the east by the given angle.
struct beach {
    int across = 43, along = 6;
    std::function<double(double y)> depth = [](double y) { return 8.0 - y / 50.0; };
    values heights = {1.5};  // of the spectra
    double direction = 0.0;
    double wind = 0.0;  // m/s, in the waves' direction; it chooses the corner from which they are marched
    int corner = 0;     // further quarter turns of the wave grid, clockwise
    int seaward = 0;    // cells by which a wave grid without them reaches further out than the flow grid
    double groyne = 0;  // m from the end of the beach, in the middle one of an odd number of columns
    channel_grid kind = channel_grids()[0];
    std::string sea = still_sea, friction = "MANNINGS_N_CONSTANT 0.025\n";
    temp_folder folder = {};

    void write(const std::string& cards) const {
        write_flow_grid();
        write_waves();
        folder.write("case.korcards",
                     std::string("SIMULATION_LABEL Beach\nSTARTING_DATE_TIME 2020-03-01 00:00:00\n") +
                         kind.cards + friction + boundary_cards(kind.upper, sea) + cards +
                         "WSE_OUT_TIMES_LIST 1\nVEL_OUT_TIMES_LIST 1\nWAVE_OUT_TIMES_LIST "
                         "1\nWAVE_STRESS_OUTPUT ON\nEND_PARAMETERS\n");
    }
    std::string run(const std::string& cards, const std::string& arguments = "case.korcards",
                    const std::string& replies = "") const {
        write(cards);
        const program_run result = run_kor(folder, arguments, replies);
        EXPECT_EQ(result.status, 0) << result.console;
        for (const char* complaint : {"WARNING", "not found"})
            EXPECT_FALSE(contains(result.console, complaint)) << result.console;
        return result.console;
    }

    // A dataset of the Cartesian grid from the sea to the shore, in the middle of the beach. Times count back
    // from the last.
    values profile(const std::string& name, int components = 1, int component = 0, int times_back = 0) const {
        const values all = plain_file_values(folder.file("case_sol.h5"), "Beach/" + name + "/Values");
        const int first = int(all.size()) - (times_back + 1) * across * along * components;
        values line;
        for (int j = 0; j < across; ++j)
            line.push_back(all.at(first + (j * along + along / 2) * components + component));
        return line;
    }

  private:
    // x counts along the beach, y from the sea.
    double bed(double x, double y) const {
        const bool on_groyne = groyne > 0.0 && std::abs(x / cell_size - 0.5 * along) < 0.6 &&
                               y > cell_size * across - groyne - 0.1 * cell_size;
        return on_groyne ? -2.0 : depth(y);
    }
    void write_flow_grid() const {
        const test_grid_options options{.depth = [&](double x, double y) { return bed(x, y); },
                                        .uniform = true};
        const std::string name = kind.name;
        if (name == "Cartesian") write_cartesian_grid(folder.file("case_grid.h5"), along, across, options);
        if (name == "telescoping") folder.write("case.tel", telescoping_grid_text(along, across, options));
        if (name == "mesh") folder.write("case.2dm", mesh_grid_text(along, across, options));
        const auto string = [](int count, int first, int step) {
            std::string text = std::to_string(count) + " cells\n";
            for (int n = 0; n < count; ++n) text += std::to_string(first + n * step) + "\n";
            return text;
        };
        folder.write("ends.bid", "4 strings\n" + string(along, 1, 1) + string(across, 1, along) +
                                     string(across, along, along) +
                                     string(along, along * (across - 1) + 1, 1));
    }
    void write_waves() const {
        const int width = int(cell_size) * along, length = int(cell_size) * across;
        const int x0[] = {width, 0, 0, width}, y0[] = {0, 0, length, length};
        folder.write("waves.sim",
                     "KOR       " + std::to_string(x0[corner]) + " " +
                         std::to_string(y0[corner] - int(cell_size) * seaward) + " " +
                         std::to_string((450 - 90 * corner) % 360) +
                         "\nOPTS  waves.std\nDEP   waves.dep\nSPEC  waves.eng\nZELB  waves.h5\n");
        // A groyne that reflects the waves does not shelter the water beside it.
        folder.write("waves.std", std::string(wind > 0.0 ? "2" : "1") + " !iprp\n1 !izelb\n" +
                                      (groyne > 0.0 ? "1 !iark\n1 !ark\n" : ""));
        const int ni = corner % 2 == 0 ? across + seaward : along, nj = corner % 2 == 0 ? along : across;
        folder.write(
            "waves.dep",
            std::to_string(ni) + " " + std::to_string(nj) + " 10\n" + field_rows(ni, nj, [&](int i, int j) {
                const int from_sea[] = {i, j, ni + 1 - i, nj + 1 - j};
                const int column = corner % 2 == 0 ? j : i;
                return bed(cell_size * (column - 0.5), cell_size * (from_sea[corner] - seaward - 0.5));
            }));
        const double wind_direction = wind > 0.0 ? std::remainder(direction + 90.0 * corner, 360.0) : 0.0;
        test_sea waves{.peak = 0.125, .direction = direction, .lowest = 0.105};
        std::string spectra = waves.header();
        for (const double height : heights) {
            waves.height = height;
            spectra +=
                waves.record("1 " + std::to_string(wind) + " " + std::to_string(wind_direction) + " 0.125 0");
        }
        folder.write("waves.eng", spectra);
    }
};

// Group velocity over celerity of a wave of 8 s
double group_ratio(double depth) {
    const double deep = std::pow(2.0 * std::numbers::pi / 8.0, 2) * depth / g;
    double kh = std::sqrt(deep);
    for (int n = 0; n < 100; ++n) kh = 0.5 * (kh + deep / std::tanh(kh));
    return 0.5 + kh / std::sinh(2.0 * kh);
}

double largest_size(const values& field) {
    double size = 0.0;
    for (const double value : field)
        if (value != -999.0) size = std::max(size, std::abs(value));
    return size;
}

const std::string waves_on_still_water = steering + "WAVE_WATER_LEVEL NONE\nWAVE_CURRENT_VELOCITY NONE\n";

TEST(SteeredRuns, CurrentAndSetUpBalanceTheRadiationStresses) {
    const beach plane{.direction = 20.0, .friction = linear_friction};
    plane.run(waves_on_still_water + schedule(1, 30) + open_sides);
    const values level = plane.profile("Water_Elevation"), height = plane.profile("Wave_Height");
    const values current = plane.profile("Current_Velocity", 2, 0),
                 forcing = plane.profile("Wave_Rad_Str", 2, 0);
    const values towards_shore = plane.profile("Wave_Height_Vec", 2, 1);

    double bed_stress = 0.0, force = 0.0;
    values depth, sxx;  // per density
    for (std::size_t j = 0; level[j] != -999.0; ++j) {
        depth.push_back(plane.depth(cell_size * (double(j) + 0.5)) + level[j]);
        bed_stress += 0.005 * depth[j] * current[j] * cell_size;
        force += forcing[j] * cell_size;
        const double cosine = towards_shore[j] / height[j];
        sxx.push_back(g / 16.0 * height[j] * height[j] *
                      (group_ratio(depth[j]) * (cosine * cosine + 1.0) - 0.5));
    }
    const double sxy =
        -g / 16.0 * 1.5 * 1.5 * group_ratio(depth[0]) * std::sin(20.0 * degree) * std::cos(20.0 * degree);
    EXPECT_NEAR(bed_stress / force, 1.0, 0.05);
    EXPECT_NEAR(bed_stress / sxy, 1.0, 0.2);

    // From the breakers on, g h dlevel/dy = -dSxx/dy. Further out no force acts, and so there is no set-down.
    const std::size_t breakers = std::size_t(std::ranges::max_element(height) - height.begin());
    double setup = 0.0;
    for (std::size_t j = breakers + 1; j < depth.size(); ++j)
        setup -= (sxx[j] - sxx[j - 1]) / (g * 0.5 * (depth[j] + depth[j - 1]));
    EXPECT_NEAR((level[depth.size() - 1] - level[breakers]) / setup, 1.0, 0.2);
    EXPECT_NEAR(level[breakers - 5], 0.0, 1e-4);
}

TEST(SteeredRuns, WavesNormalToTheBeachLeaveItsOpenSidesAtRest) {
    const beach plane{.friction = linear_friction};
    const auto steps = step_lines(plane.run(waves_on_still_water + schedule(1, 30) + open_sides));
    ASSERT_EQ(steps.size(), 120u);  // none was shortened
    EXPECT_GT(steps.back().level, 0.1);
    EXPECT_LT(std::hypot(steps.back().u, steps.back().v), 0.02);
}

// Land is no water without waves: the force goes on up to a groyne, where the set-up balances it as it does
// on the open beach.
TEST(SteeredRuns, NothingFlowsBesideAGroyne) {
    for (const int kind : {0, 1}) {
        const beach divided{.across = 30,
                            .along = 9,
                            .depth = [](double y) { return 5.4 - y / 50.0; },
                            .groyne = 150.0,
                            .kind = channel_grids()[kind]};
        for (const char* roller : {"", "ROLLER ON\nWAVE_MASS_FLUX ON\n"}) {
            const step_line last = step_lines(divided.run(steering + schedule(1, 60) + roller)).back();
            EXPECT_GT(last.level, 0.1) << kind;
            EXPECT_LT(std::hypot(last.u, last.v), 0.05) << kind << roller;
        }
    }
}

TEST(SteeredRuns, EveryKindOfGridHasTheSameSetUp) {
    values setup;
    for (const channel_grid& kind : channel_grids()) {
        const beach plane{.across = 30, .depth = [](double y) { return 6.3 - y / 50.0; }, .kind = kind};
        const step_line last = step_lines(plane.run(steering + schedule(1, 60) +
                                                    "ROLLER ON\nWAVE_MASS_FLUX ON\nROLLER_MASS_FLUX ON\n"))
                                   .back();
        setup.push_back(last.level);
        EXPECT_NEAR(last.level, setup.front(), 0.008) << kind.name;
    }
    EXPECT_GT(setup.front(), 0.1);
}

// One beach and one sea level, 2 m above the datum or at it.
TEST(SteeredRuns, ASurgeCarriesTheWavesOverLandWhateverTheDatum) {
    std::vector<values> heights;
    for (const int surge : {2, 0}) {
        const beach plane{.across = 24,
                          .along = 3,
                          .depth = [=](double y) { return 4.4 - surge - y / 50.0; },
                          .sea = "WSE_BEGIN\nWSE_CONSTANT " + std::to_string(surge) + "\nWSE_END"};
        plane.run("WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 0.5\n" + schedule(3, 120, 1));
        heights.push_back(plane.profile("Wave_Height"));
    }
    EXPECT_GT(heights[0][17], 0.4);  // 1.1 m above the datum
    EXPECT_LT(largest_difference(heights[0], heights[1]), 0.005);
}

// From 20 m of water to 6 m, waves of 8 s that keep their action grow by 1.40 against 9 m2/s, else by 1.08.
TEST(SteeredRuns, WavesGrowAgainstARiver) {
    const beach mouth{.across = 40,
                      .along = 3,
                      .depth = [](double y) { return std::clamp(21.5 - y / 20.0, 6.0, 20.0); },
                      .heights = {0.5},
                      .kind = channel_grids()[2]};
    mouth.run(steering + schedule(2, 300, 0.5) + "USE_WALL_FRICTION_TERMS OFF\n" +
              boundary_cards(mouth.kind.lower, "FLUX_BEGIN\nFLUX_VALUE 270 'm^3/s'\nFLUX_END"));
    const values heights = plain_file_values(mouth.folder.file("waves.h5"), "Dataset/Height/Values");
    EXPECT_NEAR(heights.at(heights.size() - 45) / 0.5, 1.40, 0.05);  // the middle row, 355 m from the sea
}

// The sea beyond the flow grid is still. So waves of 8 s that keep their action grow by 1.22 where they meet
// a river of 1 m/s in 6 m of water.
TEST(SteeredRuns, WavesFromBeyondTheFlowGridGrowWhereTheyMeetARiver) {
    for (const int kind : {0, 2}) {
        const beach mouth{.across = 20,
                          .along = 5,
                          .depth = [](double) { return 6.0; },
                          .heights = {0.5},
                          .seaward = 20,
                          .kind = channel_grids()[kind]};
        const std::string inland = kind == 0 ? "CELLSTRING ends.bid 4" : mouth.kind.lower;
        mouth.run(steering + schedule(2, 300, 0.5) + "USE_WALL_FRICTION_TERMS OFF\n" +
                  boundary_cards(inland, "FLUX_BEGIN\nFLUX_VALUE 300 'm^3/s'\nFLUX_END"));
        const values heights = plain_file_values(mouth.folder.file("waves.h5"), "Dataset/Height/Values");
        const auto in_the_middle = [&](int i) { return heights.at(heights.size() - 120 + i - 1); };
        EXPECT_NEAR(in_the_middle(15), 0.5, 0.005) << mouth.kind.name;
        EXPECT_NEAR(in_the_middle(30) / 0.5, 1.22, 0.02) << mouth.kind.name;
    }
}

// A gale raises the same sea on four wave grids that cover the same beach, each from another corner.
TEST(SteeredRuns, EveryOrientationOfTheWaveGridDrivesTheSameFlow) {
    const char* const datasets[] = {"Wave_Height_Vec", "Wave_Rad_Str", "Current_Velocity", "Water_Elevation"};
    std::vector<values> first;
    for (int corner = 0; corner < 4; ++corner) {
        const beach plane{.depth = [](double y) { return 2.1 - y / 220.0; },
                          .heights = {0.0},
                          .direction = 20.0,
                          .wind = 35.0,
                          .corner = corner};
        const std::string console =
            plane.run(steering + schedule(2, 120) + open_sides + "WAVE_MASS_FLUX ON\nROLLER ON\n");
        EXPECT_EQ(count_of(console, "imod=  " + std::to_string(corner)), 3);
        for (std::size_t n = 0; n < std::size(datasets); ++n) {
            const values field = plain_file_values(plane.folder.file("case_sol.h5"),
                                                   std::string("Beach/") + datasets[n] + "/Values");
            if (corner == 0) first.push_back(field);
            ASSERT_EQ(field.size(), first[n].size());
            EXPECT_LT(largest_difference(field, first[n]), 1e-4 * largest_size(first[n]))
                << datasets[n] << corner;
        }
    }
    EXPECT_GT(largest_size(first[2]), 0.02);  // there is a current to compare
}

TEST(SteeredRuns, CardsArgumentsAndPromptsChooseTheSameRun) {
    const beach plane{.across = 21,
                      .along = 3,
                      .depth = [](double y) { return 4.2 - y / 50.0; },
                      .heights = {1.0, 1.2, 1.4}};
    const std::string rest = schedule(1, 120);
    plane.run("WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 30 min\nWAVE_WATER_LEVEL LAST\n" + rest);
    const values by_cards = plane.profile("Water_Elevation");
    EXPECT_GT(largest_size(by_cards), 0.05);
    const std::pair<const char*, const char*> ways[] = {
        {"case.korcards waves.sim 0.5 1 1 0", ""},
        {"waves.sim case.korcards 0.5 1", ""},
        {"", "case.korcards\nwaves.sim\n0.5\n1\n1\n0\n"},
        {"", "waves.sim\ncase.korcards\n0.5\n1\n1\n0\n"},
    };
    for (const auto& [arguments, replies] : ways) {
        const std::string console = plane.run(rest, arguments, replies);
        EXPECT_EQ(plane.profile("Water_Elevation"), by_cards) << arguments << replies;
        EXPECT_EQ(count_of(console, "*** Starting KOR-Wave run ***"), 2);
        EXPECT_FALSE(contains(console, "Saving wave-to-flow"));
    }

    plane.run(rest, "", "case.korcards\n0\n");
    EXPECT_EQ(largest_size(plane.profile("Water_Elevation")), 0.0);
    EXPECT_FALSE(contains(plane.run(rest, "", "waves.sim\n0\n"), "ntime="));
    EXPECT_EQ(plain_file_values(plane.folder.file("waves.h5"), "Dataset/Height/Times").size(), 3u);
}

TEST(SteeredRuns, HeightsFollowTheSpectraInTimeAlsoAfterAHotStart) {
    const beach plane{.across = 21,
                      .along = 3,
                      .depth = [](double y) { return 4.2 - y / 50.0; },
                      .heights = {0.4, 0.6, 0.8, 1.0}};
    const std::string cards = steering + "ROLLER ON\n", whole_run = cards + schedule(3, 300, 0.25, 0.25);
    const auto wave_data = [&](const std::string& path) {
        return plain_file_values(plane.folder.file("waves.h5"), "Dataset/" + path);
    };
    const auto expect_rising_heights = [&](int quarter_hours) {
        for (int back = 0; back <= quarter_hours; ++back)
            EXPECT_NEAR(plane.profile("Wave_Height", 1, 0, back)[0], 1.0 - 0.05 * back, 1e-3) << back;
    };
    for (const double saved : {1.0, 1.75, 0.5}) {
        SCOPED_TRACE(saved);
        plane.run(whole_run + "HOT_START_OUTPUT_FILE hot.h5\nHOT_START_TIME " + std::to_string(saved) + "\n");
        expect_rising_heights(11);
        const values level = plane.profile("Water_Elevation");
        values heights = wave_data("Height/Values");

        std::filesystem::remove(plane.folder.file("case_sol.h5"));
        EXPECT_EQ(step_lines(plane.run(whole_run + "INITIAL_CONDITION_FILE hot.h5\n")).size(),
                  12 * (3 - saved));
        expect_rising_heights(int(4 * (3 - saved)));
        EXPECT_NEAR(largest_size(plane.profile("Water_Elevation")), largest_size(level), 1e-3);
        for (const std::string name : {"Height", "Currents", "Roller_Energy"})
            EXPECT_EQ(wave_data(name + "/Times"), (values{0.0, 1.0, 2.0, 3.0})) << name;
        heights.resize(std::size_t(21 * 3 * (1 + int(saved))));
        EXPECT_TRUE(std::equal(heights.begin(), heights.end(), wave_data("Height/Values").begin()));
    }
    // Nothing stays of what the earlier run has written behind its saved state.
    std::filesystem::remove(plane.folder.file("case_sol.h5"));
    plane.run(cards + schedule(1, 300) + "INITIAL_CONDITION_FILE hot.h5\n");
    EXPECT_EQ(wave_data("Height/Times"), (values{0.0, 1.0}));
    EXPECT_EQ(wave_data("Height/Values").size(), 2 * 21 * 3u);
}

// The continued run's switches need not be those of the saved one.
TEST(SteeredRuns, AHotStartHandsItsLevelToTheFirstWaveRun) {
    const std::string sand = "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.3\n",
                      by_waves = sand + "WAVE_INDUCED_SED_TRANS ON\n";
    const std::pair<std::string, std::string> cases[] = {{"", ""}, {"", sand}, {by_waves, by_waves}};
    for (const auto& [saved, continued] : cases) {
        SCOPED_TRACE(saved + "then " + continued);
        const beach surge{.across = 12,
                          .along = 3,
                          .depth = [](double y) { return 2.6 - y / 50.0; },
                          .sea = "WSE_BEGIN\nWSE_CONSTANT 1\nWSE_END"};
        const std::string cards =
            "WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 0.5\nGLOBAL_STATISTICS 0 1.5\n" + schedule(1.5, 300);
        surge.run(cards + saved + "HOT_START_TIME 1\n");
        const values heights = surge.profile("Wave_Height", 1, 0, 1);
        for (const char* name : {"case_sol.h5", "waves.h5"}) std::filesystem::remove(surge.folder.file(name));
        surge.write(cards + continued + "INITIAL_CONDITION_FILE Hot_Start.h5\n");
        ASSERT_EQ(run_kor(surge.folder, "case.korcards").status, 0);
        EXPECT_LT(largest_difference(surge.profile("Wave_Height", 1, 0, 1), heights), 0.02);
    }
}

TEST(SteeredRuns, AFlatThatFallsDryShieldsTheWaterBehindIt) {
    // The flat lies 0.4 m below the datum. High water is at 0 and 6 hours, low water at 3.
    const beach flat{
        .across = 30,
        .along = 3,
        .depth = [](double y) { return y > 200.0 ? 1.5 : std::max(3.4 - y / 50.0, 0.4); },
        .heights = {0.5},
        .sea =
            "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 60 0.8 0\nHARMONIC_END"};
    flat.run("WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 0.5\nWATER_PONDING ON\nROLLER ON\n" +
             schedule(6, 120, 0.5, 3));
    const values at_low = flat.profile("Wave_Height", 1, 0, 1), at_high = flat.profile("Wave_Height");
    EXPECT_NEAR(at_low[0], 0.5, 1e-3);
    EXPECT_GT(std::ranges::count(flat.profile("Water_Elevation", 1, 0, 1), -999.0), 0);
    EXPECT_NEAR(at_low[25], 0.0, 0.005);
    EXPECT_GT(at_high[25], 0.3);
    // The waves had the tide of their own time, which lay ahead of the flow's.
    const values levels = plain_file_values(flat.folder.file("waves.h5"), "Dataset/Water_Level/Values");
    EXPECT_NEAR(levels.at(6 * 90), -0.8, 0.02);
}

TEST(SteeredRuns, WrittenWavesAreNoHigherThanTheWrittenDepthAllows) {
    const auto depth = [](double y) { return y < 40.0 ? 3.0 : 0.8; };
    const beach flat{
        .across = 12,
        .along = 3,
        .depth = depth,
        .heights = {1.0},
        .sea =
            "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 60 0.5 0\nHARMONIC_END"};
    flat.run("WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 6\n" + schedule(3, 600, 0.25, 0.5));
    for (const int back : {0, 1, 2, 3, 4, 5}) {
        const values level = flat.profile("Water_Elevation", 1, 0, back),
                     height = flat.profile("Wave_Height", 1, 0, back);
        for (int j = 0; j < flat.across; ++j)
            EXPECT_LE(height[j], 0.88 * (depth(cell_size * (j + 0.5)) + level[j]) + 1e-4) << back << " " << j;
    }
}

// In steps of 10 minutes, in which the tide moves by up to 0.14 m
TEST(SteeredRuns, TheSeaHasTheTideOfTheWavesTimeAndABasinItsOwnLevel) {
    const beach polder{
        .across = 12,
        .along = 3,
        .depth = [](double y) { return y < 60.0 ? 5.0 : 1.5; },
        .heights = {0.3},
        .sea =
            "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 60 0.8 0\nHARMONIC_END"};
    polder.folder.write("weir.bid", "1 string\n3 cells\n19\n20\n21\n");
    polder.run(
        "WEIR_BEGIN\nCELLSTRING weir.bid 1\nORIENTATION SOUTH\nCREST_ELEVATION 3\nWEIR_END\n"
        "WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL 0.5\n" +
        schedule(3, 600, 0.5));
    const values levels = plain_file_values(polder.folder.file("waves.h5"), "Dataset/Water_Level/Values");
    for (int run = 3; run <= 6; ++run) {  // behind the ramp
        EXPECT_NEAR(levels.at(36 * run), 0.8 * std::cos(30.0 * degree * run), 0.01) << run;
        EXPECT_NEAR(levels.at(36 * run + 11), 0.0, 0.01) << run;
    }
}

TEST(SteeredRuns, ARepeatedStepRepeatsNoWaveRun) {
    const beach plane{.direction = 20.0};
    const std::string cards = steering + open_sides + "ROLLER ON\n";
    const step_line smooth = step_lines(plane.run(cards + schedule(2, 120))).back();
    const std::string console = plane.run(cards + schedule(2, 3600, 0.0));
    EXPECT_TRUE(contains(console, "Recalculating"));
    EXPECT_EQ(count_of(console, "*** Starting KOR-Wave run ***"), 2);
    EXPECT_NEAR(step_lines(console).back().u, smooth.u, 0.02 * std::abs(smooth.u));
    EXPECT_NEAR(step_lines(console).back().level, smooth.level, 0.003);
}

const std::string wave_datasets =
    "WAVE_HEIGHT_DATASET waves.h5 'Dataset/Height'\nWAVE_PERIOD_DATASET waves.h5 'Dataset/Period'\n"
    "WAVE_DIRECTION_DATASET waves.h5 'Dataset/Direction'\nWAVE_RSTRESS_DATASET waves.h5 'Dataset/RadStress'\n"
    "WAVE_DISS_DATASET waves.h5 'Dataset/Breaking_Dissipation'\n";

TEST(SteeredRuns, AMeshCannotHaveWaveDatasets) {
    const beach plane{.kind = channel_grids()[2]};
    plane.write(wave_datasets + schedule(1, 60));
    const program_run result = run_kor(plane.folder, "case.korcards");
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(contains(result.console, "ERROR: Wave datasets cannot be used on a mesh")) << result.console;
}

TEST(SteeredRuns, AWaveGridBesideTheFlowGridGetsAWarning) {
    const struct {
        const char *origin, *warning;
    } cases[] = {
        {"135", "WARNING: The wave grid covers no cell"},
        {"112", "WARNING: The wave grid covers only 8.3 % of the flow grid"}};  // one column of twelve
    for (const auto& c : cases) {
        const beach plane{.across = 8, .along = 12};
        plane.write(steering + "GRID_ORIGIN_X " + c.origin + "\n" + schedule(0.1, 120, 0.1));
        const program_run result = run_kor(plane.folder, "case.korcards");
        EXPECT_EQ(result.status, 0);
        for (const char* text : {c.warning, "120.00         0.00 m", "90.00 deg"})
            EXPECT_TRUE(contains(result.console, text)) << result.console;
    }
}

TEST(SteeredRuns, ADepthFileThatDoesNotFitTheFlowGridGetsAWarning) {
    const beach plane{.across = 12, .along = 3, .depth = [](double y) { return 3.0 - y / 50.0; }};
    const struct {
        std::function<double(double)> depth;
        const char* warning;
        int finer = 1;
    } cases[] = {
        {[&](double y) { return plane.depth(y) + 0.3; }, "The flow grid lies  0.30 m deeper"},
        {[&](double y) { return plane.depth(120.0 - y); }, "have different beds"},  // a mirrored wave grid
        {[&](double y) { return plane.depth(y) + std::sin(y * std::numbers::pi / 10.0); }, "", 4}};  // creeks
    for (const auto& [depth, warning, finer] : cases) {
        plane.write(steering + schedule(0.1, 120, 0.1));
        write_cartesian_grid(plane.folder.file("case_grid.h5"), 3 * finer, 12 * finer,
                             {.depth = [&](double, double y) { return depth(y); },
                              .cell_size = cell_size / finer,
                              .uniform = true});
        const program_run result = run_kor(plane.folder, "case.korcards");
        EXPECT_EQ(result.status, 0);
        EXPECT_EQ(count_of(result.console, "WARNING"), *warning ? 1 : 0) << result.console;
        EXPECT_TRUE(contains(result.console, warning)) << result.console;
    }
}

TEST(SteeredRuns, WavesThatWaitForTheFlowsWindGetAWarning) {
    const struct {
        const char* option;
        double of_waves, of_flow;
        int warnings;
    } cases[] = {{"0 !iprp\n", 0, 12, 1},
                 {"0 !iprp\n", 0, 9, 0},
                 {"0 !iprp\n", 5, 12, 0},
                 {"1 !iprp\n", 0, 12, 0},
                 {"1 !irs\n", 0, 12, 1}};
    for (const auto& c : cases) {
        const beach plane{.across = 12, .along = 3, .wind = c.of_waves};
        plane.write(steering + "WIND_INPUT_CURVE wind.tsd\n" + schedule(1.5, 900, 0.1));  // two wave runs
        plane.folder.write("waves.std", c.option);
        plane.folder.write("wind.tsd",
                           "wind wind 3 1 '03/01/2020 00:00:00'\n0 " + std::to_string(c.of_flow) + " 180\n");
        const program_run result = run_kor(plane.folder, "case.korcards");
        EXPECT_EQ(result.status, 0);
        EXPECT_EQ(count_of(result.console, "The flow has wind, and the waves have none"), c.warnings)
            << result.console;
    }
}

TEST(SteeredRuns, SurviveDamagedInput) {
    const beach plane{
        .across = 8, .along = 3, .depth = [](double y) { return 2.0 - y / 40.0; }, .heights = {0.8}};
    plane.run(steering + schedule(0.1, 120, 0.1) + "ROLLER ON\n");
    input_files files = read_files(plane.folder);  // with the caches, but without results
    std::erase_if(files, [](const input_file& file) {
        return file.name == "case_sol.h5" || file.name == "waves.h5" || file.name == "KOR_DIAG.txt" ||
               file.content.empty();
    });
    expect_damage_is_survived("case.korcards", files);
}

// ---- The example

struct BarredBeach : testing::Test {
    void SetUp() override {
        copy_example(folder, "barred_beach");
        cards_ = read_text_file(folder.file("barred_beach.korcards"));
    }
    program_run try_run(const std::string& more_cards) const {
        folder.write("barred_beach.korcards",
                     std::string(cards_).insert(cards_.find("END_PARAMETERS"), more_cards));
        return run_kor(folder, "barred_beach.korcards");
    }
    void run(const std::string& more_cards) const {
        const program_run result = try_run(more_cards);
        ASSERT_EQ(result.status, 0) << result.console;
        for (const char* complaint : {"WARNING", "not found", "Reduced"})
            EXPECT_FALSE(contains(result.console, complaint)) << result.console;
    }
    values last(const std::string& group, const std::string& dataset) const {
        const values all =
            plain_file_values(folder.file("barred_beach_" + group + ".h5"), "Beach/" + dataset + "/Values");
        return {all.end() - long(all.size() / 5), all.end()};
    }
    // Of the current along the middle of the beach, by a parabola through the three highest values
    struct peak {
        double speed, x;
    };
    peak current_peak() const {
        const values uv = last("vel", "Current_Velocity");
        values v;
        for (std::size_t i = 0; i < 45; ++i) v.push_back(uv[2 * (10 * 45 + i) + 1]);
        const auto top = std::ranges::max_element(v);
        const double shift = 0.5 * (top[-1] - top[1]) / (top[-1] - 2.0 * top[0] + top[1]);
        return {*top, cell_size * (double(top - v.begin()) + 0.5 + shift)};
    }
    temp_folder folder;

  private:
    std::string cards_;
};

TEST_F(BarredBeach, TheRollerMovesTheCurrentOverTheCrest) {
    ASSERT_NO_FATAL_FAILURE(run("ROLLER OFF\n"));
    const peak without = current_peak();
    ASSERT_NO_FATAL_FAILURE(run("ROLLER_ENERGY_OUTPUT ON\n"));
    const peak with = current_peak();
    const double crest = 277.0;
    EXPECT_LT(without.x, crest);
    EXPECT_GT(with.x, crest);
    // What the README says of it
    EXPECT_NEAR(with.x - without.x, 22.0, 3.0);
    EXPECT_NEAR(with.speed, 0.66, 0.02);
    EXPECT_NEAR(largest_size(last("wse", "Water_Elevation")), 0.14, 0.01);
    // Half its energy, J/m2: sand that moves with the waves needs it on the flow grid too.
    EXPECT_NEAR(std::ranges::max(last("wave", "Roller_Energy")), 369.0, 10.0);
}

TEST_F(BarredBeach, TheWaveModelsDataFileDrivesTheSameFlow) {
    const std::string plain =
        "ROLLER OFF\nWAVE_WATER_LEVEL NONE\nWAVE_CURRENT_VELOCITY NONE\nWAVE_BREAKING_SMOOTH_ITER 0\n"
        "WAVE_DISSIPATION_SMOOTH_ITER 0\nWAVE_STRESS_SMOOTH_ITER 0\nWAVE_PERIOD_SMOOTH_ITER 0\n";
    ASSERT_NO_FATAL_FAILURE(run(plain));
    const values steered[] = {last("vel", "Current_Velocity"), last("wse", "Water_Elevation")};
    ASSERT_EQ(run_kor(folder, "waves.sim").status, 0);
    ASSERT_NO_FATAL_FAILURE(run(plain + "GRID_FILE waves.h5\n" + wave_datasets));
    ASSERT_TRUE(contains(read_text_file(folder.file("KOR_DIAG.txt")), "Wave Height Dataset:"));
    const values from_file[] = {last("vel", "Current_Velocity"), last("wse", "Water_Elevation")};
    for (int field : {0, 1})
        EXPECT_LT(largest_difference(steered[field], from_file[field]), 0.02 * largest_size(steered[field]))
            << field;

    const program_run turned =
        try_run("GRID_ANGLE 30\nDURATION_RUN 0.05\nDURATION_RAMP 0\nGRID_FILE waves.h5\n" + wave_datasets);
    EXPECT_EQ(turned.status, 0);
    EXPECT_TRUE(contains(turned.console, "WARNING: The flow grid is turned")) << turned.console;
}

}  // namespace
}  // namespace kor
