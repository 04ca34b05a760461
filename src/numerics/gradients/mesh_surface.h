// The slope of a surface on a mesh: the water's, and that of the air pressure, which the water balances.
// Planes through the cells' neighbourhood carry the values to the middles of the faces, and the sum over the
// faces gives the gradient: exactly, in every cell, where the surface is plane.
#pragma once

#include "base/array.h"

namespace kor {

// Whether neighbours belong to one surface; the planes do not reach across other faces.
using surface_test = bool (*)(int i, int n);

// The values on the faces. With the skewness correction switched off they are those between the centres.
void mesh_surface_on_faces(const cell_array<float>& phi, surface_test is_one_surface,
                           face_array<float>& phik);

// The gradient of a surface without breaks, in the active cells.
void mesh_surface_gradient(const cell_array<float>& phi, cell_array<float>& dphidx,
                           cell_array<float>& dphidy);

}  // namespace kor
