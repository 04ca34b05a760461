// The pressure correction: the equation for the correction pp that balances the face fluxes in every cell,
// and the velocities, levels and fluxes that follow from its solution.
//
// A correction pp changes the velocity of a cell by -dcoef h grad(pp) / (1 - anbsum): the neighbours' changes
// count as equal to its own.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/gradients/mesh_surface.h"
#include "solvers/solver_def.h"
#include "state/overfalls.h"
#include "structures/structures.h"

namespace kor {

namespace {

// How each velocity follows a pressure gradient, and what it would be without one.
void find_pseudo_velocities() {
    const float relax = solver.relax[eq_u];
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        float sum = 0.0f;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) sum += flow.acoef(k, i);
        const bool wet = flow.iwet(i) != 0;
        const float factor = wet ? relax / std::max(sum - flow.sp(i), 1e-6f) : 0.0f;
        const float d = grid.areap(i) * factor, dh = d * flow.h(i);
        flow.dcoef(i) = d;
        flow.anbsum(i) = sum * factor;
        flow.uhat(i) = wet ? flow.u(i) + dh * flow.dpx(i) : 0.0f;
        flow.vhat(i) = wet ? flow.v(i) + dh * flow.dpy(i) : 0.0f;
    }
}

// What the correction's gradient adds to its difference across a face between cells of different size.
float skewness_of_correction(int k, int i) { return skewness(k, i, flow.dppx, flow.dppy); }

// What the last correction's gradient lets through the skewed faces of a cell; a fifth of that correction is
// where the next solution starts.
float skewness_source(int i) {
    float sum = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (flow.iwet(i) != 0 && flow.iwet(grid.cell2cell(k, i)) != 0)
            sum += flow.acoef(k, i) * skewness_of_correction(k, i);
    return 0.2f * sum;
}

bool is_fast(int k, int i) {
    constexpr float slow = 0.1f;  // square of the Froude number
    const float hk = flow.hk(k, i), section = grid.ds(k, i) * hk, flux = flow.flux(k, i);
    return flux * flux > slow * gravity * hk * section * section;
}

// Fast water brings more where it is deeper above the face, whatever the slope: how its discharge answers a
// correction there, m3/s per m2/s2. Without this the corrections of a long river would overshoot, and only
// short steps would converge. Water slower than a third of its waves does without. Overfalls and structures
// have answers of their own; the fluxes of a mesh do not come from the depth at the face.
float answer_to_depth(int k, int i) {
    if (!is_fast(k, i) || grid.ncells_mesh > 0) return 0.0f;
    if (grid.cell2cell(k, i) > grid.ncells || is_overfall(k, i) || struct_parts_water(k, i)) return 0.0f;
    return std::abs(flow.flux(k, i)) / flow.hk(k, i) * gravinv;
}

void couple_fast_water(int i) {
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
        const float answer = answer_to_depth(k, i);
        if (flow.flux(k, i) > 0.0f) {
            flow.sp(i) -= answer;
        } else {
            flow.acoef(k, i) += answer;
            flow.sp(i) += answer;
        }
    }
}

// The source is what a cell's inflow exceeds the rise of its level by, m3/s. The sink weighs the
// correction as the source weighs the level: with less, every correction of a shallow cell would overshoot.
void find_imbalance() {
    const auto write = [c1 = new_level_weight()](int i) {
        float outflow = 0.0f;
        bool any_fast = false;
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
            outflow += flow.flux(k, i);
            any_fast |= is_fast(k, i);
        }
        flow.sp(i) = c1 * flow.spp_st(i);
        flow.su(i) = (c1 * flow.p(i) - flow.sup_st(i)) * flow.spp_st(i) - outflow;
        if (any_fast) couple_fast_water(i);
    };
#pragma omp parallel
    for_plain_and_skewed_cells(write, [write](int i) {
        const float source = skewness_source(i);  // before fast water changes the coefficients
        write(i);
        flow.su(i) += source;
    });
}

}  // namespace

void coefsourcesink_pp() {
    find_pseudo_velocities();
    if (!timing.skewness_correction)
        flow_imp_flux_noskew();
    else if (grid.ncells_mesh > 0)
        flow_imp_flux_mesh();
    else
        flow_imp_flux_skew();
    flux_bnd_update();
    set_overfall_fluxes();
    find_imbalance();
    couple_overfalls();
}

namespace {

// No correction acts across a face whose flux is given. Where water leaves through a cross-shore boundary,
// its level is given instead.
void close_given_faces() {
    const auto close = [](int, int i, int, int dummy) { flow.pp(dummy) = flow.pp(i); };
    for_each_face(bnd.wall_bnd, close);
    for (const auto& boundary : bnd.flux) for_each_face(boundary, close);
    for (const auto& boundary : bnd.xshore)
        for_each_face(boundary, [&](int j, int i, int k, int dummy) {
            if (!boundary.xs_leaves(j)) close(j, i, k, dummy);
        });
}

void correct_velocity(int i) {
    const float c = flow.h(i) * flow.dcoef(i) / own_share(flow.anbsum(i));
    flow.u(i) -= c * flow.dppx(i);
    flow.v(i) -= c * flow.dppy(i);
}

}  // namespace

void copy_levels_to_dummy_cells() {
    for_each_face(bnd.wall_bnd, [](int, int i, int, int dummy) { flow.p(dummy) = flow.p(i); });
    const auto copy = [](int, int i, int, int dummy) {
        flow.p(dummy) = flow.p(i);
        flow.h(dummy) = depth_from_level(dummy);
    };
    for (const auto& boundary : bnd.flux) for_each_face(boundary, copy);
    for (const auto& boundary : bnd.xshore)
        for_each_face(boundary, [&](int j, int i, int, int dummy) {
            if (boundary.xs_leaves(j)) return;
            flow.p(dummy) = flow.p(i) + gravity * boundary.xs_step(j);
            flow.h(dummy) = depth_from_level(dummy);
        });
}

void pvfc() {
    close_given_faces();
    correct_overfalls();
    if (grid.ncells_mesh > 0)
        mesh_surface_gradient(flow.pp, flow.dppx, flow.dppy);
    else
        der_grad_eval(der_stencil_wet, der.der_limiter, flow.pp, flow.dppx, flow.dppy);

    const auto with_difference = [](auto difference) {
        return [difference](int i) {
            if (flow.iwet(i) == 0) return;
            correct_velocity(i);
            for_owned_faces(i, [difference](const flow_face& f) {
                if (flow.iwet(f.n) == 0) return;
                // The equation gives up its coefficients towards known levels; the dummy cells keep them. The
                // cell below fast water holds the answer to the depth above in its coefficient.
                const float flux = flow.flux(f.k, f.i), fast = answer_to_depth(f.k, f.i);
                const bool fast_inflow = fast > 0.0f && flux < 0.0f;
                const float a =
                    f.n > grid.ncells || fast_inflow ? flow.acoef(f.b, f.n) : flow.acoef(f.k, f.i);
                f.set_flux(flux - a * difference(f) + fast * (fast_inflow ? -flow.pp(f.n) : flow.pp(f.i)));
            });
        };
    };
    const auto plain = [](const flow_face& f) { return flow.pp(f.n) - flow.pp(f.i); };
    const auto skewed = [plain](const flow_face& f) {
        return plain(f) + (f.n <= grid.ncells ? skewness_of_correction(f.k, f.i) : 0.0f);
    };
#pragma omp parallel
    {
        for_plain_and_skewed_cells(with_difference(plain), with_difference(skewed));
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_total; ++i) {
            flow.p(i) += solver.relax[8] * flow.pp(i);
            flow.pp(i) *= timing.pres_cor_fac;
            flow.h(i) = depth_from_level(i);
        }
    }
    copy_levels_to_dummy_cells();
}

}  // namespace kor
