// The pressure correction: the volume that flows through the faces with the velocities just solved, the
// equation for the pressure correction pp that balances it in every cell, and the velocities, levels and
// fluxes that follow from its solution.
//
// A correction pp changes the velocity of a cell by -dcoef h grad(pp) / (1 - anbsum): the neighbours' changes
// count as equal to its own.
#include <algorithm>
#include <vector>

#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "flow/faces.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "numerics/derivatives.h"
#include "solvers/solver_def.h"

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

float room(float anbsum) { return std::max(1.0f - anbsum, 1e-6f); }

// The flux through a face per difference of the pressure correction, negative.
void set_correction_coefficient(const flow_face& f) {
    if (!f.is_wet()) return f.set(flow.acoef, 0.0f);
    const float hk = flow.hk(f.k, f.i);
    f.set(flow.acoef, hk * hk * grid.dsxy(f.k, f.i) * f.mean(flow.dcoef) / room(f.mean(flow.anbsum)));
}

// The flux of the pseudo-velocity uhat, vhat under a difference of the pressure variable.
float face_flux(const flow_face& f, float uhat, float vhat, float d, float difference) {
    const float hk = flow.hk(f.k, f.i);
    const float normal_velocity = uhat * grid.fnx(f.k, f.i) + vhat * grid.fny(f.k, f.i);
    return grid.ds(f.k, f.i) * hk * normal_velocity - grid.dsxy(f.k, f.i) * hk * hk * d * difference;
}

float plain_flux(const flow_face& f) {
    return face_flux(f, f.mean(flow.uhat), f.mean(flow.vhat), f.mean(flow.dcoef), flow.p(f.n) - flow.p(f.i));
}

// The same with the values of both cells carried to the normal through the middle of the face.
float skewed_flux(const flow_face& f) {
    const flow_state& s = flow;
    if (f.n > grid.ncells) {
        const float depths = grid.ncells_mesh > 0 ? s.h(f.i) / s.hk(f.k, f.i) : 1.0f;
        return face_flux(f, s.uhat(f.i), s.vhat(f.i), s.dcoef(f.i) * depths, s.p(f.n) - s.p(f.i));
    }
    const auto mean = [&](const auto& phi, const auto& dx, const auto& dy) {
        const float w = f.weight();
        return f.mean(phi) + (1.0f - w) * step_to_middle(f.k, f.i, dx, dy) +
               w * step_to_middle(f.b, f.n, dx, dy);
    };
    const float uhat = mean(s.uhat, s.duhatx, s.duhaty), vhat = mean(s.vhat, s.dvhatx, s.dvhaty);
    const float d = grid.ncells_mesh > 0 ? f.mean(s.dcoef) : mean(s.dcoef, s.ddcoefx, s.ddcoefy);
    const float difference = s.p(f.n) - s.p(f.i) + skewness(f.k, f.i, s.dpx, s.dpy);
    return face_flux(f, uhat, vhat, d, difference);
}

void find_fluxes_and_coefficients() {
    if (timing.skewness_correction) {
        der_gradvec_eval(der_stencil_wet, der.der_limiter, flow.uhat, flow.vhat, flow.duhatx, flow.duhaty,
                         flow.dvhatx, flow.dvhaty);
        der_grad_eval(der_stencil_wet, der.der_limiter, flow.dcoef, flow.ddcoefx, flow.ddcoefy);
    }
    const auto with_flux = [](auto flux) {
        return [flux](int i) {
            for_owned_faces(i, [flux](const flow_face& f) {
                set_correction_coefficient(f);
                f.set_flux(f.is_wet() ? flux(f) : 0.0f);
            });
        };
    };
    // Lambdas, so that the loops are compiled for each of the two.
    const auto plain = with_flux([](const flow_face& f) { return plain_flux(f); });
    const auto skewed = with_flux([](const flow_face& f) { return skewed_flux(f); });
#pragma omp parallel
    for_plain_and_skewed_cells(plain, skewed);
}

// What the last correction's gradient lets through the skewed faces of a cell; a fifth of that correction is
// where the next solution starts.
float skewness_source(int i) {
    float sum = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        if (flow.iwet(i) != 0 && flow.iwet(grid.cell2cell(k, i)) != 0)
            sum += flow.acoef(k, i) * skewness(k, i, flow.dppx, flow.dppy);
    return 0.2f * sum;
}

// Of the new level in the time derivative
float level_weight() { return timing.temporal_scheme == 1 ? 1.0f : timing.tl_c1; }

// What a cell's inflow exceeds the rise of its level by, m3/s
float missing_volume(int i, float c1) {
    float outflow = 0.0f;
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) outflow += flow.flux(k, i);
    return (c1 * flow.p(i) - flow.sup_st(i)) * flow.spp_st(i) - outflow;
}

void find_imbalance() {
    const auto write = [c1 = level_weight()](int i) {
        flow.sp(i) = flow.spp_st(i);
        flow.su(i) = missing_volume(i, c1);
    };
#pragma omp parallel
    for_plain_and_skewed_cells(write, [write](int i) {
        write(i);
        flow.su(i) += skewness_source(i);
    });
}

}  // namespace

void coefsourcesink_pp() {
    find_pseudo_velocities();
    find_fluxes_and_coefficients();
    flux_bnd_update();
    find_imbalance();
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
            if (!leaves_across_shore(i, k)) close(j, i, k, dummy);
        });
}

float depth(int i) { return std::max(flow.min_depth, flow.p(i) * gravinv - grid.zb(i)); }

// Dummy cells take the level of the cell before them where no level is given.
void copy_levels_to_dummy_cells() {
    for_each_face(bnd.wall_bnd, [](int, int i, int, int dummy) { flow.p(dummy) = flow.p(i); });
    const auto copy = [](int, int i, int, int dummy) {
        flow.p(dummy) = flow.p(i);
        flow.h(dummy) = depth(dummy);
    };
    for (const auto& boundary : bnd.flux) for_each_face(boundary, copy);
    for (const auto& boundary : bnd.xshore)
        for_each_face(boundary, [&](int j, int i, int k, int dummy) {
            if (!leaves_across_shore(i, k)) copy(j, i, k, dummy);
        });
}

void correct_velocity(int i) {
    const float c = flow.h(i) * flow.dcoef(i) / room(flow.anbsum(i));
    flow.u(i) -= c * flow.dppx(i);
    flow.v(i) -= c * flow.dppy(i);
}

}  // namespace

void pvfc() {
    close_given_faces();
    der_grad_eval(der_stencil_wet, der.der_limiter, flow.pp, flow.dppx, flow.dppy);

    const auto with_difference = [](auto difference) {
        return [difference](int i) {
            if (flow.iwet(i) == 0) return;
            correct_velocity(i);
            for_owned_faces(i, [difference](const flow_face& f) {
                if (flow.iwet(f.n) == 0) return;
                // The equation gives up its coefficients towards known levels; the dummy cells keep them.
                const float a = f.n > grid.ncells ? flow.acoef(f.b, f.n) : flow.acoef(f.k, f.i);
                f.set_flux(flow.flux(f.k, f.i) - a * difference(f));
            });
        };
    };
    const auto plain = [](const flow_face& f) { return flow.pp(f.n) - flow.pp(f.i); };
    const auto skewed = [plain](const flow_face& f) {
        return plain(f) + (f.n <= grid.ncells ? skewness(f.k, f.i, flow.dppx, flow.dppy) : 0.0f);
    };
#pragma omp parallel
    {
        for_plain_and_skewed_cells(with_difference(plain), with_difference(skewed));
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_total; ++i) {
            flow.p(i) += solver.relax[8] * flow.pp(i);
            flow.pp(i) *= timing.pres_cor_fac;
            flow.h(i) = depth(i);
        }
    }
    copy_levels_to_dummy_cells();
}

void close_volume_balance() {
    static std::vector<double> missing, surface;  // by water body
    missing.assign(std::size_t(flow.water_bodies) + 1, 0.0);
    surface.assign(missing.size(), 0.0);
    const float c1 = level_weight();
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) flow.su(i) = flow.iwet(i) == 0 ? 0.0f : missing_volume(i, c1);
    for (int i = 1; i <= grid.ncells; ++i) {
        missing[flow.water_body(i)] += flow.su(i);
        surface[flow.water_body(i)] -= c1 * flow.spp_st(i);
    }
    for (std::size_t body = 1; body < missing.size(); ++body) missing[body] /= surface[body];
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        flow.p(i) += float(missing[flow.water_body(i)]);
        flow.h(i) = depth(i);
    }
    copy_levels_to_dummy_cells();
}

}  // namespace kor
