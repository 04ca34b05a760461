// The fields that follow from velocities and levels: gradients, face values and face fluxes.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "numerics/gradients/derivatives.h"

namespace kor {

namespace {

// Dry neighbours say nothing of the slope of the water, and neither does a dummy cell that repeats the level
// of cell i, as behind a given discharge.
bool shows_slope(int i, int n) { return flow.iwet(n) != 0 && (n <= grid.ncells || flow.p(n) != flow.p(i)); }

// On a mesh the level on a face towards such a neighbour is carried there with the cell's last gradient,
// which the sum over the faces then only gives back: a triangle between two walls would keep a slope, and a
// current, that the water no longer has. Such a cell takes the slope of the plane that fits the levels of the
// others best. What neighbours on one line leave open, the slope across that line, is taken as 0.
void find_shore_gradient(int i) {
    float xx = 0.0f, xy = 0.0f, yy = 0.0f, cx = 0.0f, cy = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        const int n = grid.cell2cell(k, i);
        if (!shows_slope(i, n)) continue;
        const float x = grid.xrel(n) - grid.xrel(i), y = grid.yrel(n) - grid.yrel(i);
        const float weight = 1.0f / (x * x + y * y), rise = flow.p(n) - flow.p(i);
        xx += weight * x * x;
        xy += weight * x * y;
        yy += weight * y * y;
        cx += weight * x * rise;
        cy += weight * y * rise;
    }
    const float det = xx * yy - xy * xy, trace = xx + yy;
    const bool on_one_line = !(det > 0.02f * trace * trace);
    flow.dpx(i) = on_one_line ? cx / std::max(trace, 1e-6f) : (yy * cx - xy * cy) / det;
    flow.dpy(i) = on_one_line ? cy / std::max(trace, 1e-6f) : (xx * cy - xy * cx) / det;
}

bool lies_on_shore(int i) {
    if (flow.iwet(i) == 0) return false;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (!shows_slope(i, grid.cell2cell(k, i))) return true;
    return false;
}

// Face depths, and the pressure gradient by the Green-Gauss rule. The cell's own value is taken off first:
// its part of the sum is zero but for rounding, which would push still water.
void use_face_pressures() {
    const bool skewed_shore = grid.ncells_mesh > 0 && timing.skewness_correction;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const float p = flow.p(i);
        float dpx = 0.0f, dpy = 0.0f;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            const float pk = flow.pk(k, i);
            flow.hk(k, i) = std::max(flow.min_depth, pk * gravinv - grid.zbk(k, i));
            dpx += grid.dsx(k, i) * (pk - p);
            dpy += grid.dsy(k, i) * (pk - p);
        }
        flow.dpx(i) = dpx / grid.areap(i);
        flow.dpy(i) = dpy / grid.areap(i);
        if (skewed_shore && lies_on_shore(i)) find_shore_gradient(i);
    }
}

void find_velocity_gradients() {
    der_gradvec_eval(der_stencil_wet, der.der_limiter, flow.u, flow.v, flow.dux, flow.duy, flow.dvx,
                     flow.dvy);
}

}  // namespace

void flow_grad_interp() {
    find_velocity_gradients();
    if (der.der_limiter > 0) der_limit(flow.p, der.der_limiter, flow.dpx, flow.dpy);
    interp_scal_cell2face(flow.p, face_from_wet, flow.pk, flow.dpx, flow.dpy);
    use_face_pressures();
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
