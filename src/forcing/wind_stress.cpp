// The drag of the wind, and its stress on the cells: from the wind alone, or from the wind relative to the
// current.
#include "forcing/wind_stress.h"

#include <algorithm>
#include <cmath>

#include "forcing/forcing.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

constexpr float least_speed = 0.01f;      // keeps the logarithm finite, m/s
constexpr float hurricane_speed = 30.0f;  // above it the drag falls again, m/s

float squared(float x) { return x * x; }

}  // namespace

// Hsu (1988), and for hurricanes a line through the measurements of Powell et al. (2003).
float wind_drag_cd(float speed) {
    if (speed <= hurricane_speed)
        return squared(wind.wind_drag_coef / (14.56f - 2.0f * std::log(std::max(speed, least_speed))));
    return std::max(0.0015f, 0.00386f - 0.00004f * speed);
}

float wind_drag_cd_alt(float speed, float q) {
    return squared(standard_drag_coef / (16.11f - 0.5f * std::log(std::max(q, 0.001f)) -
                                         2.48f * std::log(std::max(speed, least_speed))));
}

float wind_stress_coef(float wind_x, float wind_y) {
    const float speed = std::sqrt(wind_x * wind_x + wind_y * wind_y);
    return wind.wind_stress_fac * speed * wind_drag_cd(speed);
}

float wind_height_adjust(float z, float zref, float power) {
    return std::pow(zref / std::max(z, 0.01f), power);
}

float wind_z0_factor(float u, float v) {
    return std::exp(1.0f - standard_drag_coef / std::sqrt(wind_drag_cd(std::sqrt(u * u + v * v))));
}

float interp_clamped(float x, float x1, float x2, float y1, float y2) {
    if (x <= x1) return y1;
    return x <= x2 ? y1 + (y2 - y1) * (x - x1) / (x2 - x1) : y2;
}

void cell_wind_stress() {
    const auto &windx = wind.windx, &windy = wind.windy;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float coef = wind_stress_coef(windx(i), windy(i));
        wind.windstrx(i) = coef * windx(i);
        wind.windstry(i) = coef * windy(i);
    }
}

void wind_lagrangian_update() {
    const bool curve = wind.wind_curve_on;
    if (!curve && !wind.has_cell_wind()) return;
    const auto &u = flow.u, &v = flow.v, &us = flow.us, &vs = flow.vs;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float relative_x = (curve ? wind.windx_curve : wind.windx(i)) - u(i) + us(i);
        const float relative_y = (curve ? wind.windy_curve : wind.windy(i)) - v(i) + vs(i);
        wind.windcoef(i) = timing.ramp * wind_stress_coef(relative_x, relative_y) * grid.areap(i);
    }
}

}  // namespace kor
