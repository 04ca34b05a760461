// The geometry of Cartesian and telescoping grids, whose faces are all parallel to the grid's axes.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "grid/geometry.h"
#include "grid/grid.h"
#include "grid/local_frame.h"
#include "grid/structured.h"

namespace kor {

namespace {

bool is_x_face(int side) { return side == side_east || side == side_west; }

// The widths of the two cells of a face, along it.
struct face_widths {
    float own, other;
};
face_widths widths_along(int k, int i) {
    const auto& width = is_x_face(grid.face_dir(k, i)) ? grid.cell_dy : grid.cell_dx;
    return {width(i), width(grid.cell2cell(k, i))};
}

void find_backward_faces() {
    grid.cell_from_cell.alloc(grid.ncfacemax, grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int c = grid.cell2cell(k, i);
            int& back = grid.cell_from_cell(k, i);
            for (int m = 1; m <= grid.ncface(c); ++m)
                if (grid.cell2cell(m, c) == i) back = m;
            if (back == 0)
                diag_print_error("Problem is calculating backwards cell to cell connectivity",
                                 "  Cell: " + std::to_string(grid.cell_id(i)),
                                 "  Neighbor: " + std::to_string(grid.cell_id(c)));
        }
}

void measure_face(int k, int i) {
    const int c = grid.cell2cell(k, i), side = grid.face_dir(k, i);
    const auto [own, other] = widths_along(k, i);
    grid.ds(k, i) = std::min(own, other);
    if (!(grid.ds(k, i) >= 1e-20f))
        diag_print_error(
            "Problem in calculating cell face length at: ", "  Cell: " + std::to_string(grid.cell_id(i)),
            "  Face: " + std::to_string(k), "  Neighbor: " + std::to_string(grid.cell_id(c)));
    const float x = grid.x(c) - grid.x(i), y = grid.y(c) - grid.y(i);
    grid.dcc(k, i) = std::sqrt(x * x + y * y);
    grid.fnx(k, i) = float(side_x[side]);
    grid.fny(k, i) = float(side_y[side]);
    // Half a width across the face, and along it the way to the level of the other cell's centre.
    if (is_x_face(side)) {
        grid.dn(k, i) = std::abs(x);
        grid.rx(k, i) = grid.rnx(k, i) = 0.5f * grid.cell_dx(i) * grid.fnx(k, i);
        grid.ry(k, i) = grid.rpy(k, i) = y;
    } else {
        grid.dn(k, i) = std::abs(y);
        grid.ry(k, i) = grid.rny(k, i) = 0.5f * grid.cell_dy(i) * grid.fny(k, i);
        grid.rx(k, i) = grid.rpx(k, i) = x;
    }
    face_factors(k, i);
}

// A cell is joint when the widths along a face to an active cell differ by more than a fifth.
void classify_cells() {
    grid.simple_cells.clear();
    grid.joint_cells.clear();
    for (int i = 1; i <= grid.ncells; ++i) {
        bool joint = false;
        for (int k = 1; k <= grid.ncface(i); ++k) {
            if (grid.cell2cell(k, i) > grid.ncells) continue;
            const auto [own, other] = widths_along(k, i);
            joint |= std::max(own, other) / std::min(own, other) > 1.2f;
        }
        (joint ? grid.joint_cells : grid.simple_cells).push_back(i);
    }
    grid.nsimple_cells = int(grid.simple_cells.size());
    grid.njoint_cells = int(grid.joint_cells.size());
}

void split_own_faces() {
    grid.nfacex.alloc(grid.ncells_total);
    grid.nfacey.alloc(grid.ncells_total);
    grid.kfacex.alloc(grid.nfacedirmax, grid.ncells_total);
    grid.kfacey.alloc(grid.nfacedirmax, grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int n = 1; n <= grid.nfaceown(i); ++n) {
            const int k = grid.kfaceown(n, i);
            if (is_x_face(grid.face_dir(k, i)))
                grid.kfacex(++grid.nfacex(i), i) = k;
            else
                grid.kfacey(++grid.nfacey(i), i) = k;
        }
}

void place_on_map() {
    grid.xglobal.alloc(grid.ncells_total);
    grid.yglobal.alloc(grid.ncells_total);
    const local_frame frame(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    for (int i = 1; i <= grid.ncells_total; ++i) {
        const plane_point centre = frame.to_map({grid.x(i), grid.y(i)});
        grid.xglobal(i) = float(centre.x);
        grid.yglobal(i) = float(centre.y);
    }
}

// A code outside its table has no name.
template <class Names>
std::string code_name(const Names& names, int code) {
    return code >= 0 && code < int(names.size()) ? names[std::size_t(code)] : "";
}

void describe_projection() {
    const proj_record& proj = grid.grid_proj;
    grid.hproj_text = "\"" + code_name(hdatum_names, proj.horizontal_datum) + ", " +
                      code_name(hsystem_names, proj.coordinate_system) + ", ZONE " +
                      integer(proj.coordinate_zone, 4) + ", " +
                      code_name(hunit_names, proj.horizontal_units) + "\"";
    grid.vproj_text = "\"" + code_name(vdatum_names, proj.vertical_datum) + ", " +
                      code_name(vunit_names, proj.vertical_units) + "\"";
}

}  // namespace

void grid_metrics() {
    require_metres();
    require_active_cells();
    alloc_geometry();
    grid.xrel = grid.x;
    grid.yrel = grid.y;
    for (int i = 1; i <= grid.ncells_total; ++i) grid.areap(i) = grid.cell_dx(i) * grid.cell_dy(i);
    cell_area_range();
    find_backward_faces();
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) measure_face(k, i);
    classify_cells();
    find_own_faces();
    split_own_faces();
    place_on_map();
    describe_projection();
}

}  // namespace kor
