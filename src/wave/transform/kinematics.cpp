// Wave kinematics at the cells and corners of a column. Dry places count as 0.01 m deep.
#include "wave/transform/kinematics.h"

#include "wave/transform/march_state.h"

namespace kor {
namespace {

void waves_at(const water_point& place, float omega, fan_kinematics& waves) {
    wave_dispersion_fan(march.centres, std::max(place.depth, wave_dry_depth), place.u, place.v, omega, waves);
}

// The mean of the corners; beside land, where water lacks on one side, that of the cell.
float breaking_depth(const column_geometry& column, int j) {
    const column_row& row = column.rows(j);
    const bool wall_ahead =
        !march.in_back_pass && column.i < wave.ni_c && wave.tot_depth(column.i + 1, j) <= 0;
    if (row.code >= cell_land_below || wall_ahead) return row.cell.depth;
    return 0.25f * (column.left(j).depth + column.right(j).depth + column.left(j + 1).depth +
                    column.right(j + 1).depth);
}

float slope_towards(const column_geometry& column, int j, float theta) {
    if (column.rows(j).code > cell_land_above) return 0;
    const float a = column.left(j).depth, b = column.right(j).depth;
    const float c = column.left(j + 1).depth, d = column.right(j + 1).depth;
    const float two_dx = march.step > 1
                             ? 2 * march.march_len
                             : march.width(column.i) + march.width(std::min(column.i + 1, wave.ni_c));
    const float two_dy = wave.dy_c(j) + wave.dy_c(std::min(j + 1, wave.nj_c));
    return ((a - b) + (c - d)) / two_dx * std::cos(theta) + ((a + b) - (c + d)) / two_dy * std::sin(theta);
}

}  // namespace

void wave_kin_cells(const column_geometry& column, int j, int k, float* sigma_cur, float* act) {
    const float omega = wave_two_pi * wave.freq_calc(k);
    const int lanes = whole_vectors(march.bins);
    fan_kinematics here, upstream;
    waves_at(column.rows(j).cell, omega, here);
    waves_at(column.rows(j).upstream, omega, upstream);
    const float* energy = march.spec(j, k);
    float* kwave = march.kwave(j, k);
#pragma omp simd
    for (int m = 0; m < lanes; ++m) {
        kwave[m] = here.k[m];
        sigma_cur[m] = here.sigma[m];
        act[m] = energy[m] / upstream.sigma[m];
    }
}

void wave_kin_nodes(const column_geometry& column, int j, float omega, corner_pair& corners) {
    waves_at(column.left(j), omega, corners.left);
    waves_at(column.right(j), omega, corners.right);
}

mean_wave wave_kin_row(const column_geometry& column, int j) {
    const column_row& row = column.rows(j);
    const float h = std::max(breaking_depth(column, j), wave_dry_depth), theta = march.row_wave_dir(j);
    const wave_kinematics mean =
        wave_dispersion_current(theta, h, row.cell.u, row.cell.v, wave_two_pi / row.upstream_period);
    const float advance = std::max(mean.cg * std::cos(theta) + row.cell.u, 0.0f);
    const float across = mean.cg * std::sin(theta) + row.cell.v;
    return {h, slope_towards(column, j, theta), wave_two_pi / mean.k, mean.c, mean.sigma, advance, across};
}

}  // namespace kor
