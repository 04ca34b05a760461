// Whole runs on every kind of grid: a river flows down a sloping channel at the depth and speed that its
// friction law gives.
#include <gtest/gtest.h>

#include <cmath>

#include "step_lines.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

constexpr double slope = 0.0005, depth = 2.0, drag = 0.005, length = 1500.0, width = 300.0;

// The bed falls along the channel and lies 2 m deep at its lower end.
test_grid_options channel(bool along_y) {
    return {.depth = [=](double x, double y) { return depth - slope * (length - (along_y ? y : x)); },
            .cell_size = 100.0,
            .uniform = true};
}

struct channel_case {
    const char *name, *cards, *upper, *lower;
    std::function<void(const temp_folder&)> write;
};

TEST(ChannelRun, ReachesTheDepthAndSpeedOfItsFriction) {
    const channel_case cases[] = {
        {"Cartesian",
         "GRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
         "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\n",
         "CELLSTRING ends.bid 1", "CELLSTRING ends.bid 2",
         [](const temp_folder& folder) {
             write_cartesian_grid(folder.file("case_grid.h5"), 15, 3, channel(false));
             folder.write("ends.bid", "2 strings\n3 cells\n1 16 31\n3 cells\n15 30 45\n");
         }},
        {"telescoping", "TELESCOPING case.tel\n", "CELLSTRING ends.bid 1", "CELLSTRING ends.bid 2",
         [](const temp_folder& folder) {
             folder.write("case.tel", telescoping_grid_text(15, 3, channel(false)));
             folder.write("ends.bid", "2 strings\n3 cells\n1 16 46\n3 cells\n15 45 60\n");
         }},
        {"mesh", "GRID_FILE case.2dm\n", "NODESTRING case.2dm 1", "NODESTRING case.2dm 2",
         [](const temp_folder& folder) { folder.write("case.2dm", mesh_grid_text(3, 15, channel(true))); }},
    };
    const double speed = std::sqrt(9.81 * depth * slope / drag);
    for (const channel_case& c : cases) {
        const temp_folder folder;
        c.write(folder);
        const auto boundary = [](const std::string& string, const std::string& forcing) {
            return "BOUNDARY_BEGIN\n" + string + "\n" + forcing + "BOUNDARY_END\n";
        };
        folder.write("case.korcards",
                     c.cards +
                         std::string("HYDRO_TIMESTEP 2 min\nDURATION_RUN 4\nDURATION_RAMP 1 hrs\n"
                                     "USE_WALL_FRICTION_TERMS OFF\nWATER_BALANCE ON\n"
                                     "BOTTOM_FRICTION_COEF_CONSTANT 0.005\n") +
                         boundary(c.upper, "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(speed * depth * width) +
                                               " \"m^3/s\"\nFLUX_END\n") +
                         boundary(c.lower, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END\n") + "END_PARAMETERS\n");
        const program_run result = run_kor(folder, "case.korcards");
        ASSERT_EQ(result.status, 0) << result.console;
        const step_line last = step_lines(result.console).back();
        const bool mesh = c.name == std::string("mesh");
        EXPECT_NEAR(mesh ? last.v : last.u, speed, 0.02 * speed) << c.name;
        // Triangles in the corners of a mesh let the flow turn a little at both ends.
        EXPECT_NEAR(mesh ? last.u : last.v, 0.0, (mesh ? 0.06 : 0.001) * speed) << c.name;
        EXPECT_NEAR(last.level, slope * (length - 50.0), 0.02 * depth) << c.name;
    }
}

}  // namespace
}  // namespace kor
