// Sources and weights for single points: from the cells of another grid, or from the nodes of a triangle
// mesh.
#include "geo/projection.h"
#include "numerics/interpolation/geometry.h"
#include "numerics/interpolation/source_search.h"

namespace kor {
namespace {

void store(const weighted_sources& found, int p, array2<int>& idx, array2<float>& w) {
    idx(0, p) = found.n;
    for (int m = 1; m <= w.extent(1); ++m) {
        idx(m, p) = found.source[m - 1];
        w(m, p) = found.weight[m - 1];
    }
}

// Beyond the source grid: its nearest cell or node, which counts for less the farther away it is.
weighted_sources outside(int nearest, double distance, float taper) {
    if (nearest == 0) return {};
    return {0, {nearest}, {float(cos_taper(distance, taper))}};
}

void grid_to_points(const rectangular_cells& source, int npts, float taper, array2<int>& idx,
                    array2<float>& w, const auto& point) {
    idx.alloc_range(0, 4, 1, npts);
    w.alloc(4, npts);
    const rectangle_search cells(source);
    const local_frame frame(source.x0, source.y0, source.angle);
    for (int n = 1; n <= npts; ++n) {
        const plane_point p = frame.from_map(point(n));
        weighted_sources found = cells.find(
            p, [&](int i) { return cells.distance(p, i) < 0.001; }, true);
        if (found.n == 0) {
            // Between the outermost centres and the edge of the water the cell's own value holds.
            if (const int around = cells.cell_at(p)) {
                found = {1, {around}, {1.0f}};
            } else {
                const int i = cells.nearest(p);
                found = outside(i, i > 0 ? cells.distance(p, i) : 0, taper);
            }
        }
        store(found, n, idx, w);
    }
}

void mesh_to_points(const array1<float>& xn, const array1<float>& yn, const array2<int>& elem, int npts,
                    float taper, int width, array2<int>& idx, array2<float>& w, const auto& point,
                    double turn = 0) {
    idx.alloc_range(0, width, 1, npts);
    w.alloc(width, npts);
    const double place = npts > 0 ? point(1).x : 0;
    array1<float> x = xn;
    for (float& value : x) value = float(nearest_turn(value, place, turn));
    // An element on the far side of the earth stays in one piece.
    const auto corner = [&](int k, int e) {
        return plane_point{nearest_turn(x(elem(k, e)), x(elem(1, e)), turn), yn(elem(k, e))};
    };
    std::vector<plane_box> boxes(elem.extent(2));
    for (int e = 1; e <= elem.extent(2); ++e) {
        for (int k = 1; k <= 3; ++k) boxes[e - 1].include(corner(k, e).x, corner(k, e).y);
        boxes[e - 1] = boxes[e - 1].widened(0.001);
    }
    const box_tree elements(std::move(boxes));
    const point_search nodes(x, yn, 1, x.extent());

    for (int n = 1; n <= npts; ++n) {
        const plane_point p = {nearest_turn(point(n).x, place, turn), point(n).y};
        const int e = elements.first(p.x, p.y, [&](int e) {
            return geom_point_in_triangle(p, corner(1, e), corner(2, e), corner(3, e));
        });
        if (e > 0) {
            const auto weights = interp_weights_tri(p, corner(1, e), corner(2, e), corner(3, e));
            store({3, {elem(1, e), elem(2, e), elem(3, e)}, {weights[0], weights[1], weights[2]}}, n, idx, w);
        } else {
            double distance = 0;
            const int node = nodes.nearest(p, distance);
            store(outside(node, distance, taper), n, idx, w);
        }
    }
}

auto points(const array1<float>& x, const array1<float>& y) {
    return [&](int n) { return plane_point{x(n), y(n)}; };
}

auto listed_cells(const cell_list& cells) {
    return [&cells, frame = local_frame(cells.x0, cells.y0, cells.angle)](int n) {
        const int c = cells.list(n);
        return frame.to_map({cells.x(c), cells.y(c)});
    };
}

}  // namespace

void interp_coef_grid2pts(const rectangular_cells& source, const array1<float>& xp, const array1<float>& yp,
                          float taper, array2<int>& idx, array2<float>& w) {
    grid_to_points(source, xp.extent(), taper, idx, w, points(xp, yp));
}
void interp_coef_grid2cells(const rectangular_cells& source, const cell_list& targets, float taper,
                            array2<int>& idx, array2<float>& w) {
    grid_to_points(source, targets.list.extent(), taper, idx, w, listed_cells(targets));
}

void interp_coef_tri2pts(const array1<float>& xn, const array1<float>& yn, const array2<int>& elem,
                         const array1<float>& xp, const array1<float>& yp, float taper, array2<int>& idx,
                         array2<float>& w, double turn) {
    mesh_to_points(xn, yn, elem, xp.extent(), taper, 3, idx, w, points(xp, yp), turn);
}
void interp_coef_tri2cells(const array1<float>& xn, const array1<float>& yn, const array2<int>& elem,
                           const cell_list& targets, float taper, array2<int>& idx, array2<float>& w) {
    mesh_to_points(xn, yn, elem, targets.list.extent(), taper, 4, idx, w, listed_cells(targets));
}

}  // namespace kor
