// The breaking formulas. Those of Goda and Miche remove the waves of a Rayleigh distribution that lie between
// the breaker heights at the two ends of the step; the others take the dissipation of a bore.
#include "wave/transform/breaking.h"

#include <numbers>

#include "wave/transform/march_state.h"

namespace kor {
namespace {

constexpr float lowest_hrms = 1e-4f;  // m

float hrms_of(const breaking_row& row) { return row.hs / std::numbers::sqrt2_v<float>; }

// Share of the energy in waves above a height, given as the square of its ratio to the mean height.
float energy_above(float ratio2) {
    return ratio2 > 25 ? 0 : (1 + wave_pi / 4 * ratio2) * std::exp(-wave_pi / 4 * ratio2);
}

// The breaker height falls from breaker + half_change to breaker - half_change over the step.
wave_breaking cut_rayleigh(const breaking_row& row, float breaker, float half_change) {
    const float before = squared(1.6f * (breaker + half_change) / row.hs);
    const float after = squared(1.6f * (breaker - half_change) / row.hs);
    const float unbroken = 1 - energy_above(before);
    const float fraction = unbroken >= 1e-4f ? (energy_above(after) - energy_above(before)) / unbroken
                           : before > 0      ? 1 - squared(after / before)
                                             : 0.0f;
    const float rate = fraction * row.mean.c / march.march_len;
    return {fraction, -0.125f * rate * g_wave * squared(hrms_of(row)), rate, 1};
}

// Opposing currents make waves break earlier.
float current_factor(const breaking_row& row) {
    if (row.u >= 0) return 1;
    const float x = std::hypot(row.u, row.v) / squared(g_wave) / cubed(wave.wave_tp) *
                    std::pow(row.mean.slope, 0.25f) * wave.wave_l0;
    return x < 0.0005f ? 1.0f : x < 0.0024f ? 1.13f - 260 * x : 0.506f;
}

wave_breaking chosen_formula(const breaking_row& row) {
    switch (wave.iwvbk_run) {
        case miche:
            return brk_miche(row);
        case battjes_janssen:
            return brk_bj(row);
        case chawla_kirby:
            return brk_ck(row);
        case janssen_battjes:
            return brk_jb(row);
        default:
            return brk_goda(row);
    }
}

// The rate is that of the waves which enter the step. Held for a long cell, it would go on taking energy
// after they have ceased to break. So a step takes no more than what comes in above the onset, along the
// march and from the row beside.
wave_breaking ending_at_onset(wave_breaking breaking, const breaking_row& row) {
    if (breaking.onset == 0) return breaking;
    const float onset2 = squared(breaking.onset);
    const float excess = std::max(squared(hrms_of(row)) / onset2 - 1, 0.0f);
    const float most = excess * row.mean.advance / march.march_len + row.gain_from_beside / onset2;
    if (breaking.rate <= most) return breaking;
    breaking.dissipation *= most / breaking.rate;
    breaking.rate = most;
    return breaking;
}

wave_breaking breaking_over_step(breaking_row row) {
    // A young wind sea is steep, but its loss by that is the whitecapping: here only the depth breaks it.
    if (march.under_wind) row.mean.length = std::max(row.mean.length, 4 * row.mean.h);
    return ending_at_onset(chosen_formula(row), row);
}

// What the waves bring into a row from the higher ones beside it.
float gain_from_beside(const column_geometry& column, const column_segment& segment, int j,
                       const mean_wave& mean) {
    const int beside = mean.across > 0 ? j - 1 : j + 1;
    if (beside < segment.js || beside > segment.je) return 0;
    const float rise = squared(column.rows(beside).upstream_hs) - squared(march.row_hs(j));
    return std::max(rise, 0.0f) / 2 * std::abs(mean.across) / column.rows(j).dy;
}

}  // namespace

// Goda (1970)
wave_breaking brk_goda(const breaking_row& row) {
    const float slope = row.mean.slope;
    if (slope < 0 || hrms_of(row) < lowest_hrms) return {};
    const float on_current = current_factor(row), steepness = 1 + 15 * std::pow(slope, 1.333333f);
    const float e = std::exp(-1.5f * wave_pi * row.mean.h * steepness / wave.wave_l0);
    const wave_breaking cut =
        cut_rayleigh(row, 0.17f * wave.wave_l0 * (1 - e) * on_current,
                     wave_pi * 0.1275f * march.march_len * steepness * slope * e * on_current);
    return cut.rate > 1e-10f ? cut : wave_breaking{.rate = cut.rate};
}

// Miche (1944); breaking that has begun goes on.
wave_breaking brk_miche(const breaking_row& row) {
    const mean_wave& mean = row.mean;
    if (mean.length <= 0 || row.sheltered || hrms_of(row) < lowest_hrms) return {};
    const float gamma = mean.slope <= 0.1f ? 5 * mean.slope + 0.8f : 1.3f;
    const float x = std::min(gamma * 7.14f * mean.h / mean.length, 10.0f);
    const float breaker = 0.14f * mean.length * std::tanh(x);
    if (hrms_of(row) <= breaker && !row.broke_upstream) return {};
    return cut_rayleigh(row, breaker, mean.slope * 0.5f * march.march_len * gamma / squared(std::cosh(x)));
}

wave_breaking brk_bj(const breaking_row& row) {
    const float k = wave_two_pi / row.mean.length;
    if (k < 1e-6f) return {};
    return brk_frac_bj(wave_hmax(row.mean.h, k), hrms_of(row), row.mean.sigma / wave_two_pi);
}

// Chawla and Kirby (2002) with b = 0.4 and gamma = 0.6
wave_breaking brk_ck(const breaking_row& row) {
    const float k = wave_two_pi / row.mean.length, hrms = hrms_of(row);
    if (k < 0 || hrms < lowest_hrms) return {};
    const float kappa = k / std::tanh(k * row.mean.h);
    const float fraction = 1 - std::pow(1 + squared(hrms * kappa / 0.6f), -2.5f);
    const float loss =
        0.02116f * k * std::sqrt(g_wave * kappa) * squared(kappa / 0.6f) * fraction * std::pow(hrms, 5.0f);
    return {fraction, -loss, 8 * loss / g_wave / squared(hrms), loss > 1e-6f};
}

wave_breaking brk_jb(const breaking_row& row) {
    const float k = wave_two_pi / row.mean.length;
    if (row.sheltered || k < 1e-6f) return {};
    return brk_frac_jb(row.mean.h, wave_hmax(row.mean.h, k), hrms_of(row), row.mean.sigma / wave_two_pi);
}

void find_breaking(column_geometry& column) {
    const int i = column.i;
    const bool forward = !march.in_back_pass;
    for (const column_segment& segment : column.segments)
        for_march_rows(segment.js, segment.je, [&](int j) {
            column_row& row = column.rows(j);
            const mean_wave mean = wave_kin_row(column, j);
            const wave_breaking breaking = breaking_over_step(
                {.mean = mean,
                 .hs = march.row_hs(j),
                 .gain_from_beside = gain_from_beside(column, segment, j, mean),
                 .u = row.cell.u,
                 .v = row.cell.v,
                 .sheltered = !forward || row.code >= cell_land_behind_below,
                 .broke_upstream = forward && wave.brk_flag(march.upstream_of(i), j) != 0});
            row.breaking_rate = breaking.rate;
            if (!forward) return;
            wave.brk_diss(i, j) = breaking.dissipation;
            wave.brk_flag(i, j) = breaking.flag;
        });
}

}  // namespace kor
