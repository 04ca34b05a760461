// What the readers of Cartesian and telescoping grids share.
#pragma once

#include "grid/grid_def.h"

namespace kor {

inline constexpr int side_x[5] = {0, 0, 1, 0, -1};  // outward normal of a side, by face_side
inline constexpr int side_y[5] = {0, 1, 0, -1, 0};

// Makes the cell and face arrays that the readers fill, all zero.
void alloc_structured_cells();

// Fills a dummy cell behind one side of an active cell. A whole one is as large as the cell; a half one
// closes half of the side, `half` (-1 or 1) telling which one along x or y.
void set_dummy_cell(int dummy, int cell, int side, int half = 0);

// The first active cell without an active neighbour; 0 when there is none.
int isolated_cell();

}  // namespace kor
