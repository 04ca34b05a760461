// The record of bottom and wall friction, and what the friction offers besides its set-up and evaluation.
#pragma once

#include <string>

#include "base/array.h"
#include "flow/friction_formulas.h"

namespace kor {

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
    cell_array<float> uelwc;      // effective speed, m/s: the bed stress per density is cfrict uelwc uv
    cell_array<float> taubm;      // mean bed shear stress, Pa
    cell_array<float> ustar;      // bed friction velocity, m/s
    cell_array<float> cfricterm;  // sink of the momentum equations; written by their assembly
    cell_array<float> bslopef;    // bed-slope friction factor
};
extern fric_state fric;

// Drag coefficient times effective speed in a cell, by the chosen model of waves and current. uw is the
// orbital velocity at the bed and uw_rep its representative value; direction as in wave_current.
float fric_wc_mean_stress(float h, float cd, float z0, float u, float v, float us, float vs, float uw,
                          float uw_rep, float period, float direction);

}  // namespace kor
