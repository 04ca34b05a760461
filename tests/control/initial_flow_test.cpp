#include <gtest/gtest.h>

#include <cmath>

#include "state/grid_def.h"
#include "support/flow_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// Dummy cells repeat their cell's bed, so a plane bends at the boundary.
bool lies_inside(int i, int rings) {
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int n = grid.cell2cell(k, i);
        if (n > grid.ncells || (rings > 1 && !lies_inside(n, rings - 1))) return false;
    }
    return true;
}

TEST(InitialFlow, BedSlopeIsExactWhereCellSizesChange) {
    make_telescoping_grid(15, 15, {.depth = [](double x, double y) { return 5.0 + 0.01 * x - 0.02 * y; }});
    flow_run run(1.0f);
    run.start([](double, double) { return 0.0; });
    int joint = 0;
    for (int i : grid.joint_cells) {
        if (!lies_inside(i, 2)) continue;
        ++joint;
        EXPECT_NEAR(grid.dzbx(i), -0.01f, 1e-5f) << i;
        EXPECT_NEAR(grid.dzby(i), 0.02f, 1e-5f) << i;
    }
    EXPECT_GT(joint, 20);
}

}  // namespace
}  // namespace kor
