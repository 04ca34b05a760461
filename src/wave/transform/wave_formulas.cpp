// Wave formulas beside those of the spectral model: Newton solvers of the full dispersion relation, the
// orbital velocity under a spectrum, cnoidal waves, and breaking on the flow grid.
// No run calls anything in this file.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/wave_state.h"
#include "wave/transform/bins.h"
#include "wave/transform/wave_theory.h"

namespace kor {
namespace {

constexpr float two_pi = 2 * std::numbers::pi_v<float>;
constexpr float sqrt2 = std::numbers::sqrt2_v<float>;

// Newton's method on omega = sigma + k U with sigma^2 = g k tanh(k h).
struct newton_dispersion {
    enum class outcome { found, blocked, no_number };

    float g, omega, theta, h, u, v;
    float along = u * std::cos(theta) + v * std::sin(theta);
    float x = omega * std::sqrt(h / g);
    float k0 = x * x * std::pow(-std::expm1(-std::pow(x, 2.4908f)), -0.4015f) / h;  // Guo (2002)
    float k = 0.7f * squared(omega - k0 * along) / (g * std::tanh(k0 * h)) + 0.3f * k0;

    outcome solve(float tolerance, int most_steps) {
        for (int step = 1; step <= most_steps; ++step) {
            const float old = k, sigma = omega - k * along, t = std::tanh(k * h);
            k -= (g * k * t - sigma * sigma) / (g * (t + k * h * (1 - t * t)) + 2 * along * sigma);
            if (k < 1e-6f || k > 1e6f) return outcome::blocked;
            if (std::isnan(k)) return outcome::no_number;
            if (std::abs(k - old) < tolerance) break;
        }
        return outcome::found;
    }

    message_lines report(const std::string& headline) const {
        return {headline,
                " wa= " + free_form(omega),
                " wd= " + free_form(theta),
                " h= " + free_form(h),
                " u= " + free_form(u),
                " v= " + free_form(v)};
    }
};

// The complete elliptic integrals as functions of the complementary parameter (Abramowitz and Stegun 17.3).
struct elliptic_integrals {
    float m1;
    float log_m1 = std::log(m1);
    float log_factor = 0.5f + 0.1213478f * m1 + 0.0288729f * m1 * m1;
    float first = 1.3862944f + 0.1119723f * m1 + 0.0725296f * m1 * m1 - log_factor * log_m1;
    float second =
        1 + 0.4630151f * m1 + 0.1077812f * m1 * m1 - (0.2452727f * m1 + 0.0412496f * m1 * m1) * log_m1;
};

// The parameter at which 16 m K^2 / 3 is the Ursell number: an asymptotic value and one Newton step.
elliptic_integrals integrals_for(float ursell) {
    const elliptic_integrals guess{std::min(std::exp(2 * (1.3862944f - std::sqrt(0.1875f * ursell))), 1.0f)};
    const float m1 = guess.m1, k = guess.first;
    const float residual = (1 - m1) - 0.1875f * ursell / (k * k);
    const float k_slope =
        0.1119723f + 0.1450592f * m1 + (0.1213478f + 0.0577458f * m1) * guess.log_m1 - guess.log_factor / m1;
    return {std::min(m1 - residual / (0.375f * ursell / (k * k * k) * k_slope - 1), 1.0f)};
}

}  // namespace

float wavenumber(float omega, float theta, float h, float u, float v, float tolerance) {
    newton_dispersion newton{gravity, omega, theta, h, u, v};
    const auto outcome = newton.solve(tolerance, 6);
    if (outcome == newton_dispersion::outcome::found) return newton.k;
    if (outcome == newton_dispersion::outcome::blocked) return 2 * newton.k0;
    diag_print_message(newton.report(" ERROR: Calculated NaN value for wk in wavenumber"));
    return newton.k0;
}

float wavelength_current(float omega, float theta, float h, float u, float v, float tolerance) {
    return two_pi / wavenumber(omega, theta, h, u, v, tolerance);
}

wave_kinematics wavenumber_flow(float theta, float h, float u, float v, float omega) {
    newton_dispersion newton{g_wave, omega, theta, h, u, v};
    const auto outcome = newton.solve(1e-4f, 10);
    if (outcome == newton_dispersion::outcome::no_number)
        diag_print_error(newton.report("Calculated NaN value for wk in wavenumber"));
    if (outcome == newton_dispersion::outcome::blocked) {
        newton.k = 2.5f * newton.k0;
        diag_print_warning(newton.report("Wave blocking detected in wavenumber"));
    }
    const float k = newton.k, sigma = omega - k * newton.along, c = sigma / k;
    return {c, (k * h / std::sinh(2 * std::min(k * h, 10.0f)) + 0.5f) * c, sigma, k};
}

orbital_motion orbvel_spectrum(float hs, float tp, float theta, float gamma, float h, float u, float v) {
    constexpr int bins = 97;
    constexpr float lowest = 0.2f, width = 0.05f;  // in peak frequencies
    const float fp = 1 / tp, alpha = 0.20519374f * hs * hs * squared(fp * fp);
    float m0 = 0, m1 = 0;
    for (int n = 0; n < bins; ++n) {
        const float r = lowest + width * float(n), f = r * fp;
        const float k = wavenumber(two_pi * f, theta, h, u, v);
        const float peak = std::pow(gamma, std::exp(-squared(r - 1) / (r > 1 ? 0.0162f : 0.0098f)));
        const float density = alpha * std::pow(f, -5.0f) * std::exp(-1.25f / squared(r * r)) * peak;
        const float at_bed = density * squared(two_pi * f / std::sinh(k * h));
        m0 += at_bed;
        m1 += f * at_bed;
    }
    return {std::sqrt(2 * width * fp * m0), m1 > 0 ? m0 / m1 : tp};
}

cnoidal_wave cnoidal_params(float height, float h, float period) {
    const float relative_height = height / h, linear_length = period * std::sqrt(gravity * h);
    const auto ursell_of = [&](float length) { return length * length * height / (h * h * h); };
    cnoidal_wave wave{.ursell = ursell_of(std::sqrt(1 + relative_height) * linear_length),
                      .length = 0,
                      .celerity = 0,
                      .energy_factor = 0};
    for (int iteration = 1; iteration <= 10; ++iteration) {
        const float before = wave.ursell;
        const elliptic_integrals integrals = integrals_for(before);
        const float m = 1 - integrals.m1, ratio = integrals.second / integrals.first;
        const float a = relative_height * ((2 / m - 1) - 3 * ratio / m);
        const float energy = ((3 * m - 5) * m + 2 + (4 * m - 2) * ratio) / 3 - squared(1 - m - ratio);
        wave.length = linear_length * std::sqrt(1 + a);
        wave.ursell = ursell_of(wave.length);
        wave.celerity = std::sqrt(gravity * h * (1 + a));
        wave.energy_factor = std::min(energy / (m * m), 0.125f);
        console_line(" i = " + free_form(iteration) + ", em1 = " + free_form(integrals.m1) +
                     ", Ur = " + free_form(wave.ursell));
        if (!(std::abs(wave.ursell - before) > 0.001f * before)) break;
    }
    return wave;
}

float brk_diss_flow(float h, float height, float period, float length) {
    const float breaker = 0.14f * length * std::tanh(two_pi * h / length * 0.78f / 0.88f);
    const float r = squared(height / sqrt2 / breaker);
    const float fraction = std::exp((0.9698f * r - 1) / (0.6574f * r));
    return fraction >= 0.5f ? 0.25f * fraction * flow.water_density * gravity * breaker * breaker / period
                            : 0;
}

void brk_cells_flow(const cell_array<float>& height, const cell_array<float>& period,
                    const cell_array<float>& theta, const cell_array<float>& h, const cell_array<float>& u,
                    const cell_array<float>& v, cell_array<float>& fraction, cell_array<float>& rate) {
    const float per_hrms = sqrt2 * std::sqrt(std::max(timing.ramp, 1e-5f));  // the heights are ramped up
    for (int i = 1; i <= grid.ncells; ++i) {
        const float k = wavenumber(two_pi / period(i), theta(i), h(i), u(i), v(i));
        const wave_breaking breaking = brk_frac_bj(wave_hmax(h(i), k), height(i) / per_hrms, 1 / period(i));
        fraction(i) = breaking.fraction;
        rate(i) = breaking.rate;
    }
}

}  // namespace kor
