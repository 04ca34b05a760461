// What the initialisation derives for each kind of boundary.
#include <gtest/gtest.h>

#include "boundary/setup/boundary_setup.h"
#include "small_coast.h"
#include "state/flow_state.h"
#include "support/fatal_message.h"
#include "support/take_cards.h"

namespace kor {
namespace {

const std::vector<std::vector<int>> sides = {{12, 11, 10, 9}, {4, 8, 12}, {1, 2, 3, 4}, {1, 5, 9}, {3, 4}};

TEST(BoundarySetup, DischargesGoThroughTheWholeBoundary) {
    const temp_folder folder;
    make_small_coast();
    const float factors[] = {4.0f, 1.0f, 0.028316848f, 4 * 0.028316848f};
    for (int units = 0; units < 4; ++units) {
        auto& boundary = on_string(bnd.flux.emplace_back(), write_strings(folder, sides), 3);
        boundary.flux_kind = flux_constant;
        boundary.q_const = 10.0f;
        boundary.units = units;
    }
    bound_init();
    for (int units = 0; units < 4; ++units)
        EXPECT_FLOAT_EQ(bnd.flux[units].q_const, 10.0f * factors[units]) << units;
}

TEST(BoundarySetup, DischargesFlowStraightIn) {
    const temp_folder folder;
    make_small_coast();
    const float directions[] = {270.0f, 180.0f, 90.0f, 0.0f};  // through the north, east, south, west side
    for (int side = 1; side <= 4; ++side)
        on_string(bnd.flux.emplace_back(), write_strings(folder, sides), side).flux_kind = flux_constant;
    on_string(bnd.flux.emplace_back(), write_strings(folder, sides), 1).flux_kind = flux_constant;
    bnd.flux.back().inflow_dir = 30.0f;
    bound_init();
    for (int side = 1; side <= 4; ++side) EXPECT_EQ(bnd.flux[side - 1].inflow_dir, directions[side - 1]);
    EXPECT_EQ(bnd.flux.back().inflow_dir, 30.0f);

    make_mesh_grid(5, 4);
    bound_default();
    on_string(bnd.flux.emplace_back(), "any.2dm", 1, 2).flux_kind = flux_constant;
    bound_init();
    EXPECT_NEAR(*bnd.flux[0].inflow_dir, 90.0f - 360.0f, 1e-3f);
}

TEST(BoundarySetup, LevelsSlopeFromTheMiddleCell) {
    const temp_folder folder;
    make_small_coast();
    auto& level = on_string(bnd.wse.emplace_back(), write_strings(folder, sides), 3);
    level.grad_x = 0.001f;
    level.grad_y = 7.0f;  // across the string, which runs along x
    auto& short_level = on_string(bnd.wse.emplace_back(), write_strings(folder, sides), 5);
    bound_init();
    const float expected[] = {-0.1f, 0.0f, 0.1f, 0.2f};  // cells 100 m wide, the second is the middle one
    for (int j = 1; j <= 4; ++j) EXPECT_NEAR(bnd.wse[0].wse_base(j), expected[j - 1], 1e-6f);
    EXPECT_EQ(bnd.wse[0].wse_corr.extent(), 4);
    EXPECT_FALSE(short_level.fcorr);  // two cells are too few for a correction along them
    EXPECT_TRUE(bnd.wse[1].wse_corr.empty());
    EXPECT_EQ(bnd.wse[1].wse_now.extent(), 2);
}

TEST(BoundarySetup, TidesReachTheCellsOneAfterTheOther) {
    const temp_folder folder;
    const auto tide_on_south_side = [&](float offset) -> bnd_tidal_rec& {
        make_small_coast();  // 10 m deep
        auto& tide = on_string(bnd.tidal.emplace_back(), write_strings(folder, sides), 3);
        tide.ncons = 1;
        tide.speed.alloc(1, 0.50586f);
        tide.inc_dir = 0.0f;
        tide.offset = offset;
        bound_init();
        return tide;
    };
    // 100 m at the speed of a long wave, sqrt(98.1) m/s
    EXPECT_NEAR(tide_on_south_side(0.0f).cell_phase(3, 1), 0.001419f, 1e-6f);
    EXPECT_NEAR(bnd.tidal[0].cell_phase(1, 1), -0.001419f, 1e-6f);
    EXPECT_FALSE(bnd.tidal[0].tidal);                              // no nodal factors: plain harmonics
    EXPECT_EQ(tide_on_south_side(-20.0f).cell_phase(3, 1), 0.0f);  // a bed above the water has no wave speed
}

TEST(BoundarySetup, CrossShoreStringsStartAtSea) {
    const temp_folder folder;
    make_small_coast();
    on_string(bnd.xshore.emplace_back(), write_strings(folder, sides), 3);
    grid.zb(1) = -5.0f;
    bound_init();
    EXPECT_EQ(bnd.xshore[0].cells(1), 4);
    EXPECT_EQ(bnd.xshore[0].cells(4), 1);

    // A given level tells where the sea is, whatever a bed as good as even says.
    make_small_coast();
    on_string(bnd.xshore.emplace_back(), write_strings(folder, sides), 2);
    on_string(bnd.wse.emplace_back(), write_strings(folder, sides), 1);
    grid.zb(4) = -10.01f;
    bound_init();
    EXPECT_EQ(bnd.xshore[0].cells(1), 12);
    EXPECT_EQ(bnd.xshore[0].cells(3), 4);
    EXPECT_EQ(bnd.cellstrings[1].cells(1), 12);

    make_mesh_grid(3, 2);
    EXPECT_EQ(fatal_message(bound_init).substr(0, 45), "Cross-shore boundary condition not supported\n");
}

TEST(BoundarySetup, AStartInAnotherYearBehindTheTideIsReported) {
    const temp_folder folder;
    const std::string string = " '" + write_strings(folder, sides) + "' 3\n";
    const std::string constituents =
        "TIDAL_CELLSTRING" + string +
        "TIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_M2 1 40\nTIDAL_CONSTITUENTS_END\n";
    const std::string harmonics =
        "HARMONIC_CELLSTRING" + string + "HARMONIC_BEGIN\nM2 29 1 40\nHARMONIC_END\n";
    const struct {
        std::string cards;
        int year;
        bool reported;
    } cases[] = {
        {constituents, 2021, true},
        {constituents, 2014, false},
        {constituents + "TIDAL_CORRECTIONS OFF\n", 2021, false},
        {harmonics, 2021, false},
    };
    for (const auto& c : cases) {
        make_small_coast();
        timing.start_date[0] = 2014;
        take_cards(bound_cards, c.cards);
        timing.start_date[0] = c.year;
        testing::internal::CaptureStdout();
        bound_init();
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(console.find("arguments of 2014") != console.npos, c.reported) << c.cards << console;
    }
    timing = {};
}

TEST(BoundarySetup, TidesWithoutTheirOtherHalf) {
    const temp_folder folder;
    make_small_coast();
    on_string(bnd.tidal.emplace_back(), write_strings(folder, sides), 3);
    bnd.tidal.emplace_back();  // a table alone
    bnd.tidal_block_pending = 2;
    bound_init();
    EXPECT_EQ(bnd.tidal.size(), 1u);
    EXPECT_EQ(bnd.cellstrings.size(), 1u);

    bnd.tidal_string_pending = 1;
    EXPECT_EQ(fatal_message(bound_init).substr(0, 42), "Missing tidal constituents for cell string");
}

}  // namespace
}  // namespace kor
