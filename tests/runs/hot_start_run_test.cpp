// Whole runs that begin from a file: those that go on where another has stopped, and prepared ones.
#include <gtest/gtest.h>

#include <cmath>
#include <iomanip>
#include <limits>
#include <numbers>
#include <sstream>

#include "channel_grids.h"
#include "damaged_input.h"
#include "datafile/plain_hdf5.h"
#include "datafile/zelb.h"
#include "support/test_grids.h"

namespace kor {
namespace {

constexpr const char* going_on = "INITIAL_CONDITION_FILE Hot_Start.h5\n";

// A river meets the tide. The steps do not end on the listed times, but 2.4 s behind them.
struct estuary {
    explicit estuary(const channel_grid& grid, const std::string& more = "") {
        grid.write(folder, [](double s) { return 4.0 + s / 1500.0; });
        cards = "KOR_VERSION 4.1\n" + std::string(grid.cards) +
                "HYDRO_TIMESTEP 6 min\nDURATION_RAMP 1 hrs\nMANNINGS_N_CONSTANT 0.025\n" +
                boundary_cards(grid.upper, "FLUX_BEGIN\nFLUX_VALUE 800 'm^3/s'\nFLUX_END") +
                boundary_cards(grid.lower,
                               "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n"
                               "HARMONIC_BEGIN\nHARMONIC 30 0.5 0\nHARMONIC_END") +
                "TIME_LIST_1 1 0.29933 3 0.3\nWSE_OUT_TIMES_LIST 1\nVEL_OUT_TIMES_LIST 1\n" + more;
    }
    void write_cards(double hours, const std::string& more) const {
        folder.write("case.korcards",
                     cards + more + "DURATION_RUN " + std::to_string(hours) + " hrs\nEND_PARAMETERS\n");
    }
    program_run run(double hours, const std::string& more = "") const {
        write_cards(hours, more);
        return run_kor(folder, "case.korcards");
    }
    void finish(double hours, const std::string& more = "") const {
        const program_run result = run(hours, more);
        ASSERT_EQ(result.status, 0) << result.console;
        EXPECT_FALSE(contains(result.console, " not found")) << result.console;
    }
    std::vector<double> values(const std::string& group, const std::string& path) const {
        return plain_file_values(folder.file("case_" + group + ".h5"), "Simulation/" + path);
    }

    temp_folder folder;
    std::string cards;
};

// A run of 3 hours, and one that is saved after 1.5, stops after 2.1 and is continued.
struct interrupted_pair {
    explicit interrupted_pair(const channel_grid& grid, const std::string& more = "")
        : whole(grid, more), continued(grid, more) {}
    void run() const {
        whole.finish(3.0);
        continued.finish(2.1, "HOT_START_TIME 1.5\n");
        continued.finish(3.0, going_on);
    }
    double difference(const std::string& group, const std::string& name) const {
        EXPECT_EQ(continued.values(group, name + "/Times"), whole.values(group, name + "/Times")) << name;
        return largest_difference(whole.values(group, name + "/Values"),
                                  continued.values(group, name + "/Values"));
    }
    estuary whole, continued;
};

TEST(HotStartRun, FollowsTheUninterruptedRunWithEveryTimeOnce) {
    for (const channel_grid& grid : channel_grids()) {
        const interrupted_pair runs(grid);
        runs.run();
        EXPECT_EQ(runs.whole.values("wse", "Water_Elevation/Times").size(), 10u);
        EXPECT_LT(runs.difference("wse", "Water_Elevation"), 1e-4) << grid.name;
        EXPECT_LT(runs.difference("vel", "Current_Velocity"), 1e-4) << grid.name;
    }
}

constexpr const char* sorted_sand =
    "CALC_SEDIMENT_TRANSPORT ON\nMULTIPLE_GRAIN_SIZES 3 0.12 0.2 0.4\n"
    "SEDIMENT_SIZE_CLASS_FRACTIONS 3 0.3 0.4 0.3\nMORPH_ACCEL_FACTOR 10\n"
    "TRANS_OUT_TIMES_LIST 1\nMORPH_OUT_TIMES_LIST 1\nSEDMIX_OUT_TIMES_LIST 1\n";

TEST(HotStartRun, CarriesOnBedSandSaltAndWind) {
    const interrupted_pair runs(
        channel_grids()[0],
        std::string(sorted_sand) +
            "CALC_SALINITY ON\nSALINITY_BOUNDARY_BEGIN\nCELLSTRING ends.bid 1\nSALINITY_CURVE salt.xys\n"
            "SALINITY_BOUNDARY_END\nWIND_PRESSURE_SINGLE_FILE wind.txt\nWIND_PRESSURE_TIME_INCREMENT 1 hrs\n"
            "WIND_PRESSURE_GRID_PARAM 2 2 1000 -500 2000 3000\nWIND_OUT_TIMES_LIST 1\n"
            "MEAN_BED_SHEAR_STRESS_OUTPUT ON\nEDDY_OUT_TIMES_LIST 1\n");
    std::string wind;
    for (int line = 0; line < 4 * 5; ++line) wind += std::to_string(3 * (line / 4)) + " 0 101325\n";
    for (const estuary* river : {&runs.whole, &runs.continued}) {
        river->folder.write("salt.xys", "XYS 1 2 salt\n0 35\n4 0\n");
        river->folder.write("wind.txt", wind);
    }
    runs.run();
    const std::pair<const char*, const char*> datasets[] = {
        {"visc", "Eddy_Viscosity"},
        {"vel", "Bed_Shear_Stress_Mean"},
        {"trans", "Salinity"},
        {"trans", "Concentration"},
        {"trans", "Total_Sediment_Transport"},
        {"morph", "Morphology_Change"},
        {"morph", "D50"},
        {"sedfrac", "Concentration_01"},
        {"sedfrac", "Thickness (2)"},
        {"sedfrac", "Fraction_03 (1)"},
        {"met", "Wind_Velocity"},
    };
    for (const auto& [group, name] : datasets) {
        // Against what the dataset changes between the saved state and the end
        const std::vector<double> all = runs.whole.values(group, name + std::string("/Values"));
        const std::size_t n = all.size() / 10;
        double change = 0.0;
        for (std::size_t j = 0; j < n; ++j)
            change = std::max(change, std::abs(all[9 * n + j] - all[4 * n + j]));
        EXPECT_LT(runs.difference(group, name), 0.01 * change) << name;
    }
}

// The river has deepened its bed. Then the run goes on with sand or without it, and once more from the state
// that either has saved.
TEST(HotStartRun, TheBedCountsWithoutSandToo) {
    const std::string sand = "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2\n",
                      keep = going_on + std::string("MORPH_START_TIME 10 hrs\n");
    for (const int kind : {0, 2}) {
        std::vector<std::vector<double>> currents;
        for (const bool with_sand : {true, false}) {
            const estuary river(channel_grids()[kind]);
            river.finish(1.5, sand + "MORPH_ACCEL_FACTOR 100\nHOT_START_TIME 1.5\n");
            const std::string cards = with_sand ? sand + keep : going_on;
            river.finish(2.1, cards + "HOT_START_TIME 2.1\n");
            river.finish(3.0, cards);
            currents.push_back(river.values("vel", "Current_Velocity/Values"));
        }
        ASSERT_EQ(currents[0].size(), currents[1].size());
        for (std::size_t n = 0; n < currents[0].size(); ++n)
            ASSERT_NEAR(currents[1][n], currents[0][n], 1e-3) << n;
    }
}

TEST(HotStartRun, LeavesClosedStatisticsAndSamplesTheRestOfOpenOnes) {
    const interrupted_pair runs(channel_grids()[0],
                                "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2\n"
                                "GLOBAL_STATISTICS 0 3\nFLOW_STATISTICS 0 1\n");
    runs.run();
    EXPECT_EQ(runs.difference("stat", "Current_Residual"), 0.0);
    const std::vector<double> times = runs.continued.values("stat", "Sed_Transp_Net/Times");
    ASSERT_EQ(times.size(), 2u);
    EXPECT_NEAR(times[0], 2.1, 1e-3);
    EXPECT_NEAR(times[1], 3.0, 1e-3);
}

TEST(HotStartRun, NamesAnIntervalWhoseNextMultipleComesTooLate) {
    const estuary river(channel_grids()[1]);
    river.finish(0.5, "HOT_START_TIME 0.5\n");
    for (const char* interval : {"0.3", "0.4", "0.7"})
        EXPECT_EQ(
            contains(
                river.run(0.7, going_on + ("HOT_START_INTERVAL " + std::string(interval) + "\n")).console,
                "The run ends before its state is saved"),
            interval == std::string("0.4"));
}

TEST(HotStartRun, SandThatTheFileLacksStartsInEquilibrium) {
    const estuary river(channel_grids()[0]);
    river.finish(1.5, "HOT_START_TIME 1.5\nWSE_OUT_TIMES_LIST 0\n");
    river.finish(1.6, std::string(going_on) + sorted_sand + "TIME_LIST_1 1 1.5 1.65 0.1\n");
    const std::vector<double> concentration = river.values("trans", "Concentration/Values");
    ASSERT_EQ(concentration.size(), 2u * 45u);
    constexpr int middle = 22;
    EXPECT_GT(concentration[middle], 1e-3);
    EXPECT_EQ(concentration[middle], river.values("trans", "Capacity/Values")[middle]);
    EXPECT_NEAR(concentration[45 + middle], concentration[middle], 0.2 * concentration[middle]);
}

TEST(HotStartRun, NamesASolutionFileThatItCannotContinue) {
    const estuary river(channel_grids()[0], "DURATION_RAMP 0.5 hrs\n");
    river.finish(0.9, "HOT_START_INTERVAL 0.3\n");
    EXPECT_TRUE(contains(river.run(0.9, going_on).console, "This run adds nothing to them"));

    std::filesystem::resize_file(river.folder.file("case_vel.h5"), 5000);
    const program_run stopped = river.run(1.5, going_on);
    EXPECT_EQ(stopped.status, 1);
    EXPECT_TRUE(contains(stopped.console, "ERROR: Could not continue the solution file:\n  case_vel.h5"))
        << stopped.console;
    std::filesystem::remove(river.folder.file("case_vel.h5"));
    river.finish(1.5, going_on);
    EXPECT_EQ(river.values("vel", "Current_Velocity/Times").size(), 2u);

    river.finish(1.8, std::string(going_on) + "VEL_OUT_TIMES_LIST 0\n");  // as if killed between the two
    EXPECT_TRUE(
        contains(river.run(2.1, going_on).console, "case_vel.h5\n  Its dataset Current_Velocity lacks"));
}

TEST(HotStartRun, TellsOfEarlierResultsAndAnotherDate) {
    const estuary river(channel_grids()[0], "WSE_OUT_TIMES_LIST 0\nSTARTING_DATE_TIME 2014-05-20 00:00:00\n");
    river.finish(0.9, "HOT_START_TIME 0.6\n");
    const std::string tomorrow = "STARTING_DATE_TIME 2014-05-21 00:00:00\n";
    const std::string console = river.run(1.2, going_on + tomorrow).console;
    EXPECT_TRUE(contains(console, "case_vel.h5\n  They stay, and this run adds only its times behind those"))
        << console;
    EXPECT_TRUE(contains(console, "2014-05-20 00:00:00\n  This run counts them from:  2014-05-21 00:00:00"))
        << console;
    EXPECT_EQ(river.values("vel", "Current_Velocity/Times").size(), 4u);  // each once
}

// The run spends most of its time on writing. It is ended from outside once it has saved a state.
TEST(HotStartRun, GoesOnAfterASignal) {
    for (const std::string signal : {"TERM", "HUP", "KILL"}) {
        const estuary river(channel_grids()[0], "HOT_START_INTERVAL 0.1\nTIME_LIST_1 1 0 9000 0.1\n");
        river.write_cards(9000, "");
        const std::string ender =
            "sh -c '(while [ ! -e Hot_Start.h5 ] && kill -0 $$; do sleep 0.05; done; kill -" + signal +
            " $$) & exec \"$@\"' - ";
        ASSERT_NE(run_kor(river.folder, "case.korcards", "", ender).status, 0);
        const std::vector<double> saved =
            plain_file_values(river.folder.file("Hot_Start.h5"), "Datasets/Current_Velocity/Times");
        ASSERT_EQ(saved.size(), 1u) << signal;
        if (signal == "KILL") {  // which may have damaged them
            std::filesystem::remove(river.folder.file("case_wse.h5"));
            std::filesystem::remove(river.folder.file("case_vel.h5"));
        }
        river.finish(saved[0] + 0.25, going_on);
        const std::vector<double> times = river.values("vel", "Current_Velocity/Times");
        EXPECT_EQ(long(times.size()), 4 + (signal == "KILL" ? 0 : std::lround(saved[0] * 10))) << signal;
    }
}

TEST(HotStartRun, SurvivesADamagedState) {
    const estuary river(channel_grids()[2], "DURATION_RAMP 0\nTIME_LIST_1 1 0 3 0.1\n");
    river.finish(0.1, "HOT_START_TIME 0.1\n");
    river.write_cards(0.2, going_on);
    for (const char* name : {"console.txt", "KOR_DIAG.txt"}) std::filesystem::remove(river.folder.file(name));
    expect_damage_is_survived("case.korcards", read_files(river.folder));
}

// A plane surface that circles in a parabolic bowl without friction (Thacker 1981), over half a turn.
struct bowl {
    static constexpr double radius = 3000.0, depth = 10.0, orbit = 600.0, cell = 200.0;
    static constexpr int side = 40, cells = side * side;
    static constexpr double slope = 2.0 * orbit * depth / (radius * radius);
    const double frequency = std::sqrt(2.0 * 9.81 * depth) / radius;
    const double half_turn = std::numbers::pi / frequency;

    static double x(int n) { return cell * (n % side + 0.5 - side / 2); }
    static double y(int n) { return cell * (n / side + 0.5 - side / 2); }
    double level(int n, double time) const {
        return slope * (x(n) * std::cos(frequency * time) + y(n) * std::sin(frequency * time) - orbit / 2);
    }

    void write_text_state() const {
        const auto every_digit = [](double value) {
            std::ostringstream text;
            text << std::setprecision(std::numeric_limits<float>::max_digits10) << float(value);
            return text.str();
        };
        std::string levels, currents;
        for (int n = 0; n < cells; ++n) {
            levels += every_digit(level(n, 0)) + "\n";
            currents += "0 " + every_digit(orbit * frequency) + "\n";
        }
        folder.write("state.dat", "DATASET\nBEGSCL\nND 1600\nNAME Water_Level\nTS 0 0\n" + levels +
                                      "ENDDS\nBEGVEC\nND 1600\nNAME Current_Velocity\nTS 0 0\n" + currents +
                                      "ENDDS\n");
    }
    void write_data_state() const {
        zl_file file;
        zlCreateFile(folder.file("state.h5"), file.out(), true);
        for (const std::string name : {"eta", "u", "v"}) {
            std::vector<float> values(cells, name == "v" ? float(orbit * frequency) : 0.0f);
            if (name == "eta")
                for (int n = 0; n < cells; ++n) values[n] = float(level(n, 0));
            zl_group dataset;
            zlCreateScalarDataset(file, "Datasets/" + name, "", "Hours", -1, dataset.out());
            zlWriteScalarTimestep(dataset, 0.0, cells, values.data());
        }
    }
    std::vector<double> levels_after_half_a_turn(const std::string& state) const {
        const auto bed = [](double x, double y) {
            return depth * (1.0 - (std::pow(x - 4000.0, 2) + std::pow(y - 4000.0, 2)) / (radius * radius));
        };
        write_cartesian_grid(folder.file("bowl_grid.h5"), side, side,
                             {.depth = bed, .cell_size = cell, .uniform = true});
        const std::string end = std::to_string(half_turn / 3600.0);
        folder.write("bowl.korcards",
                     "BATHYMETRY_DATASET bowl_grid.h5 'TestGrid/Datasets/Depth'\n"
                     "GRID_CELL_TYPES 'TestGrid/PROPERTIES/CellTypes'\nMANNINGS_N_CONSTANT 0\n"
                     "TURBULENCE_MODEL CONSTANT\nTEMPORAL_SCHEME THREE-LEVEL\nWSE_OUT_TIMES_LIST 1\n"
                     "HYDRO_TIMESTEP " +
                         std::to_string(half_turn / 40) + " sec\nDURATION_RUN " + end +
                         " hrs\nTIME_SERIES_1 1 " + end + "\nINITIAL_CONDITION_FILE " + state +
                         "\nEND_PARAMETERS\n");
        const program_run result = run_kor(folder, "bowl.korcards");
        EXPECT_EQ(result.status, 0) << result.console;
        return plain_file_values(folder.file("bowl_sol.h5"), "Simulation/Water_Elevation/Values");
    }
    temp_folder folder;
};

TEST(InitialCondition, StartsTheWaterInABowl) {
    const bowl from_text, from_data;
    from_text.write_text_state();
    from_data.write_data_state();
    const std::vector<double> level = from_text.levels_after_half_a_turn("state.dat"),
                              same = from_data.levels_after_half_a_turn("state.h5");
    ASSERT_EQ(level.size(), std::size_t(bowl::cells));
    ASSERT_EQ(same.size(), level.size());
    double along = 0.0, across = 0.0, norm = 0.0;
    for (int n = 0; n < bowl::cells; ++n) {
        if (std::hypot(bowl::x(n), bowl::y(n)) > 1500.0) continue;
        EXPECT_NEAR(same[n], level[n], 1e-6);
        along += level[n] * bowl::x(n), across += level[n] * bowl::y(n), norm += bowl::x(n) * bowl::x(n);
    }
    EXPECT_NEAR(along / norm / bowl::slope, -1.0, 0.05);
    EXPECT_NEAR(across / norm / bowl::slope, 0.0, 0.07);
}

}  // namespace
}  // namespace kor
