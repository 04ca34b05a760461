// Waves of one height, period and direction everywhere, as in a flume. They stir up the sediment and add to
// friction and mixing, but drive no current.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/angles.h"
#include "coupling/steering.h"
#include "sediment/bed/bed.h"
#include "sediment/bed/cell_blocks.h"
#include "sediment/setup/sed_setup.h"
#include "state/flow_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "wave/transform/wave_theory.h"

namespace kor {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

float height_at_depth(float height, float h) { return std::min(height, 0.78f * h); }  // a higher wave breaks

// Linear theory with the explicit wave number of Fenton and McKee (1990)
float orbital_velocity(float height, float period, float h) {
    const float deep_length = 0.5f * gravity * period * period / pi + 1e-15f;
    const float x = 2.0f * pi * h / deep_length;
    const float kh = std::min(x / std::pow(std::tanh(std::pow(x, 0.75f)), 0.66667f), 20.0f);
    return pi * height_at_depth(height, h) / (std::sinh(kh) * period);
}

}  // namespace

void const_waves_init() {
    if (!sed.const_waves || steer.steer_run_mode > run_flow) return;  // other waves have fields of their own
    steer.steer_run_mode = run_constant_waves;
    steer_alloc();
    wave_forcing_state& w = wave_forcing;
    const float angle = sed.const_wave_dir * radians_per_degree;
    w.Whgt.fill(std::max(sed.const_wave_height, 0.0f));
    w.Wper.fill(sed.const_wave_period);
    w.Wang.fill(angle);
    w.wunitx.fill(std::cos(angle));
    w.wunity.fill(std::sin(angle));
    const_wave_update();
}

void const_wave_orbital() {
    const float height = sed.const_wave_height;
    for_cells_in_blocks([=](int i) {
        const float h = flow.h(i);
        wave_forcing.Worb(i) =
            height > 0.0f && h > 0.0f ? orbital_velocity(height, sed.const_wave_period, h) : 0.0f;
    });
}

void const_wave_update() {
    if (steer.steer_run_mode != run_constant_waves) return;
    const_wave_orbital();
    for_cells_in_blocks([](int i) {
        wave_forcing_state& w = wave_forcing;
        const float h = flow.h(i), period = w.Wper(i);
        if (!(h > 0.0f)) return;
        w.Whgt(i) = height_at_depth(std::max(sed.const_wave_height, 0.0f), h);
        w.Wlen(i) =
            2.0f * pi / wave_dispersion_current(w.Wang(i), h, flow.u(i), flow.v(i), 2.0f * pi / period).k;
        w.Worbrep(i) = wave_brkidx(h, w.Whgt(i), period);
    });
}

}  // namespace kor
