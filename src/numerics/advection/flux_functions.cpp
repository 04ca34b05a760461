// Approximate Riemann solvers for the shallow-water equations. The fluxes carry no pressure; the dissipation
// uses the jump of the level, so that still water over an uneven bed stays still.
#include "numerics/advection/flux_functions.h"

#include "state/flow_state.h"

namespace kor {

namespace {

// A side seen along the normal
struct normal_side {
    normal_side(const swe_side& side, float nx, float ny)
        : s(side.s),
          un(side.u * nx + side.v * ny),
          c(std::sqrt(gravity * side.h)),
          flux{side.h * un, side.u * side.h * un, side.v * side.h * un} {}
    float s, un, c;
    swe_flux flux;  // of this side alone
};

struct wave_speeds {
    float left, right;
};

// Next to a dry side the water runs out at twice its wave speed.
wave_speeds dry_speeds(bool left_is_wet, const normal_side& l, const normal_side& r) {
    if (left_is_wet) return {l.un - l.c, l.un + 2.0f * l.c};
    return {r.un - 2.0f * r.c, r.un + r.c};
}

// The flux between the contact wave of speed u_star and the outer wave of speed S, on the side k
swe_flux star_flux(const normal_side& k, float h, float S, float u_star, float nx, float ny) {
    const float stretch = (S - k.un) / (S - u_star);
    const float momentum = S * (u_star * h * stretch - k.flux.mass);
    return {k.flux.mass + S * (k.s * stretch - k.s), k.flux.x + nx * momentum, k.flux.y + ny * momentum};
}

}  // namespace

swe_flux swe_flux_hll(const swe_side& left, const swe_side& right, float nx, float ny) {
    const bool wet_l = left.h > flow.drying_depth, wet_r = right.h > flow.drying_depth;
    if (!wet_l && !wet_r) return {0.0f, 0.0f, 0.0f};
    const normal_side l(left, nx, ny), r(right, nx, ny);
    wave_speeds S;
    if (wet_l && wet_r) {
        const float h_mean = 0.5f * (left.h + right.h);
        const float h_star = h_mean - 0.5f * (r.un - l.un) * h_mean / (l.c + r.c);
        const auto shock = [&](float h) { return h_star > h ? std::sqrt(h_mean * h_star / (h * h)) : 1.0f; };
        S = {l.un - l.c * shock(left.h), r.un + r.c * shock(right.h)};
    } else {
        S = dry_speeds(wet_l, l, r);
    }
    if (S.left >= 0.0f) return l.flux;
    if (!(S.right > 1e-10f)) return r.flux;
    const float SS = S.left * S.right, width = S.right - S.left;
    const float momentum = SS * (r.flux.mass - l.flux.mass);
    const auto mean = [&](float from_l, float from_r, float jump) {
        return (S.right * from_l - S.left * from_r + jump) / width;
    };
    return {mean(l.flux.mass, r.flux.mass, SS * (r.s - l.s)), mean(l.flux.x, r.flux.x, nx * momentum),
            mean(l.flux.y, r.flux.y, ny * momentum)};
}

swe_flux swe_flux_hllc(const swe_side& left, const swe_side& right, float nx, float ny) {
    const bool wet_l = left.h >= flow.min_depth, wet_r = right.h >= flow.min_depth;
    if (!wet_l && !wet_r) return {0.0f, 0.0f, 0.0f};
    const normal_side l(left, nx, ny), r(right, nx, ny);
    const float u_star = 0.5f * (l.un + r.un) + l.c - r.c;
    const float c_star = 0.5f * (l.c + r.c) + 0.25f * (l.un - r.un);
    const wave_speeds S = wet_l && wet_r ? wave_speeds{std::min(l.un - l.c, u_star - c_star),
                                                       std::max(r.un + r.c, u_star + c_star)}
                                         : dry_speeds(wet_l, l, r);
    if (S.left >= 0.0f) return l.flux;
    if (u_star >= 0.0f) return star_flux(l, left.h, S.left, u_star, nx, ny);
    if (S.right >= 0.0f) return star_flux(r, right.h, S.right, u_star, nx, ny);
    return r.flux;
}

swe_flux swe_flux_roe(const swe_side& left, const swe_side& right, float nx, float ny) {
    const normal_side l(left, nx, ny), r(right, nx, ny);
    const float root_l = std::sqrt(left.h), root_r = std::sqrt(right.h);
    const auto mean = [&](float a, float b) { return (a * root_l + b * root_r) / (root_l + root_r); };
    const float u = mean(left.u, right.u), v = mean(left.v, right.v), un = nx * u + ny * v;
    const float h = root_l * root_r, c = std::sqrt(0.5f * gravity * (left.h + right.h));
    const float jump_n = r.un - l.un;
    const float jump_t = nx * (right.v - left.v) - ny * (right.u - left.u);
    // Wave strengths times speeds
    const float a1 = std::abs(un - c) * 0.5f * (r.s - l.s - h * jump_n / c);
    const float a2 = std::abs(un) * h * jump_t;
    const float a3 = std::abs(un + c) * 0.5f * (r.s - l.s + h * jump_n / c);
    return {0.5f * (l.flux.mass + r.flux.mass - (a1 + a3)),
            0.5f * (l.flux.x + r.flux.x - (a1 * (u - c * nx) - a2 * ny + a3 * (u + c * nx))),
            0.5f * (l.flux.y + r.flux.y - (a1 * (v - c * ny) + a2 * nx + a3 * (v + c * ny)))};
}

}  // namespace kor
