// Wetting and drying: decides which cells take part in the flow equations.
//
// The depth decides first. Cells that cannot carry flow are then dried as well: isolated ones, strips of one
// or two cells, and ponds without a connection to an open boundary or a structure. Cells that have just
// become wet take their velocity from their neighbours.
#include <algorithm>
#include <vector>

#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "structures/structures.h"

namespace kor {

namespace {

void find_depths() {
    const float drying_depth = flow.drying_depth, min_depth = flow.min_depth;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells_total; ++i) {
        const float depth = flow.p(i) * gravinv - grid.zb(i);
        if (depth >= drying_depth) {
            flow.h(i) = depth;
            flow.iwet(i) = 1;
        } else {
            flow.h(i) = std::max(depth, min_depth);
            flow.iwet(i) = 0;
        }
    }
}

void close_walls() {
    for_each_face(bnd.wall_bnd, [](int, int, int, int dummy) { flow.iwet(dummy) = 0; });
}

int wet_neighbours(int i) {
    int wet = 0;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) wet += flow.iwet(grid.cell2cell(k, i));
    return wet;
}

// ---- Cells that cannot carry flow

// A cell without wet neighbours is no wet cell's neighbour, so one pass is enough.
void dry_isolated_cells() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) == 1 && wet_neighbours(i) == 0 && !struct_joins(i)) flow.iwet(i) = 0;
}

int wet_on_side(int i, int side) {
    int wet = 0;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (grid.face_dir(k, i) == side) wet += flow.iwet(grid.cell2cell(k, i));
    return wet;
}

// Two cells away on that side.
int wet_behind_side(int i, int side) {
    int wet = 0;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (grid.face_dir(k, i) == side) wet += wet_on_side(grid.cell2cell(k, i), side);
    return wet;
}

bool lies_in_shallow_strip(int i) {
    const int wet = wet_neighbours(i);
    if (wet == 0) return !struct_joins(i);
    if (wet == grid.ncface(i) || struct_leads_on(i)) return false;
    if (wet == 1) return true;
    if (lies_on_steep_slope(i)) return false;  // a thin sheet carries much there

    // A dry strip has no water of its own with which it could ever grow deep enough.
    const float h = std::max(flow.h(i), flow.flood_depth(i));
    if (h < flow.drying_depth_one_cell) {
        const bool one_wide_y = wet_on_side(i, side_north) + wet_on_side(i, side_south) == 0;
        const bool one_wide_x = wet_on_side(i, side_east) + wet_on_side(i, side_west) == 0;
        if (one_wide_x || one_wide_y) return true;
    }
    if (h < flow.drying_depth_two_cell) {
        // Dry on one side, and dry again behind the neighbour on the other. The south side needs no test of
        // its own: once the northern row of a strip has dried, the other one is one cell wide.
        for (const int side : {side_north, side_east, side_west})
            if (wet_on_side(i, side) + wet_behind_side(i, opposite_face[side]) == 0) return true;
    }
    return false;
}

// Each cell sees at once what has become of the cells before it.
void dry_narrow_strips() {
    for (bool changed = true; changed;) {
        changed = false;
        for (int i = 1; i <= grid.ncells; ++i) {
            if (flow.iwet(i) != 1 || !lies_in_shallow_strip(i)) continue;
            flow.iwet(i) = 0;
            changed = true;
        }
    }
}

// A river enters at cells that could not carry a flow otherwise, while no other cell of its string is wet: or
// none of it would come in.
void reopen_rivers() {
    for (const bnd_flux_rec& river : bnd.flux) {
        bool is_closed = river.q_now > 0.0f;
        for_each_face(river, [&](int, int i, int, int) { is_closed = is_closed && flow.iwet(i) == 0; });
        if (!is_closed) continue;
        for_each_face(river, [](int, int i, int, int) {
            flow.iwet(i) = flow.p(i) * gravinv - grid.zb(i) >= flow.drying_depth;
        });
    }
}

// Kept between calls, so that a time step allocates nothing.
std::vector<int> new_cells;
std::vector<float> new_u, new_v, new_vis;

void make_room() {
    new_cells.reserve(grid.ncells_total);
    for (auto* values : {&new_u, &new_v, &new_vis}) values->reserve(grid.ncells_total);
}

// ---- What follows from the flags

void close_dry_face(const flow_face& f) {
    if (f.is_wet()) return;
    f.set(flow.flux, 0.0f);
    f.set(flow.visk, 0.0f);
}

void start_or_close_turned_face(const flow_face& f) {
    const bool was_wet = flow.iwet1(f.i) != 0 && flow.iwet1(f.n) != 0;
    if (f.is_wet() == was_wet) return;
    if (was_wet) return close_dry_face(f);
    f.set_flux(f.convected_flux());
    f.set(flow.visk, f.linear(flow.vis));
}

// Marks narrow cells and, in the same pass, visits the faces. Returns the number of new wet cells.
template <class UpdateFace>
int update_cells(UpdateFace update_face) {
    int new_wet = 0;
#pragma omp parallel for schedule(static) reduction(+ : new_wet)
    for (int i = 1; i <= grid.ncells; ++i) {
        const bool wet = flow.iwet(i) == 1;
        if (grid.ncells_mesh == 0) flow.inarrow(i) = wet && grid.ncface(i) - wet_neighbours(i) >= 2;
        if (wet && flow.iwet1(i) == 0) ++new_wet;
        for_owned_faces(i, update_face);
    }
    return new_wet;
}

// Five passes, so that the values reach a few cells into a flooded area. Every pass reads what the one before
// has left.
void start_new_cells(int count) {
    new_cells.clear();
    for (int i = 1; i <= grid.ncells && int(new_cells.size()) < count; ++i)
        if (flow.iwet(i) == 1 && flow.iwet1(i) == 0) new_cells.push_back(i);
    for (auto* values : {&new_u, &new_v, &new_vis}) values->resize(new_cells.size());

    for (int pass = 1; pass <= 5; ++pass) {
#pragma omp parallel for schedule(static)
        for (int m = 0; m < count; ++m) {
            const int i = new_cells[m];
            float u = 0.0f, v = 0.0f, vis = 0.0f;
            for (int k = 1; k <= grid.ncface(i); ++k) {
                const int n = grid.cell2cell(k, i);
                u += flow.u(n);
                v += flow.v(n);
                vis += flow.vis(n);
            }
            const float wet = float(wet_neighbours(i)) + 1e-15f;
            new_u[m] = u / wet / 1.25f;
            new_v[m] = v / wet / 1.25f;
            new_vis[m] = vis / wet;
        }
        for (int m = 0; m < count; ++m) {
            flow.u(new_cells[m]) = new_u[m];
            flow.v(new_cells[m]) = new_v[m];
            flow.vis(new_cells[m]) = new_vis[m];
        }
    }
}

// All that follows once the depths and the boundaries have set the flags.
template <class UpdateFace>
void settle_wet_cells(UpdateFace update_face) {
    make_room();
    struct_gate_state();
    if (flow.narrow_channels)
        dry_isolated_cells();
    else
        dry_narrow_strips();
    reopen_rivers();
    settle_water_bodies();
    if (const int count = update_cells(update_face)) start_new_cells(count);
    if (flow.turbulence_model == turbulence_mixing_length) distance2wall(flow.dwall);
}

}  // namespace

void flow_wetdry() {
    find_depths();
    close_walls();
    settle_wet_cells([](const flow_face& f) { close_dry_face(f); });
}

void flow_wetdry0() {
    find_depths();
    close_walls();
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [](int, int i, int, int dummy) { flow.iwet(dummy) = flow.iwet(i); });
    settle_wet_cells([](const flow_face&) {});  // the faces wait for the velocities of the new cells
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) for_owned_faces(i, start_or_close_turned_face);
}

}  // namespace kor
