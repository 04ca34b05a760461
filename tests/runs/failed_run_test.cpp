// Runs that must not end as a success, and input that deserves a word.
#include <gtest/gtest.h>

#include "channel_grids.h"
#include "datafile/plain_hdf5.h"
#include "support/program_run.h"

namespace kor {
namespace {

class ChannelAtRest : public testing::Test {
  protected:
    program_run run(const std::string& cards, double depth = 2.0, const std::string& before = "") {
        channel.write(folder, [=](double) { return depth; });
        folder.write("case.korcards",
                     channel.cards + ("HYDRO_TIMESTEP 1 min\n" + cards) + "END_PARAMETERS\n");
        return run_kor(folder, "case.korcards", "", before);
    }
    static bool says(const program_run& result, const std::string& text) {
        return result.console.find(text) != std::string::npos;
    }

    const temp_folder folder;
    const channel_grid& channel = channel_grids()[1];
};

TEST_F(ChannelAtRest, WithoutADurationStopsAndKeepsEarlierResults) {
    for (const std::string duration : {"", "DURATION_RUN -1\n"}) {
        folder.write("case_sol.h5", "earlier results");
        const program_run result = run(duration);
        EXPECT_EQ(result.status, 1);
        EXPECT_TRUE(says(result, "Card: DURATION_RUN")) << result.console;
        EXPECT_EQ(read_text_file(folder.file("case_sol.h5")), "earlier results");
    }
}

TEST_F(ChannelAtRest, GoesOnWhenTheDiskIsFullButEndsAsAFailure) {
    // No file may grow beyond 100 kB: the first few steps of the solution fit.
    const program_run result = run("DURATION_RUN 100 min\nTIME_LIST_1 1 0 100 1 min\nWSE_OUT_TIMES_LIST 1\n",
                                   2.0, "ulimit -f 200; ");
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(says(result, "Cause: No room on the disk")) << result.console;
    const std::size_t end = result.console.find("END OF SIMULATION");
    ASSERT_NE(end, std::string::npos) << result.console;
    EXPECT_NE(result.console.find("ERROR: Results are missing", end), std::string::npos);
    const auto times = plain_file_values(folder.file("case_sol.h5"), "Simulation/Water_Elevation/Times");
    EXPECT_GT(times.size(), 0u);
    EXPECT_LT(times.size(), 101u);
}

TEST_F(ChannelAtRest, EndsAsAFailureWhenAResultIsNoNumber) {
    const program_run result =
        run("DURATION_RUN 2 min\nTIME_LIST_1 1 0 2 1 min\nVEL_OUT_TIMES_LIST 1\n"
            "NORM_BED_ROUGH_OUTPUT ON\nROUGHNESS_VALUE 1e38 km\n");
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(says(result, "are no numbers:\n  File: case_sol.h5, dataset Norm_Rough\n")) << result.console;
}

TEST_F(ChannelAtRest, StopsAtAFrictionThatIsMissingOrOfAnotherGrid) {
    const std::string cards = "DURATION_RUN 0\nMANNINGS_N_DATASET fields.h5 \"Fields/Manning\"\n";
    channel.write(folder, [](double) { return 2.0; });
    channel.write_field(folder, "Manning", [](double s) { return s > 1400.0 ? -999.0 : 0.02; });
    const program_run missing = run(cards);
    EXPECT_EQ(missing.status, 1);
    EXPECT_TRUE(says(missing, "Path: Fields/Manning\n  Cell: 15\n")) << missing.console;

    const channel_grid& mesh = channel_grids()[2];
    mesh.write(folder, [](double) { return 2.0; });
    mesh.write_field(folder, "Manning", [](double) { return 0.02; });
    const program_run larger = run(cards);
    EXPECT_EQ(larger.status, 1);
    EXPECT_TRUE(says(larger, "The dataset has 64 values, the grid 60 cells")) << larger.console;
}

TEST_F(ChannelAtRest, WarnsOfADryGridAndOfOutputWithoutTimes) {
    const program_run sound = run("DURATION_RUN 0\nMANNINGS_N_CONSTANT 0.02\n");
    EXPECT_FALSE(says(sound, "WARNING")) << sound.console;
    EXPECT_TRUE(says(sound, "Grid File:                    case.tel\n")) << sound.console;
    EXPECT_TRUE(says(run("DURATION_RUN 0\n", -2.0), "WARNING: No cell of the grid is wet"));
    EXPECT_TRUE(says(run("DURATION_RUN 0\nVEL_OUT_TIMES_LIST 2\n"), "is written\n  Group: VEL\n"));
}

TEST_F(ChannelAtRest, ReadsTextFilesThatBeginWithAByteOrderMark) {
    folder.write("marked.bid",
                 "\xEF\xBB\xBF"
                 "1 string\n3 cells\n15 45 60\n");
    const program_run result =
        run("DURATION_RUN 1 min\nTIME_LIST_1 1 0 1 1 min\nWSE_OUT_TIMES_LIST 1\n" +
            boundary_cards("CELLSTRING marked.bid 1", "WSE_BEGIN\nVALUE 0.1\nWSE_END"));
    EXPECT_EQ(result.status, 0) << result.console;
}

}  // namespace
}  // namespace kor
