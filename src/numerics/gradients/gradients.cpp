// Evaluates gradient stencils: whole fields at once, the only place where that happens, and single cells.
#include "numerics/face_middle.h"
#include "numerics/gradients/derivatives.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// The fields that one call differentiates, with their gradients.
template <int N>
struct differentiated {
    const cell_array<float>* phi[N];
    cell_array<float>*dx[N], *dy[N];
};

// The gradients that the output arrays held on entry; kept between calls, so that the time step allocates
// nothing.
cell_array<float> earlier_dx[2], earlier_dy[2];

template <int N>
void save_entry_gradients(const differentiated<N>& f) {
    for (int n = 0; n < N; ++n) {
        if (earlier_dx[n].extent() != grid.ncells_total) {
            earlier_dx[n].alloc(grid.ncells_total);
            earlier_dy[n].alloc(grid.ncells_total);
        }
        const auto &dx = *f.dx[n], &dy = *f.dy[n];
        auto &old_dx = earlier_dx[n], &old_dy = earlier_dy[n];
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            old_dx(i) = dx(i);
            old_dy(i) = dy(i);
        }
    }
}

template <int N>
void sum_stencils(const der_stencil& s, int i, const differentiated<N>& f) {
    float dx[N] = {}, dy[N] = {};
    for (int k = 1, entries = s.ngx(i); k <= entries; ++k)
        for (int n = 0; n < N; ++n) dx[n] += s.wgx(k, i) * (*f.phi[n])(s.igx(k, i));
    for (int k = 1, entries = s.ngy(i); k <= entries; ++k)
        for (int n = 0; n < N; ++n) dy[n] += s.wgy(k, i) * (*f.phi[n])(s.igy(k, i));
    for (int n = 0; n < N; ++n) {
        (*f.dx[n])(i) = dx[n];
        (*f.dy[n])(i) = dy[n];
    }
}

// On telescoping grids the offset of a face runs along it, so the x derivative needs earlier y derivatives
// only.
template <int N>
void correct_joint_cell(const der_stencil& s, int i, const differentiated<N>& f) {
    for (int n = 0; n < N; ++n) {
        float dx = 0.0f, dy = 0.0f;
        for (int k = 1; k <= s.nrx(i); ++k) dx += s.wrxy(k, i) * earlier_dy[n](s.irx(k, i));
        for (int k = 1; k <= s.nry(i); ++k) dy += s.wryx(k, i) * earlier_dx[n](s.iry(k, i));
        (*f.dx[n])(i) += dx;
        (*f.dy[n])(i) += dy;
    }
}

// On a mesh both correction stencils of a cell name the same cells.
template <int N>
void correct_mesh_cell(const der_stencil& s, int i, const differentiated<N>& f) {
    float dx[N] = {}, dy[N] = {};
    for (int k = 1, entries = s.nrx(i); k <= entries; ++k) {
        const int j = s.irx(k, i);
        for (int n = 0; n < N; ++n) {
            const float gx = earlier_dx[n](j), gy = earlier_dy[n](j);
            dx[n] += s.wrxx(k, i) * gx + s.wrxy(k, i) * gy;
            dy[n] += s.wryx(k, i) * gx + s.wryy(k, i) * gy;
        }
    }
    for (int n = 0; n < N; ++n) {
        (*f.dx[n])(i) += dx[n];
        (*f.dy[n])(i) += dy[n];
    }
}

enum class cells_to_evaluate { all, joint };

template <int N>
void evaluate(const der_stencil& stencil, cells_to_evaluate which, const differentiated<N>& f) {
    const bool correct = stencil.method == der_green_gauss_cell_recon;
    const auto& joint = grid.joint_cells;
    if (correct) save_entry_gradients(f);
    if (which == cells_to_evaluate::joint) {
#pragma omp parallel for schedule(static)
        for (int j = 0; j < grid.njoint_cells; ++j) sum_stencils(stencil, joint[j], f);
    } else if (correct && grid.ncells_mesh > 0) {
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            sum_stencils(stencil, i, f);
            correct_mesh_cell(stencil, i, f);
        }
    } else {
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) sum_stencils(stencil, i, f);
    }
    if (!correct) return;
#pragma omp parallel for schedule(static)
    for (int j = 0; j < grid.njoint_cells; ++j) correct_joint_cell(stencil, joint[j], f);
}

float stencil_sum(int entries, int i, const array2<int>& cells, const array2<float>& weights,
                  const cell_array<float>& phi) {
    float sum = 0.0f;
    for (int k = 1; k <= entries; ++k) sum += weights(k, i) * phi(cells(k, i));
    return sum;
}

}  // namespace

void der_grad_eval(const der_stencil& stencil, int limiter, const cell_array<float>& phi,
                   cell_array<float>& dphidx, cell_array<float>& dphidy) {
    evaluate<1>(stencil, cells_to_evaluate::all, {{&phi}, {&dphidx}, {&dphidy}});
    der_limit(phi, limiter, dphidx, dphidy);
}

void der_gradvec_eval(const der_stencil& stencil, int limiter, const cell_array<float>& u,
                      const cell_array<float>& v, cell_array<float>& dux, cell_array<float>& duy,
                      cell_array<float>& dvx, cell_array<float>& dvy) {
    evaluate<2>(stencil, cells_to_evaluate::all, {{&u, &v}, {&dux, &dvx}, {&duy, &dvy}});
    der_limit_vec(u, v, limiter, dux, duy, dvx, dvy);
}

void der_grad_eval_recon(const der_stencil& stencil, int limiter, const cell_array<float>& phi,
                         cell_array<float>& dphidx, cell_array<float>& dphidy) {
    if (grid.ncells_mesh > 0)
        der_grad_eval(stencil, limiter, phi, dphidx, dphidy);
    else
        evaluate<1>(stencil, cells_to_evaluate::joint, {{&phi}, {&dphidx}, {&dphidy}});
}

void der_gradvec_eval_recon(const der_stencil& stencil, int limiter, const cell_array<float>& u,
                            const cell_array<float>& v, cell_array<float>& dux, cell_array<float>& duy,
                            cell_array<float>& dvx, cell_array<float>& dvy) {
    der_gradvec_eval(stencil, limiter, u, v, dux, duy, dvx, dvy);
}

float der_dx_cell(const der_stencil& stencil, int cell, const cell_array<float>& phi) {
    return stencil_sum(stencil.ngx(cell), cell, stencil.igx, stencil.wgx, phi);
}

float der_dy_cell(const der_stencil& stencil, int cell, const cell_array<float>& phi) {
    return stencil_sum(stencil.ngy(cell), cell, stencil.igy, stencil.wgy, phi);
}

void der_grad_cell(const der_stencil& stencil, int cell, const cell_array<float>& phi, float& dphidx,
                   float& dphidy) {
    curvxy_cell(stencil, cell, phi, phi, dphidx, dphidy);
}

void curvxy(const der_stencil& stencil, const cell_array<float>& fx, const cell_array<float>& fy,
            cell_array<float>& dfxdx, cell_array<float>& dfydy) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) curvxy_cell(stencil, i, fx, fy, dfxdx(i), dfydy(i));
}

void curvxy_cell(const der_stencil& stencil, int cell, const cell_array<float>& fx,
                 const cell_array<float>& fy, float& dfxdx, float& dfydy) {
    dfxdx = der_dx_cell(stencil, cell, fx);
    dfydy = der_dy_cell(stencil, cell, fy);
}

float der_dn_face(int i, int k, const cell_array<float>& phi, const cell_array<float>& dphidx,
                  const cell_array<float>& dphidy) {
    const int j = grid.cell2cell(k, i);
    const float difference = phi(j) - phi(i);
    if (j > grid.ncells) return difference / grid.dn(k, i);
    return (difference + skewness(k, i, dphidx, dphidy)) / grid.dn(k, i);
}

}  // namespace kor
