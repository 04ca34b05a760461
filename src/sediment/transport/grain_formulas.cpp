// Class diameters, fall velocity and the threshold of motion.
#include "sediment/transport/grain_formulas.h"

#include <cmath>

#include "state/flow_state.h"

namespace kor {

void sed_class_diameters(int n, const array1<float>& bounds, array1<float>& d) {
    for (int k = 1; k <= n; ++k) d(k) = std::sqrt(bounds(k) * bounds(k + 1));
}

// Soulsby (1997). The difference sqrt(a^2 + x) - a is formed as a quotient, which keeps its digits for silt.
float fall_vel_soulsby(float nu, float d, float dstar, float c) {
    const float x = 1.049f * std::pow(1.0f - c, 4.7f) * dstar * dstar * dstar;
    return nu / d * x / (std::sqrt(107.3296f + x) + 10.36f);
}

// Wu and Wang (2006), with the same care
float fall_vel_wu(float corey_shape_factor, float d, float dstar) {
    const float M = 53.5f * std::exp(-0.65f * corey_shape_factor);
    const float N = 5.65f * std::exp(-2.5f * corey_shape_factor);
    const float n = 0.7f + 0.9f * corey_shape_factor;
    const float x = std::pow(4.0f * N / (3.0f * M * M) * dstar * dstar * dstar, 1.0f / n);
    return M * flow.water_viscosity / (N * d) * std::pow(x / (std::sqrt(0.25f + x) + 0.5f), n);
}

// Soulsby and Whitehouse (1997)
float shields_crit_soulsby(float dstar) {
    return 0.3f / (1.0f + 1.2f * dstar) + 0.055f * (1.0f - std::exp(-0.02f * dstar));
}

// Wu and Wang (1999)
float shields_crit_wu(float dstar) {
    struct power_law {
        float below, factor, exponent;
    };
    constexpr power_law ranges[] = {
        {1.5f, 0.126f, -0.44f},  {10.0f, 0.131f, -0.55f}, {20.0f, 0.0685f, -0.27f},
        {40.0f, 0.0173f, 0.19f}, {150.0f, 0.0115f, 0.3f},
    };
    for (const power_law& range : ranges)
        if (dstar < range.below) return range.factor * std::pow(dstar, range.exponent);
    return 0.052f;
}

}  // namespace kor
