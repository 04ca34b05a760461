// Smoothing of fields on the flow grid. A pass averages each wet active cell with the wet active cells
// around it; dry cells and dummy cells neither change nor count.
#pragma once

#include "base/array.h"

namespace kor {

void smooth_flowgrid_scal(cell_array<float>& field, int passes);
void smooth_flowgrid_vec(cell_array<float>& u, cell_array<float>& v, int passes);

}  // namespace kor
