// The transport formulas. The constants in the namespaces below have not been checked against the
// publications; docs/methods/sediment.md says where a formula departs from its source.
#include "sediment/transport/load_formulas.h"

#include <numbers>

#include "flow/friction_formulas.h"

namespace kor {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

namespace lund {
constexpr float bed_load = 12.0f, threshold = 4.5f;
constexpr float reference = 0.0015f, reference_decay = 0.2f;
constexpr float ripple_roughness = 7.5f;
constexpr float current_schmidt = 0.4f, current_schmidt_rise = 3.5f;
constexpr float wave_schmidt = 0.15f, wave_schmidt_rise = 1.5f;
constexpr float breaking_mixing = 0.01f;
constexpr float asymmetry_load = 6.0f;
}  // namespace lund

namespace van_rijn {
constexpr float wave_weight = 0.4f;
constexpr float gravity_exponent = 0.66f, period_exponent = 0.33f;
}  // namespace van_rijn

namespace soulsby {
constexpr float ripple_roughness_length = 0.006f;  // m
}

namespace wu {
constexpr float shields = 0.03f, grain_manning = 20.0f;
constexpr float bed_load = 0.0053f, bed_exponent = 2.2f;
constexpr float suspended_load = 0.0000262f, suspended_exponent = 1.74f;
}  // namespace wu

constexpr float square(float x) { return x * x; }
constexpr float cube(float x) { return x * x * x; }
float power_1_5(float x) { return x * std::sqrt(x); }

// ---- Parts of the formula of Camenen and Larson

// The mean stress, as far as the peak stress sets the grains in motion
float stirring_stress(const site& s, const grain& g, bed_stresses tau) {
    return s.mean_stress(tau) * std::exp(-lund::threshold * g.critical_stress() / s.peak_stress(tau));
}

bed_stresses stresses_over_ripples(const site& s, const grain& g) {
    const ripple_dims ripples = ripple_wave_dims(1.0f + g.R * gravinv, s.d50, s.Uw, s.Wper);
    const float height = 2.0f * s.d50 + lund::ripple_roughness * square(ripples.height) / ripples.length;
    return s.stresses(fric_ks2z0(height));
}

// The mixing of grains over that of water, by their fall velocity over the friction velocity
float schmidt_number(float least, float rise, float x) {
    if (x <= 1.0f) return least + rise * square(std::sin(0.5f * pi * x));
    return 1.0f + (least + rise - 1.0f) * square(std::sin(0.5f * pi / x));
}

// Current, waves and breaking each mix by the energy that they dissipate.
float vertical_mixing(const site& s, const grain& g, bed_stresses tau) {
    const auto dissipation = [&](float stress, float factor, float least, float rise) {
        if (stress <= 0.0f) return 0.0f;
        const float ustar = std::sqrt(stress);
        return cube(factor * von_karman * schmidt_number(least, rise, g.w / ustar) * ustar);
    };
    const float current =
        dissipation(tau.current, 1.0f / 6.0f, lund::current_schmidt, lund::current_schmidt_rise);
    const float waves =
        dissipation(tau.waves, 1.0f / (3.0f * pi), lund::wave_schmidt, lund::wave_schmidt_rise);
    return s.h * std::pow(current + waves + cube(lund::breaking_mixing) * s.breaking, 1.0f / 3.0f);
}

// The bed load towards the shore under waves whose crests are sharper than their troughs
float asymmetry_load(const site& s, const grain& g) {
    const float k = 2.0f * pi / s.Wlen;
    // The second Stokes harmonic over the first, and from it the difference of the two half periods' stresses
    const float a = std::min(3.0f * k * s.Whgt / (8.0f * cube(std::sinh(k * s.h))), 0.25f);
    const bed_stresses tau = s.stresses(s.grain_roughness());
    const float net_stress = 1.49f * a * tau.waves;
    const float coefficient = lund::asymmetry_load * (1.0f + tau.current / (tau.current + tau.waves));
    return coefficient * std::sqrt(net_stress) * stirring_stress(s, g, tau) / g.R;
}

// ---- Parts of the formulas of van Rijn and Soulsby

constexpr float finest_coarse_sand = 0.0005f;  // m

// Speeds at which grains begin to move under a current alone (van Rijn 1984) and under waves alone (Komar and
// Miller 1975), m/s
float critical_current(const site& s, const grain& g) {
    const float profile = std::log10(std::max(4.0f * s.h / s.d90, 10.0f));
    return profile * (g.d <= finest_coarse_sand ? 0.19f * std::pow(g.d, 0.1f) : 8.5f * std::pow(g.d, 0.6f));
}

float critical_orbital(const site& s, const grain& g) {
    using namespace van_rijn;
    if (g.d <= finest_coarse_sand)
        return 0.24f * std::pow(g.R, gravity_exponent) * std::pow(g.d * s.Wper, period_exponent);
    return 0.95f * std::pow(g.R, 0.57f) * std::pow(g.d, 0.43f) * std::pow(s.Wper, 0.14f);
}

float mobility(const grain& g, float speed, float critical_speed) {
    return std::max(speed - std::sqrt(g.hiding * g.slope) * critical_speed, 0.0f) / std::sqrt(g.R * g.d);
}

sand_load load_by_mobility(const site& s, const grain& g, float M, float bed_factor, float bed_exponent) {
    if (M == 0.0f) return {0.0f, 0.0f};
    return {bed_factor * s.U * s.h * std::pow(g.d / s.h, 1.2f) * std::pow(M, bed_exponent),
            0.012f * s.U * g.d * std::pow(M, 2.4f) * std::pow(g.dstar, -0.6f)};
}

// The stresses over the roughness that the flow itself feels
bed_stresses flow_stresses(const site& s) { return {s.cfrict * s.U * s.U, s.wave_stress(s.zrough)}; }

}  // namespace

// Camenen and Larson (2005, 2007, 2008), without the roughness of sheet flow
sand_load load_lund(const site& s, const grain& g) {
    const bed_stresses on_grains = s.stresses(s.grain_roughness()), on_ripples = stresses_over_ripples(s, g);
    const float qb = lund::bed_load * std::sqrt(on_grains.current) * stirring_stress(s, g, on_grains) / g.R;
    const float reference_concentration = lund::reference * std::exp(-lund::reference_decay * g.dstar) *
                                          stirring_stress(s, g, on_ripples) / (g.R * g.d);
    const float decay_height = vertical_mixing(s, g, on_ripples) / g.w;
    return {qb, s.U * reference_concentration * decay_height * -std::expm1(-s.h / decay_height)};
}

float vertical_mixing_lund(const site& s, const grain& g) {
    return vertical_mixing(s, g, stresses_over_ripples(s, g));
}

// Van Rijn (2007), the simplified form
sand_load load_van_rijn(const site& s, const grain& g) {
    const float b = s.U / (s.U + s.Worb);
    const float critical =
        b * critical_current(s, g) + (b < 1.0f ? (1.0f - b) * critical_orbital(s, g) : 0.0f);
    return load_by_mobility(s, g, mobility(g, s.U + van_rijn::wave_weight * s.Worb, critical), 0.015f, 1.5f);
}

// Soulsby (1997)
sand_load load_soulsby(const site& s, const grain& g) {
    const float mean_square_orbital = 0.5f * s.Uw * s.Uw;
    const float speed =
        std::sqrt(s.U * s.U + 0.018f * mean_square_orbital / s.drag(soulsby::ripple_roughness_length));
    return load_by_mobility(s, g, mobility(g, speed, critical_current(s, g)), 0.005f, 2.4f);
}

// Watanabe (1987) gives the total load only; it is split as van Rijn's is.
sand_load load_watanabe(const site& s, const grain& g) {
    const float excess = std::max(s.peak_stress(flow_stresses(s)) - g.critical_stress(), 0.0f);
    const float total = flow.water_density * sed.watanabe_coef * s.U * excess;
    const sand_load split = load_van_rijn(s, g);
    if (!(split.total() > 0.0f)) return {total, 0.0f};
    return {total * (split.bed / split.total()), total * (split.suspended / split.total())};
}

// Wu, Wang and Jia (2000), with waves by the mean combined stress
sand_load load_wu(const site& s, const grain& g) {
    const float critical = wu::shields * g.R * g.d * g.hiding, scale = std::sqrt(g.R * cube(g.d));
    const auto excess = [&](float stress) { return std::max(stress / critical - g.slope, 0.0f); };
    const bed_stresses whole = flow_stresses(s);
    const float grain_share = std::min(std::pow(s.d50, 1.0f / 6.0f) / (wu::grain_manning * s.cmann), 1.0f);
    const float current_on_grains = power_1_5(grain_share) * whole.current;
    const float on_grains = s.mean_stress({current_on_grains, s.wave_stress(s.grain_roughness())});
    const float along_current = on_grains > 0.0f ? std::sqrt(current_on_grains / on_grains) : 0.0f;
    return {wu::bed_load * scale * std::pow(excess(on_grains), wu::bed_exponent) * along_current,
            wu::suspended_load * scale *
                std::pow(excess(s.mean_stress(whole)) * s.U / g.w, wu::suspended_exponent)};
}

// Beside the asymmetry, the roller carries the equilibrium concentration to the shore, and the flow that
// returns the water of waves and roller carries it away.
float wave_induced_load(const site& s, const grain& g, sand_load q) {
    if (!(s.Uw > 0.0f && s.Wlen > 0.0f)) return 0.0f;
    const float celerity = s.Wlen / s.Wper, current_flux = s.U * s.h;
    const float wave_flux = gravity * s.Whgt * s.Whgt / (16.0f * celerity), roller_flux = s.roller / celerity;
    const float onshore = sed.qb_onshore_scale * asymmetry_load(s, g) +
                          sed.qs_onshore_scale * q.suspended * roller_flux / current_flux;
    const float offshore = (sed.qb_offshore_scale * q.bed + sed.qs_offshore_scale * q.suspended) *
                           (wave_flux + roller_flux) / current_flux;
    return onshore - offshore;
}

}  // namespace kor
