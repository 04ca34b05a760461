// The sand in the water of a cell, as both transport models count it: h C / beta for each square metre.
#pragma once

#include <algorithm>

#include "state/flow_state.h"
#include "state/sed_state.h"

namespace kor {

// The rate at which the water column gains sand of class k is storage_factor(i, k) C - stored_before(i, k),
// kg/m2/s, by the time scheme of the step.
inline float storage_factor(int i, int k) {
    const float weight = timing.temporal_scheme == scheme_three_level ? timing.tl_c1 : 1.0f;
    return weight * flow.h(i) / (sed.btk(i, k) * timing.dt);
}

inline float stored_before(int i, int k) {
    const float previous = flow.h1(i) * sed.Ctk1(i, k) / sed.btk1(i, k);
    if (timing.temporal_scheme != scheme_three_level) return previous / timing.dt;
    const float before_that = flow.h2(i) * sed.Ctk2(i, k) / sed.btk2(i, k);
    return (timing.tl_c2 * previous - timing.tl_c3 * before_that) / timing.dt;
}

// The rate at which the bed would give all its sand of class k above the hard bottom in this step, kg/m2/s
inline float erodible_rate(int i, int k) {
    const float thickness = std::max(sed.zb1(i) - sed.hardbottom_elev(i), 0.0f);
    const float mass = sed.pbk(i, k, 1) * thickness * sed.one_minus_porosity * sed.sed_density;
    return mass / (std::max(sed.morph_accel_factor, 1.0f) * timing.dt);
}

void set_equilibrium(int k);  // Ctkstar from the capacity and the present fraction of the class

// The ghost cells at walls and outflow faces take the concentration of their cells.
void copy_to_passive_ghosts(int k);

}  // namespace kor
