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
        {"CALC_SALINITY ON\n", "CALC_SALINITY ON"},
        {"WEIR_BEGIN\n", "WEIR_BEGIN"},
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
