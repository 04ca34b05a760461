// Fluxes of momentum and energy on the wave grid, by linear theory from the waves' height, period and
// direction, and what their gradients do: the correction of the forcing for the waves' mass transport, the
// radiation-stress forcing (Longuet-Higgins and Stewart 1964), and the loss of energy by breaking.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "coupling/exchange.h"
#include "state/flow_state.h"
#include "wave/transform/wave_theory.h"

namespace kor {

namespace {

constexpr float least_depth = 0.01f, least_height = 1e-4f;  // of a cell that carries a flux, m

struct linear_wave {
    float energy;    // per density, m3/s2
    float celerity;  // m/s
    float kh;
};

linear_wave wave_in_cell(int i, int j) {
    const exchange_state& x = exchange;
    const float h = x.wg_depth(i, j), height = x.wg_hgt(i, j);
    const float omega = 2.0f * std::numbers::pi_v<float> / x.wg_per(i, j);
    const float direction = std::atan2(x.wg_unity(i, j), x.wg_unitx(i, j));
    const float k = wave_dispersion_current(direction, h, x.wg_u(i, j), x.wg_v(i, j), omega).k;
    return {energy_per_height2 * height * height, omega / k, k * h};
}

// Group velocity over celerity
float group_ratio(float kh) { return 0.5f + kh / std::sinh(2.0f * kh); }

}  // namespace

void steer_wave_flux() {
    exchange_state& x = exchange;
    wavegrid_tensor flux;
    for_each_wave_cell([&](int i, int j) {
        const float h = x.wg_depth(i, j);
        if (h < least_depth || x.wg_hgt(i, j) < least_height) return;
        const linear_wave w = wave_in_cell(i, j);
        const float drift = w.energy / (h * w.celerity);
        flux.set(i, j, drift * drift * h);
    });
    for_each_wave_cell([&](int i, int j) {
        if (i == 1 || i == x.WNI || j == 1 || j == x.WNJ) return;
        x.wg_strx(i, j) -= flux.divergence_x(i, j);
        x.wg_stry(i, j) -= flux.divergence_y(i, j);
    });
}

void steer_wave_rad_stress() {
    exchange_state& x = exchange;
    wavegrid_tensor stress;
    for_each_wave_cell([&](int i, int j) {
        if (x.wg_depth(i, j) < least_depth) return;
        const linear_wave w = wave_in_cell(i, j);
        const float n = group_ratio(std::min(w.kh, 10.0f));
        stress.set(i, j, n * w.energy, (n - 0.5f) * w.energy);
    });
    for_each_wave_cell([&](int i, int j) {
        x.wg_strx(i, j) = -stress.divergence_x(i, j);
        x.wg_stry(i, j) = -stress.divergence_y(i, j);
    });
}

void steer_wave_flux_diss() {
    exchange_state& x = exchange;
    array2<float> flux(x.WNI, x.WNJ);
    for_each_wave_cell([&](int i, int j) {
        if (x.wg_depth(i, j) < least_depth) return;
        const linear_wave w = wave_in_cell(i, j);
        flux(i, j) = w.celerity * group_ratio(w.kh) * flow.water_density * w.energy;
    });
    for_each_wave_cell([&](int i, int j) {
        x.wg_diss(i, j) = std::abs(wavegrid_ddx(flux, i, j) + wavegrid_ddy(flux, i, j)) * x.wg_break(i, j);
    });
}

}  // namespace kor
