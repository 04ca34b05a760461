// Wave kinematics in a column: for every bin of one frequency at cells and corners, and for the mean wave
// that reaches a row.
#pragma once

#include "wave/transform/column_geometry.h"
#include "wave/transform/dispersion.h"

namespace kor {

// For every bin of frequency k in row j: leaves the wave numbers in march.kwave and the intrinsic frequencies
// in sigma_cur, and turns the upstream column's energy into wave action.
void wave_kin_cells(const column_geometry& column, int j, int k, float* sigma_cur, float* act);

// At the two corners below row j.
struct corner_pair {
    fan_kinematics left, right;
};
void wave_kin_nodes(const column_geometry& column, int j, float omega, corner_pair& corners);

// A wave of the upstream cell's period and direction in row j.
struct mean_wave {
    float h;      // depth, m
    float slope;  // positive where the water shoals along the waves
    float length, c, sigma;
    float advance = 0, across = 0;  // speed of its energy along the march and over the rows, m/s
};
mean_wave wave_kin_row(const column_geometry& column, int j);

}  // namespace kor
