// The boundary terms of the pressure correction, by solving the equation of a small channel.
#include <gtest/gtest.h>

#include "boundary/boundary.h"
#include "boundary/boundary_terms.h"
#include "open_basin.h"

namespace kor {
namespace {

// As the flow step leaves it: no coupling to dry cells, and only open boundaries have water behind them.
void assemble() {
    for (int g = grid.ncells + 1; g <= grid.ncells_total; ++g) flow.iwet(g) = 0;
    for_each_boundary([](int, const bnd_string& boundary) {
        for_each_face(boundary, [](int, int i, int, int g) { flow.iwet(g) = flow.iwet(i); });
    });
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            flow.acoef(k, i) = grid.dsxy(k, i) * float(flow.iwet(i) * flow.iwet(grid.cell2cell(k, i)));
    flow.su.fill(0.0f);
    flow.sp.fill(0.0f);
}

void solve_for(cell_array<float>& phi) {
    for (int sweep = 0; sweep < 500; ++sweep)
        for (int i = 1; i <= grid.ncells; ++i) {
            float sum = flow.su(i), diagonal = -flow.sp(i);
            for (int k = 1; k <= grid.ncface(i); ++k) {
                sum += flow.acoef(k, i) * phi(grid.cell2cell(k, i));
                diagonal += flow.acoef(k, i);
            }
            phi(i) = sum / diagonal;
        }
}

// A channel along x with a level at each end
void channel(float west, float east) {
    make_small_coast();
    bnd.wse.resize(1);
    bnd.mwse.resize(1);
    fill_basin();
    on_side(bnd.wse[0], side_west).wse_now.fill(west);
    on_side(bnd.mwse[0], side_east).wse_now.fill(east);
    bnd.wse[0].fcorr = false;
}

TEST(PressureTerms, LevelsAtBothEndsGiveALinearProfile) {
    channel(1.0f, 0.5f);
    flow.p.fill(0.7f * gravity);
    const int first = grid.cell2cell(bnd.wse[0].faces(1), bnd.wse[0].cells(1));
    const int last = grid.cell2cell(bnd.mwse[0].faces(1), bnd.mwse[0].cells(1));
    const auto level = [&](int i) {
        return 1.0f - 0.5f * (grid.x(i) - grid.x(first)) / (grid.x(last) - grid.x(first));
    };
    assemble();
    bound_pp();
    solve_for(flow.pp);
    for (int i = 1; i <= grid.ncells; ++i)
        EXPECT_NEAR((flow.p(i) + flow.pp(i)) * gravinv, level(i), 1e-5f) << i;

    // The same for the pressure itself
    assemble();
    bound_p();
    solve_for(flow.p);
    for (int i = 1; i <= grid.ncells; ++i) EXPECT_NEAR(flow.p(i) * gravinv, level(i), 1e-5f) << i;
    EXPECT_FLOAT_EQ(flow.h(first), 11.0f);
}

// The bed lies 10 m under the reference level.
TEST(PressureTerms, WaterFallsOutOverABedAboveTheGivenLevel) {
    channel(1.0f, 1.0f);
    const bnd_string& sea = bnd.mwse[0];
    const int i = sea.cells(1), g = grid.cell2cell(sea.faces(1), i);
    flow.p.fill(-7.0f * gravity);  // 3 m deep
    const std::pair<float, float> cases[] = {{-30.0f, -8.0f}, {-8.1f, -8.0f}, {-7.9f, -7.9f}, {0.5f, 0.5f}};
    for (const auto& [given, imposed] : cases) {
        assemble();
        bound_pp_wse(sea, array1<float>(sea.ncells, given));
        EXPECT_NEAR(flow.p(g) + flow.pp(g), gravity * imposed, 1e-3f) << given;
    }
}

TEST(PressureTerms, DryCellsTakeTheLevelOfTheWaterBesideThem) {
    channel(1.0f, 1.0f);
    for (int i : {3, 6, 7, 8}) flow.iwet(i) = 0;
    flow.p.fill(gravity);
    flow.p(7) = 5.0f * gravity;  // on a dry bank; its wet neighbour is cell 11
    assemble();
    bound_pp();
    solve_for(flow.pp);
    for (int i = 1; i <= grid.ncells; ++i) EXPECT_NEAR((flow.p(i) + flow.pp(i)) * gravinv, 1.0f, 1e-5f) << i;
}

TEST(PressureTerms, FluxFacesLetNoCorrectionThrough) {
    channel(1.0f, 1.0f);
    const auto& river = on_side(bnd.flux.emplace_back(), side_south);
    assemble();
    flow.su(2) = 0.25f;
    bound_pp();
    EXPECT_EQ(flow.acoef(river.faces(2), 2), 0.0f);
    EXPECT_EQ(flow.su(2), 0.25f);
    EXPECT_EQ(flow.sp(2), 0.0f);
}

TEST(PressureTerms, CrossShoreLevelsActOnOutflowWithTheWeightOfTheOtherSide) {
    channel(0.2f, 0.2f);
    auto& boundary = on_side(bnd.xshore.emplace_back(), side_south);
    flow.p.fill(0.2f * gravity);
    assemble();
    const int k = boundary.faces(2), g = grid.cell2cell(k, 2);
    flow.acoef(side_north, 2) = 3.0f;
    flow.flux(k, 2) = 10.0f;
    flow.flux(boundary.faces(3), 3) = 0.01f;  // a trickle
    choose_xshore_directions(boundary);
    flow.p(g) = 0.0f;
    bound_pp();
    EXPECT_NEAR(flow.pp(g), 0.2f * gravity, 1e-6f);  // the level of the string's first cell
    EXPECT_NEAR(flow.su(2), 3.0f * 0.2f * gravity, 1e-5f);
    EXPECT_EQ(flow.sp(2), -3.0f);
    for (int j = 1; j <= 4; ++j) EXPECT_EQ(flow.acoef(boundary.faces(j), boundary.cells(j)), 0.0f);
    EXPECT_EQ(flow.su(3), 0.0f);  // no more than a trickle there
}

TEST(PressureTerms, DummyCellsShowTheBoundaryData) {
    channel(1.0f, 0.5f);
    const auto& river = on_side(bnd.flux.emplace_back(), side_south);
    const int i = bnd.wse[0].cells(2), k = bnd.wse[0].faces(2), g = grid.cell2cell(k, i);
    flow.flux(k, i) = -500.0f;
    bound_ghost_fill();
    EXPECT_FLOAT_EQ(flow.eta(g), 1.0f);
    EXPECT_FLOAT_EQ(flow.h(g), 11.0f);
    EXPECT_FLOAT_EQ(flow.u(g), 0.5f);  // 500 m3/s through 100 m by 10 m, inwards
    EXPECT_FLOAT_EQ(flow.eta(grid.cell2cell(river.faces(1), river.cells(1))), 0.0f);
}

}  // namespace
}  // namespace kor
