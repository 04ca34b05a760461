// The fields that follow from velocities and levels: gradients, face values and face fluxes.
#include <algorithm>
#include <cmath>
#include <tuple>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/gradients/mesh_surface.h"
#include "state/overfalls.h"
#include "structures/structures.h"

namespace kor {

namespace {

// Water that runs through a face faster than its waves knows nothing of the level ahead, so it has its own
// depth there. With the mean of both levels, the deep water behind a hydraulic jump would fill the face and
// empty the cell before it. Froude numbers from 1 to 1.5 lead over, as a sudden change repeats steps.
// Direction and speed are those of the step's start, so that the iterations settle. The fluxes of a mesh do
// not come from this depth.
void carry_depth_of_fast_water(int i) {
    const float u = flow.u1(i), v = flow.v1(i);
    const float waves = std::sqrt(gravity * std::max(flow.h1(i), flow.min_depth));
    if (flow.iwet(i) == 0 || u * u + v * v <= waves * waves) return;
    const float own_depth = depth_from_level(i);
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        const int n = grid.cell2cell(k, i);
        if (n > grid.ncells || flow.iwet(n) == 0) continue;
        const float nx = grid.fnx(k, i), ny = grid.fny(k, i), speed = nx * u + ny * v;
        if (speed <= -nx * flow.u1(n) - ny * flow.v1(n)) continue;  // the water comes from there
        const float hk = flow.hk(k, i), share = std::clamp(2.0f * (speed / waves - 1.0f), 0.0f, 1.0f);
        flow.hk(k, i) = flow.hk(grid.cell_from_cell(k, i), n) = hk + share * std::min(own_depth - hk, 0.0f);
    }
}

// Face depths and the pressure gradient
void use_face_pressures() {
#pragma omp parallel
    {
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
                flow.hk(k, i) = std::max(flow.min_depth, flow.pk(k, i) * gravinv - grid.zbk(k, i));
            std::tie(flow.dpx(i), flow.dpy(i)) = der_grad_from_faces(i, flow.p, flow.pk);
        }
        if (grid.ncells_mesh == 0) {
#pragma omp for schedule(static)
            for (int i = 1; i <= grid.ncells; ++i) carry_depth_of_fast_water(i);
        }
    }
}

// Of a rectangular cell; the level on the side opposite face k. Where it jumps there, the cell's own counts.
float level_on_other_side(int k, int i) {
    float width = 0.0f, sum = 0.0f;
    for (int other = 1, faces = grid.ncface(i); other <= faces; ++other) {
        if (grid.face_dir(other, i) != opposite_face[grid.face_dir(k, i)]) continue;
        width += grid.ds(other, i);
        const bool jumps = is_overfall(other, i) || struct_parts_water(other, i);
        sum += grid.ds(other, i) * (jumps ? flow.p(i) : flow.pk(other, i));
    }
    return sum / width;
}

// A given discharge has no level to offer, so its faces have the cell's own. With that alone the cell would
// feel half of the river's slope: the slope goes on to them.
void extend_slopes_to_discharges() {
    for (const bnd_flux_rec& boundary : bnd.flux)
        for_each_face(boundary, [](int, int i, int k, int) {
            const float rise = flow.p(i) - level_on_other_side(k, i);
            flow.dpx(i) += rise * grid.dsx(k, i) / grid.areap(i);
            flow.dpy(i) += rise * grid.dsy(k, i) / grid.areap(i);
        });
}

void find_velocity_gradients() {
    der_gradvec_eval(der_stencil_wet, der.der_limiter, flow.u, flow.v, flow.dux, flow.duy, flow.dvx,
                     flow.dvy);
}

}  // namespace

void flow_grad_interp() {
    find_velocity_gradients();
    if (grid.ncells_mesh > 0) {
        mesh_surface_on_faces(flow.p, flow.pk);
    } else {
        if (der.der_limiter > 0) der_limit(flow.p, der.der_limiter, flow.dpx, flow.dpy);
        interp_scal_cell2face(flow.p, face_from_wet, flow.pk, flow.dpx, flow.dpy);
    }
    use_face_pressures();
    if (grid.ncells_mesh == 0) extend_slopes_to_discharges();
}

void flow_grad_restart() {
    find_velocity_gradients();
    interp_scal_cell2face(flow.p, face_from_wet, flow.pk);
    use_face_pressures();
}

void flow_convflux() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        for_owned_faces(i, [](const flow_face& f) { f.set_flux(f.is_wet() ? f.convected_flux() : 0.0f); });
    flux_bnd_update();
}

}  // namespace kor
