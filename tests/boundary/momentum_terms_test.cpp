// The boundary terms of the momentum equations. A uniform current through a grid that is open all round must
// solve the equations as it is, whatever the kind of its boundaries.
#include <gtest/gtest.h>

#include <array>

#include "boundary/boundary.h"
#include "boundary/boundary_terms.h"
#include "numerics/advection/advection.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "open_basin.h"

namespace kor {
namespace {

constexpr float current_u = 0.6f, current_v = -0.4f;
constexpr face_side sides[] = {side_north, side_east, side_south, side_west};

void uniform_current() {
    fill_basin();
    flow.u.fill(current_u);
    flow.v.fill(current_v);
    flow.visk.fill(1.5f);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            flow.flux(k, i) =
                grid.ds(k, i) * flow.hk(k, i) * (grid.fnx(k, i) * current_u + grid.fny(k, i) * current_v);
}

float coefficient(int i, int k) {
    return adv_upwind(flow.visk(k, i) * flow.hk(k, i) * grid.dsxy(k, i), flow.flux(k, i));
}

void assemble() {
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) flow.acoef(k, i) = coefficient(i, k);
}

float residual(int i, const cell_array<float>& phi, const cell_array<float>& source,
               const cell_array<float>& sink) {
    float sum = source(i) + sink(i) * phi(i);
    for (int k = 1; k <= grid.ncface(i); ++k) sum += flow.acoef(k, i) * (phi(grid.cell2cell(k, i)) - phi(i));
    return sum;
}

void expect_current_is_solution(const char* kind) {
    uniform_current();
    flux_bnd_distrib();
    assemble();
    bound_uv();
    for (int i = 1; i <= grid.ncells; ++i) {
        EXPECT_NEAR(residual(i, flow.u, flow.su, flow.spu), 0.0f, 1e-2f) << kind << i;
        EXPECT_NEAR(residual(i, flow.v, flow.sv, flow.spv), 0.0f, 1e-2f) << kind << i;
    }
}

template <class Record>
void open_all_round(std::vector<Record>& records) {
    make_small_coast();
    for (const face_side side : sides) on_side(records.emplace_back(), side);
}

TEST(MomentumTerms, AUniformCurrentPassesOpenBoundaries) {
    open_all_round(bnd.tidal);
    expect_current_is_solution("tidal");
    open_all_round(bnd.wse);
    expect_current_is_solution("single level");

    open_all_round(bnd.mwsevel);
    for (auto& boundary : bnd.mwsevel) {
        boundary.u_now.fill(current_u);
        boundary.v_now.fill(current_v);
    }
    expect_current_is_solution("level and velocity");

    open_all_round(bnd.flux);
    const float inflow[] = {400 * 10 * -current_v, 300 * 10 * -current_u, 400 * 10 * current_v,
                            300 * 10 * current_u};
    for (int s = 0; s < 4; ++s) {
        const float inwards = inflow[s] > 0.0f ? 0.0f : 180.0f;
        bnd.flux[s].q_now = inflow[s];
        bnd.flux[s].inflow_dir = std::atan2(current_v, current_u) * 57.29578f + inwards;
    }
    expect_current_is_solution("flux");
}

// Behind a given level, a face that draws in more than those beside it brings the mean speed of two on each
// side, and of all within 50 depths. Slower inflow and water that leaves have the speed of their own face.
TEST(MomentumTerms, NoFaceFeedsAJetOfItsOwn) {
    struct {
        float depth;
        std::array<float, 4> through, behind;  // m/s, outwards
    } const cases[] = {
        {0.9f, {-3.0f, 0.0f, 0.0f, 0.0f}, {-1.0f, 0.0f, 0.0f, 0.0f}},
        {5.9f, {-3.0f, 0.0f, 0.0f, 0.0f}, {-1.0f, 0.0f, 0.0f, 0.0f}},
        {6.1f, {-3.0f, 0.0f, 0.0f, 0.0f}, {-0.75f, 0.0f, 0.0f, 0.0f}},
        {5.0f, {-0.2f, -0.4f, -0.2f, -0.2f}, {-0.2f, -0.25f, -0.2f, -0.2f}},
        {5.0f, {1.0f, -1.0f, 1.0f, 0.5f}, {1.0f, 0.0f, 1.0f, 0.5f}},
    };
    make_small_coast();
    const auto& boundary = on_side(bnd.wse.emplace_back(), side_south);
    fill_basin();
    for (const auto& [depth, through, behind] : cases) {
        flow.hk.fill(depth);
        for_each_face(boundary,
                      [&](int j, int i, int k, int) { flow.flux(k, i) = 100 * depth * through[j - 1]; });
        for (const auto apply : {bound_uv_wse, bound_uv_wse_damp}) {
            apply(boundary);
            for_each_face(boundary,
                          [&](int j, int, int, int g) { EXPECT_NEAR(flow.v(g), -behind[j - 1], 1e-6f); });
        }
    }
}

// Nor does it take the speed of the faces round a corner.
TEST(MomentumTerms, InflowKeepsItsSpeedBesideACorner) {
    const temp_folder folder;
    make_small_coast();
    auto& sea =
        on_string(bnd.wse.emplace_back(), write_strings(folder, {{1, 2, 3, 4, 8, 12, 11, 10, 9, 5, 1}}), 1);
    bound_init();
    uniform_current();
    bound_uv_wse(sea);
    for_each_face(sea, [](int, int, int, int g) {
        EXPECT_NEAR(flow.u(g), current_u, 1e-6f);
        EXPECT_NEAR(flow.v(g), current_v, 1e-6f);
    });
}

// With damping, the water that enters through a single level moves as the forces in the cell want.
TEST(MomentumTerms, DampedInflowBalancesTheForces) {
    make_small_coast();
    const auto& boundary = on_side(bnd.wse.emplace_back(), side_west);
    uniform_current();
    const int i = boundary.cells(2), g = grid.cell2cell(boundary.faces(2), i);
    flow.dpx.fill(-1e-4f);
    flow.fcor.fill(1e-4f);
    flow.uv.fill(0.5f);
    bnd.vel_damping = 0.01f;
    interp_face_weights();
    der_init();
    bound_uv();
    EXPECT_NEAR(flow.u(g), 10.0f * (1e-4f * current_v + 1e-4f) / (0.02f * 0.5f + 0.01f), 1e-6f);
    EXPECT_FLOAT_EQ(flow.v(g), current_v);

    for (float& flux : flow.flux) flux = -flux;  // now the water leaves
    bound_uv();
    EXPECT_FLOAT_EQ(flow.u(g), -current_u);
}

TEST(MomentumTerms, CrossShoreBoundariesGiveTheVelocityOfInflowOnly) {
    make_small_coast();
    auto& boundary = on_side(bnd.xshore.emplace_back(), side_south);
    uniform_current();
    wind.wind_curve_on = true;
    wind.windstry_curve = 0.004f;
    timing.flow_iter = 1;  // sweeps enough for the balance 0.02 v sqrt(u^2 + v^2) = 0.004
    const int i = boundary.cells(2), k = boundary.faces(2), g = grid.cell2cell(k, i);
    flow.v(i) = 0.1f;  // here the water comes in
    flow.flux(k, i) = -100.0f;
    choose_xshore_directions(boundary);
    const float half_u2 = 0.5f * current_u * current_u;
    const float velocity = std::sqrt(std::hypot(half_u2, 0.004f / 0.02f) - half_u2), a = coefficient(i, k);
    assemble();
    bound_uv();
    EXPECT_NEAR(flow.v(g), velocity, 1e-6f);
    EXPECT_FLOAT_EQ(flow.u(g), current_u);
    EXPECT_NEAR(flow.sv(i), a * velocity, 1e-4f);
    EXPECT_EQ(flow.su(i), 0.0f);
    EXPECT_EQ(flow.spv(i), -a);
    EXPECT_EQ(flow.spu(i), 0.0f);
    EXPECT_EQ(flow.acoef(k, i), 0.0f);

    const int next = boundary.cells(3);  // there the water leaves
    EXPECT_GT(flow.flux(boundary.faces(3), next), 0.0f);
    EXPECT_EQ(flow.sv(next), 0.0f);
    EXPECT_FLOAT_EQ(flow.v(grid.cell2cell(boundary.faces(3), next)), current_v);
}

TEST(MomentumTerms, DryCellsStandStillAndWallsRetardTheFlowAlongThem) {
    make_small_coast();
    uniform_current();
    fric.wall_friction = true;
    flow.iwet(6) = 0;  // the second cell of the middle row
    assemble();
    bound_uv();
    EXPECT_EQ(flow.u(6), 0.0f);
    EXPECT_EQ(flow.su(6), 0.0f);
    EXPECT_EQ(flow.spu(6), -1.0f);
    const float cd = std::pow(0.4f / std::log(50.0f / 0.02f), 2.0f);
    EXPECT_NEAR(flow.spu(2), -cd * current_u * 1000.0f, 1e-4f);  // below it
    EXPECT_EQ(flow.spv(2), 0.0f);
    EXPECT_NEAR(flow.spv(7), -cd * -current_v * 1000.0f, 1e-4f);  // beside it
    EXPECT_EQ(flow.spu(7), 0.0f);
}

}  // namespace
}  // namespace kor
