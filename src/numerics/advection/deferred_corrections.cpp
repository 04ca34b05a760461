// The deferred corrections: for each face the difference between the face flux of a scheme and the one that
// the implicit coefficients carry, moved to the sources of its two cells.
//
// Each face is visited once, by the cell i that owns it. L is the cell across it; of the two, C lies upwind
// and D downwind. What leaves i enters L, so a correction moves the transported quantity but makes none.
// Boundary faces and faces at dry cells keep the implicit flux.
#include <array>
#include <cmath>
#include <type_traits>

#include "numerics/advection/advection.h"
#include "numerics/face_middle.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// The N fields that one call corrects, with their gradients where the routine uses them.
template <int N>
struct transported {
    const cell_array<float>* phi[N];
    const cell_array<float>*dx[N], *dy[N];
    cell_array<float>* source[N];
};

template <int N>
using components = std::array<float, N>;

// (k, i): the correction flux out of cell i through its face k. Kept between calls, so that the time step
// allocates nothing.
template <int N>
face_array<components<N>>& correction_fluxes() {
    static face_array<components<N>> corr;
    if (corr.extent(1) != grid.ncfacemax || corr.extent(2) != grid.ncells_total)
        corr.alloc(grid.ncfacemax, grid.ncells_total);
    return corr;
}

// One face as its owner sees it.
struct owned_face {
    int i, k;      // the owner and its number for the face
    int L, kb;     // the cell across and that cell's number for the face
    float flux;    // out of the owner
    bool outward;  // the owner lies upwind
};

// Schemes: the high-order face flux less the upwind one, from the values upwind and downwind, the linear face
// value and the normalised upwind value x, which lies between 0 and 1.

struct hlpa_scheme {
    float operator()(float flux, float x, float phi_c, float phi_d, float) const {
        return flux * x * (phi_d - phi_c);
    }
};

template <class Nvd>
struct nvd_scheme {
    Nvd psi;
    float operator()(float flux, float x, float phi_c, float, float phi_linear) const {
        return psi(x) * (phi_linear - phi_c) * flux;
    }
};

struct implicit_scheme {};  // no high-order part

template <class Body>
void with_nvd_scheme(nvd_function nvd, Body&& body) {
    with_known_function<nvd_gamma, nvd_cubista, nvd_alvsmart, nvd_hoab>(
        nvd, [&](auto psi) { body(nvd_scheme<decltype(psi)>{psi}); });
}

template <class Scheme>
float high_order_flux(Scheme scheme, const owned_face& f, float x, float phi_i, float phi_L) {
    if (!(x > 0.0f && x < 1.0f)) return 0.0f;
    const float w = face_interp_weight(f.k, f.i);
    const float phi_linear = w * phi_L + (1.0f - w) * phi_i;
    return f.outward ? scheme(f.flux, x, phi_i, phi_L, phi_linear)
                     : scheme(f.flux, x, phi_L, phi_i, phi_linear);
}

// Stores correction(face) for face k of its owner i, in the slots of both cells; zero where none applies.
template <int N, class Correction>
void correct_face(face_array<components<N>>& corr, int i, int k, Correction correction) {
    const int L = grid.cell2cell(k, i);
    components<N> c = {};
    if (L > grid.ncells) {
        corr(k, i) = c;
        return;
    }
    const int kb = grid.cell_from_cell(k, i);
    if (flow.iwet(i) != 0 && flow.iwet(L) != 0) {
        const float flux = flow.flux(k, i);
        c = correction(owned_face{i, k, L, kb, flux, flux > 0.0f});
    }
    corr(k, i) = c;
    for (float& component : c) component = -component;
    corr(kb, L) = c;
}

template <int N>
void subtract_from_sources(const face_array<components<N>>& corr, int i, const transported<N>& q) {
    components<N> sum = {};
    for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
        for (int n = 0; n < N; ++n) sum[n] += corr(k, i)[n];
    for (int n = 0; n < N; ++n) (*q.source[n])(i) -= sum[n];
}

// On uniform grids the cell behind the upwind cell gives the curvature.
// skip_outside: faces whose far-upwind cell is dry or outside the grid keep the upwind flux; otherwise the
// value found there is used.
template <int N, class Scheme>
void correct_uniform(Scheme scheme, bool skip_outside, const transported<N>& q) {
    auto& corr = correction_fluxes<N>();
    const auto correction = [&](const owned_face& f) {
        components<N> c = {};
        const int far = f.outward ? grid.cell2cell(opposite_face[f.k], f.i) : grid.cell2cell(f.k, f.L);
        if (skip_outside && (far > grid.ncells || flow.iwet(far) == 0)) return c;
        for (int n = 0; n < N; ++n) {
            const auto& phi = *q.phi[n];
            const float phi_i = phi(f.i), phi_L = phi(f.L), phi_far = phi(far);
            const float range = (f.outward ? phi_L : phi_i) - phi_far;
            if (!(std::abs(range) > 1e-20f)) continue;
            const float x = ((f.outward ? phi_i : phi_L) - phi_far) / range;
            c[n] = high_order_flux(scheme, f, x, phi_i, phi_L);
        }
        return c;
    };
#pragma omp parallel
    {
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i)
            for (int j = 1; j <= grid.nfaceown(i); ++j)
                correct_face<N>(corr, i, grid.kfaceown(j, i), correction);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) subtract_from_sources<N>(corr, i, q);
    }
}

// On other grids the gradient of the upwind cell gives the curvature, and values are first carried along the
// face to the normal through its middle.

// How the vectors of a face lie: across x, across y, or anyhow; level: both centres on one normal.
enum class face_kind { x_level, y_level, x, y, mesh };
constexpr bool is_x(face_kind kind) { return kind == face_kind::x || kind == face_kind::x_level; }
constexpr bool is_level(face_kind kind) { return kind == face_kind::x_level || kind == face_kind::y_level; }

// What the gradient (dx, dy) adds from the centre of cell i along its face k to the level of the face's
// middle
template <face_kind Kind>
float step_along_face(int k, int i, const cell_array<float>& dx, const cell_array<float>& dy) {
    if constexpr (is_level(Kind))
        return 0.0f;
    else if constexpr (Kind == face_kind::x)
        return is_off_middle(grid.cell_dy, k, i) ? dy(i) * grid.rpy(k, i) : 0.0f;
    else if constexpr (Kind == face_kind::y)
        return is_off_middle(grid.cell_dx, k, i) ? dx(i) * grid.rpx(k, i) : 0.0f;
    else
        return dx(i) * grid.rpx(k, i) + dy(i) * grid.rpy(k, i);
}

// ... and along the normal, over the distance of the two centres
template <face_kind Kind>
float step_across_face(int k, int i, const cell_array<float>& dx, const cell_array<float>& dy) {
    if constexpr (Kind == face_kind::mesh)
        return dx(i) * grid.dnx(k, i) + dy(i) * grid.dny(k, i);
    else
        return is_x(Kind) ? dx(i) * grid.dnx(k, i) : dy(i) * grid.dny(k, i);
}

// The share of the step along the face that is taken. On a mesh a velocity goes no farther than the two
// centres lie apart across the face: along the sides of uneven thin triangles the errors of its gradient
// would outgrow what they correct, as the flow that it drives carries it in turn. A scalar drives nothing.
template <face_kind Kind, int N>
float share_of_step(int k, int i) {
    constexpr bool is_velocity = N == 2;  // its two components
    if constexpr (Kind != face_kind::mesh || !is_velocity) return 1.0f;
    const float x = grid.rpx(k, i), y = grid.rpy(k, i), way = x * x + y * y, apart = grid.dn(k, i);
    return way <= apart * apart ? 1.0f : apart / std::sqrt(way);
}

template <face_kind Kind, int N, class Scheme>
components<N> face_correction(Scheme scheme, const owned_face& f, const transported<N>& q) {
    components<N> c = {};
    const float share_i = share_of_step<Kind, N>(f.k, f.i), share_L = share_of_step<Kind, N>(f.kb, f.L);
    for (int n = 0; n < N; ++n) {
        const auto &dx = *q.dx[n], &dy = *q.dy[n];
        const float step_i = share_i * step_along_face<Kind>(f.k, f.i, dx, dy);
        const float step_L = share_L * step_along_face<Kind>(f.kb, f.L, dx, dy);
        // What the implicit coefficients make of the two steps
        if constexpr (!is_level(Kind)) {
            const float a = flow.acoef(f.k, f.i);
            c[n] = (a + f.flux) * step_i - a * step_L;
        }
        if constexpr (!std::is_same_v<Scheme, implicit_scheme>) {
            const float phi_i = (*q.phi[n])(f.i) + step_i, phi_L = (*q.phi[n])(f.L) + step_L;
            const float difference = f.outward ? phi_L - phi_i : phi_i - phi_L;
            const float step = f.outward ? step_across_face<Kind>(f.k, f.i, dx, dy)
                                         : step_across_face<Kind>(f.kb, f.L, dx, dy);
            if (std::abs(step) > 1e-10f)
                c[n] += high_order_flux(scheme, f, 1.0f - 0.5f * difference / step, phi_i, phi_L);
        }
    }
    return c;
}

// The faces in a cell's list that it owns
template <face_kind Kind, int N, class Scheme>
void correct_faces(face_array<components<N>>& corr, Scheme scheme, int i, int nfaces,
                   const face_array<int>& faces, const transported<N>& q) {
    for (int j = 1; j <= nfaces; ++j)
        correct_face<N>(corr, i, faces(j, i),
                        [&](const owned_face& f) { return face_correction<Kind>(scheme, f, q); });
}

template <int N, class Scheme>
void correct_joint_cell(face_array<components<N>>& corr, Scheme scheme, int i, const transported<N>& q) {
    correct_faces<face_kind::x, N>(corr, scheme, i, grid.nfacex(i), grid.kfacex, q);
    correct_faces<face_kind::y, N>(corr, scheme, i, grid.nfacey(i), grid.kfacey, q);
}

template <int N, class Scheme>
void correct_with_gradients(Scheme scheme, const transported<N>& q) {
    auto& corr = correction_fluxes<N>();
    const auto &simple = grid.simple_cells, &joint = grid.joint_cells;
#pragma omp parallel
    {
#pragma omp for schedule(static) nowait
        for (int j = 0; j < grid.nsimple_cells; ++j) {
            const int i = simple[j];
            correct_faces<face_kind::x_level, N>(corr, scheme, i, grid.nfacex(i), grid.kfacex, q);
            correct_faces<face_kind::y_level, N>(corr, scheme, i, grid.nfacey(i), grid.kfacey, q);
        }
#pragma omp for schedule(static) nowait
        for (int j = 0; j < grid.njoint_cells; ++j) correct_joint_cell<N>(corr, scheme, joint[j], q);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_mesh; ++i)
            correct_faces<face_kind::mesh, N>(corr, scheme, i, grid.nfaceown(i), grid.kfaceown, q);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) subtract_from_sources<N>(corr, i, q);
    }
}

bool has_boundary_face(int i) {
    for (int k = 1; k <= grid.ncface(i); ++k)
        if (grid.cell2cell(k, i) > grid.ncells) return true;
    return false;
}

// The part of the offsets alone. Simple cells take no part. On a mesh all faces of boundary cells are left
// alone when skip_boundary_cells is set.
template <int N>
void correct_offsets(bool skip_boundary_cells, const transported<N>& q) {
    constexpr implicit_scheme scheme;
    auto& corr = correction_fluxes<N>();
    const auto& joint = grid.joint_cells;
#pragma omp parallel
    {
        // A face between a joint and a simple cell may be owned by the simple one, which does not visit it.
#pragma omp for schedule(static)
        for (int j = 0; j < grid.njoint_cells; ++j)
            for (int k = 1; k <= grid.ncface(joint[j]); ++k) corr(k, joint[j]) = {};
#pragma omp for schedule(static)
        for (int j = 0; j < grid.njoint_cells; ++j) correct_joint_cell<N>(corr, scheme, joint[j], q);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_mesh; ++i) {
            const bool skip_all = skip_boundary_cells && has_boundary_face(i);
            for (int j = 1; j <= grid.nfaceown(i); ++j)
                correct_face<N>(corr, i, grid.kfaceown(j, i), [&](const owned_face& f) {
                    const bool skip = skip_all || (skip_boundary_cells && has_boundary_face(f.L));
                    return skip ? components<N>{} : face_correction<face_kind::mesh>(scheme, f, q);
                });
        }
#pragma omp for schedule(static)
        for (int j = 0; j < grid.njoint_cells; ++j) subtract_from_sources<N>(corr, joint[j], q);
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells_mesh; ++i) subtract_from_sources<N>(corr, i, q);
    }
}

}  // namespace

void defcorhlpa(const cell_array<float>& phi, cell_array<float>& su) {
    correct_uniform<1>(hlpa_scheme{}, false, {{&phi}, {}, {}, {&su}});
}

void defcorgamma(nvd_function nvd, const cell_array<float>& phi, cell_array<float>& su) {
    with_nvd_scheme(nvd, [&](auto scheme) { correct_uniform<1>(scheme, true, {{&phi}, {}, {}, {&su}}); });
}

void defcorhlpavec(const cell_array<float>& u, const cell_array<float>& v, cell_array<float>& su,
                   cell_array<float>& sv) {
    correct_uniform<2>(hlpa_scheme{}, true, {{&u, &v}, {}, {}, {&su, &sv}});
}

void defcorgammavec(nvd_function nvd, const cell_array<float>& u, const cell_array<float>& v,
                    cell_array<float>& su, cell_array<float>& sv) {
    with_nvd_scheme(nvd, [&](auto scheme) {
        correct_uniform<2>(scheme, false, {{&u, &v}, {}, {}, {&su, &sv}});
    });
}

void defcorparagrad(const cell_array<float>& dphidx, const cell_array<float>& dphidy, cell_array<float>& su) {
    correct_offsets<1>(false, {{}, {&dphidx}, {&dphidy}, {&su}});
}

void defcorpara(const cell_array<float>& phi, cell_array<float>& su) {
    static cell_array<float> dphidx, dphidy;
    dphidx.alloc(grid.ncells_total);
    dphidy.alloc(grid.ncells_total);
    der_grad_eval_recon(der_stencil_wet, der.der_limiter, phi, dphidx, dphidy);
    defcorparagrad(dphidx, dphidy, su);
}

void defcorhlpagrad(const cell_array<float>& phi, const cell_array<float>& dphidx,
                    const cell_array<float>& dphidy, cell_array<float>& su) {
    correct_with_gradients<1>(hlpa_scheme{}, {{&phi}, {&dphidx}, {&dphidy}, {&su}});
}

void defcorgammagrad(nvd_function nvd, const cell_array<float>& phi, const cell_array<float>& dphidx,
                     const cell_array<float>& dphidy, cell_array<float>& su) {
    with_nvd_scheme(nvd, [&](auto scheme) {
        correct_with_gradients<1>(scheme, {{&phi}, {&dphidx}, {&dphidy}, {&su}});
    });
}

void defcorparagradvec(const cell_array<float>& dux, const cell_array<float>& duy,
                       const cell_array<float>& dvx, const cell_array<float>& dvy, cell_array<float>& su,
                       cell_array<float>& sv) {
    correct_offsets<2>(true, {{}, {&dux, &dvx}, {&duy, &dvy}, {&su, &sv}});
}

void defcorhlpagradvec(const cell_array<float>& u, const cell_array<float>& v, const cell_array<float>& dux,
                       const cell_array<float>& duy, const cell_array<float>& dvx,
                       const cell_array<float>& dvy, cell_array<float>& su, cell_array<float>& sv) {
    correct_with_gradients<2>(hlpa_scheme{}, {{&u, &v}, {&dux, &dvx}, {&duy, &dvy}, {&su, &sv}});
}

void defcorgammagradvec(nvd_function nvd, const cell_array<float>& u, const cell_array<float>& v,
                        const cell_array<float>& dux, const cell_array<float>& duy,
                        const cell_array<float>& dvx, const cell_array<float>& dvy, cell_array<float>& su,
                        cell_array<float>& sv) {
    with_nvd_scheme(nvd, [&](auto scheme) {
        correct_with_gradients<2>(scheme, {{&u, &v}, {&dux, &dvx}, {&duy, &dvy}, {&su, &sv}});
    });
}

}  // namespace kor
