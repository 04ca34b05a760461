// What the march needs besides the depths of the cells: the water over bottom mounds, the columns from which
// the depth varies across the grid, and depths and currents at the corners of the cells.
#include <cmath>

#include "wave/pass/spectrum_bins.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave_cells.h"

namespace kor {

namespace {

constexpr float least_depth = 0.01f;

// Whether the summed depth of some neighbouring columns differs from row to row.
bool depth_varies(int first_column, int columns) {
    const auto sum = [&](int j) {
        double depth = 0.0;
        for (int i = first_column; i < first_column + columns; ++i) depth += wave.tot_depth(i, j);
        return depth;
    };
    double mean = 0.0;
    for (int j = 1; j <= wave.nj_c; ++j) mean += sum(j) / wave.nj_c;
    for (int j = 1; j <= wave.nj_c; ++j)
        if (std::abs(sum(j) - mean) > 1.0e-5) return true;
    return false;
}

// The mean of the water cells around each corner. Land must not count: a wall in deep water would look like a
// slope or a shear beside it, and the waves would turn into it.
void average_to_corners(const array2<float>& cells, float without_water, array2<float>& corners) {
    for (int j = 1; j <= wave.nj_c + 1; ++j)
        for (int i = 1; i <= wave.ni_c + 1; ++i) {
            float sum = 0;
            int water_cells = 0;
            for (int row = std::max(j - 1, 1); row <= std::min(j, wave.nj_c); ++row)
                for (int column = std::max(i - 1, 1); column <= std::min(i, wave.ni_c); ++column) {
                    if (wave.tot_depth(column, row) < least_depth) continue;
                    sum += cells(column, row);
                    ++water_cells;
                }
            corners(i, j) = water_cells > 0 ? sum / float(water_cells) : without_water;
        }
}

}  // namespace

void wave_place_mounds() {
    const wave_orientation turn = wave.orientation();
    for (const auto* list : {&wave.runup_cells, &wave.barrier_cells, &wave.mound_cells})
        for (const wave_structure& entry : *list)
            wave.struc_col_min = std::min(wave.struc_col_min, turn.to_comp(entry.cell).i);
    --wave.struc_col_min;
    if (wave.mound_cells.empty()) return;

    array2<bool> has_runup(wave.ni, wave.nj);
    for (const wave_structure& entry : wave.runup_cells) has_runup(entry.cell.i, entry.cell.j) = true;
    int k = 0;
    for (const wave_structure& mound : wave.mound_cells) {
        const auto [i, j] = turn.to_comp(mound.cell);
        const wave_cell next = turn.to_file({std::min(i + 1, wave.ni_c), j});
        const float level = wave.level_base(mound.cell.i, mound.cell.j);
        const float over_crest = wave.mound_level(++k) = wave.water_level + level - mound.value;
        wave.mound_upslope(k) = level > wave.level_base(next.i, next.j);
        wave.tot_depth(i, j) =
            has_runup(mound.cell.i, mound.cell.j) ? over_crest : std::max(over_crest, wave_emerged_marker);
    }
}

void wave_flag_varying_columns() {
    bool two = false, three = false;
    for (int i = 1; i <= wave.ni_c; ++i) {
        if (!two && i < wave.ni_c) {
            if (wave.struc_col_min <= i + 1)
                two = three = true;
            else if (depth_varies(i, 2))
                two = true;
            else if (i + 2 <= wave.ni_c && depth_varies(i, 3))
                three = true;
        }
        wave.col_varies2(i) = two;
        wave.col_varies3(i) = three;
    }
}

void wave_corner_depths() {
    average_to_corners(wave.tot_depth, least_depth, wave.corner_depth);
    if (wave.ni_c < 2) return;

    for (int j = 1; j <= wave.nj_c; ++j)
        for (int i = 2; i <= wave.ni_c; ++i)
            wave.col_depth_min(i) = std::min(wave.col_depth_min(i), wave.tot_depth(i, j));
    wave.col_depth_min(1) = wave.col_depth_min(2);
}

void wave_corner_currents() {
    average_to_corners(wave.curr_u, 0, wave.curr_u_face);
    average_to_corners(wave.curr_v, 0, wave.curr_v_face);
}

void wave_oppose_march(float& u, float v) {
    const float share = std::max(1 - wave.record_wind_speed / least_wind_for_sea, 0.0f);
    u = std::lerp(u, -std::abs(v), share);
}

}  // namespace kor
