// The slope of a surface on a mesh: the water's, and that of the air pressure, which the water balances. Each
// cell has a plane through its value, fitted to its surroundings, that leads from the centre to the middles
// of the faces; the sum over the faces then gives the gradient: exactly, in every cell, where the surface is
// plane.
#pragma once

#include "base/array.h"
#include "state/grid_def.h"

namespace kor {

// Two components for each active cell; dummy cells hold 0.
struct cell_vectors {
    cell_array<float> x, y;

    void fit_to_grid() {
        if (x.extent() == grid.ncells_total) return;
        x.alloc(grid.ncells_total);
        y.alloc(grid.ncells_total);
    }
    // Of a slope: what it adds on the way from the centre of cell i to the middle of its face k
    float to_middle(int k, int i) const { return x(i) * grid.rx(k, i) + y(i) * grid.ry(k, i); }
};

// The level jumps at the edge of a structure: no plane reaches across it. For struct_init, before the first
// update.
void mesh_planes_end_at(const cell_array<bool>& is_structure);

// Weighs the surroundings of every cell anew; der_init and der_update do so when cells have become wet or
// dry.
void mesh_planes_update();

// Whether a plane reaches across face k of cell i: not to dry cells, and not to a dummy cell without a value
// of its own, as behind a given discharge.
bool mesh_plane_crosses(int k, int i);

// How strongly the flux through face k between two active cells answers the rise of a level across it, by way
// of both cells' gradients; 1 for the plain difference of the two levels, 2/3 between regular triangles.
float mesh_face_response(int k, int i);

// How far such a rise parts the planes of the cells around in the middles of their faces, as a flux in the
// same measure; 0.2 between regular triangles, up to a hundred between long thin ones.
float mesh_planes_parting(int k, int i);

// The slopes of the cells' planes.
void mesh_slopes(const cell_array<float>& phi, cell_vectors& slopes);

// Their transpose. Whatever phi and moments are, the sum of moment times slope over all cells is that of
// mesh_slopes_transposed(moments, k, i) times the rise of phi from cell i to the one behind its face k over
// all faces.
float mesh_slopes_transposed(const cell_vectors& moments, int k, int i);

// The values in the middles of the faces. With the skewness correction switched off they are those between
// the centres.
void mesh_surface_on_faces(const cell_array<float>& phi, face_array<float>& phik);

// The gradient in the active cells.
void mesh_surface_gradient(const cell_array<float>& phi, cell_array<float>& dphidx,
                           cell_array<float>& dphidy);

}  // namespace kor
