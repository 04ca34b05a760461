// Loops over the faces of the flow grid in the way of the flow step: every face once, from the cell that owns
// it, with the corrections that faces need where the two centres do not lie on one normal.
#pragma once

#include "numerics/face_middle.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

struct flow_face {
    int i, k;  // the owner and its number of the face
    int n, b;  // the cell behind it and its number of the face

    bool is_wet() const { return flow.iwet(i) != 0 && flow.iwet(n) != 0; }

    // Of that cell in face values; a dummy cell has none.
    float weight() const { return n > grid.ncells ? 0.0f : face_interp_weight(k, i); }
    float mean(const cell_array<float>& phi) const { return phi(i) + weight() * (phi(n) - phi(i)); }
    // The same with the dummy cell's share, and the flux of the velocity that it gives
    float linear(const cell_array<float>& phi) const {
        return phi(i) + face_interp_weight(k, i) * (phi(n) - phi(i));
    }
    float convected_flux() const {
        return grid.ds(k, i) * flow.hk(k, i) *
               (linear(flow.u) * grid.fnx(k, i) + linear(flow.v) * grid.fny(k, i));
    }

    void set(face_array<float>& field, float value) const { field(k, i) = field(b, n) = value; }
    void set_flux(float outflow) const {
        flow.flux(k, i) = outflow;
        flow.flux(b, n) = -outflow;
    }
};

template <class F>
void for_owned_faces(int i, F f) {
    for (int j = 1, faces = grid.nfaceown(i); j <= faces; ++j) {
        const int k = grid.kfaceown(j, i), n = grid.cell2cell(k, i);
        f(flow_face{i, k, n, grid.cell_from_cell(k, i)});
    }
}

// Visits every active cell, in a parallel region: with skewed(i) where cells of different size meet and the
// correction is on, with plain(i) elsewhere. A mesh has it in mesh_fluxes.cpp.
template <class Plain, class Skewed>
void for_plain_and_skewed_cells(Plain plain, Skewed skewed) {
    if (!timing.skewness_correction || grid.ncells_mesh > 0) {
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) plain(i);
        return;
    }
    const int *simple = grid.simple_cells.data(), *joint = grid.joint_cells.data();
#pragma omp for schedule(static) nowait
    for (int m = 0; m < grid.nsimple_cells; ++m) plain(simple[m]);
#pragma omp for schedule(static)
    for (int m = 0; m < grid.njoint_cells; ++m) skewed(joint[m]);
}

}  // namespace kor
