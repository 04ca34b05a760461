// What a whole run leaves behind.
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <sstream>

#include "channel_grids.h"
#include "datafile/plain_hdf5.h"
#include "io/ascii_datasets.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// A basin whose lower edge is open: the level outside stands at 0.5 m, the water starts at 0.
constexpr const char* basin = R"(KOR_VERSION 4.1
GRID_FILE case.2dm
HYDRO_TIMESTEP 60 sec
DURATION_RUN 1 hrs
DURATION_RAMP 0.25 hrs
STARTING_DATE_TIME 2014-05-20 00:00:00
NUM_THREADS 1
MANNINGS_N_CONSTANT 0.025
BOUNDARY_BEGIN
NODESTRING case.2dm 1
WSE_BEGIN
VALUE 0.5
WSE_END
BOUNDARY_END
TIME_LIST_1 1 0 1 0.25
TIME_LIST_2 1 60 60 0 min
WSE_OUT_TIMES_LIST 1
VEL_OUT_TIMES_LIST 2
)";

struct OutputRun : testing::Test {
    program_run run_basin(const std::string& cards) const {
        folder.write("case.2dm", mesh_grid_text(8, 6, {.cell_size = 100.0}));
        folder.write("case.korcards", basin + cards + "END_PARAMETERS\n");
        return run_kor(folder, "case.korcards");
    }
    std::vector<double> values(const std::string& file, const std::string& path) const {
        return plain_file_values(folder.file(file), path);
    }
    temp_folder folder;
};

TEST_F(OutputRun, LeavesTheSolutionAtTheListedTimes) {
    const program_run result = run_basin("SIMULATION_LABEL Basin\nEDDY_OUT_TIMES_LIST 1\n");
    ASSERT_EQ(result.status, 0) << result.console;
    EXPECT_EQ(result.console.find("WARNING"), std::string::npos) << result.console;
    EXPECT_EQ(values("case_wse.h5", "Basin/Water_Elevation/Times"),
              (std::vector<double>{0, 0.25, 0.5, 0.75, 1}));
    EXPECT_EQ(values("case_vel.h5", "Basin/Current_Velocity/Times"), std::vector<double>{1});
    const std::vector<double> level = values("case_wse.h5", "Basin/Water_Elevation/Values");
    const std::size_t nodes = level.size() / 5;
    EXPECT_EQ(nodes, 9u * 7u);
    for (std::size_t n = 0; n < nodes; ++n) {
        EXPECT_EQ(level[n], 0.0);
        EXPECT_NEAR(level[4 * nodes + n], 0.5, 0.01);
    }
}

TEST_F(OutputRun, WritesIntoTheOutputFolderOrStopsBeforeItComputes) {
    const std::string cards = "OUTPUT_PATH 'results/'\nWSE_OUT_TIMES_LIST 2\n";
    const program_run stopped = run_basin(cards);
    EXPECT_EQ(stopped.status, 1);
    EXPECT_NE(stopped.console.find("OUTPUT_PATH"), std::string::npos) << stopped.console;
    EXPECT_EQ(stopped.console.find("ntime="), std::string::npos);

    std::filesystem::create_directory(folder.file("results"));
    ASSERT_EQ(run_basin(cards).status, 0);
    EXPECT_EQ(values("results/case_wse.h5", "Simulation/Water_Elevation/Times"), std::vector<double>{1});
}

TEST_F(OutputRun, StopsWithoutItsInitialState) {
    const program_run result = run_basin("INITIAL_CONDITION_FILE saved.h5\n");
    EXPECT_EQ(result.status, 1);
    EXPECT_NE(result.console.find("saved.h5"), std::string::npos) << result.console;
    EXPECT_FALSE(std::filesystem::exists(folder.file("case_wse.h5")));
}

TEST_F(OutputRun, ADivergentRunLeavesItsDump) {
    const program_run result = run_basin("VARIABLE_TIMESTEP OFF\nDEBUG_MODE ON\nVELOCITY_MAX 1e-6\n");
    EXPECT_EQ(result.status, 1);
    ASSERT_NE(result.console.find("Model is divergent"), std::string::npos) << result.console;
    EXPECT_EQ(values("case_diag.h5", "Simulation_diag/Depth_Debug/Values"), std::vector<double>(9 * 7, 5.0));
    EXPECT_EQ(dset_ascii_read_all(folder.file("case_vel.dat")).at(0).name, "Current_Velocity_Debug");
}

TEST_F(OutputRun, AFloodThatRepeatsManyStepsLeavesTheFirstTen) {
    // Over a wall 10 m high and down the slope behind it
    const auto depth = [](double, double y) { return y < 500.0 ? 2.0 : 0.05 * (y - 500.0) - 10.0; };
    folder.write("case.2dm", mesh_grid_text(4, 80, {.depth = depth, .cell_size = 25.0}));
    folder.write(
        "case.korcards",
        "GRID_FILE case.2dm\nHYDRO_TIMESTEP 120 sec\nDURATION_RUN 1 hrs\nDURATION_RAMP 0\nNUM_THREADS 1\n" +
            boundary_cards("NODESTRING case.2dm 1", "FLUX_BEGIN\nFLUX_VALUE 2000 'm^3/s'\nFLUX_END") +
            "END_PARAMETERS\n");
    const program_run result = run_kor(folder, "case.korcards");
    ASSERT_EQ(result.status, 0) << result.console;
    EXPECT_GT(count_of(result.console, "Recalculating"), 20);
    EXPECT_EQ(values("case_diag.h5", "Simulation_diag/Wet_Debug/Times").size(), 10u);
}

// The roller's force comes from the wave grid. It carries the breakers' force towards the shore, so it takes
// from the waves' force where it grows and gives back where it decays.
TEST_F(OutputRun, WavesAndRollerOfASteeredRun) {
    copy_example(folder, "barred_beach");
    std::string cards = read_text_file(folder.file("barred_beach.korcards"));
    cards.insert(cards.find("END_PARAMETERS"),
                 "DURATION_RUN 3 min\nDURATION_RAMP 1 min\nSTEERING_INTERVAL 3 min\nTIME_SERIES_1 1 0.05\n"
                 "WAVE_OUTPUT_DETAILS ON\nROLLER_DISSIPATION_OUTPUT ON\n");
    folder.write("barred_beach.korcards", cards);
    const program_run result = run_kor(folder, "barred_beach.korcards");
    ASSERT_EQ(result.status, 0) << result.console;
    const auto in_water = [&](const std::string& name) {
        std::vector<double> all = values("barred_beach_wave.h5", "Beach/" + name + "/Values");
        std::erase(all, -999.0);
        return all;
    };
    const auto sum = [](const std::vector<double>& all) {
        return std::accumulate(all.begin(), all.end(), 0.0);
    };
    const std::vector<double> heights = in_water("Wave_Height"), force = in_water("Roller_Stress");
    ASSERT_FALSE(heights.empty() || force.empty());
    EXPECT_NEAR(*std::max_element(heights.begin(), heights.end()), 1.6, 0.2);
    // The roller dissipates once more what the breakers have lost, and the total holds both.
    EXPECT_NEAR(sum(in_water("Roller_Dissipation")) / sum(in_water("Wave_Dissipation")), 0.5, 0.05);
    EXPECT_LT(*std::min_element(force.begin(), force.end()), -1e-3);
    EXPECT_GT(*std::max_element(force.begin(), force.end()), 1e-3);
}

// The records of a text series, each with its time in front.
std::vector<std::vector<double>> series_records(const std::string& file) {
    std::vector<std::vector<double>> records;
    std::istringstream lines(read_text_file(file));
    for (std::string line; std::getline(lines, line);) {
        if (line.find("E+") == std::string::npos && line.find("E-") == std::string::npos) continue;
        std::istringstream numbers(line);
        records.emplace_back(std::istream_iterator<double>(numbers), std::istream_iterator<double>());
    }
    return records;
}

// A tide of 0.5 m and 12 hours in a short basin that ends on a flat; the window is its second period.
TEST_F(OutputRun, StatisticsAndSeriesAgreeWithTheSolution) {
    const channel_grid& grid = channel_grids()[0];
    grid.write(folder, [](double s) { return s < 100.0 ? 0.2 : 5.0; });
    folder.write(
        "case.korcards",
        grid.cards +
            boundary_cards(grid.lower,
                           "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n"
                           "HARMONIC_BEGIN\nHARMONIC 30 0.5 0\nHARMONIC_END") +
            "HYDRO_TIMESTEP 6 min\nDURATION_RUN 16.4 hrs\nDURATION_RAMP 3 hrs\nMANNINGS_N_CONSTANT 0.025\n"
            "TIME_LIST_1 1 0 16.45 0.1\nWSE_OUT_TIMES_LIST 1\nVEL_OUT_TIMES_LIST 1\n"
            "FLOW_STATISTICS 4.5 16.4 0.1\nSAVE_POINT P 0 940 160 HYDRO\nHYDRO_OUTPUT_INTERVAL 0.1\n"
            "ELEV_OBS_CELLS_BEGIN\n25\nELEV_OBS_CELLS_END\nTIME_SERIES_INCREMENT 360\nEND_PARAMETERS\n");
    const program_run result = run_kor(folder, "case.korcards");
    ASSERT_EQ(result.status, 0) << result.console;
    constexpr std::size_t cells = 45, times = 165, first_sample = 45, samples = 120, deep = 24, flat = 15;
    const std::vector<double> level = values("case_sol.h5", "Simulation/Water_Elevation/Values"),
                              current = values("case_sol.h5", "Simulation/Current_Velocity/Values");
    ASSERT_EQ(level.size(), times * cells);

    for (const char* file : {"case_eta.sp", "case_eta.txt", "case_uv.sp", "case_u.txt"}) {
        const auto records = series_records(folder.file(file));
        ASSERT_EQ(records.size(), times) << file;
        for (std::size_t t = 0; t < times; ++t) {
            const std::size_t at = t * cells + deep;
            const double expected = std::string(file).starts_with("case_eta") ? level[at] : current[2 * at];
            ASSERT_NEAR(records[t].at(0), 0.1 * double(t), 1e-9) << file;
            ASSERT_NEAR(records[t].at(1), expected, 1e-4 * std::abs(expected)) << file;
        }
    }

    const auto statistic = [&](const std::string& name, std::size_t cell) {
        return values("case_stat.h5", "Simulation/" + name + "/Values").at(cells + cell);
    };
    double highest = 0.0, wet = 0.0;
    for (std::size_t t = first_sample; t < first_sample + samples; ++t) {
        highest = std::max(highest, level[t * cells + deep]);
        wet += current[2 * (t * cells + flat)] != -999.0;
    }
    EXPECT_EQ(statistic("Water_Level_Max", deep), highest);
    EXPECT_NEAR(highest, 0.5, 0.005);
    EXPECT_LT(statistic("Current_Residual_Mag", deep), 0.02 * statistic("Current_Max_Mag", deep));
    EXPECT_NEAR(statistic("Hydroperiod", flat), wet / samples, 1e-6);
    EXPECT_NEAR(wet / samples, 0.6, 0.06);
}

}  // namespace
}  // namespace kor
