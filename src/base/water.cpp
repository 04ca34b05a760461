#include "base/water.h"

#include "base/angles.h"
#include "base/root_finding.h"

namespace kor {
namespace {

constexpr float two_omega = 1.4544411e-4f;  // twice the Earth's rotation rate, 1/s
constexpr float earth_radius = 6371000.0f;  // m

float fresh_water_density(float T) {
    return 999.8426f + T * (0.06793952f +
                            T * (-0.00909529f + T * (1.001685e-4f + T * (-1.120083e-6f + T * 6.536332e-9f))));
}

// What the salt adds to the density.
float salt_density(float T, float S) {
    const float a = 0.824493f + T * (-0.0040899f + T * (7.6438e-5f + T * (-8.2467e-7f + T * 5.3875e-9f)));
    const float b = -0.00572466f + T * (1.0227e-4f - T * 1.6546e-6f);
    // Searches for a salinity may try values below 0, where the power has no value.
    const float power = S > 0 ? S * std::sqrt(S) : 0.0f;
    return a * S + b * power + 4.8314e-4f * S * S;
}

}  // namespace

float water_visc(float T) {
    return (1.793f + T * (-0.06149f + T * (0.001519f + T * (-2.436e-5f + T * 1.773e-7f)))) * 1e-6f;
}

float water_visc_sal(float T, float S) {
    return 1.802863e-3f + T * (-6.1086e-5f + T * (1.31419e-6f - T * 1.35576e-8f)) +
           S * (2.15123e-6f + S * 3.59406e-11f);
}

float water_dens_eckart(float T, float S) {
    const float P = 5890 + 38 * T - 0.375f * T * T + 3 * S;
    const float L = 1779.5f + 11.25f * T - 0.0745f * T * T - (3.8f + 0.01f * T) * S;
    return 1000 * P / (L + 0.698f * P);
}

float water_dens_eos80(float T, float S) { return fresh_water_density(T) + salt_density(T, S); }

float water_dens_unesco(float T, float S) { return salt_density(T, S) + fresh_water_density(T); }

float water_dens_linear(float T, float S) {
    return 1028.14f - 0.0735f * T - 0.00469f * T * T + (0.802f - 0.002f * T) * (S - 35);
}

float water_salinity(float T, float density) {
    const auto density_at = [T](float S) { return water_dens_eos80(T, S); };
    return std::max(0.0f, secant_solve(density_at, density, 25, 35, 0.001f, 0.001f, 100).x);
}

float coriolis_fplane(float latitude) { return two_omega * std::sin(latitude * radians_per_degree); }

void coriolis_betaplane(float latitude, float y_reference, const cell_array<float>& y, cell_array<float>& f) {
    const float f0 = coriolis_fplane(latitude);
    const float beta = two_omega * std::cos(latitude * radians_per_degree) / earth_radius;
    for (int i = 1; i <= f.last(); ++i) f(i) = f0 + beta * (y(i) - y_reference);
}

void forchheimer_coef_power(float d, float n, float& a, float& b) {
    a = 0.00333f * std::pow(d, -1.5f) * std::pow(n, 0.06f);
    b = 0.194f * std::pow(d, -1.265f) * std::pow(n, -1.14f);
}

void forchheimer_coef_viscous(float viscosity, float g, float d, float n, float& a, float& b) {
    a = 255 * viscosity * (1 - n) / (std::pow(n, 3.7f) * g * d * d);
    b = 2 * (1 - n) / (g * n * n * n * d);
}

}  // namespace kor
