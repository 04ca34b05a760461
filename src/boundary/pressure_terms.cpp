// What the boundaries add to the equation of the pressure correction that the flow step has assembled: given
// water levels, closed faces where the flux is given, and a level for dry cells.
//
// A level behind an open face is a known value of the equation: the coupling a to the dummy cell becomes a
// source a * value and a sink a.
#include <algorithm>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "state/flow_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

// The corrected level of a dry cell is the mean of its wet neighbours, or, without any, that of all its
// active neighbours by distance. Water that a crest holds back does not count, and where some is high enough
// to flood the cell, only that counts: a bank is overtopped from its higher side.
void write_dry_cell(int i) {
    const int faces = grid.ncface(i);
    const float flooding = gravity * (grid.zb(i) + flow.drying_depth);
    bool beside_water = false, is_reached = false;
    for (int k = 1; k <= faces; ++k) {
        const int n = grid.cell2cell(k, i);
        if (n > grid.ncells || flow.iwet(n) == 0 || struct_holds_back(k, i)) continue;
        beside_water = true;
        if (flow.p(n) > flooding) is_reached = true;
    }

    float sum = 0.0f, source = 0.0f;
    for (int k = 1; k <= faces; ++k) {
        const int n = grid.cell2cell(k, i);
        float weight = beside_water ? float(flow.iwet(n)) : n <= grid.ncells ? grid.dsxy(k, i) : 0.0f;
        if (struct_holds_back(k, i) || (is_reached && flow.p(n) <= flooding)) weight = 0.0f;
        flow.acoef(k, i) = weight;
        sum += weight;
        source += weight * (flow.p(n) - flow.p(i));
    }
    flow.su(i) = source;
    // Means of neighbours alone fix no level where land or a weir parts a dry basin from all water: it would
    // run away. Cells away from water hold on to their own a little, which leads to the same levels.
    constexpr float hold = 1e-3f;
    flow.sp(i) = sum > 0.0f ? (beside_water ? 0.0f : -hold * sum) : -1.0f;
}

// Where the whole model is dry, the means of neighbours would raise the lowest land's level and flood it.
void keep_level(int i) {
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) flow.acoef(k, i) = 0.0f;
    flow.su(i) = 0.0f;
    flow.sp(i) = -1.0f;
}

// The value behind a face becomes known, with the coefficient a.
void impose(int i, float value, float a) {
    flow.su(i) += value * a;
    flow.sp(i) -= a;
}

// A given level that stands a drying depth above the bed of a dry cell floods it as a wet neighbour would,
// and then counts alone: a sea that has left its boundary would never come back.
void flood_from_outside(int i, int k, float level) {
    if (flow.iwet(i) != 0 || level <= grid.zb(i) + flow.drying_depth) return;
    for (int other = 1, faces = grid.ncface(i); other <= faces; ++other) flow.acoef(other, i) = 0.0f;
    flow.acoef(k, i) = 1.0f;
    flow.su(i) = flow.p(grid.cell2cell(k, i)) - flow.p(i);
    flow.sp(i) = 0.0f;
}

// Over the edge of its bed water falls at the critical depth, two thirds of that before it, m.
float level_of_free_fall(int i) {
    const float zb = grid.zb(i);
    return zb + 2.0f / 3.0f * (flow.p(i) * gravinv - zb);
}

void close_faces(const bnd_string& boundary) {
    for_each_face(boundary, [](int, int i, int k, int) { flow.acoef(k, i) = 0.0f; });
}

// The coupling through the other side of the cell, which may have more than one face.
float opposite_coefficient(int i, int k) {
    float sum = 0.0f;
    for (int other = 1; other <= grid.ncface(i); ++other)
        if (grid.face_dir(other, i) == opposite_face[grid.face_dir(k, i)]) sum += flow.acoef(other, i);
    return sum;
}

// The level acts where water leaves, with the weight of the cell's other side.
void apply_level(const bnd_xshore_rec& boundary) {
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        if (boundary.xs_leaves(j)) {
            flow.pp(g) = gravity * boundary.xs_eta(j) - flow.p(g);
            impose(i, flow.pp(g), opposite_coefficient(i, k));
        }
        flow.acoef(k, i) = 0.0f;
    });
}
void apply_level(const bnd_flux_rec& boundary) { close_faces(boundary); }
void apply_level(bnd_level& boundary) { bound_pp_wse(boundary, imposed_level(boundary)); }

}  // namespace

void bound_pp_wse(const bnd_string& boundary, const array1<float>& wse) {
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        flood_from_outside(i, k, wse(j));
        flow.pp(g) = gravity * std::max(wse(j), level_of_free_fall(i)) - flow.p(g);
        impose(i, flow.pp(g), flow.acoef(k, i));
        flow.acoef(k, i) = 0.0f;
    });
}

void bound_pp() {
    const bool any_water =
        std::find(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 1) != flow.iwet.begin() + grid.ncells;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) == 0) any_water ? write_dry_cell(i) : keep_level(i);
    bound_xshore_wse();
    for_each_boundary([](int, auto& boundary) { apply_level(boundary); });
    struct_bound_pp();
}

void bound_p_wse(const bnd_string& boundary, const array1<float>& wse) {
    for_each_face(boundary, [&](int j, int i, int k, int g) {
        flow.p(g) = gravity * wse(j);
        flow.h(g) = wse(j) - grid.zb(g);
        impose(i, flow.p(g), flow.acoef(k, i));
        flow.acoef(k, i) = 0.0f;
    });
}

void bound_p() {
    for (const bnd_flux_rec& boundary : bnd.flux) close_faces(boundary);
    for_each_level_boundary([](int, bnd_level& boundary) { bound_p_wse(boundary, imposed_level(boundary)); });
}

}  // namespace kor
