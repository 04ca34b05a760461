// Further limiter functions of advection schemes, and the shallow-water fluxes between two states.
// No run calls anything in this file.
#pragma once

#include <algorithm>
#include <cmath>

namespace kor {

// Limiters of the ratio r of successive slopes
inline float tvd_superbee(float r) { return std::max({0.0f, std::min(1.0f, 2.0f * r), std::min(r, 2.0f)}); }
inline float tvd_minmod(float r) { return std::max(0.0f, std::min(1.0f, r)); }
inline float tvd_osher(float r) { return std::max(0.0f, std::min(r, 2.0f)); }
inline float tvd_vanleer(float r) { return (r + std::abs(r)) / (1.0f + std::abs(r)); }
inline float tvd_charm(float r) {
    return r > 0.0f ? r * (3.0f * r + 1.0f) / ((r + 1.0f) * (r + 1.0f)) : 0.0f;
}
inline float tvd_hcus(float r) { return r > 0.0f ? 3.0f * r / (r + 2.0f) : 0.0f; }
inline float tvd_hquick(float r) { return r > 0.0f ? 4.0f * r / (r + 3.0f) : 0.0f; }
inline float tvd_ospre(float r) { return 1.5f * (r * r + r) / (r * r + r + 1.0f); }
inline float tvd_third(float r) {
    return std::max(0.0f, std::min({2.0f * r, 0.3333333f * r + 0.6666667f, 2.0f}));
}
inline float tvd_vanalbada(float r) { return (r * r + r) / (r * r + 1.0f); }
inline float tvd_smart(float r) { return std::max(0.0f, std::min({2.0f * r, 0.75f * r + 0.25f, 4.0f})); }

// Limited means of two slopes
inline float slope_minmod(float a, float b) {
    return a * b < 1e-15f ? 0.0f : std::copysign(std::min(std::abs(a), std::abs(b)), a);
}
inline float slope_mean(float a, float b) { return 0.5f * (a + b); }
inline float slope_vanleer(float a, float b) { return a * b < 1e-15f ? 0.0f : 2.0f * a * b / (a + b); }
inline float slope_vanalbada(float a, float b) {
    return (a * (b * b + 1e-15f) + b * (a * a + 1e-15f)) / (a * a + b * b + 2e-15f);
}
inline float slope_mc(float a, float b) {
    if (a * b < 1e-15f) return 0.0f;
    const float size_a = std::abs(a), size_b = std::abs(b);
    return std::copysign(std::min({2.0f * size_a, 2.0f * size_b, 0.5f * (size_a + size_b)}), a);
}

// One side of a face
struct swe_side {
    float h;     // depth, m
    float s;     // level; its jump stands for that of the mass
    float u, v;  // velocity, m/s
};
// Through the face, along its normal
struct swe_flux {
    float mass, x, y;  // volume, and momentum without pressure
};
// (nx, ny): unit normal from left to right
swe_flux swe_flux_hll(const swe_side& left, const swe_side& right, float nx, float ny);
swe_flux swe_flux_hllc(const swe_side& left, const swe_side& right, float nx, float ny);
swe_flux swe_flux_roe(const swe_side& left, const swe_side& right, float nx, float ny);  // for wet sides only

}  // namespace kor
