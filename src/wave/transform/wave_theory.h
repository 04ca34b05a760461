// Formulas of linear wave theory and of depth-limited breaking, for the wave model, the steering and the
// sediment transport. SI units; directions in radians from the axis of u; omega and sigma in rad/s, f in Hz.
// Depths and wavelengths must be above 0. No routine keeps state.
#pragma once

#include "base/array.h"

namespace kor {

struct wave_kinematics {
    float c;      // phase speed relative to the water
    float cg;     // group speed relative to the water
    float sigma;  // intrinsic angular frequency
    float k;      // wave number
};

// Waves of absolute frequency omega that travel towards theta on the current (u, v). A current below 0.01 m/s
// or more than 60 degrees off the waves' line is ignored, and so is one that blocks them.
wave_kinematics wave_dispersion_current(float theta, float h, float u, float v, float omega);

// Amplitude of the orbital velocity at the bed under a wave that is at most 0.78 h high.
float wave_orbvel(float h, float height, float period, float length);
// 0.19 (1 + tanh(1.34 - 7.76 x / T)) H / x with x = sqrt(h / g): a speed.
float wave_brkidx(float h, float height, float period);
// The highest wave that the depth carries.
float wave_hmax(float h, float k);
// Share of Rayleigh-distributed waves above the limit for the breaker parameter gamma; height > 0.
// No run calls it.
float wave_brkprob(float h, float height, float length, float gamma);

struct wave_breaking {
    float fraction = 0;     // of the waves that break
    float dissipation = 0;  // per unit density, negative, m3/s3
    float rate = 0;         // dissipation per unit of wave energy, 1/s
    int flag = 0;           // 1: the waves break
    float onset = 0;        // Hrms at which they begin to, m; 0 where the formula has no such height
};
wave_breaking brk_frac_bj(float hmax, float hrms, float f);           // Battjes and Janssen (1978)
wave_breaking brk_frac_jb(float h, float hmax, float hrms, float f);  // Janssen and Battjes (2007)

// ---- Further formulas, in wave_formulas.cpp. No run calls anything from here on.

// Newton's method on the full dispersion relation; blocked waves get twice the still-water wave number.
float wavenumber(float omega, float theta, float h, float u, float v, float tolerance = 0.001f);
float wavelength_current(float omega, float theta, float h, float u, float v, float tolerance = 0.001f);
// The same with speeds; warns of blocking, and stops the run on a result that is no number.
wave_kinematics wavenumber_flow(float theta, float h, float u, float v, float omega);

struct orbital_motion {
    float velocity;  // representative amplitude at the bed
    float period;    // mean period of that motion
};
// Under a JONSWAP spectrum with the peak enhancement gamma.
orbital_motion orbvel_spectrum(float hs, float tp, float theta, float gamma, float h, float u, float v);

struct cnoidal_wave {
    float ursell, length, celerity;
    float energy_factor;  // energy / (rho g H^2)
};
cnoidal_wave cnoidal_params(float height, float h, float period);

// Dissipation in W/m2 where at least half of the waves break.
float brk_diss_flow(float h, float height, float period, float length);
// Fraction of breaking waves and dissipation rate in the active cells of the flow grid.
void brk_cells_flow(const cell_array<float>& height, const cell_array<float>& period,
                    const cell_array<float>& theta, const cell_array<float>& h, const cell_array<float>& u,
                    const cell_array<float>& v, cell_array<float>& fraction, cell_array<float>& rate);

}  // namespace kor
