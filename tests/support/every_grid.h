// For tests that run once on each kind of grid.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace kor {

class every_grid_test : public testing::TestWithParam<int> {
  protected:
    void make_grid(int ni, int nj, const test_grid_options& options = {}) const {
        if (GetParam() == grid_cartesian) make_cartesian_grid(ni, nj, options);
        if (GetParam() == grid_telescoping) make_telescoping_grid(ni, nj, options);
        if (GetParam() == grid_mesh) make_mesh_grid(ni, nj, options);
    }
};

inline auto every_grid_kind() { return testing::Values(grid_cartesian, grid_telescoping, grid_mesh); }

inline std::string grid_kind_name(const testing::TestParamInfo<int>& kind) {
    static constexpr const char* names[] = {"Cartesian", "Telescoping", "Mesh"};
    return names[kind.param];
}

// Over the active cells
inline float largest(const cell_array<float>& values) {
    float size = 0.0f;
    for (int i = 1; i <= grid.ncells; ++i) size = std::max(size, std::abs(values(i)));
    return size;
}

// No depth is below the least one, and nothing flows through the face of a dry cell.
inline bool dry_cells_are_closed() {
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!(flow.h(i) >= flow.min_depth)) return false;
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (flow.iwet(i) * flow.iwet(grid.cell2cell(k, i)) == 0 && flow.flux(k, i) != 0.0f) return false;
    }
    return true;
}

}  // namespace kor
