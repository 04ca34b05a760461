// What the transport formulas know of a cell and of a size class there. All stresses are divided by the
// density of the water, m2/s2.
#pragma once

#include <algorithm>
#include <cmath>

#include "state/flow_state.h"
#include "state/fric_state.h"
#include "state/sed_state.h"

namespace kor {

inline constexpr float von_karman = 0.4f;

// Lower bounds that keep the formulas finite in still water and for grains that do not settle, m/s
inline float sed_speed(int i) { return std::max(flow.uv(i), 0.01f); }
inline float sed_friction_velocity(int i) { return std::max(fric.ustar(i), 1e-4f); }
inline float sed_fall_velocity(int k) { return std::max(sed.wsfall(k), 1e-8f); }

struct bed_stresses {
    float current, waves;  // that of the waves is its amplitude
};

// The water over the bed of a cell. Without waves all that belongs to them is 0.
struct site {
    float h = 0, U = 0;                       // depth, m, and speed of the current, m/s
    float d50 = 0, d90 = 0;                   // of the bed, m
    float cfrict = 0, cmann = 0, zrough = 0;  // the flow's drag coefficient, Manning's n, roughness length
    float rise = 0, cross_slope = 0;          // slope of the bed along the current and across it

    float Uw = 0, Worb = 0;              // representative and peak orbital velocity at the bed, m/s
    float Whgt = 0, Wper = 0, Wlen = 0;  // m, s, m
    float cos_angle = 0;                 // |cos| of the angle between waves and current
    float breaking = 0;                  // dissipation over the density, m3/s3
    float roller = 0;                    // roller energy over the density, m3/s2

    float drag(float z) const;  // drag coefficient over the roughness length z
    float wave_stress(float z) const;
    bed_stresses stresses(float z) const { return {drag(z) * U * U, wave_stress(z)}; }
    float grain_roughness() const { return d50 / 15.0f; }

    // The size of the sum of a stress along the current and one along the waves
    float combined(float current, float waves) const {
        if (waves == 0.0f) return current;
        return std::sqrt(current * current + waves * waves + 2.0f * current * waves * cos_angle);
    }
    float mean_stress(bed_stresses tau) const { return combined(tau.current, 0.5f * tau.waves); }
    float peak_stress(bed_stresses tau) const { return combined(tau.current, tau.waves); }
};

struct grain {
    float d, w, dstar;  // diameter, m, fall velocity, m/s, and dimensionless size
    float R;            // reduced gravity, m/s2
    float shields;      // critical Shields number on a flat bed of its own kind
    float hiding = 1;   // factors of that threshold: for the grains around it,
    float slope = 1;    // and for the slope of the bed

    float critical_stress() const { return shields * R * d * hiding * slope; }
};

site site_of_cell(int i);
float threshold_slope_factor(const site& s);  // by the run's correction; 1 without

inline grain grain_of_class(int i, int k, float slope_factor) {
    return {.d = sed.sed_diam(k),
            .w = sed_fall_velocity(k),
            .dstar = sed.dstar(k),
            .R = sed.reduced_gravity,
            .shields = sed.sed_shields(k),
            .hiding = sed.varsigma.empty() ? 1.0f : sed.varsigma(i, k),
            .slope = slope_factor};
}

}  // namespace kor
