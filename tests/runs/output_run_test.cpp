// What a whole run leaves behind.
#include <gtest/gtest.h>

#include "datafile/plain_hdf5.h"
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

}  // namespace
}  // namespace kor
