#include "base/special_functions.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace kor {
namespace {

constexpr float sqrt_2pi = 2.5066283f;
constexpr float sqrt_pi = 1.7724539f;
constexpr float sqrt_2 = 1.4142135f;
constexpr float pi = 3.1415927f;
constexpr float euler_gamma = 0.5772157f;

// The real series serves negative arguments too: it leaves the imaginary part to its caller.
float log_of(float x) { return std::log(std::abs(x)); }
std::complex<float> log_of(std::complex<float> z) { return std::log(z); }

constexpr float e1_series_limit = 2.0f;  // beyond it the series loses its digits

// Power series of E1 about 0, for real and complex arguments.
template <class T>
T e1_power_series(T z) {
    T term = 1.0f, sum = 1.0f;
    for (int k = 1; k <= 150; ++k) {
        term *= -z * (float(k) / float((k + 1) * (k + 1)));
        sum += term;
        if (std::abs(term) <= 1e-6f * std::abs(sum)) break;
    }
    return -euler_gamma - log_of(z) + z * sum;
}

// Continued fraction of E1 for large arguments.
template <class T>
T e1_continued_fraction(T z, int terms = 120) {
    T t = 0.0f;
    for (int k = terms; k >= 1; --k) t = float(k) / (1.0f + float(k) / (z + t));
    return std::exp(-z) / (z + t);
}

}  // namespace

float lognormal_pdf(float x, float mu, float sigma) {
    const float d = (std::log(x) - mu) / sigma;
    return std::exp(-0.5f * d * d) / (x * sigma * sqrt_2pi);
}

float inv_erf(float y) {
    if (y == 0) return 0;
    constexpr float a = 0.140012f, two_over_pi_a = 4.546894f;
    const float b = std::log(1 - y * y), e = two_over_pi_a + b / 2;
    return std::copysign(std::sqrt(std::sqrt(e * e - b / a) - e), y);
}

float lognormal_inv(float p, float mu, float sigma) {
    return std::exp(mu - sqrt_2 * sigma * inv_erf(1 - 2 * p));
}

float erf_series(float x) {
    if (x > 3) return 1;
    const float b = 2 * x / sqrt_pi;
    float sum = 1, term = 1;
    for (int i = 1; i <= 40; ++i) {
        term *= -x * x * float(2 * i - 1) / float(i * (2 * i + 1));
        if (std::abs(term) <= 1e-4f / b) break;
        sum += term;
    }
    return std::min(1.0f, b * sum);
}

float log_gamma(float x) {
    constexpr float c[] = {76.18009f, -86.50532f, 24.01410f, -1.231740f, 1.208651e-3f, -5.395239e-6f};
    float series = 1;
    for (int j = 0; j < 6; ++j) series += c[j] / (x + float(j + 1));
    return (x + 0.5f) * std::log(x + 5.5f) - (x + 5.5f) + std::log(sqrt_2pi * series / x);
}

float beta_func(float a, float b) { return std::exp(log_gamma(a) + log_gamma(b) - log_gamma(a + b)); }

float expint_ei(float x) {
    if (x == 0) return -1.0e25f;
    float term = 1, sum = 1;
    if (x <= 40) {
        for (int k = 1; k <= 100; ++k) {
            term *= float(k) * x / float((k + 1) * (k + 1));
            sum += term;
            if (std::abs(term / sum) <= 1e-15f) break;
        }
        return euler_gamma + std::log(x) + x * sum;
    }
    for (int k = 1; k <= 20; ++k) {
        term *= float(k) / x;
        sum += term;
    }
    return std::exp(x) / x * sum;
}

std::complex<float> expint_e1_cplx(std::complex<float> z) {
    const float modulus = std::abs(z);
    if (modulus == 0) return 1.0e30f;
    // Its terms cancel the more, the further z lies from the negative axis.
    const bool near = z.real() < 0 ? modulus < 20 : modulus <= e1_series_limit;
    if (near) return e1_power_series(z);
    const std::complex<float> e1 = e1_continued_fraction(z);
    return z.real() <= 0 && z.imag() == 0 ? e1 - std::complex<float>(0, pi) : e1;
}

// The same branches in real arithmetic: the sediment formulas call this in their loops over the cells.
std::complex<float> expint_e1(float x) {
    if (x == 0) return 1.0e30f;
    if (x < 0) {
        const float real = x > -20 ? e1_power_series(x) : e1_continued_fraction(x);
        return {real, -pi};
    }
    constexpr int terms = 16;  // enough on the positive axis
    return x <= e1_series_limit ? e1_power_series(x) : e1_continued_fraction(x, terms);
}

void sort_index(int n, float* values, int* index) {
    std::vector<int> position(std::max(n, 0));
    std::iota(position.begin(), position.end(), 1);
    const auto before = [](float a, float b) { return a < b || (std::isnan(b) && !std::isnan(a)); };
    for (int i = 0; i + 1 < n; ++i) {
        const int smallest = static_cast<int>(std::min_element(values + i, values + n, before) - values);
        std::swap(values[i], values[smallest]);
        std::swap(position[i], position[smallest]);
    }
    if (index) std::copy(position.begin(), position.end(), index);
}

float mean_value(int n, const float* values) {
    if (n < 1) return 0;
    return static_cast<float>(std::accumulate(values, values + n, 0.0) / n);
}

}  // namespace kor
