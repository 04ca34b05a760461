#include "base/vector_field.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace kor {

constexpr float pi = std::numbers::pi_v<float>;

void running_mean(int passes, int& width, std::span<float> x) {
    if (width % 2 == 0) ++width;
    const int n = int(x.size()), half_width = (width - 1) / 2;
    std::vector<float> previous(n);
    for (int pass = 0; pass < passes; ++pass) {
        std::copy(x.begin(), x.end(), previous.begin());
        for (int k = 0; k < n; ++k) {
            const int reach = std::min({k, n - 1 - k, half_width});
            float sum = 0.0f;
            for (int j = k - reach; j <= k + reach; ++j) sum += previous[j];
            x[k] = sum / float(2 * reach + 1);
        }
    }
}

void running_mean_polar(int passes, int& width, std::span<float> mag, std::span<float> dir) {
    const std::size_t n = mag.size();
    std::vector<float> along(n), across(n);
    for (std::size_t k = 0; k < n; ++k) {
        along[k] = mag[k] * std::cos(dir[k]);
        across[k] = mag[k] * std::sin(dir[k]);
    }
    running_mean(passes, width, along);
    running_mean(passes, width, across);
    for (std::size_t k = 0; k < n; ++k) {
        mag[k] = std::hypot(along[k], across[k]);
        dir[k] = std::atan2(across[k], along[k]);
    }
}

polar_vector direction_mean(std::span<const float> mag, std::span<const float> dir) {
    if (mag.empty()) return {};
    float along = 0.0f, across = 0.0f;
    for (std::size_t k = 0; k < mag.size(); ++k) {
        along += mag[k] * std::cos(dir[k]);
        across += mag[k] * std::sin(dir[k]);
    }
    along /= float(mag.size());
    across /= float(mag.size());
    const float direction = std::atan2(across, along);
    return {std::hypot(along, across), direction < 0.0f ? direction + 2.0f * pi : direction};
}

void rotate_vector(int n, float angle, std::span<float> vx, std::span<float> vy) {
    if (std::fabs(angle) < 1e-4f) return;
    const float c = std::cos(angle * (pi / 180.0f)), s = std::sin(angle * (pi / 180.0f));
#pragma omp parallel for schedule(static)
    for (int i = 0; i < n; ++i) {
        const float x = vx[i], y = vy[i];
        vx[i] = c * x + s * y;
        vy[i] = c * y - s * x;
    }
}

void conv_filter(std::span<const float> kernel, std::span<float> x) {
    const int n = int(x.size()), length = int(kernel.size());
    const std::vector<float> series(x.begin(), x.end());
    for (int i = 0; i < n; ++i) {
        // The kernel's first weight meets this value, its last one the earliest.
        const int end = i + length / 2;
        float sum = 0.0f, weights = 0.0f;
        for (int j = std::max(0, end - n + 1); j < length && j <= end; ++j) {
            sum += kernel[j] * series[end - j];
            weights += kernel[j];
        }
        x[i] = sum / weights;
    }
}

void box_filter(int passes, int width, std::span<float> x) {
    const std::vector<float> kernel(width, 1.0f / float(width));
    for (int pass = 0; pass < passes; ++pass) conv_filter(kernel, x);
}

principal_axes_result principal_axes(std::span<const float> u, std::span<const float> v) {
    const int n = int(u.size());
    float u_mean = 0.0f, v_mean = 0.0f;
    for (int i = 0; i < n; ++i) {
        u_mean += u[i] / float(n);
        v_mean += v[i] / float(n);
    }
    float cuu = 0.0f, cvv = 0.0f, cuv = 0.0f;
    for (int i = 0; i < n; ++i) {
        const float du = u[i] - u_mean, dv = v[i] - v_mean;
        cuu += du * du / float(n - 1);
        cvv += dv * dv / float(n - 1);
        cuv += du * dv / float(n - 1);
    }
    const float axis_angle = std::atan2(2.0f * cuv, cuu - cvv) / 2.0f;
    const float spread = std::hypot(cuu - cvv, 2.0f * cuv);
    return {axis_angle, pi + axis_angle, (cuu + cvv + spread) / 2.0f, (cuu + cvv - spread) / 2.0f,
            cuv / (std::sqrt(cuu) * std::sqrt(cvv))};
}

}  // namespace kor
