// From the string that a boundary names to the cells and faces on which it acts.
#pragma once

#include "boundary/boundary_state.h"

namespace kor {

// Fills ncells, cells and faces: a cell stands there once for each of its faces on the boundary. Stops the
// run when the string cannot be read or does not lie on the edge of the grid.
void bound_cells_from_id(bnd_string& boundary);

}  // namespace kor
