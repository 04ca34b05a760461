// Gathers the flow, the waves and the slope of the bed in a cell, and gives the stresses that they exert.
#include "sediment/transport/site.h"

#include "flow/friction_formulas.h"
#include "state/grid_def.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

bool has_waves(int i) {
    const wave_forcing_state& w = wave_forcing;
    return steer.steer_run_mode > run_flow && !w.Worbrep.empty() && w.Worbrep(i) > 0.0f && w.Wper(i) > 0.0f;
}

void add_waves(site& s, int i, float along_x, float along_y) {
    const wave_forcing_state& w = wave_forcing;
    s.Uw = w.Worbrep(i);
    s.Worb = w.Worb(i);
    s.Whgt = w.Whgt(i);
    s.Wper = w.Wper(i);
    s.Wlen = w.Wlen(i);
    s.cos_angle = std::min(std::abs(along_x * w.wunitx(i) + along_y * w.wunity(i)), 1.0f);
    s.breaking = std::max(w.wdiss(i), 0.0f) / flow.water_density;
    s.roller = std::max(w.rol_energy(i), 0.0f) / flow.water_density;
}

// Dey (2003), without his factor 0.954, so that a flat bed keeps its threshold. The angles are given as
// shares of the angle of repose; the first is positive downhill.
float slope_factor_dey(float along, float across) {
    constexpr float along_exponent = 0.745f, across_exponent = 0.372f;
    return std::pow(1.0f - along, along_exponent) * std::pow(1.0f - across, across_exponent);
}

// Wu (2004), with a weight of 1 for the pull of gravity
float slope_factor_wu(float downhill, float repose) { return 1.0f - std::sin(downhill) / std::sin(repose); }

}  // namespace

site site_of_cell(int i) {
    site s = {.h = flow.h(i),
              .U = sed_speed(i),
              .d50 = sed.d50(i),
              .d90 = sed.d90(i),
              .cfrict = fric.cfrict(i),
              .cmann = fric.cmann(i),
              .zrough = fric.zrough(i)};
    // The direction of the current; still water has none.
    const float u = flow.u(i) - flow.us(i), v = flow.v(i) - flow.vs(i), speed = std::sqrt(u * u + v * v);
    const float along_x = speed > 1e-6f ? u / speed : 0.0f, along_y = speed > 1e-6f ? v / speed : 0.0f;
    s.rise = grid.dzbx(i) * along_x + grid.dzby(i) * along_y;
    s.cross_slope = grid.dzby(i) * along_x - grid.dzbx(i) * along_y;
    if (has_waves(i)) add_waves(s, i, along_x, along_y);
    return s;
}

// The depth-averaged logarithmic profile
float site::drag(float z) const {
    const float root = von_karman / (std::log(std::max(h / z, 10.0f)) - 1.0f);
    return root * root;
}

float site::wave_stress(float z) const {
    return Uw > 0.0f ? 0.5f * wave_fw_swart(z, Uw, Wper) * Uw * Uw : 0.0f;
}

float threshold_slope_factor(const site& s) {
    if (sed.bedslope_formulation != bedslope_dey && sed.bedslope_formulation != bedslope_wu) return 1.0f;
    const float repose = std::max(std::atan(std::abs(sed.repose_angle)), 1e-6f), steepest = 0.9f * repose;
    const float downhill = std::clamp(-std::atan(s.rise), -steepest, steepest);
    if (sed.bedslope_formulation == bedslope_wu) return slope_factor_wu(downhill, repose);
    const float sideways = std::min(std::abs(std::atan(s.cross_slope)), steepest);
    return slope_factor_dey(downhill / repose, sideways / repose);
}

}  // namespace kor
