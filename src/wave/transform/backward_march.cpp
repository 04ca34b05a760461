// The march of the reflected waves, from the coast to the offshore column. It takes the same column step on
// the mirrored grid; its energy enters at the reflecting cells, and its results go into the secondary fields.
#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

// Seen from the coast, what lay ahead of a cell lies behind it. `fed`: waves can reach the cell from there.
int mirrored_code(int code, bool fed) {
    switch (code) {
        case cell_wet:
            return fed ? cell_wet : cell_land_behind;
        case cell_side:
            return cell_open_side;
        case cell_open_side:
            return fed ? cell_open_side : int(cell_side_land_behind);
        case cell_land_below:
            return fed ? cell_land_below : cell_land_behind_below;
        case cell_land_above:
            return fed ? cell_land_above : cell_land_behind_above;
        case cell_land_behind_below:
            return cell_land_below;
        case cell_land_behind_above:
            return cell_land_above;
        case cell_land_behind:
            return cell_wet;
        case cell_side_land_behind:
            return cell_open_side;
        default:
            return code;
    }
}

void mirror_codes(const array2<int>& forward) {
    const int rows = wave.nj_c;
    march.mirrored_codes.alloc(wave.ni_c, rows);
    const auto set_code = [&](int c, int j, bool fed) {
        const int code = mirrored_code(forward(c, j), fed);
        const bool side = code == cell_open_side && (j == 1 || j == rows);
        march.mirrored_codes(march.physical(c), j) = side ? cell_side : code;
    };
    for (int j = 1; j <= rows; ++j)
        for (int c = 1; c <= wave.ni_c; ++c) {
            const int ahead = c < wave.ni_c ? forward(c + 1, j) : cell_wet;
            set_code(c, j, ahead >= cell_wet && ahead < cell_land_behind_below);
        }
    for (int c = 1; c <= wave.ni_c; ++c)
        for (const listed_cell& cell : march.bwd_reflections(c)) set_code(c, cell.row, true);
}

// The reflected spectrum replaces what the march has brought; bins that are turned out of range are lost.
void inject(int j, int entry) {
    const wave_reflection& wall = wave.bwd_refl_cells[entry];
    const int shift = mirror_shift(wall.angle);
    for (int k = 1; k <= wave.nf_calc; ++k)
        for (int m = std::max(shift, 0); m < march.bins + std::min(shift, 0); ++m)
            march.spec(j, k)[m - shift] = squared(wall.coef) * march.back_refl_src(entry + 1, k)[m];
}

void inject_column(int c) {
    std::vector<bool> done(wave.nj_c + 1);  // of two entries for a cell the first one holds
    for (const auto [j, entry] : march.bwd_reflections(c)) {
        if (!done[j]) inject(j, entry);
        done[j] = true;
    }
}

// Incident and reflected waves together are no higher than the water is deep.
void limit_reflected_cell(int c, int j) {
    const float room = std::max(0.0f, energy_of(wave.tot_depth(c, j)) - energy_of(wave.wv_height_calc(c, j)));
    if (march.e_col(j) > room) scale_row_to(j, room);
}

void set_reflected_cell(int c, int j) {
    if (march.e_col(j) < wave_no_energy) return;
    const float degrees = mean_direction(j, 1, wave.nf_calc) / radians_per_degree;
    wave.wv_height2(c, j) = height_of(march.e_col(j));
    wave.wv_period2(c, j) = 1 / march.row_fpeak(j);
    wave.wv_dir2(c, j) = (degrees >= 0 ? 180 : -180) - degrees;
}

// With two passes the secondary fields hold the first one's sea. So the reflected waves join that of their
// own pass, but only after the march, which still needs the incident heights.
void join_own_pass(const array2<float>& reflected) {
    array2<float>& height = wave.wave_pass == first_pass ? wave.wv_height2 : wave.wv_height_calc;
    for (int j = 1; j <= wave.nj_c; ++j)
        for (int c = 1; c <= wave.ni_c; ++c) height(c, j) += reflected(c, j);
}

}  // namespace

void backward_march(const array2<int>& forward_codes, int march_start) {
    for (const char* line : {"", "*** Backward Reflection Calculation ***", ""}) console_line(line);
    march.in_back_pass = true;
    march.step = 1;
    mirror_codes(forward_codes);
    march.spec.clear();
    array2<float> reflected(wave.ni_c, wave.nj_c);  // heights
    bool refl_started = false;
    for (int b = 1; b <= wave.ni_c; ++b) {
        const int c = march.physical(b);
        if ((b - 1) % 25 == 0) console_line("Calc. Backward Reflection at " + free_form(b));
        refl_started = refl_started || !march.bwd_reflections(c).empty();
        if (!refl_started) continue;
        inject_column(c);
        march.march_len = march.width(std::max(b - 1, 1));
        wave_column(b, march_start);
        for_march_rows(1, wave.nj_c, [&](int j) {
            limit_reflected_cell(c, j);
            if (wave.wave_pass == only_pass)
                set_reflected_cell(c, j);
            else
                reflected(c, j) = height_of(march.e_col(j));
        });
        if (wave.computes_stresses()) wave_rad_stress(c);
    }
    if (wave.wave_pass != only_pass) join_own_pass(reflected);
    march.in_back_pass = false;
    march.mirrored_codes.release();
}

}  // namespace kor
