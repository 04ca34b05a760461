// Which cells are wet: small maps before and after.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "boundary/boundary.h"
#include "flow/flow.h"
#include "state/boundary_state.h"
#include "state/grid_def.h"
#include "support/flow_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// Rows from north to south. Depths: # land, ~ deep water, and with a drying depth of 0.05 m: s 0.2 m, x 0.07
// m. B is deep water on an open boundary.
using map = std::vector<std::string>;

float depth_of(char cell) {
    switch (cell) {
        case '#':
            return -1.0f;
        case 's':
            return 0.2f;
        case 'x':
            return 0.07f;
        default:
            return 5.0f;
    }
}

void make_grid(const map& cells) {
    const int rows = int(cells.size());
    make_cartesian_grid(
        int(cells[0].size()), rows,
        {.depth = [&](double x, double y) { return depth_of(cells[rows - 1 - int(y)][int(x)]); },
         .cell_size = 1.0,
         .uniform = true});
}

// B cells lie on the western or eastern edge.
void open_boundary(const map& cells) {
    const int columns = int(cells[0].size()), rows = int(cells.size());
    for (int i = 1; i <= grid.ncells; ++i) {
        if (cells[rows - grid.cell_j(i)][grid.cell_i(i) - 1] != 'B') continue;
        bnd_cellstring_rec string;
        string.ncells = 1;
        string.cells.alloc(1, i);
        string.faces.alloc(1, grid.cell_i(i) == columns ? int(side_east) : int(side_west));
        bnd.cellstrings.push_back(string);
    }
    find_walls();
}

// The map with every dry cell as land.
map wet_cells(const map& cells) {
    map result = cells;
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) == 0) result[int(cells.size()) - grid.cell_j(i)][grid.cell_i(i) - 1] = '#';
    return result;
}

struct wet_dry_case {
    const char* name;
    bool narrow_channels, water_ponding;
    map before, after;
};

const wet_dry_case cases[] = {
    {"a dead end dries cell by cell, whatever its depth",
     false,
     true,
     {"#######", "~~~~~~#", "~~#####", "~~#####"},
     {"#######", "~~#####", "~~#####", "~~#####"}},
    {"narrow channels keep dead ends and pairs, but not single cells",
     true,
     true,
     {"#######", "~~~~~~#", "#######", "~~#~###"},
     {"#######", "~~~~~~#", "#######", "~~#####"}},
    {"a strip one cell wide needs 0.25 m, along either axis",
     false,
     true,
     {"~~~~~~~", "~~###~~", "~~sss~~", "~~###~~", "~~~~~~~", "~~~~~~~"},
     {"~~~~~~~", "~~###~~", "~~###~~", "~~###~~", "~~~~~~~", "~~~~~~~"}},
    {"a strip one cell wide across the other axis",
     false,
     true,
     {"~~~~~~~", "~~#s#~~", "~~#s#~~", "~~#s#~~", "~~~~~~~", "~~~~~~~"},
     {"~~~~~~~", "~~###~~", "~~###~~", "~~###~~", "~~~~~~~", "~~~~~~~"}},
    {"a deep one stays",
     false,
     true,
     {"~~~~~~~", "~~###~~", "~~~~~~~", "~~###~~", "~~~~~~~"},
     {"~~~~~~~", "~~###~~", "~~~~~~~", "~~###~~", "~~~~~~~"}},
    {"a strip two cells wide needs 0.1 m",
     false,
     true,
     {"~~~~~~~~~", "~~###s#~~", "~~xxxs#~~", "~~xxxss~~", "~~###ss~~", "~~~~~~~~~"},
     {"~~~~~~~~~", "~~#####~~", "~~#####~~", "~~###ss~~", "~~###ss~~", "~~~~~~~~~"}},
    {"ponds dry, water with an open boundary stays",
     false,
     false,
     {"BB##~~~", "B~##~~~", "B~##~~~", "B~#####"},
     {"BB#####", "B~#####", "B~#####", "B~#####"}},
    {"behind a dry boundary everything is a pond",
     false,
     false,
     {"##~~~", "##~~~", "##~~~"},
     {"#####", "#####", "#####"}},
    {"ponding keeps them", false, true, {"~~##~~~", "~~##~~~", "~~##~~~"}, {"~~##~~~", "~~##~~~", "~~##~~~"}},
};

TEST(WetDry, DriesWhatCannotCarryFlow) {
    for (const wet_dry_case& c : cases) {
        make_grid(c.before);
        flow_run run(10.0f);
        flow.narrow_channels = c.narrow_channels;
        flow.water_ponding = true;
        run.start([](double, double) { return 0.0; });
        open_boundary(c.before);
        flow.water_ponding = c.water_ponding;
        flow.flux.fill(1.0f);
        flow.visk.fill(1.0f);
        timing.time_sec_dp = timing.time_start + 10.0;  // at the start the set-up reports
        flow_wetdry();
        EXPECT_EQ(wet_cells(c.before), c.after) << c.name;
        const bool is_all_dry = std::ranges::all_of(
            c.after, [](const std::string& row) { return row.find_first_not_of('#') == row.npos; });
        EXPECT_EQ(flow.cut_off_reported, is_all_dry) << c.name;
        for (int i = 1; i <= grid.ncells; ++i) {
            for (int k = 1; k <= 4; ++k) {
                const float open = flow.iwet(i) * flow.iwet(grid.cell2cell(k, i)) == 1;
                ASSERT_EQ(flow.flux(k, i), open) << c.name;
                ASSERT_EQ(flow.visk(k, i), open) << c.name;
            }
        }
    }
}

TEST(WetDry, ANewWetCellStartsWithItsNeighboursVelocity) {
    make_grid({"~~~~~", "~~#~~", "~~~~~", "~~#~~", "~~~~~"});
    flow_run run(10.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 0.0; });
    const int middle = 13;
    ASSERT_EQ(grid.cell_i(middle) * 10 + grid.cell_j(middle), 33);
    flow.iwet1(middle) = 0;
    for (int side : {side_east, side_west}) flow.u(grid.cell2cell(side, middle)) = 1.0f;
    flow_wetdry();
    EXPECT_FLOAT_EQ(flow.u(middle), 0.8f);
}

TEST(WetDry, TheVariantChangesOnlyTheFacesThatHaveTurned) {
    const map cells = {"~~~~~", "~~#~~", "B~~~~", "~~#~~", "~~~~~"};
    make_grid(cells);
    flow_run run(10.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 0.0; });
    open_boundary(cells);
    const int boundary = 11, west = 12, middle = 13, east = 14, bank = 18;
    const int dummy = grid.cell2cell(side_west, boundary);
    grid.zb(dummy) = 1.0f;
    flow.iwet1(middle) = 0;
    flow.iwet1(bank) = 1;
    flow.u(west) = flow.u(east) = 1.0f;
    flow.vis.fill(2.0f);
    flow.hk.fill(5.0f);
    flow.flux.fill(7.0f);
    flow_wetdry0();
    EXPECT_EQ(flow.iwet(dummy), 1);
    EXPECT_FLOAT_EQ(flow.flux(side_east, middle), 5.0f * (0.8f + 1.0f) / 2.0f);
    EXPECT_FLOAT_EQ(flow.flux(side_west, east), -4.5f);
    EXPECT_FLOAT_EQ(flow.visk(side_west, east), (2.0f + 4.0f) / 2.0f);
    EXPECT_EQ(flow.flux(side_north, bank), 0.0f);
    EXPECT_EQ(flow.flux(side_west, 1), 7.0f);  // a wall, as before
}

TEST(WetDry, TheDepthDecidesFirst) {
    make_grid({"~~~", "~~~", "~~~"});
    flow_run run(10.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 0.0; });
    const float depths[] = {1.0f, 0.0501f, 0.0499f, -2.0f};
    for (int i = 1; i <= 4; ++i) grid.zb(i) = -depths[i - 1];
    flow.narrow_channels = true;  // or the shallow cells dry as strips
    flow_wetdry();
    for (int i = 1; i <= 4; ++i) {
        EXPECT_EQ(flow.iwet(i), depths[i - 1] > 0.05f);
        EXPECT_EQ(flow.h(i), std::max(depths[i - 1], 0.05f));
    }
    grid.zb(3) = -1.0f;
    flow_wetdry();
    EXPECT_EQ(flow.iwet(3), 1);
}

}  // namespace
}  // namespace kor
