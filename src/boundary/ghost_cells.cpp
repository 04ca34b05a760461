// Values for the dummy cells behind open boundaries.
#include <algorithm>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "state/flow_state.h"

namespace kor {

void bound_copy_ghost(cell_array<float>& values) {
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [&](int, int i, int, int g) { values(g) = values(i); });
}

void bound_ghost_depth(const bnd_string& boundary) {
    for_each_face(boundary, [](int, int i, int, int g) {
        flow.p(g) = flow.p(i);
        flow.h(g) = std::max(flow.min_depth, flow.p(i) * gravinv - grid.zb(g));
    });
}

float carried_out(const cell_array<float>& velocity, int i, int g) {
    if (flow.iwet(i) == 0 || flow.h(g) <= 0.0f) return 0.0f;
    return velocity(i) * flow.h(i) / flow.h(g);
}

grid_vector way_to_level(const bnd_string& boundary, int j) {
    const auto dummy = [&](int n) { return grid.cell2cell(boundary.faces(n), boundary.cells(n)); };
    const int from = dummy(middle_cell(boundary)), to = dummy(j);
    return {grid.xrel(to) - grid.xrel(from), grid.yrel(to) - grid.yrel(from)};
}

face_ends ends_of_face(int i, int k) {
    const grid_vector middle = {grid.xrel(i) + grid.rx(k, i), grid.yrel(i) + grid.ry(k, i)};
    const grid_vector half = 0.5f * grid.ds(k, i) * grid_vector{-grid.fny(k, i), grid.fnx(k, i)};
    return {middle + half, middle + -1.0f * half};
}

float velocity_through(int i, int k) {
    const float area = grid.ds(k, i) * flow.hk(k, i);
    return area > 0.0f ? flow.flux(k, i) / area : 0.0f;
}

void bound_ghost_vel(const bnd_string& boundary) {
    for_each_face(boundary, [](int, int i, int, int g) {
        flow.u(g) = carried_out(flow.u, i, g);
        flow.v(g) = carried_out(flow.v, i, g);
    });
}

void bound_ghost_wse(const bnd_string& boundary, const array1<float>& wse) {
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        flow.eta(g) = wse(j);
        flow.p(g) = gravity * wse(j);
        flow.h(g) = wse(j) - grid.zb(g);
        flow.u(g) = grid.fnx(k, i) * velocity_through(i, k);
        flow.v(g) = grid.fny(k, i) * velocity_through(i, k);
    });
}

void bound_ghost_fill() {
    for (const bnd_flux_rec& boundary : bnd.flux)
        for_each_face(boundary, [](int, int i, int, int g) {
            flow.h(g) = flow.h(i);
            flow.eta(g) = flow.h(i) + grid.zb(g);
        });
    for_each_level_boundary(
        [](int, bnd_level& boundary) { bound_ghost_wse(boundary, imposed_level(boundary)); });
}

}  // namespace kor
