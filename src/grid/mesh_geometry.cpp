// The geometry of a mesh: cells and faces as polygons, dummy cells as their mirror images.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/messages.h"
#include "grid/geometry.h"
#include "grid/grid.h"
#include "grid/mesh.h"
#include "grid/polygon.h"

namespace kor {

namespace {

// A mesh in degrees whose projection does not say so: its nodes lie within the range of longitudes and
// latitudes, and taken for metres it would be narrower than its water is deep.
void refuse_degrees() {
    const auto [west, east] = std::minmax_element(grid.xnode.begin(), grid.xnode.end());
    const auto [south, north] = std::minmax_element(grid.ynode.begin(), grid.ynode.end());
    if (*west < -360.0 || *east > 360.0 || *south < -90.0 || *north > 90.0) return;
    const float deepest = -*std::min_element(grid.zbnode.begin(), grid.zbnode.end());
    if (grid.grid_proj.coordinate_system == system_geographic ||
        std::max(*east - *west, *north - *south) < deepest)
        diag_print_error("Input horizontal units must be meters",
                         "  The mesh has its coordinates in degrees");
}

// Works from a point near the cells: what is stored in 4 bytes then keeps its digits. A node that belongs to
// no cell may lie anywhere.
plane_point near_origin() {
    const int node = grid.cell2node(1, 1);
    return {std::round(grid.xnode(node)), std::round(grid.ynode(node))};
}

// The normals point away from the centroid. They are the outward ones, and close the cell, only when the
// centroid lies on the inner side of every face.
bool is_closed(const polygon_props& props) {
    plane_point sum;
    double perimeter = 0.0;
    for (const polygon_props::face& face : props.faces) {
        sum = sum + face.length * face.normal;
        perimeter += face.length;
    }
    return length(sum) < 1e-6 * perimeter;
}

void place_cell(int i, plane_point centre, plane_point origin) {
    grid.xrel(i) = float(centre.x);
    grid.yrel(i) = float(centre.y);
    grid.x(i) = float(centre.x + origin.x);
    grid.y(i) = float(centre.y + origin.y);
}

void measure_cell(int i, plane_point origin, std::vector<plane_point>& vertices, polygon_props& props) {
    const int n = grid.ncface(i);
    float zb = 0.0f;
    vertices.clear();
    for (int k = 1; k <= n; ++k) {
        const int node = grid.cell2node(k, i);
        zb += grid.zbnode(node);
        vertices.push_back(plane_point{grid.xnode(node), grid.ynode(node)} - origin);
    }
    grid.zb(i) = zb / float(n);
    geom_polygon_props(vertices, props);
    grid.areap(i) = float(props.area);
    if (!std::isnormal(grid.areap(i))) geometry_error("A cell has no area", i);
    place_cell(i, props.centre, origin);
    for (int k = 1; k <= n; ++k) {
        const polygon_props::face& face = props.faces[std::size_t(k) - 1];
        if (!(face.length > 0.0)) geometry_error("A face has no length", i, k);
        grid.ds(k, i) = float(face.length);
        grid.fnx(k, i) = float(face.normal.x);
        grid.fny(k, i) = float(face.normal.y);
        grid.rx(k, i) = float(face.r.x);
        grid.ry(k, i) = float(face.r.y);
        grid.rnx(k, i) = float(face.rn.x);
        grid.rny(k, i) = float(face.rn.y);
        grid.rpx(k, i) = float(face.rp.x);
        grid.rpy(k, i) = float(face.rp.y);
    }
    if (!is_closed(props))
        geometry_error("A cell is twisted, or so concave that its centre lies beyond a face", i);
}

// A dummy cell mirrors the centre of its cell; its face is the closed one seen from the other side.
void mirror_cell(int dummy, plane_point origin) {
    const int c = grid.cell2cell(1, dummy), l = grid.cell_from_cell(1, dummy);
    grid.areap(dummy) = grid.areap(c);
    grid.zb(dummy) = grid.zb(c);
    const plane_point centre = {grid.xrel(c), grid.yrel(c)}, rn = {grid.rnx(l, c), grid.rny(l, c)};
    place_cell(dummy, centre + 2.0 * rn, origin);
    grid.ds(1, dummy) = grid.ds(l, c);
    grid.rx(1, dummy) = grid.rx(l, c) - 2.0f * grid.rnx(l, c);
    grid.ry(1, dummy) = grid.ry(l, c) - 2.0f * grid.rny(l, c);
    for (auto* values : {&grid.fnx, &grid.fny, &grid.rnx, &grid.rny, &grid.rpx, &grid.rpy})
        (*values)(1, dummy) = -(*values)(l, c);
}

void measure_distances(int k, int i) {
    const int c = grid.cell2cell(k, i), l = grid.cell_from_cell(k, i);
    if (grid.fnx(k, i) * grid.fnx(l, c) + grid.fny(k, i) * grid.fny(l, c) > 0.0f)
        geometry_error("Two cells lie on the same side of the face between them", i, k);
    // Both cells see the middle of the face, which gives the way between their centres without loss.
    grid.dcc(k, i) = std::hypot(grid.rx(k, i) - grid.rx(l, c), grid.ry(k, i) - grid.ry(l, c));
    grid.dn(k, i) = std::hypot(grid.rnx(k, i), grid.rny(k, i)) + std::hypot(grid.rnx(l, c), grid.rny(l, c));
    face_factors(k, i);
}

// Adds the cells that share a node with cell i but no face.
void add_corner_cells(int i, std::vector<int>& cells) {
    const auto is_neighbour = [&](int c) {
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) == c) return true;
        return false;
    };
    for (int m = 1; m <= grid.ncface(i); ++m) {
        const int node = grid.cell2node(m, i);
        for (int n = 1; n <= grid.nncell(node); ++n) {
            const int c = grid.node2cell(n, node);
            if (c != i && !is_neighbour(c)) cells.push_back(c);
        }
    }
}

void find_extended_stencils() {
    const int n = grid.ncells_total;
    std::vector<int> cells;  // of all stencils, one behind the other
    grid.next_stencil.alloc(n);
    grid.nstencil_max = 12;
    for (int i = 1; i <= n; ++i) {
        const std::size_t before = cells.size();
        add_corner_cells(i, cells);
        grid.next_stencil(i) = int(cells.size() - before);
        grid.nstencil_max = std::max(grid.nstencil_max, grid.next_stencil(i));
    }
    grid.ext_stencil.alloc(grid.nstencil_max, n);
    auto cell = cells.begin();
    for (int i = 1; i <= n; ++i)
        for (int m = 1; m <= grid.next_stencil(i); ++m) grid.ext_stencil(m, i) = *cell++;
}

}  // namespace

void grid_geometry() {
    require_active_cells();
    require_metres();
    refuse_degrees();
    alloc_geometry();
    const int n = grid.ncells_total;
    for (auto* values : {&grid.x, &grid.y, &grid.zb}) values->alloc(n);
    grid.zbk.alloc(grid.ncfacemax, n);

    const plane_point origin = near_origin();
    grid.xrel0 = origin.x;
    grid.yrel0 = origin.y;
    std::vector<plane_point> vertices;
    polygon_props props;
    for (int i = 1; i <= grid.ncells; ++i) measure_cell(i, origin, vertices, props);
    for (int dummy = grid.ncells + 1; dummy <= n; ++dummy) mirror_cell(dummy, origin);
    cell_area_range();
    for (int i = 1; i <= n; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) measure_distances(k, i);
    grid.ncells_mesh = grid.ncells;
    find_own_faces();
    find_extended_stencils();
    write_mesh_geometry();
}

}  // namespace kor
