#pragma once

#include <functional>
#include <random>

#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace kor {

enum class grid_case { cartesian, telescoping, mesh };

// A grid of the given kind, turned and shifted as on a map, with what the numerics read of the flow model:
// all cells wet, no flow, skewness correction on.
inline void make_flow_on_grid(grid_case kind, const test_grid_options& options = {}) {
    switch (kind) {
        case grid_case::cartesian:
            make_cartesian_grid(9, 8, on_the_map(options));
            break;
        case grid_case::telescoping:
            make_telescoping_grid(9, 8, on_the_map(options));
            break;
        case grid_case::mesh:
            make_mesh_grid(8, 7, on_the_map(options));
            break;
    }
    timing = {};
    flow.iwet.alloc(grid.ncells_total, 1);
    flow.flux.alloc(grid.ncfacemax, grid.ncells_total);
    flow.acoef.alloc(grid.ncfacemax, grid.ncells_total);
    interp_face_weights();
}

// A field over all cells, dummy cells too.
inline cell_array<float> field(const std::function<double(double x, double y)>& value) {
    cell_array<float> phi(grid.ncells_total);
    for (int i = 1; i <= grid.ncells_total; ++i) phi(i) = float(value(grid.xrel(i), grid.yrel(i)));
    return phi;
}

inline cell_array<float> random_field(std::mt19937& random) {
    std::uniform_real_distribution<float> number(-1.0f, 1.0f);
    cell_array<float> phi(grid.ncells_total);
    for (float& value : phi) value = number(random);
    return phi;
}

inline void dry_at_random(std::mt19937& random, double share) {
    std::bernoulli_distribution dry(share);
    for (int& wet : flow.iwet) wet = !dry(random);
}

inline bool has_boundary_face(int i) {
    for (int k = 1; k <= grid.ncface(i); ++k)
        if (grid.cell2cell(k, i) > grid.ncells) return true;
    return false;
}

}  // namespace kor
