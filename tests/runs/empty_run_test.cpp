// Whole runs of the program: from the card file to the end summary.
#include <gtest/gtest.h>

#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

constexpr const char* frame = R"(! A comment
   !Another
#and a third
KOR_VERSION 4.1
GRID_FILE case_grid.h5
BATHYMETRY_DATASET case_grid.h5 "TestGrid/Datasets/Depth"
GRID_CELL_TYPES "TestGrid/PROPERTIES/CellTypes"
)";

int count(const std::string& text, const std::string& part) {
    int n = 0;
    for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; at += part.size()) ++n;
    return n;
}

}  // namespace

TEST(EmptyRun, ReadsItsCardsAndRunsTheClockToTheEnd) {
    const temp_folder folder;
    write_cartesian_grid(folder.file("case_grid.h5"), 6, 5);
    folder.write("case.korcards", std::string(frame) +
                                      "HYDRO_TIMESTEP 10 min\nDURATION_RUN 7 days\nNUM_THREADS 2\n"
                                      "MISSPELT_CARD 3\nDEBUG_MODE ON\nWATER_PONDING maybe\n"
                                      "DIAGNOSTIC_FILE second.txt\nLATE_CARD\nEND_PARAMETERS\nNOT_READ\n");
    const program_run result = run_kor(folder, "case.korcards");
    EXPECT_EQ(result.status, 0) << result.console;
    // Before the card DIAGNOSTIC_FILE the log is the one that the banner started.
    const std::string first_log = read_text_file(folder.file("KOR_DIAG.txt"));
    const std::string second_log = read_text_file(folder.file("second.txt"));
    EXPECT_EQ(count(first_log, "Version  4.10.44 RELEASE"), 1);
    EXPECT_EQ(count(first_log, " MISSPELT_CARD not found\n"), 1);
    EXPECT_EQ(count(first_log, "WATER_PONDING"), 1);
    EXPECT_EQ(count(second_log, " LATE_CARD not found\n"), 1);
    EXPECT_EQ(count(second_log, "Debug Mode:                     ON"), 1);
    EXPECT_EQ(count(second_log, "END OF SIMULATION"), 1);
    EXPECT_EQ(count(result.console, "NOT_READ"), 0);
    EXPECT_EQ(count(result.console, " not found"), 2);
    // 1008 steps: a report at step 11 and at every 20th
    EXPECT_EQ(count(second_log, "Computational Speed: "), 1 + 50 + 1);
    EXPECT_EQ(count(second_log, "Speed: *"), 0);
}

TEST(EmptyRun, EndsWithTheFirstStepThatReachesItsEnd) {
    const std::pair<const char*, int> cases[] = {
        {"DURATION_RUN 1 min\n", 12},
        {"DURATION_RUN 61 s\n", 13},
        {"DURATION_RUN 65 s\n", 13},
        {"DURATION_RUN 1 min\nTIME_LIST_1 1 0 1 1 min\nWSE_OUT_TIMES_LIST 1\n", 12},
        {"DURATION_RUN 0\n", 0},
    };
    for (const auto& [cards, steps] : cases) {
        const temp_folder folder;
        folder.write("case.tel", telescoping_grid_text(6, 6));
        folder.write("case.korcards", std::string("HYDRO_TIMESTEP 5\n") + cards);
        const program_run result = run_kor(folder, "case.korcards");
        EXPECT_EQ(result.status, 0) << result.console;
        EXPECT_EQ(count(result.console, "ntime="), steps) << cards;
    }
}

TEST(EmptyRun, AsksForItsFilesWithoutArguments) {
    const temp_folder folder;
    folder.write("sub/case.tel", telescoping_grid_text(6, 6));  // takes the place of the Cartesian grid
    folder.write("sub/case.korcards", "HYDRO_TIMESTEP 60\nDURATION_RUN 0.1\n");
    const program_run result = run_kor(folder, "", "sub/case.korcards\n0\n");
    EXPECT_EQ(result.status, 0) << result.console;
    const std::string rule = " " + std::string(58, '*') + "\n";
    const std::string banner = "\n" + rule +
                               "           KOR2D, Version  4.10.44 RELEASE\n"
                               "               Last updated - 05/20/2014\n\n" +
                               rule + "\n";
    EXPECT_TRUE(
        result.console.starts_with(" Type name of KOR-Flow Card File or \n"
                                   " KOR-Wave Sim File and Press <RETURN>\n"
                                   " Type name of KOR-Wave Sim File\n"
                                   " or type 0 for none and Press <RETURN>\n" +
                                   banner))
        << result.console;
    EXPECT_TRUE(read_text_file(folder.file("sub/KOR_DIAG.txt")).starts_with(banner));
}

TEST(EmptyRun, SeesTheRightLinesOfItsCardFile) {
    const auto console = [](const std::string& cards) {
        const temp_folder folder;
        folder.write("case.tel", telescoping_grid_text(6, 6));
        folder.write("case.korcards", "HYDRO_TIMESTEP 60\nDURATION_RUN 0.1\n" + cards);
        const program_run result = run_kor(folder, "case.korcards");
        EXPECT_EQ(result.status, 0) << result.console;
        return result.console;
    };
    EXPECT_EQ(count(console("END_PARAMETERS\nKOR_VERSION 3.75\n"), "Input Version:                  3.75"),
              1);
    EXPECT_EQ(count(console("UNKNOWN\n/ no card\n, nor this\n"), " not found"), 1);
    EXPECT_EQ(count(console("DEBUG_MODE ON\nDIAGNOSTIC_MODE OFF\nDIAGNOSTIC_LEVEL high\n"), "Debug Mode"), 0);
    // Switches that say OFF are known cards too.
    EXPECT_EQ(count(console("CALC_SEDIMENT_TRANSPORT OFF\nCALC_SALINITY OFF\nROLLER OFF\n"), " not found"),
              0);

    std::string filler;  // comments count among the thousand lines, empty lines do not
    for (int line = 3; line < 1000; ++line) filler += "! remark\n\n";
    const std::string long_file = console(filler + "LINE_1000\nLINE_1001\n");
    EXPECT_EQ(count(long_file, "LINE_1000 not found"), 1);
    EXPECT_EQ(count(long_file, "LINE_1001"), 0);
}

TEST(EmptyRun, LeavesEarlierResultsWhenItsWavesAreMissing) {
    const temp_folder folder;
    copy_example(folder, "flume");
    folder.write("flume.korcards",
                 "WAVE_SIM_FILE waves.sim\n" + read_text_file(folder.file("flume.korcards")));
    folder.write("flume_wse.h5", "earlier results");
    const program_run result = run_kor(folder, "flume.korcards");
    EXPECT_EQ(result.status, 1);
    EXPECT_EQ(count(result.console, "ERROR: Could not find wave simulation file:"), 1) << result.console;
    EXPECT_EQ(read_text_file(folder.file("flume_wse.h5")), "earlier results");
}

TEST(EmptyRun, EndsWithAMessageAndStatusOneWhenItCannotGoOn) {
    const struct {
        const char *cards, *message;
    } cases[] = {
        {"DURATION_RUN 1\n", "Invalid time step:"},
        {"HYDRO_TIMESTEP 0\n", "Invalid time step:"},
        {"HYDRO_TIMESTEP ten\n", "HYDRO_TIMESTEP ten"},
        {"HYDRO_TIMESTEP 10 parsec\n", "parsec"},
        {"STARTING_DATE_TIME tomorrow\n", "Could not read date:"},
        {"GRID_FILE nowhere.h5\n", "nowhere.h5"},
        {"HYDRO_TIMESTEP 9\nDURATION_RUN 1\nSOLUTION_SCHEME EXPLICIT\n", "SOLUTION_SCHEME EXPLICIT"},
        {"HYDRO_TIMESTEP 9\nDURATION_RUN 1\nSOLUTION_SCHEME SEMI\n", "SOLUTION_SCHEME SEMI-IMPLICIT"},
        {"HYDRO_TIMESTEP 9\nDURATION_RUN 1\nMATRIX_SOLVER ADI\n", "MATRIX_SOLVER ADI"},
        {"WAVE_SIM_FILE bay.sim\n", "Could not find wave simulation file:"},
        {"HYDRO_TIMESTEP 9\nDURATION_RUN 1\nWAVE_HEIGHT_DATASET bay.h5 Height\n", "Path: Height"},
    };
    for (const auto& c : cases) {
        const temp_folder folder;
        write_cartesian_grid(folder.file("case_grid.h5"), 3, 3);
        folder.write("case.korcards", std::string(frame) + c.cards);
        const program_run result = run_kor(folder, "case.korcards");
        EXPECT_EQ(result.status, 1) << c.cards << result.console;
        EXPECT_EQ(count(result.console, "ERROR: "), 1) << c.cards;
        EXPECT_NE(result.console.find(c.message), std::string::npos) << c.cards << result.console;
        EXPECT_NE(read_text_file(folder.file("KOR_DIAG.txt")).find(c.message), std::string::npos) << c.cards;
    }
}

}  // namespace kor
