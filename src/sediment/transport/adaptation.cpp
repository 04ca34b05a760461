// How fast the load approaches the capacity: the adaptation length L of the run's method, as the coefficient
// alphat = U h / (L w) of the exchange with the bed. The classes share it: the faster one sinks, the
// sooner it reaches its capacity. Nobody has compared the fitted constants with the printed ones.
#include "sediment/transport/sed_step.h"
#include "sediment/transport/site.h"
#include "sediment/transport/water_column.h"
#include "state/grid_def.h"

namespace kor {

namespace {

constexpr float shortest_length = 0.001f;  // m

// The classes of a cell taken together, weighted by their fractions in the top layer
struct mixture {
    float h, U;
    float w = 0.0f;          // fall velocity, m/s
    float suspended = 0.0f;  // share of the load
    bool erodes = false;     // the water could carry more than it does

    explicit mixture(int i) : h(flow.h(i)), U(sed_speed(i)) {
        float capacity = 0.0f, load = 0.0f;
        for (int k = 1; k <= sed.nsed; ++k) {
            const float p = sed.pbk(i, k, 1);
            w += p * sed_fall_velocity(k);
            suspended += p * sed.rsk(i, k);
            capacity += p * sed.CtstarP(i, k);
            load += sed.Ctk1(i, k);
        }
        erodes = capacity > load;
    }
};

// ---- Adaptation coefficients of suspended load; W is the fall velocity over the friction velocity

// Armanini and Di Silvio (1988); a is the height of the bottom layer over the depth.
float alpha_armanini(float W, float roughness_over_depth) {
    constexpr float layer_height = 33.0f, decay = 1.5f;
    const float a = std::min(layer_height * roughness_over_depth, 1.0f);
    return 1.0f / (a + (1.0f - a) * std::exp(-decay * std::pow(a, -1.0f / 6.0f) * W));
}

// Lin's fit, as Wu (2007) gives it
float alpha_lin(float W) {
    constexpr float offset = 3.25f, slope = 0.55f;
    return std::max(offset + slope * std::log(W / von_karman), 1.0f);
}

// A fit to the theory of Galappatti and Vreugdenhil (1985); y is the friction velocity over the speed.
float alpha_galappatti(float W, float y) {
    W = std::min(W, 0.5f);
    y = std::min(y, 0.1f);
    const float cubic = 1.547f - 20.12f * y, quadratic = 326.832f * std::pow(y, 2.2047f) - 0.2f;
    const float linear = 0.1385f * std::log(y) - 6.4061f, constant = 0.5467f * y + 2.1963f;
    return 1.0f / (W * std::exp(((cubic * W + quadratic) * W + linear) * W + constant));
}

// Roelvink and others (2009): the load adapts within a share of the time that a grain needs to settle.
float alpha_roelvink(float settling_time) {
    constexpr float share = 0.05f, shortest_time = 0.2f;
    return settling_time / std::max(share * settling_time, shortest_time);
}

float suspended_alpha(int i, const mixture& m) {
    const float ustar = sed_friction_velocity(i), W = m.w / ustar;
    switch (sed.adapt_method_susp) {
        case adapt_susp_armanini:
            return alpha_armanini(W, fric.zrough(i) / m.h);
        case adapt_susp_lin:
            return alpha_lin(W);
        case adapt_susp_gallappatti:
            return alpha_galappatti(W, ustar / m.U);
        case adapt_susp_xbeach:
            return alpha_roelvink(m.h / m.w);
        default:
            return sed.adapt_coef_susp;
    }
}

// ---- Adaptation lengths, m

float suspended_length(int i, const mixture& m) {
    switch (sed.adapt_method_susp) {
        case adapt_susp_length:
            return sed.adapt_length_susp;
        case adapt_susp_time:
            return m.U * sed.adapt_time_susp;
        case adapt_susp_eros_depo:
            return m.erodes ? sed.adapt_eros_length_susp : sed.adapt_depo_length_susp;
        default:
            return m.U * m.h / (std::max(suspended_alpha(i, m), 1e-6f) * m.w);
    }
}

float bed_length(int i, const mixture& m) {
    switch (sed.adapt_method_bed) {
        case adapt_bed_time:
            return m.U * sed.adapt_time_bed;
        case adapt_bed_spatial:
            return sed.vLbed(i);
        case adapt_bed_eros_depo:
            return m.erodes ? sed.adapt_eros_length_bed : sed.adapt_depo_length_bed;
        case adapt_bed_depth:
            return sed.adapt_depth_factor_bed * m.h;
        default:
            return sed.adapt_length_bed;
    }
}

// From the lengths of the two loads, which the record keeps
float combined_length(int i, const mixture& m) {
    const float Lb = sed.vLbed(i) = std::max(bed_length(i, m), shortest_length);
    const float Ls = sed.vLsus(i) = std::max(suspended_length(i, m), shortest_length);
    const bool larger = sed.adapt_method_total == adapt_total_max;
    return sed.vLtot(i) = larger ? std::max(Lb, Ls) : m.suspended * Ls + (1.0f - m.suspended) * Lb;
}

float total_length(int i, const mixture& m) {
    switch (sed.adapt_method_total) {
        case adapt_total_length:
            return sed.adapt_length_total;
        case adapt_total_time:
            return m.U * sed.adapt_time_total;
        case adapt_total_spatial:
            return sed.vLtot(i);
        case adapt_total_eros_depo:
            return m.erodes ? sed.adapt_eros_length_total : sed.adapt_depo_length_total;
        default:
            return combined_length(i, m);
    }
}

float adaptation_coefficient(int i) {
    const mixture m(i);
    return m.U * m.h / (std::max(total_length(i, m), shortest_length) * m.w);
}

}  // namespace

void sed_adaptation() {
    if (sed.sed_formulation == sed_exner) return sed.alphat.fill(0.0f);  // its C is C*
#pragma omp parallel for schedule(static, cells_per_turn)
    for (int i = 1; i <= grid.ncells; ++i)
        sed.alphat(i) = flow.iwet(i) == 0 || sed.fixed_bed(i) ? 0.0f : adaptation_coefficient(i);
}

// The bed sorts itself under the C of the iteration, though C follows the new fractions. With a = alphat, and
// b the same for the rate at which the water of a cell replaces its load, the two together change the bed as
// an exchange a b / (a + b) does alone. The rest of alphat keeps the old fractions, so the result is the
// same, but it takes few iterations. In the equilibrium model C follows at once.
void sorting_adaptation() {
    float least_w = sed_fall_velocity(1);
    for (int k = 2; k <= sed.nsed; ++k) least_w = std::min(least_w, sed_fall_velocity(k));
    const bool follows_at_once = sed.sed_formulation == sed_exner;
    const class_equation equation(1);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) == 0) {
            sed.alphat_sorting(i) = 0.0f;
            continue;
        }
        const float a = sed.alphat(i), b = equation.turnover(i) / (grid.areap(i) * least_w);
        sed.alphat_sorting(i) = follows_at_once ? b : a * b / (a + b);
    }
}

}  // namespace kor
