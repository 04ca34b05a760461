// The record of bottom and wall friction.
#pragma once

#include <string>

#include "base/array.h"

namespace kor {

// Coefficients of the models that were fitted to boundary-layer computations. Each list a1..a4 makes up
// a = a1 + a2 c + (a3 + a4 c) log10(fw / cd), with c from the angle between waves and current.
struct wc_coefs {
    float fw_table[4];  // ln fw where log10(A/z0) is 2, 3, 4, 5
    float cd_table[4];  // ln cd where log10(h/z0) is 2, 3, 4, 5
    float a[4], m[4], n[4];
    float i;  // exponent of the angle's cosine in the largest stress
    float b[4], p[4], q[4];
    float j;  // and in the mean stress
};

enum wc_model_code { wc_quad = 1, wc_data2, wc_data13, wc_ht91, wc_f84, wc_dsk88, wc_gm79 };
// The card BED_FRICTION_COEF gives these as numbers.
enum fric_kind_code { fric_none = 0, fric_drag, fric_manning, fric_roughness, fric_linear };

struct fric_state {
    int fric_kind = fric_none;      // the measure that the input gives
    std::string fric_file;          // dataset of it
    std::string fric_path;          // its path inside the file
    bool bbl_streaming = false;     // streaming in the wave boundary layer drives the flow
    int wc_model = wc_quad;         // model of the mean stress under waves and current
    float wave_fric_coef = 0.65f;   // weight of the orbital velocity in the model QUAD
    bool fric_const = false;        // one value everywhere, not a dataset
    float fric_value = 0.0f;        // that value; a roughness height in m, a linear coefficient in 1/s
    wc_coefs wc_stress_coefs = {};  // of the chosen model
    bool wall_friction = true;
    float wall_fric_factor = 1.0f;  // roughness length of walls over that of the cell
    bool bedslope_friction = false;

    // Cells (i), dummy cells included
    cell_array<float> cmann;      // Manning's n, s/m^(1/3)
    cell_array<float> cfrict;     // drag coefficient
    cell_array<float> zrough;     // roughness length, m
    cell_array<float> uelwc;      // effective speed, m/s, such that stress / rho = cfrict uelwc uv
    cell_array<float> taubm;      // mean bed shear stress, Pa
    cell_array<float> ustar;      // bed friction velocity, m/s
    cell_array<float> cfricterm;  // sink of the momentum equations; written by their assembly
    cell_array<float> bslopef;    // bed-slope friction factor
};
inline fric_state fric;

}  // namespace kor
