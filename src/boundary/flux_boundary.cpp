// Flux boundaries: how a discharge spreads over the faces of its boundary, and what then flows through them.
#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "state/flow_state.h"
#include "state/fric_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

// Outward through face k of cell i with the velocity in the dummy cell g behind it, m3/s.
float discharge_out(int i, int k, int g) {
    return grid.ds(k, i) * flow.hk(k, i) * (grid.fnx(k, i) * flow.u(g) + grid.fny(k, i) * flow.v(g));
}

void set_flux(int i, int k, int g, float out) {
    flow.flux(k, i) = out;
    flow.flux(grid.cell_from_cell(k, i), g) = -out;
}

float both_wet(int i, int g) { return float(flow.iwet(i) * flow.iwet(g)); }

// The mean over the water at the boundary, m
float mean_level(const bnd_string& boundary) {
    double area = 0.0, sum = 0.0;
    for_each_face(boundary, [&](int, int i, int k, int g) {
        const double wet_area = both_wet(i, g) * grid.ds(k, i) * flow.hk(k, i);
        area += wet_area;
        sum += wet_area * flow.pk(k, i) * gravinv;
    });
    return area > 0.0 ? float(sum / area) : 0.0f;
}

// The velocities take the inflow direction, and the discharge of each face grows with its conveyance; then
// all are scaled until the faces together carry the discharge.
//
// On a mesh a face that draws more water stands higher. Sharing by its own depth it would draw still more,
// until a fast river came in through a few faces: there the depths that share are those below one level.
void distribute(const bnd_flux_rec& boundary) {
    const float angle = *boundary.inflow_dir * radians_per_degree;
    const float c = std::cos(angle), s = std::sin(angle);
    const bool mesh = grid.grid_type == grid_mesh;
    const float level = mesh ? mean_level(boundary) : 0.0f;
    double unscaled = 0.0, straight_through = 0.0;
    for_each_face(boundary, [&](int, int i, int k, int g) {
        const float hk = flow.hk(k, i);
        const float depth = mesh ? std::max(level - grid.zbk(k, i), flow.min_depth) : hk;
        const float conveyance = std::pow(depth, boundary.conveyance) * (depth / hk) * both_wet(i, g) /
                                 std::max(fric.cmann(i), 1e-5f);
        flow.u(g) = conveyance * c;
        flow.v(g) = conveyance * s;
        unscaled += discharge_out(i, k, g);
        straight_through += grid.ds(k, i) * hk * conveyance;
    });

    // A direction along the boundary crosses it by rounding only, and would need velocities without bound.
    const bool crosses = std::abs(unscaled) > 1e-4 * straight_through;
    const float scale = crosses ? float(boundary.q_now / std::max(std::abs(unscaled), 1e-6)) : 0.0f;
    for_each_face(boundary, [&](int, int i, int k, int g) {
        flow.u(g) *= scale;
        flow.v(g) *= scale;
        set_flux(i, k, g, both_wet(i, g) * discharge_out(i, k, g));
    });
}

}  // namespace

void check_discharge(const bnd_flux_rec& boundary) {
    double inflow = 0.0;
    for_each_face(boundary, [&](int, int i, int k, int) { inflow -= flow.flux(k, i); });
    if (!(std::abs(inflow - boundary.q_now) > 0.001 * std::abs(boundary.q_now))) return;
    diag_print_warning("Problem distributing flow at flux boundary",
                       "  Flux Boundary:   " + free_form(boundary.bid),
                       "  Specified Flux:  " + free_form(boundary.q_now) + " m^3/s",
                       "  Calculated Flux: " + free_form(float(inflow)) + " m^3/s");
}

void flux_bnd_distrib() {
    for (const bnd_flux_rec& boundary : bnd.flux) distribute(boundary);
}

void flux_bnd_faces(const bnd_string& boundary) {
    for_each_face(boundary, [](int, int i, int k, int g) {
        set_flux(i, k, g, float(flow.iwet(i)) * discharge_out(i, k, g));
    });
}

void flux_bnd_update() {
    for (const bnd_flux_rec& boundary : bnd.flux) flux_bnd_faces(boundary);
    for (const bnd_xshore_rec& boundary : bnd.xshore) flux_bnd_faces(boundary);
    struct_flux();
}

}  // namespace kor
