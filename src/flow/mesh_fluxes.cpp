// Face fluxes on a mesh. Levels push the water of cell i with the force h(i) ds p on each face, p being the
// level variable there; so p does work on the velocity, which has to be what the fluxes take from the levels.
// Else the two trade energy unevenly, and over an uneven bed the water swings up by itself in short steps.
//
// Between p(i) and p(n) the face has p = (1 - w) p(i) + w p(n). The fluxes that match are those of
// w h(i) u(i) + (1 - w) h(n) u(n): the weights change places, and the cells' own depths count. The slopes
// that carry the levels to the middles of the faces work too, each with its moment; the transpose of the
// slopes turns these into fluxes.
//
// As the velocities feel no level that zigzags from cell to cell, each face also lets water through as the
// planes of its two cells differ in its middle. This is no more than zigzags need, and only ever takes
// energy.
#include <algorithm>

#include "flow/faces.h"
#include "flow/flow_step.h"
#include "numerics/gradients/mesh_surface.h"
#include "solvers/solver_def.h"

namespace kor {

namespace {

cell_vectors slopes, moments;

// Of cell c through the face
float discharge(const flow_face& f, int c) {
    return grid.ds(f.k, f.i) * flow.h(c) * (flow.u(c) * grid.fnx(f.k, f.i) + flow.v(c) * grid.fny(f.k, f.i));
}

// A face value of the fluxes, from those of its cells
float swapped_mean(const flow_face& f, float value_i, float value_n) {
    const float w = f.weight();
    return w * value_i + (1.0f - w) * value_n;
}

// The flux that the velocities make of a difference of p across the face
float response(const flow_face& f) {
    if (f.n > grid.ncells) return grid.dsxy(f.k, f.i) * flow.hk(f.k, f.i) * flow.h(f.i) * flow.dcoef(f.i);
    const auto of_cell = [](int i) { return flow.h(i) * flow.h(i) * flow.dcoef(i); };
    return grid.dsxy(f.k, f.i) * swapped_mean(f, of_cell(f.i), of_cell(f.n));
}

// The correction of the levels acts across single faces, while the fluxes between cells answer to the levels
// all around. Where they answer more strongly than in ordinary triangles, the corrections would grow, unless
// their coefficient does: where a plane leans on few cells, as in a gap one triangle wide, and across the
// short sides of long thin triangles, where a rise parts the planes along the long ones.
float strength_of_answer(const flow_face& f) {
    constexpr float of_regular_triangles = 2.0f / 3.0f, of_ordinary_planes = 0.35f;
    return std::max(1.0f, mesh_face_response(f.k, f.i) / of_regular_triangles) +
           4.0f * std::max(0.0f, mesh_planes_parting(f.k, f.i) - of_ordinary_planes);
}

// At skewed faces between cells the answer is up to three times as strong again. A coefficient for the worst
// of them would be slow everywhere else. Two factors that take turns reduce weak and strong answers alike, as
// in Chebyshev's iteration. A step is judged in its even turns and in the last one, so the larger factor has
// these: the other raises the residual six times. It never has two in a row.
float factor_of_this_turn() {
    const int turn = timing.flow_iter, last = solver.outer_maxit;
    return turn == last || (turn % 2 == 0 && turn != last - 1) ? 3.0f : 1.2f;
}

// The correction's coefficient, and the flux that the difference of p alone makes: between cells that of
// their planes in the middle of the face, at an open face that to the given level.
void set_response(const flow_face& f) {
    if (!f.is_wet()) {
        f.set(flow.acoef, 0.0f);
        f.set_flux(0.0f);
        return;
    }
    const bool inner = f.n <= grid.ncells;
    const float flux_per_difference = response(f);
    float difference = flow.p(f.n) - flow.p(f.i);
    if (inner) difference += slopes.to_middle(f.b, f.n) - slopes.to_middle(f.k, f.i);
    const float factor = strength_of_answer(f) * (inner ? factor_of_this_turn() : 1.0f);
    f.set(flow.acoef, factor * flux_per_difference / own_share(f.mean(flow.anbsum)));
    f.set_flux(-flux_per_difference * difference);
}

// What the work on the water of cell i, and that of the differences, gains with its slope. Open boundaries
// are left out: their part would only spread the inflow along them.
void find_moment(int i) {
    float x = 0.0f, y = 0.0f;
    for (int k = 1, faces = flow.iwet(i) != 0 ? grid.ncface(i) : 0; k <= faces; ++k) {
        const flow_face f{i, k, grid.cell2cell(k, i), grid.cell_from_cell(k, i)};
        float along_face = 0.0f, to_middle = 0.0f;
        if (flow.iwet(f.n) == 0) {
            to_middle = discharge(f, i);
        } else if (f.n <= grid.ncells && mesh_plane_crosses(k, i)) {
            along_face = (1.0f - f.weight()) * (discharge(f, i) - discharge(f, f.n));
            to_middle = -flow.flux(k, i);
        }
        x += grid.rpx(k, i) * along_face + grid.rx(k, i) * to_middle;
        y += grid.rpy(k, i) * along_face + grid.ry(k, i) * to_middle;
    }
    moments.x(i) = x;
    moments.y(i) = y;
}

// The cell at an open face answers to the given level with its pseudo-velocity.
float discharge_to_dummy_cell(const flow_face& f) {
    return grid.ds(f.k, f.i) * flow.hk(f.k, f.i) *
           (flow.uhat(f.i) * grid.fnx(f.k, f.i) + flow.vhat(f.i) * grid.fny(f.k, f.i));
}

void add_discharge(const flow_face& f) {
    if (!f.is_wet()) return;
    const float of_cells = f.n <= grid.ncells ? swapped_mean(f, discharge(f, f.i), discharge(f, f.n))
                                              : discharge_to_dummy_cell(f);
    f.set_flux(flow.flux(f.k, f.i) + of_cells + mesh_slopes_transposed(moments, f.k, f.i));
}

}  // namespace

void flow_imp_flux_mesh() {
    mesh_slopes(flow.p, slopes);
    moments.fit_to_grid();
#pragma omp parallel
    {
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) for_owned_faces(i, set_response);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) find_moment(i);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) for_owned_faces(i, add_discharge);
    }
}

}  // namespace kor
