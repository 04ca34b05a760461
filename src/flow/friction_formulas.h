// Formulas for the friction at the bed: drag coefficient, Manning's n and roughness length, and how each
// follows from another; wave friction factors; the mean bed stress under waves and current; ripples.
//
// Every routine works on its arguments in single precision and may be called from any thread.
// Symbols: h depth, m; z0 roughness length, m; cd drag coefficient; n Manning's n, s/m^(1/3); u, v current
// and us, vs wave flux velocity, m/s; uw orbital velocity at the bed, m/s; period, s; rho density, kg/m3; nu
// kinematic viscosity, m2/s.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "state/fric_state.h"

namespace kor {

// ---- Measures of roughness. The Manning conversions take no more than a depth of cap.

inline float fric_cd2mann(float cd, float h, float cap) {
    return std::sqrt(std::pow(std::min(cap, h), 0.3333f) * cd * 0.101936795f);
}
inline float fric_mann2cd(float n, float h, float cap) {
    return 9.81f * n * n / std::pow(std::max(std::min(cap, h), 0.1f * n), 0.3333f);
}
inline float fric_cd2z0(float cd, float h) {
    return std::max(h / std::exp(1.0f + 0.4f / std::sqrt(cd)), 1e-6f);
}
// The depth-averaged log law. It has a pole where h is 2.7 z0. The coefficient stops at 1 there, or a sheet
// of that depth would stand on rough flats and never run off.
inline float fric_z02cd(float z0, float h) {
    const float log_term = std::log(std::max(1.0f, h / z0)) - 1.0f;
    const float root = 0.4f / std::max(std::abs(log_term), 0.4f);
    return root * root;
}
float fric_z02mann(float z0, float h);  // No run calls it.
inline float fric_ks2z0(float ks) { return ks / 30.0f; }

// The log law at the distance z from a wall, z above z0.
inline float fric_cd_loglaw(float z, float z0) {
    const float root = 0.4f / std::log(z / std::min(std::max(z0, 1e-6f), z));
    return root * root;
}
// The same for any wall between smooth and rough: drag coefficient times the speed u at the height z.
// No run calls it.
float fric_cdu_transitional(float z, float z0, float u, float nu);

// Apparent roughness length over depth, from the drag coefficient a / b * c of the combined flow.
inline float fric_z0_over_h(float a, float b, float c) {
    const float cd = a / std::max(b, 1e-6f) * c;
    return std::min(std::exp(-1.0f - 0.4f / std::sqrt(std::max(cd, 1e-5f))), 0.01f);
}
inline float fric_m2log10(float x) { return -2.0f * std::log10(x); }  // No run calls it.

// ---- Waves and current

// What a stress model knows of the flow in a cell. The direction of the waves is the angle from the grid's x
// axis, in radians.
struct wave_current {
    float u, v, us, vs, uw, period, direction;
};

struct bed_stress {
    float speed;  // of the current, m/s
    float ueff;   // effective speed, m/s: stress / rho = cd * speed * ueff
    float tau;    // mean stress, Pa
};

wc_coefs wc_stress_coefs(int wc_model);  // zeros where the model has none

float wave_fw_table(const wc_coefs& coefs, float z0, float uw, float period);
float fric_cd_table(const wc_coefs& coefs, float h, float z0);
float wave_fw_soulsby(float nu, float z0, float uw, float period);
float wave_fw_swart(float z0, float uw, float period);
// Orbital excursion over grain roughness. No run calls it.
float wave_rel_excursion(float z0, float uw, float period);
float wave_reynolds(float nu, float uw, float period);  // No run calls it.

inline float friction_velocity(float tau, float rho) { return std::sqrt(tau / rho + 1e-15f); }

bed_stress fric_stress_current(float rho, float cd, float u, float v);
bed_stress wc_stress_quad(float rho, float cd, float wave_fric_coef, const wave_current& wc);
bed_stress wc_stress_data2(float rho, float nu, float cd, float z0, const wave_current& wc);
bed_stress wc_stress_data13(const wc_coefs& coefs, float rho, float nu, float cd, float z0,
                            const wave_current& wc);
bed_stress wc_stress_ht91(const wc_coefs& coefs, float rho, float h, float z0, const wave_current& wc);
bed_stress wc_stress_param(const wc_coefs& coefs, float rho, float cd, float z0, const wave_current& wc);

// From the stresses of the current and of the waves alone, and the angle between them in radians: the mean
// stress over that of the current, and the largest stress within a wave.
float wc_mean_factor(const wc_coefs& coefs, float tau_c, float tau_w, float cd, float fw, float angle);
// No run calls it.
float wc_max_stress(const wc_coefs& coefs, float tau_c, float tau_w, float cd, float fw, float angle);

// The stress of the streaming in the wave boundary layer, Pa; 0 without waves. wave_length in m.
float wave_streaming_stress(float z0, float uw, float period, float wave_length);

// ---- Ripples: height and length, m. s is the relative density and d the diameter of the grains, m.

struct ripple_dims {
    float height, length;
};
ripple_dims ripple_current_dims(float d);  // No run calls it.
ripple_dims ripple_wave_dims(float s, float d, float uw, float period);

struct ripple_flow {
    float h, u, uw, period;
};
// The ripples in balance with the flow, or after the time dt on the way there. Below the critical Shields
// number of motion they stay as they are. No run calls it.
void ripple_predict(float s, float d, float d_star, float theta_cr, const ripple_flow& water,
                    ripple_dims& ripples, std::optional<float> dt = {});

// No run calls it.
inline float roughness_sqrt_excess(float a, float b, float c) { return 5.67f * a * std::sqrt(b - c); }

// Drag coefficient times effective speed in a cell, by the chosen model of waves and current. uw is the
// orbital velocity at the bed and uw_rep its representative value; direction as in wave_current. Unlike the
// formulas above it reads the friction record.
float fric_wc_mean_stress(float h, float cd, float z0, float u, float v, float us, float vs, float uw,
                          float uw_rep, float period, float direction);

// ---- Others. No run calls anything from here on.

// The vector from b to a, its length, and c laid along it.
struct relative_direction {
    float dx, dy, mag, cx, cy;
};
inline relative_direction vec_rel_dir(float c, float ua, float va, float ub, float vb) {
    const float dx = ua - ub, dy = va - vb;
    const float mag = std::max(std::sqrt(dx * dx + dy * dy), 1e-8f);
    return {dx, dy, mag, c * dx / mag, c * dy / mag};
}
void log_ratio_pair(float a1, float a2, float a3, float a4, float a5, float& r1, float& r2);

}  // namespace kor
