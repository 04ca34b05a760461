// The volume that flows through the faces with the velocities just solved, and how it answers a pressure
// correction. Velocities are interpolated without their cell's pressure gradient, and the difference across
// the face takes its place: a level that zigzags from cell to cell would otherwise move no water.
#include <algorithm>

#include "flow/faces.h"
#include "flow/flow_step.h"
#include "numerics/gradients/derivatives.h"

namespace kor {

namespace {

// The flux through a face per difference of the pressure correction, negative.
void set_correction_coefficient(const flow_face& f) {
    if (!f.is_wet()) return f.set(flow.acoef, 0.0f);
    const float hk = flow.hk(f.k, f.i);
    f.set(flow.acoef, hk * hk * grid.dsxy(f.k, f.i) * f.mean(flow.dcoef) / own_share(f.mean(flow.anbsum)));
}

// The flux of the pseudo-velocity uhat, vhat under a difference of the pressure variable.
float face_flux(const flow_face& f, float uhat, float vhat, float d, float difference) {
    const float hk = flow.hk(f.k, f.i);
    const float normal_velocity = uhat * grid.fnx(f.k, f.i) + vhat * grid.fny(f.k, f.i);
    return grid.ds(f.k, f.i) * hk * normal_velocity - grid.dsxy(f.k, f.i) * hk * hk * d * difference;
}

float plain_difference(const flow_face& f) { return flow.p(f.n) - flow.p(f.i); }

float plain_flux(const flow_face& f) {
    return face_flux(f, f.mean(flow.uhat), f.mean(flow.vhat), f.mean(flow.dcoef), plain_difference(f));
}

// On skewed faces between active cells the values of both are carried to the normal through the middle first.

float skewed_mean(const flow_face& f, const cell_array<float>& phi, const cell_array<float>& dx,
                  const cell_array<float>& dy) {
    const float w = f.weight();
    return f.mean(phi) + (1.0f - w) * step_to_middle(f.k, f.i, dx, dy) + w * step_to_middle(f.b, f.n, dx, dy);
}

// Beside a step in the bed dcoef changes a hundredfold from cell to cell. Its gradient would then give the
// face any value, negative ones too, and the iterations would not converge.
float skewed_dcoef(const flow_face& f) {
    const float mean = f.mean(flow.dcoef);
    return std::clamp(skewed_mean(f, flow.dcoef, flow.ddcoefx, flow.ddcoefy), 0.5f * mean, 1.5f * mean);
}

// How much of the two sides of a cell on which face k does not lie has water behind it, 0 to 2.
float water_beside_way(int k, int i) {
    float length = 0.0f;
    for (int m = 1, faces = grid.ncface(i); m <= faces; ++m)
        if (grid.face_dir(m, i) % 2 != grid.face_dir(k, i) % 2 && flow.iwet(grid.cell2cell(m, i)) != 0)
            length += grid.ds(m, i);
    return length / (grid.fnx(k, i) != 0.0f ? grid.cell_dx(i) : grid.cell_dy(i));
}

// The level's gradient takes it to be even towards walls and dry cells, so it holds half the slope of a cell
// at the shore. The way to the middle of a face needs all of it, or water would circle there.
float level_to_middle(int k, int i) {
    const float step = step_to_middle(k, i, flow.dpx, flow.dpy);
    return step != 0.0f ? 2.0f / std::max(water_beside_way(k, i), 0.5f) * step : 0.0f;
}

float skewed_difference(const flow_face& f) {
    return plain_difference(f) + level_to_middle(f.b, f.n) - level_to_middle(f.k, f.i);
}

float skewed_flux(const flow_face& f) {
    const flow_state& s = flow;
    if (f.n > grid.ncells) return plain_flux(f);
    return face_flux(f, skewed_mean(f, s.uhat, s.duhatx, s.duhaty),
                     skewed_mean(f, s.vhat, s.dvhatx, s.dvhaty), skewed_dcoef(f), skewed_difference(f));
}

// The other way round: the pseudo-velocity is formed on the face, from the velocity u, v there.
float flux_of_velocity(const flow_face& f, float u, float v, float d, float difference) {
    const float dh = d * flow.hk(f.k, f.i);
    return face_flux(f, u + dh * f.mean(flow.dpx), v + dh * f.mean(flow.dpy), d, difference);
}

float plain_flux_rc(const flow_face& f) {
    return flux_of_velocity(f, f.mean(flow.u), f.mean(flow.v), f.mean(flow.dcoef), plain_difference(f));
}

float skewed_flux_rc(const flow_face& f) {
    if (f.n > grid.ncells) return plain_flux_rc(f);
    return flux_of_velocity(f, skewed_mean(f, flow.u, flow.dux, flow.duy),
                            skewed_mean(f, flow.v, flow.dvx, flow.dvy), skewed_dcoef(f),
                            skewed_difference(f));
}

using flux_formula = float (*)(const flow_face&);

template <flux_formula flux>
void set_faces_of(int i) {
    for_owned_faces(i, [](const flow_face& f) {
        set_correction_coefficient(f);
        f.set_flux(f.is_wet() ? flux(f) : 0.0f);
    });
}

template <flux_formula plain>
void set_plain_faces() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) set_faces_of<plain>(i);
}

template <flux_formula plain, flux_formula skewed>
void set_plain_and_skewed_faces() {
    if (grid.njoint_cells > 0)
        der_grad_eval(der_stencil_wet, der.der_limiter, flow.dcoef, flow.ddcoefx, flow.ddcoefy);
#pragma omp parallel
    for_plain_and_skewed_cells([](int i) { set_faces_of<plain>(i); }, [](int i) { set_faces_of<skewed>(i); });
}

}  // namespace

void flow_imp_flux_noskew() { set_plain_faces<plain_flux>(); }

void flow_imp_flux_skew() {
    if (grid.njoint_cells == 0) return flow_imp_flux_noskew();
    der_gradvec_eval(der_stencil_wet, der.der_limiter, flow.uhat, flow.vhat, flow.duhatx, flow.duhaty,
                     flow.dvhatx, flow.dvhaty);
    set_plain_and_skewed_faces<plain_flux, skewed_flux>();
}

void flow_imp_flux_noskew_rc() { set_plain_faces<plain_flux_rc>(); }

void flow_imp_flux_skew_rc() { set_plain_and_skewed_faces<plain_flux_rc, skewed_flux_rc>(); }

}  // namespace kor
