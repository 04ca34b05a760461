// The way from a cell's centre to the middle of a face that does not lie straight ahead of it: on a mesh, and
// between cells of different size on a telescoping grid.
#pragma once

#include "state/grid_def.h"

namespace kor {

// The middle of a face between two rectangles lies level with the centre of the smaller cell, while each
// cell's grid.rpx and grid.rpy lead to the level of the other one's centre: only those of the larger cell
// lead to the middle. width: of the cells along the face, cell_dy for faces on the east and west.
inline bool is_off_middle(const cell_array<float>& width, int k, int i) { return width(i) > grid.ds(k, i); }

// What the gradient (dx, dy) of a field adds to its value in cell i on the way along face k to the normal
// through the middle of the face.
inline float step_to_middle(int k, int i, const cell_array<float>& dx, const cell_array<float>& dy) {
    if (grid.ncells_mesh == 0) {
        const auto& width = grid.fnx(k, i) != 0.0f ? grid.cell_dy : grid.cell_dx;
        if (!is_off_middle(width, k, i)) return 0.0f;
    }
    return dx(i) * grid.rpx(k, i) + dy(i) * grid.rpy(k, i);
}

// The difference that the steps to its middle make between the cell behind a face and cell i.
inline float skewness(int k, int i, const cell_array<float>& dx, const cell_array<float>& dy) {
    const int n = grid.cell2cell(k, i), b = grid.cell_from_cell(k, i);
    return step_to_middle(b, n, dx, dy) - step_to_middle(k, i, dx, dy);
}

}  // namespace kor
