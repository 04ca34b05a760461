// The faces of boundaries, for the loops of every step.
#pragma once

#include "state/boundary_state.h"
#include "state/grid_def.h"

namespace kor {

// Calls f(j, i, k, g) for every entry j of a boundary or another list of faces: face k of the active cell i
// leads to the dummy cell g.
template <class Faces, class F>
void for_each_face(const Faces& boundary, F f) {
    for (int j = 1; j <= boundary.ncells; ++j) {
        const int i = boundary.cells(j), k = boundary.faces(j);
        f(j, i, k, grid.cell2cell(k, i));
    }
}

// The position in the string of the cell to which all that varies along a boundary refers, its inflow
// direction too.
inline int middle_cell(const bnd_string& boundary) { return boundary.ncells > 1 ? boundary.ncells / 2 : 1; }

}  // namespace kor
