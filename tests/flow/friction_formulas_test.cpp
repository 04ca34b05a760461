#include "flow/friction_formulas.h"

#include <gtest/gtest.h>

#include "state/flow_state.h"

namespace kor {
namespace {

void expect_near(float value, double expected) { EXPECT_NEAR(value, expected, 2e-4 * std::abs(expected)); }

TEST(FrictionFormulas, MeasuresOfRoughnessFollowFromEachOther) {
    expect_near(fric_cd2z0(0.0025f, 2.0f), 2.0 / std::exp(9.0));
    expect_near(fric_z02cd(fric_cd2z0(0.0025f, 2.0f), 2.0f), 0.0025);
    expect_near(fric_mann2cd(0.025f, 20.0f, 10.0f), 0.0028461);  // the friction of 10 m
    expect_near(fric_mann2cd(0.02f, 0.001f, 10.0f), 0.0311384);  // of 0.1 n
    expect_near(fric_cd2mann(fric_mann2cd(0.03f, 3.0f, 10.0f), 3.0f, 10.0f), 0.03);
    expect_near(fric_z02mann(0.001f, 2.0f), 0.0214802);
    EXPECT_EQ(fric_cd2z0(0.0f, 2.0f), 1e-6f);

    // Rough bed in shallow water, down to none at all: always a number, and never so large that it would hold
    // the water for good.
    expect_near(fric_z02cd(0.02f, 0.01f), 0.16);
    expect_near(fric_z02cd(0.02f, 0.1f), 0.4308645);
    for (float h : {0.0f, 0.02f, 0.05f, 0.02f * 2.7182817f, 0.02f * 2.7182820f, 0.06f})
        EXPECT_LE(fric_z02cd(0.02f, h), 1.0f) << h;
}

TEST(FrictionFormulas, WallLawMeetsItsSmoothAndRoughLimits) {
    const float nu = 1e-6f;
    expect_near(fric_cd_loglaw(0.5f, 0.001f), 0.0041428);
    // Rough: the shift of the wall law turns it into the log law of z0 = ks / 30.
    EXPECT_NEAR(fric_cdu_transitional(0.5f, 0.001f, 1.0f, nu) / fric_cd_loglaw(0.5f, 0.001f), 1.0f, 0.02f);
    // Smooth: u/u* = ln(z u*/nu) / 0.4 + 5.2, whatever the roughness.
    const float cdu = fric_cdu_transitional(0.5f, 1e-7f, 0.2f, nu), ustar = std::sqrt(cdu * 0.2f);
    EXPECT_NEAR(0.2f / ustar, std::log(0.5f * ustar / nu) / 0.4f + 5.2f, 0.05f);
    // Viscous: the stress is nu u / z.
    expect_near(fric_cdu_transitional(0.001f, 1e-7f, 0.001f, nu), 0.001);
}

TEST(FrictionFormulas, WaveFrictionFactors) {
    expect_near(wave_fw_soulsby(1e-6f, 1e-4f, 0.5f, 8.0f), 0.014616);  // rough
    // Smooth, below and above a Reynolds number of 500000.
    expect_near(wave_fw_soulsby(1e-6f, 1e-9f, 0.5f, 8.0f), 2.0 / std::sqrt(318310.0));
    expect_near(wave_fw_soulsby(1e-6f, 1e-9f, 1.0f, 8.0f), 0.0521 * std::pow(1273240.0, -0.187));
    const wc_coefs f84 = wc_stress_coefs(wc_f84), ht91 = wc_stress_coefs(wc_ht91);
    // Excursion over z0 of 10^3.5, and of 10^6 behind the end of the table; period 2 pi makes it uw / z0.
    const float period = 6.2831855f;
    expect_near(wave_fw_table(f84, 1e-4f, 0.31622777f, period), std::exp((-3.8121777 - 4.5853677) / 2));
    expect_near(wave_fw_table(f84, 1e-6f, 1.0f, period), std::exp(-5.1849885 - (5.1849885 - 4.5853677)));
    EXPECT_EQ(wave_fw_table(f84, 1.0f, 1.0f, period), 0.3f);
    expect_near(fric_cd_table(ht91, 3.1622777f, 1e-3f), std::exp((-5.3349814 - 6.0448656) / 2));
}

TEST(FrictionFormulas, StressModelsAgreeWithTheirEquations) {
    // Worked out apart in double precision; the waves run at an angle to the current.
    const float rho = 1025.0f, nu = 1e-6f, cd = 0.0025f, z0 = 1e-4f, h = 5.0f;
    wave_current wc = {0.6f, 0.3f, 0.1f, 0.05f, 0.5f, 8.0f, 1.2f};
    const auto stress = [&](int model) {
        const wc_coefs coefs = wc_stress_coefs(model);
        switch (model) {
            case wc_quad:
                return wc_stress_quad(rho, cd, 0.65f, wc);
            case wc_data2:
                return wc_stress_data2(rho, nu, cd, z0, wc);
            case wc_data13:
                return wc_stress_data13(coefs, rho, nu, cd, z0, wc);
            case wc_ht91:
                return wc_stress_ht91(coefs, rho, h, z0, wc);
            default:
                return wc_stress_param(coefs, rho, cd, z0, wc);
        }
    };
    const struct {
        int model;
        double tau, ueff;
    } cases[] = {{wc_quad, 0.9872694, 0.6892024},   {wc_data2, 1.1083527, 0.7737294},
                 {wc_data13, 1.0529965, 0.7350858}, {wc_ht91, 0.7899118, 0.8362181},
                 {wc_f84, 1.1012797, 0.7687918},    {wc_dsk88, 1.1583395, 0.8086247},
                 {wc_gm79, 1.6008932, 1.1175668}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.model);
        expect_near(stress(c.model).tau, c.tau);
        expect_near(stress(c.model).ueff, c.ueff);
        expect_near(stress(c.model).speed, std::hypot(0.5, 0.25));
    }
    // Without waves the current acts alone, and with a current that only the waves carry there is no stress.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.model);
        wc.uw = 0.001f;
        if (c.model != wc_quad) expect_near(stress(c.model).speed, std::hypot(0.6, 0.3));
        wc = {0.6f, 0.3f, 0.6f, 0.3f, 0.5f, 8.0f, 1.2f};
        EXPECT_EQ(stress(c.model).tau, 0.0f);
        wc = {0.6f, 0.3f, 0.1f, 0.05f, 0.5f, 8.0f, 1.2f};
    }
}

TEST(FrictionFormulas, LargestStressExceedsTheMean) {
    for (int model : {wc_ht91, wc_f84, wc_dsk88, wc_gm79}) {
        const wc_coefs coefs = wc_stress_coefs(model);
        const float with = wc_max_stress(coefs, 0.5f, 2.0f, 0.0025f, 0.02f, 0.0f);
        const float across = wc_max_stress(coefs, 0.5f, 2.0f, 0.0025f, 0.02f, 1.5707964f);
        EXPECT_GT(with, across) << model;
        EXPECT_GT(across, 0.5f * wc_mean_factor(coefs, 0.5f, 2.0f, 0.0025f, 0.02f, 1.5707964f)) << model;
        EXPECT_EQ(wc_max_stress(coefs, 0.0f, 2.0f, 0.0025f, 0.02f, 0.0f), 2.0f) << model;
    }
}

TEST(FrictionFormulas, StreamingStressIsDissipationOverCelerity) {
    flow.water_density = 1025.0f;
    expect_near(wave_streaming_stress(0.0f, 0.5f, 8.0f, 40.0f), 0.00809464);
    for (float wave_length : {0.0f, 40.0f})
        EXPECT_EQ(wave_streaming_stress(0.0f, 0.0f, 0.0f, wave_length), 0.0f);
}

TEST(FrictionFormulas, Ripples) {
    const float s = 2.65f, d = 2e-4f, d_star = 5.05919f, theta_cr = 0.05f;
    const ripple_dims before = {0.01f, 0.1f};
    const struct {
        ripple_flow water;
        std::optional<float> dt;
        double height, length;
    } cases[] = {
        {{2.0f, 0.5f, 0.3f, 6.0f}, {}, 0.0311215, 0.2074764},
        {{2.0f, 0.5f, 0.3f, 6.0f}, 60.0f, 0.0268571, 0.1857773},
        {{2.0f, 0.1f, 0.3f, 6.0f}, 60.0f, 0.0268571, 0.1857773},  // moved by the waves alone
        {{2.0f, 1.1f, 0.0f, 6.0f}, {}, 0.0, 0.1330596},           // washed out
        {{2.0f, 0.05f, 0.05f, 6.0f}, {}, 0.01, 0.1},              // no motion
    };
    for (const auto& c : cases) {
        ripple_dims ripples = before;
        ripple_predict(s, d, d_star, theta_cr, c.water, ripples, c.dt);
        expect_near(ripples.height, c.height);
        expect_near(ripples.length, c.length);
    }
    // Just above the mobility number 10 and at 250; excursion 0.5 m.
    const auto at_mobility = [&](float number) {
        const float uw = std::sqrt(number * 1.65f * 9.81f * d);
        return ripple_wave_dims(s, d, uw, 3.1415927f / uw);
    };
    expect_near(at_mobility(10.01f).length, 1.4e-6 * std::pow(239.99, 2.5) * 0.5);
    expect_near(at_mobility(251.0f).length, 0.2);
    expect_near(at_mobility(251.0f).height, 0.2 / 7);
}

}  // namespace
}  // namespace kor
