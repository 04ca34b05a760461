// The dispersion relation for many directions at once. All that depends on depth and frequency alone is
// worked out once, and without a current that is all there is to do.
#pragma once

#include "wave/transform/bins.h"
#include "wave/transform/wave_theory.h"

namespace kor {

inline constexpr float weakest_current = 0.01f;  // m/s: a weaker one leaves the wave numbers alone

// Cg / C of linear theory
inline float group_ratio(float kh) { return 0.5f + kh / hyperbolic(smaller(kh, 5.0f)).sinh_of_double(); }

// Cosines and sines of a set of directions; the padding points along the first axis.
struct direction_fan {
    direction_fan() = default;
    direction_fan(float first, float step, int directions);
    int lanes = 0;  // directions and padding
    bin_values cos{}, sin{};
};

// The members of wave_kinematics for each direction of a fan.
struct fan_kinematics {
    bin_values c, cg, sigma, k;
};

// wave_dispersion_current for every direction of the fan.
void wave_dispersion_fan(const direction_fan& fan, float h, float u, float v, float omega,
                         fan_kinematics& waves);

}  // namespace kor
