// Cross-shore boundaries: open lateral boundaries on which nothing is prescribed. Their current and water
// level follow from balances along the boundary, and so carry waves and wind through the edge of the grid.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "flow/friction_formulas.h"
#include "state/flow_state.h"
#include "state/fric_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

// Whether the boundary runs along y, so that the current through it is u.
bool runs_along_y(const bnd_string& boundary) {
    const int m = middle_cell(boundary);
    return grid.face_dir(boundary.faces(m), boundary.cells(m)) % 2 == 0;
}

// Up the beach, as the bed of the cells behind the boundary rises. A boundary need not be square to its
// beach, and the part of a force that points up the beach raises the water but drives no current.
//
// The slopes across the boundary are fitted to those along it: the steep cells of a beach decide, and ripples
// on a flat bed even out. A bed that rises more across the boundary than along it is the bank of a channel or
// shoal, which tells nothing of the beach: that counts as square.
grid_vector up_the_beach(const bnd_xshore_rec& boundary) {
    const bool along_y = runs_along_y(boundary);
    const auto& slope_along = along_y ? grid.dzby : grid.dzbx;
    const auto& slope_across = along_y ? grid.dzbx : grid.dzby;
    float common = 0.0f, along = 0.0f;
    for_each_face(boundary, [&](int j, int i, int k, int) {
        // Beside the grid's edge only half the slope shows.
        if (flow.iwet(i) == 0 || j == 1 || j == boundary.ncells) return;
        for (int other = 1; other <= grid.ncface(i); ++other) {
            if (grid.face_dir(other, i) != opposite_face[grid.face_dir(k, i)]) continue;
            const int n = grid.cell2cell(other, i);
            common += slope_across(n) * slope_along(n) * grid.ds(other, i);
            along += slope_along(n) * slope_along(n) * grid.ds(other, i);
        }
    });
    const float slant = std::abs(common) < along ? common / along : 0.0f;  // a tangent
    const float c = 1.0f / std::hypot(1.0f, slant);
    return along_y ? grid_vector{slant * c, c} : grid_vector{c, slant * c};
}

// Where a string at sea meets the cell at an end of a cross-shore boundary, in it or beside it: the place of
// that end in the string, 0 for none.
int end_beside(const bnd_string& sea, int corner) {
    for (const int j : {1, sea.ncells}) {
        const int i = sea.cells(j);
        if (i == corner) return j;
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) == corner) return j;
    }
    return 0;
}

bool is_beside_given_level(int corner) {
    bool found = false;
    for_each_level_boundary([&](int, const bnd_level& sea) { found |= end_beside(sea, corner) != 0; });
    return found;
}

// By how much the level given at sea is about to rise. Once the equations know the new level, its dummy cells
// have it. Without this the boundary would hold the tide back in the first iteration, and a long step would
// not recover from that.
float coming_rise(const bnd_xshore_rec& side) {
    float rise = 0.0f;
    for_each_level_boundary([&](int, bnd_level& sea) {
        const int j = end_beside(sea, side.cells(1));
        if (j == 0) return;
        const int dummy = grid.cell2cell(sea.faces(j), sea.cells(j));
        rise = imposed_level(sea)(j) - flow.p(dummy) * gravinv;
    });
    return rise;
}

// Drag coefficient times speed.
float friction(int i, float u, float v) {
    const wave_forcing_state& waves = wave_forcing;
    return steer.steer_run_mode <= run_flow
               ? fric.cfrict(i) * std::hypot(u, v)
               : fric_wc_mean_stress(flow.h(i), fric.cfrict(i), fric.zrough(i), u, v, flow.us(i), flow.vs(i),
                                     waves.Worb(i), waves.Worbrep(i), waves.Wper(i), waves.Wang(i));
}

// The current through the boundary in balance with force, friction, mixing along the string and the water's
// inertia, by relaxed sweeps that go on from the last outer iteration. Without the inertia the current of
// deep water would jump when it turns.
void sweep(bnd_xshore_rec& boundary, int sweeps) {
    const bool along_y = runs_along_y(boundary);
    const auto& width = along_y ? grid.cell_dy : grid.cell_dx;
    const auto& before = along_y ? flow.u1 : flow.v1;
    const auto& cells = boundary.cells;
    array1<float>& current = along_y ? boundary.xs_u : boundary.xs_v;
    (along_y ? boundary.xs_v : boundary.xs_u).fill(0.0f);

    const auto mixing = [&](int i, int neighbour) {
        return float(flow.iwet(neighbour)) * 0.5f * (flow.vis(i) + flow.vis(neighbour)) *
               (flow.h(i) + flow.h(neighbour)) / width(i) / (width(i) + width(neighbour));
    };
    const grid_vector up = up_the_beach(boundary);
    for (int pass = 1; pass <= sweeps; ++pass)
        for_each_face(boundary, [&](int j, int i, int, int g) {
            const grid_vector force = bound_drive(i), along_shore = force + -force.dot(up) * up;
            const float inertia = flow.h(i) / timing.dt;
            float drive = (along_y ? along_shore.x : along_shore.y) + inertia * before(i);
            float resistance =
                inertia + (along_y ? friction(i, current(j), flow.v(g)) : friction(i, flow.u(g), current(j)));
            for (int n : {j - 1, j + 1}) {
                if (n < 1 || n > boundary.ncells) continue;
                const float coupling = mixing(i, cells(n));
                drive += coupling * current(n);
                resistance += coupling;
            }
            current(j) = 0.5f * (drive / resistance + current(j)) * float(flow.iwet(i));
        });
}

}  // namespace

// The levels along the boundary are counted from there. The deeper end is at sea where no given level tells.
void start_at_sea(bnd_xshore_rec& boundary) {
    const int first = boundary.cells(1), last = boundary.cells(boundary.ncells);
    const bool level_at_first = is_beside_given_level(first), level_at_last = is_beside_given_level(last);
    if (level_at_first != level_at_last ? level_at_first : grid.zb(first) <= grid.zb(last)) return;
    std::reverse(boundary.cells.begin(), boundary.cells.end());
    std::reverse(boundary.faces.begin(), boundary.faces.end());
}

// Where little water crosses the boundary, the current or level imposed for one direction turns the flow into
// the other: chosen anew in every iteration, the equations would never settle. Inflow is told by the cell's
// velocity, since the face's flux only echoes the imposed one; a trickle below 0.1 mm/s is no outflow.
void choose_xshore_directions(bnd_xshore_rec& boundary) {
    for_each_face(boundary, [&](int j, int i, int k, int) {
        boundary.xs_enters(j) = grid.fnx(k, i) * flow.u(i) + grid.fny(k, i) * flow.v(i) < 0.0f;
        boundary.xs_leaves(j) = flow.flux(k, i) > 1e-4f * grid.ds(k, i) * flow.hk(k, i);
    });
}

void bound_uv_xshore() {
    const int iteration = std::min(timing.flow_iter, 5);
    const int sweeps = 30 - iteration * iteration;
    for (bnd_xshore_rec& boundary : bnd.xshore) sweep(boundary, sweeps);
}

void bound_xshore_reset() {
    for (bnd_xshore_rec& boundary : bnd.xshore)
        for (array1<float>* values : {&boundary.xs_eta, &boundary.xs_u, &boundary.xs_v, &boundary.xs_step})
            values->fill(0.0f);
}

std::optional<grid_vector> up_the_open_beach(const bnd_string& boundary) {
    grid_vector sum;
    for (const bnd_xshore_rec& side : bnd.xshore) {
        // A side may lead from one open edge to another.
        if (!end_beside(boundary, side.cells(1)) && !end_beside(boundary, side.cells(side.ncells))) continue;
        const grid_vector up = up_the_beach(side);
        sum = sum + (sum.dot(up) < 0.0f ? -1.0f : 1.0f) * up;
    }
    const float length = std::hypot(sum.x, sum.y);
    if (length == 0.0f) return {};
    return 1.0f / length * sum;
}

// The set-up along the string, from the level of its first cell, and on to the dummy cells behind it.
void bound_xshore_wse() {
    for (bnd_xshore_rec& boundary : bnd.xshore) {
        const grid_vector up = up_the_beach(boundary);
        const auto way = [](int from, int to) {
            return grid_vector{grid.xrel(to) - grid.xrel(from), grid.yrel(to) - grid.yrel(from)};
        };
        const auto& cells = boundary.cells;
        auto& level = boundary.xs_eta;
        level(1) = flow.p(cells(1)) * gravinv + coming_rise(boundary);
        for (int j = 2; j <= boundary.ncells; ++j)
            level(j) = level(j - 1) + setup_over(way(cells(j - 1), cells(j)), cells(j - 1), cells(j), up);
        for_each_face(boundary, [&](int j, int i, int, int g) {
            boundary.xs_step(j) = setup_over(way(i, g), i, i, up);
            level(j) += boundary.xs_step(j);
        });
    }
}

}  // namespace kor
