// Faces between cells of different size on a telescoping grid.
#pragma once

#include "grid/grid_def.h"

namespace kor {

// The middle of such a face lies level with the centre of the smaller cell, while each cell's grid.rpx and
// grid.rpy lead to the level of the other one's centre: only those of the larger cell lead to the middle.
// width: of the cells along the face, cell_dy for faces on the east and west.
inline bool is_off_middle(const cell_array<float>& width, int k, int i) { return width(i) > grid.ds(k, i); }

}  // namespace kor
