// Smoothing of fields on the flow grid. In each pass every wet active cell takes the mean of its own value
// and those of its wet active neighbours; dry cells and dummy cells neither change nor count.
#pragma once

#include "base/array.h"

namespace kor {

void smooth_flowgrid_scal(cell_array<float>& field, int passes);
void smooth_flowgrid_vec(cell_array<float>& u, cell_array<float>& v, int passes);

}  // namespace kor
