// The total-load correction factor: the speed of the sand over that of the water. Sand lags behind, because
// most of it travels near the bed. Van Rijn's constants have not been checked against the publication.
#include "flow/friction_formulas.h"
#include "sediment/transport/load_formulas.h"
#include "sediment/transport/profiles.h"
#include "sediment/transport/sed_step.h"
#include "state/grid_def.h"

namespace kor {

namespace {

float within_bounds(float beta) { return std::clamp(beta, 0.1f, 1.0f); }

// The mean of the parabolic eddy viscosity, m2/s
float mixing_of_water(int i) { return von_karman * sed_friction_velocity(i) * flow.h(i) / 6.0f; }

// Van Rijn (1984): grains mix better than water.
float mixing_factor_van_rijn(float fall_over_friction_velocity) {
    const float x = std::min(fall_over_friction_velocity, 1.0f);
    return 1.0f + 2.0f * x * x;
}

float vertical_mixing(int i, const site& s, const grain& g) {
    if (sed.conc_profile == profile_lund) return vertical_mixing_lund(s, g);
    if (sed.conc_profile != profile_van_rijn) return mixing_of_water(i);
    return mixing_of_water(i) * mixing_factor_van_rijn(g.w / sed_friction_velocity(i));
}

// Van Rijn (1984), m/s
float bed_load_speed(const grain& g, float stress) {
    constexpr float factor = 1.5f, exponent = 0.6f;
    const float excess = stress / g.critical_stress() - 1.0f;
    return excess > 0.0f ? factor * std::pow(excess, exponent) * std::sqrt(g.R * g.d) : 0.0f;
}

// Wu (2007): the times that the two loads take for their way add up.
void correct_by_profile(int i) {
    const profile_table& profile = sed.tlc_method == tlc_rouse ? rouse_profile : exponential_profile;
    const site s = site_of_cell(i);
    const float slope_factor = threshold_slope_factor(s);
    const float stress = s.peak_stress(s.stresses(s.grain_roughness()));
    const float z0_over_h = fric_z0_over_h(s.cfrict, s.U, fric.uelwc(i));  // 0 in still water
    const float log_depth = -std::log(std::max(z0_over_h, 1e-30f));
    for (int k = 1; k <= sed.nsed; ++k) {
        const grain g = grain_of_class(i, k, slope_factor);
        const float mixing = vertical_mixing(i, s, g), rouse_number = g.w * s.h / (6.0f * mixing);
        const float suspended =
            within_bounds((log_depth + profile.mean_log_height(rouse_number)) / (log_depth - 1.0f));
        const float bed = within_bounds(bed_load_speed(g, stress) / s.U), r = sed.rsk(i, k);
        sed.sed_epsv(i, k) = mixing;
        sed.sed_beta_s(i, k) = suspended;
        sed.btk(i, k) = 1.0f / (r / suspended + (1.0f - r) / bed);
    }
}

void correct_by_constant(int i, float beta) {
    for (int k = 1; k <= sed.nsed; ++k) {
        sed.sed_epsv(i, k) = mixing_of_water(i);
        sed.btk(i, k) = sed.sed_beta_s(i, k) = beta;
    }
}

}  // namespace

void sed_total_load_correction() {
#pragma omp parallel for schedule(static, cells_per_turn)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) == 0 || sed.sed_formulation == sed_exner)
            correct_by_constant(i, 1.0f);
        else if (sed.tlc_method == tlc_constant)
            correct_by_constant(i, sed.tlc_factor);
        else
            correct_by_profile(i);
    }
}

}  // namespace kor
