// Empirical corrections of a solved column: limits on the growth of height from row to row and from column to
// column, repairs of rows at the edges, and the energy that floating and porous breakwaters let through.
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

// The edge of an ebb raises the waves within a column. Near blocking their height has no such reason.
bool enters_ebb(int i, int j) {
    constexpr float near_blocking = 0.81f;
    const float theta = march.row_wave_dir(j), opposing = face_current(i, j).against(theta);
    return opposing - face_current(i - 1, j).against(theta) > same_current &&
           opposing < near_blocking * blocking_speed();
}

// `before`: the highest waves that can have come into the row, m.
void limit_growth_in_calm(int i, int j, float before) {
    if (enters_ebb(i, j)) return;
    const float hs = height_of(march.e_col(j));
    if (hs >= 0.5f && before >= 0.5f && hs / before >= 1.15f) scale_row_to(j, 1.32f * energy_of(before));
}

void limit_growth_in_wind(int i, int j, float before) {
    constexpr float behind_land = 0.5f, lowest_base = 0.012f;  // m
    if (march.e_col(j) < 1e-5f) return;
    float base = before;
    if (wave.tot_depth(i - 1, j) < wave_dry_depth) {
        base = std::max(before, behind_land);
    } else if (before < lowest_base) {
        if (wave.tot_depth(i, j) < 0.1f) return;
        base = lowest_base;
    }
    if (height_of(march.e_col(j)) / base >= 1.5f) scale_row_to(j, 2 * energy_of(base));
}

void limit_incident_height(int j) {
    const float cap = march.row_hs_cap(j);
    if (height_of(std::max(march.e_col(j), wave_no_energy)) / cap >= 1.2f) scale_row_to(j, energy_of(cap));
}

// Behind land, a reef or in any lee the sea comes from the side. So a row is measured against the column
// before as far as no land divides it from this row, and not against its own cell there alone.
void limit_growth_between_land(int i, int first, int last) {
    float before = 0;
    for (int j = first; j <= last; ++j) before = std::max(before, wave.wv_height_calc(i - 1, j));
    for (int j = first; j <= last; ++j)
        if (march.under_wind)
            limit_growth_in_wind(i, j, before);
        else
            limit_growth_in_calm(i, j, before);
}

void limit_growth(int i) {
    for (int first = 1, end; first <= wave.nj_c; first = end + 1) {
        end = first;
        while (end <= wave.nj_c && wave.tot_depth(i, end) >= wave_dry_depth) ++end;
        limit_growth_between_land(i, first, end - 1);
    }
}

void limit_incident_heights() {
    for (int j = 1; j <= wave.nj_c; ++j)
        if (wave.tot_depth(1, j) >= wave_dry_depth) limit_incident_height(j);
}

void repair_rows_beside_blocks(int i) {
    for (int j = 5; j <= wave.nj_c - 4; ++j) {
        if (wave.wet_mask(i, j) != cell_side) continue;
        if (wave.wet_mask(i, j + 1) == cell_dry) copy_row(j - 1, j);
        if (wave.wet_mask(i, j - 1) == cell_dry) copy_row(j + 1, j);
    }
}

float wavenumber_sum(int j) {
    float sum = 0;
    for (int k = 1; k <= wave.nf_calc; ++k)
        for (int m = 0; m < march.bins; ++m) sum += march.kwave(j, k)[m];
    return sum;
}

void repair_first_row(int i) {
    if (wave.tot_depth(i, 1) < wave_dry_depth) return;  // swell and sea would go on over the land
    const float first = wavenumber_sum(1), second = wavenumber_sum(2);
    if (std::abs(first - second) <= 0.05f * second) return;
    march.kwave.copy_row(2, 1);
    copy_row(2, 1);
}

int frequency_bin(float f) {
    int nearest = wave.fp_bin;
    float least = 1;  // Hz
    for (int k = 1; k <= wave.nf_calc; ++k)
        if (const float distance = std::abs(f - wave.freq_calc(k)); distance < least) {
            least = distance;
            nearest = k;
        }
    return nearest;
}

struct incident_wave {
    float hs, period;
};

// The waves before the cell; where land lies there, those that have come into it from the side.
incident_wave wave_before(int c, int j) {
    if (c == 1) return {wave.hs_in, wave.wave_tp};
    if (wave.tot_depth(c - 1, j) < wave_dry_depth) return {height_of(march.e_col(j)), wave.wave_tp};
    return {wave.wv_height_calc(c - 1, j), wave.wv_period(c - 1, j)};
}

// Incident over transmitted energy, in the form of Macagno (1953).
float floating_breakwater(int c, int j, float width, float draft) {
    const float f = 1 / wave_before(c, j).period, depth = wave.tot_depth(c, j);
    const float k = std::abs(march.kwave(j, frequency_bin(f))[direction_bin(march.row_wave_dir(j))]);
    return 1 + squared(k * width * std::sinh(std::min(k * depth, 10.0f)) /
                       std::cosh(std::min(k * std::abs(depth - draft), 10.0f)));
}

// The same after d'Angremond, van der Meer and de Jong (1996), unless the waves have hardly lost height.
float porous_breakwater(int c, int j, float width, const wave_structure& barrier) {
    const float incident = wave_before(c, j).hs;
    const float ratio = height_of(march.e_col(j)) / (incident + 0.01f);
    if (barrier.type == struc_porous && ratio > 0.9f) return 1.25f * ratio * ratio;
    if (barrier.type == struc_permeable && ratio > 1.01f) return 1.5f * ratio * ratio;
    const float over_crest = barrier.depth_before + wave.water_level;
    const float transmission =
        0.64f * std::pow(incident / width, 0.31f) + 0.4f * std::max(0.0f, over_crest) / (incident + 0.01f);
    return 1 / squared(std::clamp(transmission, 0.01f, 0.99f));
}

}  // namespace

void correct_column(int i, int step) {
    if (i > 1 && step == 1) limit_growth(i);
    if (i == 1 && march.wind_speed >= wave_light_air && !wave.reads_nested_form()) limit_incident_heights();
    if (wave.block_on) repair_rows_beside_blocks(i);
    if (wave.nj_c >= 2) repair_first_row(i);
}

void transmit_through_barriers(int c) {
    for (const auto [j, entry] : march.barriers(c)) {
        const wave_structure& barrier = wave.barrier_cells[entry];
        const float width = wave.dx_c(c);
        const bool floats = barrier.type == struc_floating;
        march.struct_seen |= floats;
        const float reduction = floats ? floating_breakwater(c, j, width, barrier.value)
                                       : porous_breakwater(c, j, width, barrier);
        scale_row_to(j, march.e_col(j) / reduction);
    }
}

}  // namespace kor
