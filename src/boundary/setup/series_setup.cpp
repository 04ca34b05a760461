// Completes the boundaries that are driven by series: discharges and water levels for a whole boundary,
// levels and currents for each of its cells; and the cross-shore boundary, which has no series.
#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/vector_field.h"
#include "boundary/boundary_terms.h"
#include "boundary/setup/boundary_series.h"
#include "boundary/setup/boundary_setup.h"
#include "boundary/setup/boundary_strings.h"
#include "state/grid_def.h"

namespace kor {

void alloc_levels(bnd_level& boundary, int fewest_cells_for_correction) {
    boundary.wse_now.alloc(boundary.ncells);
    boundary.wse_init.alloc(boundary.ncells);
    if (boundary.ncells < fewest_cells_for_correction) boundary.fcorr = false;
    if (boundary.fcorr) boundary.wse_corr.alloc(boundary.ncells);
}

void alloc_velocities(bnd_velocity& boundary, int ncells) {
    for (auto* values : {&boundary.u_now, &boundary.v_now, &boundary.u_init, &boundary.v_init})
        values->alloc(ncells);
}

void alloc_sloped_levels(bnd_sloped_level& boundary) {
    alloc_levels(boundary);
    boundary.wse_base.alloc(boundary.ncells);
    const grid_vector slope = {boundary.grad_x, boundary.grad_y};
    for (int j = 1; j <= boundary.ncells; ++j) boundary.wse_base(j) = slope.dot(way_to_level(boundary, j));
}

float flux_factor(const bnd_flux_rec& boundary) {
    constexpr float cubic_feet = 0.028316848f;  // m3
    const float ncells = float(boundary.ncells);
    const float factors[] = {ncells, 1.0f, cubic_feet, cubic_feet * ncells};
    return factors[boundary.units];
}

namespace {

void limit_order(bnd_curve& series) { series.torder = std::max(1, std::min(series.torder, series.npts - 1)); }

void smooth_in_time(bnd_curve& series, std::span<float> values) {
    if (series.tsmooth_iter > 0 && series.tsmooth_width > 0)
        running_mean(series.tsmooth_iter, series.tsmooth_width, values);
}

// For tables (time, j) of values at the cells of a string.
void smooth_in_time(bnd_curve& series, array2<float>& values) {
    for (int j = 1; j <= values.extent(2); ++j)
        smooth_in_time(series, std::span(&values(1, j), std::size_t(values.extent(1))));
}

void smooth_along_string(int passes, int& width, array2<float>& values) {
    if (passes <= 0 || width <= 2) return;
    std::vector<float> row(values.extent(2));
    for (int t = 1; t <= values.extent(1); ++t) {
        for (int j = 1; j <= values.extent(2); ++j) row[j - 1] = values(t, j);
        running_mean(passes, width, row);
        for (int j = 1; j <= values.extent(2); ++j) values(t, j) = row[j - 1];
    }
}

// Straight into the grid, in degrees from its x axis.
float inward_direction(const bnd_string& boundary) {
    const int m = middle_cell(boundary), i = boundary.cells(m), k = boundary.faces(m);
    if (grid.grid_type != grid_mesh) return float(side_west - grid.face_dir(k, i)) * 90.0f;
    return std::atan2(grid.fny(k, i), grid.fnx(k, i)) * degrees_per_radian - 180.0f;
}

}  // namespace

void bound_setup(bnd_flux_rec& boundary) {
    if (!boundary.inflow_dir) boundary.inflow_dir = inward_direction(boundary);
    const float factor = flux_factor(boundary);
    if (boundary.flux_kind != flux_series) {
        boundary.q_const *= factor;
        return;
    }
    bound_read_flux(boundary);
    limit_order(boundary);
    smooth_in_time(boundary, boundary.values);
    for (float& discharge : boundary.values) discharge *= factor;
}

void bound_setup(bnd_wse_rec& boundary) {
    if (!boundary.data_file.empty()) {
        bound_read_wse(boundary);
        limit_order(boundary);
        smooth_in_time(boundary, boundary.values);
    }
    alloc_sloped_levels(boundary);
}

void bound_setup(bnd_mwse_rec& boundary) {
    bound_read_multi_wse(boundary);
    smooth_along_string(boundary.ssmooth_iter, boundary.ssmooth_width, boundary.values);
    smooth_in_time(boundary, boundary.values);
    alloc_levels(boundary);
}

void bound_setup(bnd_mwsevel_rec& boundary) {
    bound_setup(static_cast<bnd_mwse_rec&>(boundary));
    bound_read_multi_vel(boundary);
    for (auto* values : {&boundary.u_values, &boundary.v_values}) {
        smooth_along_string(boundary.vel_ssmooth_iter, boundary.vel_ssmooth_width, *values);
        smooth_in_time(boundary.vel, *values);
    }
    alloc_velocities(boundary, boundary.ncells);
}

void bound_setup(bnd_xshore_rec& boundary) {
    for (auto* values : {&boundary.xs_eta, &boundary.xs_u, &boundary.xs_v, &boundary.xs_step})
        values->alloc(boundary.ncells);
    boundary.xs_enters.alloc(boundary.ncells);
    boundary.xs_leaves.alloc(boundary.ncells);
}

}  // namespace kor
