// The waves of the flow cells, fitted to the depth, current and wet cells of the present step: no wave higher
// than its depth allows, no roller stronger than such a wave, none on dry cells, and the length, orbital
// velocities and mass transport that follow.
#include <algorithm>
#include <numbers>

#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "state/flow_state.h"
#include "state/wave_forcing.h"
#include "wave/transform/wave_theory.h"

namespace kor {

namespace {

constexpr float highest_wave = 0.88f;  // over the depth

void limit_height(int i) { wave_forcing.Whgt(i) = std::min(wave_forcing.Whgt(i), highest_wave * flow.h(i)); }

void fit_to_depth(int i) {
    constexpr float two_pi = 2.0f * std::numbers::pi_v<float>;
    wave_forcing_state& w = wave_forcing;
    const float h = flow.h(i), period = w.Wper(i), highest = highest_wave * h;
    limit_height(i);
    w.rol_energy(i) = std::min(w.rol_energy(i), flow.water_density * energy_per_height2 * highest * highest);
    if (flow.iwet(i) == 0) w.Whgt(i) = w.rol_energy(i) = w.wavestrx(i) = w.wavestry(i) = 0.0f;
    w.Wlen(i) = two_pi / wave_dispersion_current(w.Wang(i), h, flow.u(i), flow.v(i), two_pi / period).k;
    w.Worb(i) = wave_orbvel(h, w.Whgt(i), period, w.Wlen(i));
    w.Worbrep(i) = wave_brkidx(h, w.Whgt(i), period);
}

// The depth-averaged velocity of the mass transport, E / (density h c).
void set_flux_velocity(int i, bool with_roller) {
    const wave_forcing_state& w = wave_forcing;
    if (flow.iwet(i) == 0) {
        flow.us(i) = flow.vs(i) = 0.0f;
        return;
    }
    float energy = energy_per_height2 * w.Whgt(i) * w.Whgt(i);
    if (with_roller) energy += w.rol_energy(i) / flow.water_density;
    const float celerity = w.Wlen(i) / w.Wper(i), drift = energy / flow.h(i) / celerity;
    flow.us(i) = w.wunitx(i) * drift;
    flow.vs(i) = w.wunity(i) * drift;
}

}  // namespace

void wave_wetdry() {
    const bool with_roller = roller.calc_roller && roller.roller_mass_flux;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        fit_to_depth(i);
        if (flow.wave_mass_flux) set_flux_velocity(i, with_roller);
        if (flow.iwet(i) == 1) wave_forcing.wave_wet_hist(i) = 1.0f;
    }
}

// Each step begins with the waves of its own time anew, so that this changes none.
void wave_limit_heights() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) limit_height(i);
}

}  // namespace kor
