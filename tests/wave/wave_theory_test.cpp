// The formulas of wave theory and breaking against limits, the relations that they solve, and values worked
// out by hand.
#include "wave/transform/wave_theory.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/fatal_message.h"
#include "support/wave_basin.h"
#include "wave/transform/breaking.h"
#include "wave/transform/march_state.h"

namespace kor {
namespace {

#define EXPECT_CLOSE(value, expected) EXPECT_NEAR(value, expected, 2e-4 * std::abs(expected))

TEST(wave_theory, hyperbolic_functions_match_the_library) {
    for (float x = 1e-5f; x <= 10; x *= 1.07f) {
        const hyperbolic f(x);
        EXPECT_NEAR(f.tanh() / std::tanh(double(x)), 1, 1e-6) << x;
        EXPECT_NEAR(f.sinh_squared() / std::pow(std::sinh(double(x)), 2), 1, 2e-6) << x;
        EXPECT_NEAR(f.sinh_of_double() / std::sinh(2.0 * x), 1, 2e-6) << x;
        EXPECT_NEAR(f.cosh_of_double() / std::cosh(2.0 * x), 1, 2e-6) << x;
    }
}

TEST(wave_theory, still_water_has_its_deep_and_shallow_limits) {
    const wave_kinematics deep = wave_dispersion_current(0, 50, 0, 0, 1.0f);
    EXPECT_NEAR(deep.k, 1 / g_wave, 1e-4);
    EXPECT_NEAR(deep.cg / deep.c, 0.5, 1e-3);
    const wave_kinematics shallow = wave_dispersion_current(0, 0.01f, 0, 0, 0.3f);
    EXPECT_CLOSE(shallow.c, std::sqrt(g_wave * 0.01));
    EXPECT_CLOSE(shallow.cg, shallow.c);
    const wave_kinematics between = wave_dispersion_current(0, 10, 0, 0, 0.6283185f);
    EXPECT_CLOSE(between.k, 0.0675375);
    EXPECT_CLOSE(between.cg, 8.08898);
}

TEST(wave_theory, currents_shift_the_wave_number_unless_weak_aslant_or_blocking) {
    constexpr float h = 8, omega = 0.9f;
    const wave_kinematics still = wave_dispersion_current(0, h, 0, 0, omega);
    for (float u : {-1.0f, 0.5f, 1.5f}) {
        const float along = u * std::cos(0.4f) + 0.2f * std::sin(0.4f);
        const float k = wave_dispersion_current(0.4f, h, u, 0.2f, omega).k;
        EXPECT_CLOSE(squared(omega - k * along), g_wave * k * std::tanh(k * h)) << u;
    }
    EXPECT_EQ(wave_dispersion_current(0, h, 0.009f, 0, omega).k, still.k);
    EXPECT_EQ(wave_dispersion_current(70 * radians_per_degree, h, 1, 0, omega).sigma, still.sigma);
    const wave_kinematics blocked = wave_dispersion_current(0, h, -4, 0, omega);
    EXPECT_EQ(blocked.sigma, omega);
    EXPECT_EQ(blocked.k, still.k);
    EXPECT_FLOAT_EQ(blocked.c, omega / still.k);
}

TEST(wave_theory, a_fan_gives_what_its_single_directions_give) {
    const direction_fan fan(-1.5f, 0.087f, 35);
    for (const auto& [u, v] : {std::pair{0.0f, 0.0f}, {0.7f, -0.4f}, {-2.5f, 0.3f}}) {
        fan_kinematics waves;
        wave_dispersion_fan(fan, 4, u, v, 1.1f, waves);
        for (int m = 0; m < 35; ++m) {
            const wave_kinematics single = wave_dispersion_current(-1.5f + 0.087f * float(m), 4, u, v, 1.1f);
            EXPECT_CLOSE(waves.k[m], single.k) << u << " " << m;
            EXPECT_CLOSE(waves.cg[m], single.cg) << u << " " << m;
        }
    }
}

TEST(wave_theory, single_formulas_give_their_hand_values) {
    EXPECT_CLOSE(wave_orbvel(1, 2, 1, 10), 0.78 * M_PI / (2 * std::sinh(0.2 * M_PI)));
    EXPECT_CLOSE(wave_orbvel(100, 2, 5, 10), 2 * M_PI / (5 * std::sinh(10.0)));
    EXPECT_CLOSE(wave_brkidx(2, 1, 8), 0.722627);
    EXPECT_CLOSE(wave_hmax(2, 0.2f), 1.15995);
    EXPECT_CLOSE(wave_brkprob(2, 1.2f, 30, 0.78f), 0.213097);
    EXPECT_CLOSE(brk_frac_bj(1, 0.7f, 0.1f).fraction, 0.18439);
    EXPECT_CLOSE(brk_frac_bj(1, 1, 0.1f).dissipation, -0.24525);
    EXPECT_EQ(brk_frac_bj(1, 0.5f, 0.1f).flag, 0);  // 1.5 % of the waves
    EXPECT_EQ(brk_frac_jb(2, 1, 0.4f, 0.1f).rate, 0);
    EXPECT_EQ(brk_frac_jb(2, 1, 0, 0.1f).flag, 0);
}

TEST(wave_theory, the_bores_know_the_height_at_which_they_begin) {
    const std::function<wave_breaking(float)> formulas[] = {
        [](float hrms) { return brk_frac_bj(1.5f, hrms, 0.1f); },
        [](float hrms) { return brk_frac_jb(3, 1.5f, hrms, 0.1f); }};
    for (const auto& breaking : formulas) {
        const float onset = breaking(1.4f).onset;
        EXPECT_EQ(breaking(0.999f * onset).flag, 0);
        EXPECT_EQ(breaking(1.001f * onset).flag, 1);
    }
}

TEST(wave_theory, the_five_breaking_formulas_give_their_hand_values) {
    lay_wave_basin({});
    march.march_len = 10;
    const breaking_row row{.mean = {.h = 1.5f, .slope = 0.03f, .length = 38, .c = 3.8f, .sigma = 0.63f},
                           .hs = 1.9f};
    breaking_row opposed = row, sheltered = row, low = row, flat = row, film = row;
    opposed.u = -1.5f;
    sheltered.sheltered = true;
    low.hs = 1.0f;
    flat.mean.slope = 0;
    film.mean.h = 0.01f;
    film.mean.slope = 0.001f;

    EXPECT_CLOSE(brk_goda(row).rate, 0.160006);
    EXPECT_CLOSE(brk_goda(opposed).rate, 0.169518);
    EXPECT_EQ(brk_goda(flat).flag, 0);
    EXPECT_CLOSE(brk_goda(film).rate, 0.375304);
    EXPECT_EQ(brk_miche(low).flag, 0);
    low.broke_upstream = true;
    EXPECT_CLOSE(brk_miche(low).rate, 0.0481813);
    EXPECT_CLOSE(brk_bj(row).rate, 0.0565468);
    EXPECT_CLOSE(brk_ck(row).rate, 0.0218381);
    EXPECT_NEAR(brk_jb(row).rate, 0.190508, 1e-3);
    EXPECT_EQ(brk_jb(sheltered).rate, 0);
    EXPECT_EQ(brk_bj(sheltered).flag, 1);
    for (auto* formula : {brk_goda, brk_miche, brk_bj, brk_ck, brk_jb}) {
        const wave_breaking breaking = formula(row);
        EXPECT_NEAR(breaking.dissipation, -breaking.rate * 9.81 * 1.9 * 1.9 / 16, 1e-3);
        EXPECT_EQ(formula({.mean = row.mean}).rate, 0);  // no waves
    }
}

TEST(wave_theory, newton_solvers_satisfy_the_full_relation_and_report_failures) {
    const float k = wavenumber(0.8f, 0.3f, 5, -0.8f, 0, 1e-6f);
    EXPECT_CLOSE(squared(0.8f + k * 0.8f * std::cos(0.3f)), 9.81 * k * std::tanh(5 * k));
    EXPECT_CLOSE(wavelength_current(0.8f, 0.3f, 5, -0.8f, 0, 1e-6f), 2 * M_PI / k);
    const wave_kinematics flowing = wavenumber_flow(0, 5, 0.8f, 0, 0.8f);
    EXPECT_CLOSE(squared(flowing.sigma), 9.806 * flowing.k * std::tanh(5 * flowing.k));

    EXPECT_NE(console_of([] { wavenumber_flow(0, 5, -6, 0, 2); }).find("Wave blocking detected"),
              std::string::npos);
    EXPECT_NE(console_of([] { EXPECT_GT(wavenumber(1, 0, 5, NAN, 0), 0); }).find("Calculated NaN"),
              std::string::npos);
    console_of([] { EXPECT_NE(fatal_message([] { wavenumber_flow(0, 5, NAN, 0, 1); }), ""); });
}

TEST(wave_theory, spectral_cnoidal_and_flow_grid_formulas) {
    // In very shallow water u = eta sqrt(g / h), and the spectrum has a variance close to Hs^2 / 16.
    const orbital_motion bed = orbvel_spectrum(1, 30, 0, 3.3f, 1, 0, 0);
    EXPECT_NEAR(bed.velocity, std::sqrt(2 * 9.81 / 16), 0.02);
    EXPECT_NEAR(bed.period, 30 / 1.19, 0.4);

    cnoidal_wave cnoidal;
    console_of([&] { cnoidal = cnoidal_params(1, 3, 12); });
    EXPECT_NEAR(cnoidal.length, 70.1858, 0.05);
    EXPECT_NEAR(cnoidal.energy_factor, 0.0847602, 5e-4);
    EXPECT_CLOSE(cnoidal.celerity, cnoidal.length / 12);

    flow.water_density = 1025;
    EXPECT_CLOSE(brk_diss_flow(1, 1.1f, 8, 25), 184.123);
    EXPECT_EQ(brk_diss_flow(1, 0.5f, 8, 25), 0);

    grid.ncells = 1;
    timing.ramp = 0.25f;
    const cell_array<float> height(1, 0.5f), period(1, 8.0f), none(1), depth(1, 1.0f);
    cell_array<float> fraction(1), rate(1);
    brk_cells_flow(height, period, none, depth, none, none, fraction, rate);
    EXPECT_EQ(fraction(1), 1);
    EXPECT_NEAR(rate(1), 2.0 / 8 * squared(wave_hmax(1, 0.2534f)) / 0.5, 1e-3);
}

}  // namespace
}  // namespace kor
