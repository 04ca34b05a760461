// Empirical corrections of a solved column: limits on the growth of height from row to row and from column to
// column, repairs of rows at the edges, and the energy that floating and porous breakwaters let through.
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

// The row downwind may exceed its neighbour by the factor `most`; otherwise it takes that spectrum, grown.
void limit_row_downwind(int i, int from, int to, float most) {
    const auto& e = march.e_col;
    const bool downwind = float(to - from) * std::sin(march.row_wind_dir(to)) > 0;
    if (!downwind || e(to) < 0.001f || wave.tot_depth(i, from) < 1 || e(from) < 0.01f ||
        e(to) / e(from) <= most)
        return;
    copy_row(from, to);
    scale_row_to(to, most * e(from));
}

// Under a fresh wind a second pass limits the growth across the march, and the height behind land.
void limit_second_pass(int i) {
    const auto& depth = wave.tot_depth;
    const int rows = wave.nj_c;
    const float most = 0.001f * march.wind_speed * std::abs(std::sin(march.wind_dir)) + 1.02f;
    for (int j = 1; j < rows; ++j) limit_row_downwind(i, j, j + 1, most);
    for (int j = rows; j > 1; --j) limit_row_downwind(i, j, j - 1, most);
    for (int j = 1; j <= rows; ++j)
        if (depth(i - 1, j) < wave_dry_depth && depth(i, j) >= 0.1f &&
            std::sqrt(march.e_col(j)) / depth(i, j) > 0.1f)
            scale_row_to(j, 0.01f * squared(depth(i, j)));
}

// The edge of an ebb raises the waves within a column. Near blocking their height has no such reason.
bool enters_ebb(int i, int j) {
    constexpr float near_blocking = 0.81f;
    const float theta = march.row_wave_dir(j), opposing = face_current(i, j).against(theta);
    return opposing - face_current(i - 1, j).against(theta) > same_current &&
           opposing < near_blocking * blocking_speed();
}

void limit_growth_in_calm(int i, int j) {
    if (enters_ebb(i, j)) return;
    const float hs = height_of(march.e_col(j)), before = wave.wv_height_calc(i - 1, j);
    if (hs >= 0.5f && before >= 0.5f && hs / before >= 1.15f) scale_row_to(j, 1.32f * energy_of(before));
}

void limit_incident_height(int j) {
    const float cap = march.row_hs_cap(j);
    if (height_of(std::max(march.e_col(j), wave_no_energy)) / cap >= 1.2f) scale_row_to(j, energy_of(cap));
}

void limit_growth_in_wind(int i, int j) {
    constexpr float behind_land = 0.5f, lowest_base = 0.012f;  // m
    if (march.e_col(j) < 1e-5f) return;
    const float hs = height_of(march.e_col(j));
    float base = wave.wv_height_calc(i - 1, j);
    if (base / hs > 0.85f) return;
    if (wave.tot_depth(i - 1, j) < wave_dry_depth) {
        base = behind_land;
    } else if (base < lowest_base) {
        if (wave.tot_depth(i, j) < 0.1f) return;
        base = lowest_base;
    }
    if (hs / base >= 1.5f) scale_row_to(j, 2 * energy_of(base));
}

void limit_growth(int i) {
    const bool wind = march.wind_speed >= wave_light_air;
    for (int j = 1; j <= wave.nj_c; ++j) {
        if (wave.tot_depth(i, j) < wave_dry_depth) continue;
        if (i > 1 && wind) limit_growth_in_wind(i, j);
        if (i > 1 && !wind) limit_growth_in_calm(i, j);
        if (i == 1 && wind && !wave.reads_nested_form()) limit_incident_height(j);
    }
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

void repair_first_row() {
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

// Incident over transmitted energy, in the form of Macagno (1953).
float floating_breakwater(int c, int j, float width, float draft) {
    const float f = 1 / (c > 1 ? wave.wv_period(c - 1, j) : wave.wave_tp), depth = wave.tot_depth(c, j);
    const float k = std::abs(march.kwave(j, frequency_bin(f))[direction_bin(march.row_wave_dir(j))]);
    return 1 + squared(k * width * std::sinh(std::min(k * depth, 10.0f)) /
                       std::cosh(std::min(k * std::abs(depth - draft), 10.0f)));
}

// The same after d'Angremond, van der Meer and de Jong (1996), unless the waves have hardly lost height.
float porous_breakwater(int c, int j, float width, const wave_structure& barrier) {
    const float incident = c > 1 ? wave.wv_height_calc(c - 1, j) : wave.hs_in;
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
    if (wave.wave_pass == second_pass && i >= 2 && march.wind_speed >= 3) limit_second_pass(i);
    if (step == 1) limit_growth(i);
    if (wave.block_on) repair_rows_beside_blocks(i);
    if (wave.nj_c >= 2) repair_first_row();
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
