// Orbital velocity, breaker heights and fractions of breaking waves. The dispersion relation has a file of
// its own.
#include "wave/transform/wave_theory.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/special_functions.h"

namespace kor {
namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr float g = 9.81f;
constexpr float lowest_hrms = 1e-4f;  // m: lower waves do not break

// Miche (1944), in the form of Battjes and Janssen (1978)
float limiting_height(float h, float k, float gamma) {
    return 0.88f / std::max(k, 1e-6f) * std::tanh(gamma * k * h / 0.88f);
}

wave_breaking breaking(float fraction, float dissipation, float hrms, float onset) {
    return {fraction, dissipation, 8 / g * -dissipation / (hrms * hrms), 1, onset};
}

}  // namespace

float wave_orbvel(float h, float height, float period, float length) {
    const float kh = std::min(2 * pi * h / length, 10.0f);
    return std::min(height, 0.78f * h) * pi / (std::max(period, 2.0f) * std::sinh(kh));
}

float wave_brkidx(float h, float height, float period) {
    const float x = std::sqrt(h / g);
    return 0.19f * (1 + std::tanh(1.34f - 7.76f * x / period)) * height / x;
}

// The breaker parameter is that of Ruessink, Walstra and Southgate (2003).
float wave_hmax(float h, float k) { return limiting_height(h, k, 0.29f + 0.76f * k * h); }

float wave_brkprob(float h, float height, float length, float gamma) {
    const float ratio = limiting_height(h, 2 * pi / length, gamma) / height;
    return std::exp(-ratio * ratio);
}

wave_breaking brk_frac_bj(float hmax, float hrms, float f) {
    if (hrms < lowest_hrms) return {};
    const float fraction = hrms >= hmax ? 1.0f : 15.7053f * std::exp(-2.754f / std::pow(hrms / hmax, 1.342f));
    constexpr float least_fraction = 0.02f, its_height = 0.5175f;  // Hrms / Hmax
    if (!(fraction > least_fraction)) return {};
    return breaking(fraction, -g / 4 * f * fraction * hmax * hmax, hrms, its_height * hmax);
}

wave_breaking brk_frac_jb(float h, float hmax, float hrms, float f) {
    if (hrms < lowest_hrms) return {};
    const float r = hmax / hrms;
    const float fraction =
        std::clamp((1.5f * r + r * r * r) * 0.942809f * std::exp(-r * r) + 1 - erf_series(r), 0.0f, 1.0f);
    constexpr float least_fraction = 0.05f, its_height = 0.4145f;  // Hrms / Hmax
    if (!(fraction > least_fraction)) return {};
    const float dissipation = -2.601269f * f / std::max(h, 1e-4f) * fraction * hrms * hrms * hrms;
    return breaking(fraction, dissipation, hrms, its_height * hmax);
}

}  // namespace kor
