// The searches that the transfers between grids share: which cells, or vertices of a triangle mesh, surround
// a point, and with which weights. The result is that of a scan in the order of their numbers.
#pragma once

#include <cmath>

#include "base/array.h"
#include "grid/local_frame.h"
#include "numerics/interpolation/box_tree.h"
#include "numerics/interpolation/interpolation.h"
#include "numerics/interpolation/interpolation_weights.h"

namespace kor {

struct weighted_sources {
    int n = 0;
    int source[4] = {};
    float weight[4] = {};
};

// The cells of a grid by their centres, with the triangles between a cell and two successive neighbours.
class centre_fan {
  public:
    centre_fan(int ncells, const array1<float>& x, const array1<float>& y, const array2<int>& nb,
               const array1<int>& nnb)
        : ncells_(ncells), x_(x), y_(y), nb_(nb), nnb_(nnb) {}

    plane_point centre(int i) const { return {x_(i), y_(i)}; }
    double distance2(plane_point p, int i) const { return dot(p - centre(i), p - centre(i)); }
    // The first triangle around cell i that holds p.
    bool find(int i, plane_point p, weighted_sources& found) const;
    // The first one around a neighbour of cell i, unless i lies at the edge of the grid.
    bool find_next_to(int i, plane_point p, weighted_sources& found) const;
    // A box that holds the centre and all the triangles around it.
    plane_box box(int i) const;

  private:
    bool is_cell(int i) const { return i >= 1 && i <= ncells_; }
    int ncells_;
    const array1<float>&x_, &y_;
    const array2<int>& nb_;
    const array1<int>& nnb_;
};

// The cells of a grid of rectangles, in its own frame.
class rectangle_search {
  public:
    explicit rectangle_search(const rectangular_cells& cells);

    // In this order: one cell that matches(i) says lies at p; four centres around p that form a rectangle;
    // three of them, where cell sizes change (there, only_first looks at the first cell that holds p alone);
    // the four centres of a skewed set, whose weights are rough.
    template <class Matches>
    weighted_sources find(plane_point p, Matches matches, bool only_first) const {
        weighted_sources found;
        if (const int i = cells_tree_.first(p.x, p.y, matches)) return {1, {i}, {1.0f}};
        if (find_corners(rectangles_tree_, p, found) || find_triangle(p, only_first, found) ||
            find_corners(skewed_tree_, p, found))
            return found;
        return {};
    }
    // The first cell that holds p; 0 outside the grid.
    int cell_at(plane_point p) const {
        return cells_tree_.first(p.x, p.y, [&](int i) { return holds(i, p); });
    }
    int nearest(plane_point p) const {
        return cells_tree_.nearest(p.x, p.y, [&](int i) { return fan_.distance2(p, i); });
    }
    double distance(plane_point p, int i) const { return std::sqrt(fan_.distance2(p, i)); }

  private:
    bool holds(int i, plane_point p) const;
    bool find_corners(const box_tree& sets, plane_point p, weighted_sources& found) const;
    bool find_triangle(plane_point p, bool only_first, weighted_sources& found) const;

    rectangular_cells cells_;
    centre_fan fan_;
    box_tree cells_tree_, rectangles_tree_, skewed_tree_;
};

// By number: whether an open boundary runs along the cell.
std::vector<bool> cells_on_strings(const grid_def& grid, const std::vector<bnd_cellstring_rec>& strings);

// The area that the active cells of a flow grid of any kind cover, or some of them.
class cell_outlines {
  public:
    explicit cell_outlines(const grid_def& grid)
        : cell_outlines(grid, std::vector<bool>(grid.ncells + 1, true)) {}
    cell_outlines(const grid_def& grid, const std::vector<bool>& included);
    int cell_at(plane_point on_map) const;  // 0 outside
    // From the nearest point of the area to a place; zero inside, and endless without an area.
    plane_point way_out_to(plane_point on_map) const;
    // The cell that holds a place, or else the nearest. Within a twentieth of its width all edges count
    // alike: a place on one belongs to the cells on both sides, and to the area. In the order of their
    // numbers.
    struct cells_found {
        std::vector<int> cells;
        bool outside = true;
    };
    cells_found nearest_cells(plane_point on_map) const;

  private:
    int nearest_cell(plane_point on_map) const;
    plane_point way_from(int i, plane_point on_map) const;  // zero inside
    std::vector<plane_point> corners(int i) const;          // in map coordinates

    const grid_def& grid_;
    box_tree tree_;
};

// Points by their number.
class point_search {
  public:
    // Points first..last of x and y.
    point_search(const array1<float>& x, const array1<float>& y, int first, int last);
    int nearest(plane_point p, double& distance) const;

  private:
    const array1<float>&x_, &y_;
    int first_;
    box_tree tree_;
};

}  // namespace kor
