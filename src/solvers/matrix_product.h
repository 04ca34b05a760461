// The product of an equation's matrix with a vector.
//
// Along a row of a Cartesian grid the neighbours of successive cells follow one another just as the cells do.
// Such stretches are looked up once, and the product runs over them without reading neighbour numbers.
#pragma once

#include "base/array.h"

namespace kor {

void matrix_product_init();  // for the grid; part of solver_alloc

// y(i) = ap(i) x(i) - the sum over the faces of acoef(k, i) times x across the face, for the active cells.
// Values of x on dummy cells count. y points to the value of cell 1.
void matrix_product(const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& x,
                    float* y);
// The same for the cells of one of the row_blocks.
void matrix_product_block(int block, const face_array<float>& acoef, const cell_array<float>& ap,
                          const cell_array<float>& x, float* y);

}  // namespace kor
