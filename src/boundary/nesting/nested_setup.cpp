// Completes parent simulations and the boundaries that lie in them: the parent's grid and clock, and for
// every boundary cell its place in that grid.
#include "base/angles.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/text.h"
#include "boundary/nesting/nested_solution.h"
#include "boundary/nesting/nesting.h"
#include "boundary/setup/boundary_setup.h"
#include "boundary/setup/boundary_strings.h"
#include "boundary/tides/adcirc_mesh.h"
#include "datafile/zelb.h"
#include "io/datasets.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// Of the parent's start and its distance from the start of this run, each gives the other.
void settle_start(bnd_parent_rec& parent) {
    if (parent.time_offset && !parent.par_start_day)
        parent.par_start_day = timing.start_daynum + *parent.time_offset / 24.0;
    if (parent.par_start_day && !parent.time_offset)
        parent.time_offset = float((*parent.par_start_day - timing.start_daynum) * 24.0);
}

void setup_flow_parent(bnd_parent_rec& parent) {
    parent.parent_kind = flow_parent;
    parent.time_scale = 1.0;
    settle_start(parent);
    const std::optional<double> start_day = nest_read_control(parent);
    if (!parent.par_start_day) parent.par_start_day = start_day;
    if (!parent.par_start_day) {
        diag_print_warning("Missing starting date of the parent simulation",
                           "  Card file: " + parent.control_file,
                           "  The parent is taken to start together with this run");
        parent.par_start_day = timing.start_daynum;
    }
    settle_start(parent);
    if (lowercase(fileext(parent.grid_file)).starts_with("2dm"))
        diag_print_error("A parent simulation on a mesh cannot drive a nested boundary",
                         "  Parent grid: " + parent.grid_file);
    if (parent.telescoping)
        nest_read_grid(parent);
    else
        nest_read_grid_zelb(parent);
}

void warn_of_time_unit(const std::string& file, const std::string& path) {
    zl_file data;
    zl_group dataset;
    zl_id status = 0;
    zelb_open_file(file, zelb_read_only, data, status);
    if (status >= 0) zelb_open_group(data, path, dataset, status);
    if (status < 0) return;
    const dset_time_unit unit = dset_read_time_unit(dataset);
    if (unit.seconds > 0.0 && unit.seconds != 1.0)
        diag_print_warning("The times of an ADCIRC solution count as seconds, whatever its unit: ",
                           "  File: " + file, "  Path: " + path, "  TimeUnits: " + unit.word);
}

// A solution in a data file may lie under the name that the tools for these files give it.
void find_adcirc_solution(const std::string& what, const std::string& dataset, const std::string& file,
                          const char* default_path, std::string& path) {
    if (!file_exists(file)) diag_print_error("Could not find parent " + what + " solution file: ", file);
    if (!fileext(file).starts_with("h5")) {
        path.clear();
        return;
    }
    if (path.empty()) {
        path = default_path;
        diag_print_warning("Path not specified for " + dataset + " in ZELB file",
                           "  Setting path to default: " + path);
    }
    warn_of_time_unit(file, path);
}

void setup_adcirc_parent(bnd_parent_rec& parent) {
    parent.parent_kind = adcirc_parent;
    parent.time_scale = 1.0 / 3600.0;
    settle_start(parent);
    if (!parent.time_offset)
        diag_print_warning("Missing RELATIVE_START_TIME of the parent simulation",
                           "  Parent grid: " + parent.grid_file,
                           "  The parent is taken to start together with this run");
    adcirc_mesh mesh = adcirc_read_grid(parent.grid_file);
    parent.par_x = std::move(mesh.x);
    parent.par_y = std::move(mesh.y);
    parent.elem = std::move(mesh.elem);
    parent.par_zb = std::move(mesh.z);
    for (float& z : parent.par_zb) z = -z;
    parent.npar = parent.par_x.extent();
    parent.nelem = parent.elem.extent(2);
    parent.nfacemax = 3;
    proj_record& proj = parent.par_proj;
    if (proj.horizontal_datum == datum_local || proj.coordinate_system == system_local) {
        diag_print_warning("No horizontal projection defined for ADCIRC grid",
                           "   Assuming Geographic, NAD83, Degrees");
        proj = geographic_nad83(proj.coordinate_zone);
    }
    find_adcirc_solution("water level", "water level", parent.wse_sol_file,
                         "Datasets/Water Surface Elevation (63)", parent.wse_sol_path);
    if (parent.need_vel)
        find_adcirc_solution("current velocity", "depth-averaged current velocity", parent.vel_sol_file,
                             "Datasets/Depth-averaged Velocity (64)", parent.vel_sol_path);
}

// In the parent's own coordinates: no map shows the whole earth, which a mesh may cover.
void find_stencil(const bnd_parent_rec& parent, array1<float> x, array1<float> y, array2<int>& idx,
                  array2<float>& coef) {
    constexpr float taper = 1.0e6f;  // m
    const bool on_mesh = parent.parent_kind == adcirc_parent;
    const float latitude = on_mesh ? latitude_beside(grid.grid_latitude, parent.par_y) : grid.grid_latitude;
    proj_convert_all(grid.grid_proj, parent.par_proj, x.extent(), x.data(), y.data(), latitude,
                     "the cells of a nested boundary");
    if (on_mesh) {
        interp_coef_tri2pts(parent.par_x, parent.par_y, parent.elem, x, y, taper, idx, coef,
                            full_turn(parent.par_proj));
        return;
    }
    const rectangular_cells cells = {parent.npar,  parent.origin_x, parent.origin_y, parent.par_angle,
                                     parent.par_x, parent.par_y,    parent.dx,       parent.dy,
                                     parent.nbr,   parent.nbr_side, parent.nface};
    interp_coef_grid2pts(cells, x, y, taper, idx, coef);
}

void find_stencil(bnd_nest_wse_rec& boundary, const bnd_parent_rec& parent) {
    boundary.npts = parent.parent_kind == adcirc_parent ? 3 : 4;
    find_stencil(parent, boundary.cell_x, boundary.cell_y, boundary.interp_idx, boundary.interp_coef);
}

void find_stencil_at_cells(bnd_nest_wse_rec& boundary, const bnd_parent_rec& parent) {
    array1<float> x(boundary.ncells), y(boundary.ncells);
    for (int j = 1; j <= boundary.ncells; ++j) {
        x(j) = grid.map_x()(boundary.cells(j));
        y(j) = grid.map_y()(boundary.cells(j));
    }
    find_stencil(parent, x, y, boundary.idx_at_cell, boundary.coef_at_cell);
}

void warn_of_cells_outside(bnd_nest_wse_rec& boundary) {
    int outside = 0;
    for (int j = 1; j <= boundary.ncells; ++j)
        outside += boundary.interp_idx(0, j) == 0 && boundary.idx_at_cell(0, j) == 0;
    boundary.lack_reported = outside == boundary.ncells;
    if (outside > 0)
        warn_about(boundary,
                   {"Cells of a nested boundary lie outside its parent",
                    "  " + free_form(outside) + " of " + free_form(boundary.ncells),
                    "  They follow the others of the string; if there are none, their level stays"});
}

float rotation_in_radians(const bnd_parent_rec& parent) { return nest_rotation(parent) * radians_per_degree; }

}  // namespace

float nest_setup_kor(bnd_parent_rec& parent, bnd_nest_wse_rec& boundary) {
    setup_flow_parent(parent);
    find_stencil(boundary, parent);
    return rotation_in_radians(parent);
}

float nest_setup_adcirc(bnd_parent_rec& parent, bnd_nest_wse_rec& boundary) {
    setup_adcirc_parent(parent);
    find_stencil(boundary, parent);
    return rotation_in_radians(parent);
}

void locate_cells(bnd_mapped_level& boundary) {
    const cell_array<float>&x = grid.map_x(), &y = grid.map_y();
    boundary.cell_x.alloc(boundary.ncells);
    boundary.cell_y.alloc(boundary.ncells);
    for_each_face(boundary, [&](int j, int, int, int dummy) {
        boundary.cell_x(j) = x(dummy);
        boundary.cell_y(j) = y(dummy);
    });
}

void bound_setup(bnd_parent_rec& parent) {
    if (fileext(parent.control_file) == "korcards")
        setup_flow_parent(parent);
    else
        setup_adcirc_parent(parent);
    note_input(parent.wse_sol_file);  // the solutions are opened in the first step
    parent.wse_times.alloc(parent.torder + 1);
    parent.wse_buf.alloc(parent.npar, parent.torder + 1);
    if (!parent.need_vel) return;
    note_input(parent.vel_sol_file);
    parent.vel_times.alloc(parent.vel_torder + 1);
    parent.u_buf.alloc(parent.npar, parent.vel_torder + 1);
    parent.v_buf.alloc(parent.npar, parent.vel_torder + 1);
}

void bound_setup(bnd_nest_wse_rec& boundary) {
    locate_cells(boundary);
    alloc_levels(boundary);
    boundary.wse_times.alloc(boundary.torder + 1);
    boundary.wse_buf.alloc(boundary.ncells, boundary.torder + 1);
    const bnd_parent_rec& parent = bnd.parents[boundary.parent - 1];
    find_stencil(boundary, parent);
    find_stencil_at_cells(boundary, parent);
    warn_of_cells_outside(boundary);
}

void bound_setup(bnd_nest_wsevel_rec& boundary) {
    bound_setup(static_cast<bnd_nest_wse_rec&>(boundary));
    alloc_velocities(boundary, boundary.ncells);
    boundary.vel_times.alloc(boundary.vel_torder + 1);
    boundary.u_buf.alloc(boundary.ncells, boundary.vel_torder + 1);
    boundary.v_buf.alloc(boundary.ncells, boundary.vel_torder + 1);
}

void release_parent_grids() {
    for (bnd_parent_rec& parent : bnd.parents) {
        for (auto* values : {&parent.nbr, &parent.nbr_side, &parent.elem}) values->release();
        for (auto* values : {&parent.dx, &parent.dy}) values->release();
        for (auto* values : {&parent.nface, &parent.active}) values->release();
    }
}

}  // namespace kor
