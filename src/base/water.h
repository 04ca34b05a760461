// Properties of water and closed-form flow formulas. Temperatures in degrees Celsius, salinities in parts per
// thousand, latitudes in degrees, densities in kg/m3.
#pragma once

#include <algorithm>
#include <cmath>

#include "base/array.h"

namespace kor {

float water_visc_sal(float temperature, float salinity);  // dynamic, Pa s
float water_dens_eos80(float temperature, float salinity);

// No run calls these: the cards either give a value or leave it to the two formulas above.
float water_visc(float temperature);  // kinematic, fresh water, m2/s
float water_dens_eckart(float temperature, float salinity);
float water_dens_unesco(float temperature, float salinity);
float water_dens_linear(float temperature, float salinity);  // quadratic fit about a salinity of 35

// The salinity at which water_dens_eos80 gives the density; 0 for water lighter than fresh water.
float water_salinity(float temperature, float density);

float coriolis_fplane(float latitude);  // 1/s
// The parameter in every cell from its distance in y to the reference latitude.
void coriolis_betaplane(float latitude, float y_reference, const cell_array<float>& y, cell_array<float>& f);

// Streamline curvature, 1/m, from the velocity, its square and its derivatives.
inline float streamline_curv(float u, float v, float speed2, float dudx, float dudy, float dvdx, float dvdy) {
    const float q = std::max(speed2, 1e-6f);
    return (u * u * dvdx + u * v * (dvdy - dudx) - v * v * dudy) / (q * std::sqrt(q));
}

// Forchheimer coefficients a and b of a layer of stones of diameter d (m) with the porosity n.
void forchheimer_coef_power(float d, float n, float& a, float& b);
void forchheimer_coef_viscous(float viscosity, float gravity, float d, float n, float& a, float& b);

}  // namespace kor
