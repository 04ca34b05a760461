// What follows from the size of a grain: class diameters, fall velocity and the threshold of motion.
// d is a diameter, m; dstar the dimensionless grain size D*; nu the water's kinematic viscosity, m2/s.
#pragma once

#include "base/array.h"

namespace kor {

// The geometric means d(1..n) of the class limits bounds(1..n+1), in their unit.
void sed_class_diameters(int n, const array1<float>& bounds, array1<float>& d);

// Fall velocities, m/s. c is the volume concentration, 0 in clear water.
float fall_vel_soulsby(float nu, float d, float dstar, float c);
float fall_vel_wu(float corey_shape_factor, float d, float dstar);  // in the water of the run

// The Shields number at which grains begin to move
float shields_crit_soulsby(float dstar);
float shields_crit_wu(float dstar);

}  // namespace kor
