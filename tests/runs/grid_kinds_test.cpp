// The program reads each kind of grid and prints what it found.
#include <gtest/gtest.h>

#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

struct grid_run {
    const char *name, *cards;
    std::string file, text;  // empty: the Cartesian grid file
    std::vector<const char*> summary;
};

TEST(GridKinds, RunsPrintTheirGrid) {
    const grid_run runs[] = {
        {"cartesian",
         "GRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
         "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\nGRID_ANGLE 30\n",
         "",
         "",
         {"Grid File:                    case_grid.h5", "Orientation:                  330.000 deg",
          "Active cells:                     28", "Telescoping:                  OFF"}},
        {"telescoping",
         "TELESCOPING fine.tel\n",
         "fine.tel",
         telescoping_grid_text(6, 6),
         {"Active cells:                     45", "Telescoping:                  ON",
          "Regular cells:                   26", "Joint cells:                     19"}},
        {"telescoping, without a card of its own",
         "GRID_FILE fine.tel\n",
         "fine.tel",
         telescoping_grid_text(6, 6),
         {"Grid File:                    fine.tel", "Telescoping:                  ON"}},
        {"mesh",
         "GRID_FILE case.2dm\n",
         "case.2dm",
         mesh_grid_text(6, 5, on_the_map()),
         {"Grid File:                    case.2dm", "Active cells:                     45",
          "Telescoping:                  OFF"}},
    };
    for (const grid_run& run : runs) {
        const temp_folder folder;
        if (run.text.empty())
            write_cartesian_grid(folder.file("case_grid.h5"), 6, 5);
        else
            folder.write(run.file, run.text);
        folder.write("case.korcards", std::string(run.cards) +
                                          "HYDRO_TIMESTEP 10 min\nDURATION_RUN 1\n"
                                          "TIME_LIST_1 1 0 1 1\nWSE_OUT_TIMES_LIST 1\nEND_PARAMETERS\n");
        const program_run result = run_kor(folder, "case.korcards");
        EXPECT_EQ(result.status, 0) << run.name << result.console;
        for (const char* line : run.summary)
            EXPECT_NE(result.console.find(line), std::string::npos) << line << result.console;
    }
}

}  // namespace
}  // namespace kor
