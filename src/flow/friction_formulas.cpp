#include "flow/friction_formulas.h"

#include "state/flow_state.h"

namespace kor {

namespace {

constexpr float two_pi = 6.2831855f;
constexpr float submerged_gravity(float s) { return (s - 1.0f) * 9.81f; }

float excursion(float uw, float period) { return uw * period / two_pi; }
float grain_excursion(float z0, float uw, float period) { return excursion(uw, period) / (30.0f * z0); }

}  // namespace

// ---- Measures of roughness

float fric_z02mann(float z0, float h) {
    return std::pow(h, 0.16666667f) / (18.0f * std::log10(0.4f * h / std::max(std::min(z0, h), 1e-5f)));
}

float fric_cdu_transitional(float z, float z0, float u, float nu) {
    const float rough = fric_cd_loglaw(z, z0) * u;
    float cdu = rough;
    for (int round = 1; round <= 10; ++round) {
        const float ustar = std::sqrt(std::abs(u * cdu));
        const float z_plus = z * ustar / nu;
        float next = nu / z;  // within the viscous layer
        if (z_plus > 11.63f) {
            const float ks_plus = ustar * 30.0f * z0 / nu;
            float shift = 0.0f;  // of the log law, by the roughness
            if (ks_plus >= 2.25f) {
                shift = 2.5f * std::log(ks_plus) - 3.3f;
                if (ks_plus < 90.0f) shift *= std::sin(0.4258f * (std::log(ks_plus) - 0.811f));
            }
            next = 0.4f * ustar / std::log(std::max(z_plus, 0.001f) * std::exp(0.4f * (5.2f - shift)));
        }
        if (next < 0.0f || next > 1.0f) return rough;
        if (std::abs(next - cdu) / cdu < 0.001f) return cdu;
        cdu = next;
    }
    return cdu;
}

// ---- Coefficients of the fitted models

wc_coefs wc_stress_coefs(int wc_model) {
    switch (wc_model) {
        case wc_data13:
            return {.fw_table = {},
                    .cd_table = {},
                    .a = {},
                    .m = {},
                    .n = {},
                    .i = 0.0f,
                    .b = {0.47f, 0.69f, -0.09f, -0.08f},
                    .p = {-0.53f, 0.47f, 0.07f, -0.02f},
                    .q = {2.34f, -2.41f, 0.45f, -0.61f},
                    .j = 8.8f};
        case wc_ht91:
            return {.fw_table = {-2.5902672f, -3.6045382f, -4.41455f, -5.083206f},
                    .cd_table = {-4.397343f, -5.3349814f, -6.0448656f, -6.5641656f},
                    .a = {-0.07f, 1.87f, -0.34f, -0.12f},
                    .m = {0.72f, -0.33f, 0.08f, 0.34f},
                    .n = {0.78f, -0.23f, 0.12f, -0.12f},
                    .i = 0.82f,
                    .b = {0.27f, 0.51f, -0.1f, -0.24f},
                    .p = {-0.75f, 0.13f, 0.12f, 0.02f},
                    .q = {0.89f, 0.4f, 0.5f, -0.28f},
                    .j = 2.7f};
        case wc_f84:
            return {.fw_table = {-2.8268337f, -3.8121777f, -4.5853677f, -5.1849885f},
                    .cd_table = {},
                    .a = {-0.06f, 1.7f, -0.29f, 0.29f},
                    .m = {0.67f, -0.29f, 0.09f, 0.42f},
                    .n = {0.75f, -0.27f, 0.11f, -0.02f},
                    .i = 0.8f,
                    .b = {0.29f, 0.55f, -0.1f, -0.14f},
                    .p = {-0.77f, 0.1f, 0.27f, 0.14f},
                    .q = {0.91f, 0.25f, 0.5f, 0.45f},
                    .j = 3.0f};
        case wc_dsk88:
            return {.fw_table = {-2.6578324f, -3.8680062f, -4.4228487f, -5.0191717f},
                    .cd_table = {},
                    .a = {0.05f, 1.62f, -0.38f, 0.25f},
                    .m = {1.05f, -0.72f, -0.08f, 0.59f},
                    .n = {0.66f, -0.25f, 0.19f, -0.03f},
                    .i = 0.82f,
                    .b = {0.22f, 0.73f, -0.05f, -0.35f},
                    .p = {-0.86f, 0.26f, 0.34f, -0.07f},
                    .q = {-0.89f, 2.33f, 2.6f, -2.5f},
                    .j = 2.7f};
        case wc_gm79:
            return {.fw_table = {-2.2471504f, -3.4545982f, -4.3050656f, -4.976234f},
                    .cd_table = {},
                    .a = {0.11f, 1.95f, -0.49f, -0.28f},
                    .m = {0.65f, -0.22f, 0.15f, 0.06f},
                    .n = {0.71f, -0.19f, 0.17f, -0.15f},
                    .i = 0.67f,
                    .b = {0.73f, 0.4f, -0.23f, -0.24f},
                    .p = {-0.68f, 0.13f, 0.24f, -0.07f},
                    .q = {1.04f, -0.56f, 0.34f, -0.27f},
                    .j = 0.5f};
        default:
            return {};
    }
}

// ---- Friction factors

namespace {

// Between the logarithms that a table gives for the decades 2 to 5; the end pieces go on as straight lines.
float from_decades(const float (&table)[4], float decade) {
    const int k = decade < 3.0f ? 2 : decade < 4.0f ? 3 : 4;
    const float share = decade - float(k);
    return std::exp((1.0f - share) * table[k - 2] + share * table[k - 1]);
}

}  // namespace

float wave_fw_table(const wc_coefs& coefs, float z0, float uw, float period) {
    return std::min(from_decades(coefs.fw_table, std::log10(excursion(uw, period) / z0)), 0.3f);
}

float fric_cd_table(const wc_coefs& coefs, float h, float z0) {
    return from_decades(coefs.cd_table, std::log10(std::max(h, 1e-5f) / z0));
}

float wave_fw_soulsby(float nu, float z0, float uw, float period) {
    const float reynolds = uw * excursion(uw, period) / nu;
    const float smooth =
        reynolds <= 500000.0f ? 2.0f / std::sqrt(reynolds) : 0.0521f * std::pow(reynolds, -0.187f);
    const float rough = 0.237f * std::pow(grain_excursion(z0, uw, period), -0.52f);
    return std::max(smooth, rough);
}

float wave_fw_swart(float z0, float uw, float period) {
    return std::min(std::exp(5.213f * std::pow(grain_excursion(z0, uw, period), -0.194f) - 5.977f), 0.3f);
}

float wave_rel_excursion(float z0, float uw, float period) { return grain_excursion(z0, uw, period); }

float wave_reynolds(float nu, float uw, float period) {
    return uw * excursion(uw, period) / std::max(nu, 1e-20f);
}

// ---- Mean stress under waves and current

bed_stress fric_stress_current(float rho, float cd, float u, float v) {
    const float speed = std::sqrt(u * u + v * v);
    return {speed, speed, cd * rho * speed * speed};
}

namespace {

constexpr float calm = 0.001f;  // orbital velocity up to which there are no waves, m/s

float relative_speed(const wave_current& wc) {
    const float u = wc.u - wc.us, v = wc.v - wc.vs;
    return std::sqrt(u * u + v * v);
}

float wave_stress(float rho, float fw, float uw) { return 0.5f * rho * fw * uw * uw; }

// Raises the stress of the current by a factor of the two stresses.
template <class Factor>
bed_stress enhanced_stress(float rho, float cd, float fw, const wave_current& wc, Factor factor) {
    const float speed = relative_speed(wc);
    const float tau_c = rho * cd * speed * speed;
    const float enhanced = factor(tau_c, wave_stress(rho, fw, wc.uw));
    return {speed, enhanced * speed, tau_c * enhanced};
}

bed_stress fitted_stress(const wc_coefs& coefs, float rho, float cd, float fw, const wave_current& wc) {
    return enhanced_stress(rho, cd, fw, wc, [&](float tau_c, float tau_w) {
        const float angle = wc.direction - std::atan2(wc.v, wc.u);
        return wc_mean_factor(coefs, tau_c, tau_w, cd, fw, angle);
    });
}

}  // namespace

bed_stress wc_stress_quad(float rho, float cd, float wave_fric_coef, const wave_current& wc) {
    const float speed = relative_speed(wc);
    const float ueff = std::sqrt(wave_fric_coef * wc.uw * wc.uw + speed * speed);
    return {speed, ueff, cd * rho * speed * ueff};
}

bed_stress wc_stress_data2(float rho, float nu, float cd, float z0, const wave_current& wc) {
    if (wc.uw <= calm) return fric_stress_current(rho, cd, wc.u, wc.v);
    const float fw = wave_fw_soulsby(nu, z0, wc.uw, wc.period);
    return enhanced_stress(rho, cd, fw, wc, [](float tau_c, float tau_w) {
        return 1.0f + 1.2f * std::pow(tau_w / (tau_c + tau_w), 3.2f);
    });
}

bed_stress wc_stress_data13(const wc_coefs& coefs, float rho, float nu, float cd, float z0,
                            const wave_current& wc) {
    if (wc.uw <= calm) return fric_stress_current(rho, cd, wc.u, wc.v);
    return fitted_stress(coefs, rho, cd, wave_fw_soulsby(nu, z0, wc.uw, wc.period), wc);
}

bed_stress wc_stress_ht91(const wc_coefs& coefs, float rho, float h, float z0, const wave_current& wc) {
    return wc_stress_param(coefs, rho, fric_cd_table(coefs, h, z0), z0, wc);
}

bed_stress wc_stress_param(const wc_coefs& coefs, float rho, float cd, float z0, const wave_current& wc) {
    if (wc.uw <= calm) return fric_stress_current(rho, cd, wc.u, wc.v);
    return fitted_stress(coefs, rho, cd, wave_fw_table(coefs, z0, wc.uw, wc.period), wc);
}

namespace {

// 1 + k1 X^k2 (1 - X)^k3, with X the current's share of the two stresses and k1 to k3 made from their lists.
float fitted_factor(const float (&l1)[4], const float (&l2)[4], const float (&l3)[4], float cosine_power,
                    float tau_c, float tau_w, float cd, float fw) {
    const float ratio = std::log10(fw / cd);
    const auto coefficient = [&](const float(&list)[4]) {
        return list[0] + list[1] * cosine_power + (list[2] + list[3] * cosine_power) * ratio;
    };
    const float sum = tau_c + tau_w;
    return 1.0f +
           coefficient(l1) * std::pow(tau_c / sum, coefficient(l2)) * std::pow(tau_w / sum, coefficient(l3));
}

}  // namespace

float wc_mean_factor(const wc_coefs& coefs, float tau_c, float tau_w, float cd, float fw, float angle) {
    if (tau_c < 1e-15f) return 1.0f;
    const float c = std::pow(std::abs(std::cos(angle)), coefs.j);
    return fitted_factor(coefs.b, coefs.p, coefs.q, c, tau_c, tau_w, cd, fw);
}

float wc_max_stress(const wc_coefs& coefs, float tau_c, float tau_w, float cd, float fw, float angle) {
    if (tau_c < 1e-15f) return tau_w;
    const float c = std::pow(std::abs(std::cos(angle)), coefs.i);
    return fitted_factor(coefs.a, coefs.m, coefs.n, c, tau_c, tau_w, cd, fw) * (tau_c + tau_w);
}

float wave_streaming_stress(float /*z0*/, float uw, float period, float wave_length) {
    if (!(uw > 0.0f && period > 0.0f && wave_length > 0.0f)) return 0.0f;
    const float fw = 3.6147f * std::pow(1.25e-5f / (std::max(uw, 1e-6f) * period), 0.52f);
    const float celerity = wave_length / period;
    return 0.0637f * flow.water_density * fw * uw * uw * uw / celerity;
}

// ---- Ripples

ripple_dims ripple_current_dims(float d) {
    const float length = 2.7489f * std::pow(d, 0.35f);
    return {0.0129f * length * std::pow(d, -0.253f), length};
}

ripple_dims ripple_wave_dims(float s, float d, float uw, float period) {
    const float mobility = uw * uw / (submerged_gravity(s) * d);
    const float a = excursion(uw, period);
    ripple_dims ripples = {0.0f, 0.0f};
    if (mobility < 10.0f) {
        ripples = {0.22f * a, 1.25f * a};
    } else if (mobility < 250.0f) {
        const float rest = 250.0f - mobility;
        ripples = {2.8e-13f * std::pow(rest, 5.0f) * a, 1.4e-6f * std::pow(rest, 2.5f) * a};
    }
    return {std::max(ripples.height, 1000.0f * d / 7.0f), std::max(ripples.length, 1000.0f * d)};
}

namespace {

ripple_dims wave_ripples(float d, float a) {
    const float delta = a / d;
    if (delta >= 6000.0f) return {0.0f, a / 9.2063f};
    const float length = a / (1.0f + 0.00187f * delta * (1.0f - std::exp(-std::pow(2e-4f * delta, 1.5f))));
    return {0.15f * length * (1.0f - std::exp(-std::pow(5000.0f / delta, 3.5f))), length};
}

// They wash out between two Shields numbers.
ripple_dims current_ripples(float d, float d_star, float theta) {
    const float length = d * (500.0f + 1881.0f * std::pow(d_star, -1.5f));
    const float height = 202.0f * d * std::pow(d_star, -0.554f);
    const float fine = std::pow(d_star, -1.3f);
    const float theta1 = d_star > 1.58f ? 1.66f * fine : 0.916f;
    const float theta2 = d_star > 1.58f ? 2.26f * fine : 1.25f;
    const float left = std::clamp((theta2 - theta) / (theta2 - theta1), 0.0f, 1.0f);
    return {height * left, length};
}

}  // namespace

void ripple_predict(float s, float d, float d_star, float theta_cr, const ripple_flow& water,
                    ripple_dims& ripples, std::optional<float> dt) {
    const float weight = submerged_gravity(s) * d;
    const float theta_c = fric_z02cd(d / 12.0f, water.h) * water.u * water.u / weight;
    const float fw = wave_fw_swart(2.5f * d / 30.0f, water.uw, water.period);
    const float mobility = water.uw * water.uw / weight;
    if (theta_cr >= std::max(theta_c, 0.5f * fw * mobility)) return;

    const ripple_dims by_waves = wave_ripples(d, excursion(water.uw, water.period));
    const ripple_dims by_current = current_ripples(d, d_star, theta_c);
    const ripple_dims balance = {std::max(by_current.height, by_waves.height),
                                 std::max(by_current.length, by_waves.length)};
    if (!dt) {
        ripples = balance;
        return;
    }
    const float time_scale =
        std::max(by_current.height * by_current.length / std::sqrt(weight * d * d), water.period);
    const float by_mobility = std::pow(mobility, 1.07f);
    const float least_rate =
        std::max(2.996f * by_mobility / (21700.0f + by_mobility), 1.6f * time_scale / *dt);
    const float excess = std::pow(std::max(theta_c - theta_cr, 0.0f), 1.5f);
    const auto approach = [&](float value, float target, float rate) {
        rate = std::max(rate * excess / (2.5f + excess), least_rate);
        return value + (target - value) * (1.0f - std::exp(-*dt * rate / time_scale));
    };
    ripples = {approach(ripples.height, balance.height, 20.0f),
               approach(ripples.length, balance.length, 12.0f)};
}

// ---- Others

void log_ratio_pair(float a1, float a2, float a3, float a4, float a5, float& r1, float& r2) {
    const float log_term = std::log(a2 / (a4 + a5)) - 1.0f;
    r1 = a1 / (1.5625f * (a2 / a3) * log_term * log_term + 1.0f);
    r2 = r1 * (1.0f + 8.0f * a2 / a3);
}

}  // namespace kor
