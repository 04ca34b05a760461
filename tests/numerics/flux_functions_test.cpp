#include "numerics/advection/flux_functions.h"

#include <gtest/gtest.h>

#include "state/flow_state.h"

namespace kor {
namespace {

TEST(tvd_functions, have_their_values) {
    struct {
        float (*psi)(float);
        float at_half, at_3;
    } const cases[] = {
        {tvd_superbee, 1, 2},
        {tvd_minmod, 0.5f, 1},
        {tvd_osher, 0.5f, 2},
        {tvd_vanleer, 2.0f / 3, 1.5f},
        {tvd_charm, 5.0f / 9, 1.875f},
        {tvd_hcus, 0.6f, 1.8f},
        {tvd_hquick, 4.0f / 7, 2},
        {tvd_ospre, 1.125f / 1.75f, 18.0f / 13},
        {tvd_third, 5.0f / 6, 5.0f / 3},
        {tvd_vanalbada, 0.6f, 1.2f},
        {tvd_smart, 0.625f, 2.5f},
    };
    for (const auto& c : cases) {
        EXPECT_FLOAT_EQ(c.psi(0.5f), c.at_half);
        EXPECT_FLOAT_EQ(c.psi(3.0f), c.at_3);
        EXPECT_NEAR(c.psi(1.0f), 1.0f, 1e-6f);
        EXPECT_EQ(c.psi(0.0f), 0.0f);
        for (float pole : {-1.0f, -2.0f, -3.0f}) EXPECT_TRUE(std::isfinite(c.psi(pole)));
    }
}

TEST(slope_functions, limit_two_slopes) {
    struct {
        float (*slope)(float, float);
        float same_sign, opposite;
    } const cases[] = {{slope_minmod, -1, 0},
                       {slope_mean, -2, 1},
                       {slope_vanleer, -1.5f, 0},
                       {slope_vanalbada, -1.2f, -0.6f},
                       {slope_mc, -2, 0}};
    for (const auto& c : cases) {
        EXPECT_FLOAT_EQ(c.slope(-1, -3), c.same_sign);
        EXPECT_FLOAT_EQ(c.slope(-1, 3), c.opposite);
    }
}

class shallow_water_flux
    : public testing::TestWithParam<swe_flux (*)(const swe_side&, const swe_side&, float, float)> {
  protected:
    void SetUp() override { flow.drying_depth = flow.min_depth = 0.05f; }
};

void expect_flux(const swe_flux& flux, float mass, float x, float y) {
    EXPECT_NEAR(flux.mass, mass, 1e-4f);
    EXPECT_NEAR(flux.x, x, 1e-4f);
    EXPECT_NEAR(flux.y, y, 1e-4f);
}

TEST_P(shallow_water_flux, is_that_of_the_common_state_and_turns_with_the_face) {
    const auto flux = GetParam();
    const swe_side same = {2.0f, 0.5f, 1.2f, -0.5f};
    const float un = 0.6f * 1.2f - 0.8f * 0.5f;
    expect_flux(flux(same, same, 0.6f, 0.8f), 2 * un, 2 * un * 1.2f, -2 * un * 0.5f);

    // Seen from the other side every flux changes its sign.
    const swe_side left = {2.0f, 0.5f, 0.7f, -0.5f}, right = {1.0f, 0.2f, 0.3f, 0.4f};
    const swe_flux there = flux(left, right, 0.6f, 0.8f), back = flux(right, left, -0.6f, -0.8f);
    expect_flux(there, -back.mass, -back.x, -back.y);
    EXPECT_GT(there.mass, 0.0f);

    // A level surface over a step moves no water.
    EXPECT_EQ(flux({2.0f, 0.0f, 0.0f, 0.0f}, {1.0f, 0.0f, 0.0f, 0.0f}, 1.0f, 0.0f).mass, 0.0f);
}

INSTANTIATE_TEST_SUITE_P(solvers, shallow_water_flux,
                         testing::Values(swe_flux_hll, swe_flux_hllc, swe_flux_roe));

TEST(shallow_water_fluxes, run_over_dry_ground_and_stop_between_dry_sides) {
    const swe_side wet = {1.0f, 1.0f, 0.0f, 0.0f}, dry = {0.0f, 0.0f, 0.0f, 0.0f};
    for (const auto flux : {swe_flux_hll, swe_flux_hllc}) {
        EXPECT_GT(flux(wet, dry, 1.0f, 0.0f).mass, 0.5f);
        EXPECT_LT(flux(dry, wet, 1.0f, 0.0f).mass, -0.5f);
        expect_flux(flux(dry, dry, 1.0f, 0.0f), 0, 0, 0);
    }
}

}  // namespace
}  // namespace kor
