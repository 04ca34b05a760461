// What the tests of the numerics share: the three kinds of grid, placed as real ones are, and linear fields.
#pragma once

#include <string>

#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace kor {

inline const char* const grid_kind_names[] = {"Cartesian", "telescoping", "mesh"};

// Fills the global grid and makes all cells wet.
inline void make_grid(int kind, int ni, int nj, const test_grid_options& options) {
    if (kind == grid_cartesian) make_cartesian_grid(ni, nj, options);
    if (kind == grid_telescoping) make_telescoping_grid(ni, nj, options);
    if (kind == grid_mesh) make_mesh_grid(ni, nj, options);
    flow.iwet.alloc(grid.ncells_total, 1);
}

// a + bx x + by y, in coordinates relative to (grid.xrel0, grid.yrel0).
struct linear_field {
    double a, bx, by;

    double operator()(double x, double y) const { return a + bx * x + by * y; }
    cell_array<float> on_cells() const {
        cell_array<float> phi(grid.ncells_total);
        for (int i = 1; i <= grid.ncells_total; ++i) phi(i) = float((*this)(grid.xrel(i), grid.yrel(i)));
        return phi;
    }
};

}  // namespace kor
