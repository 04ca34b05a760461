// Point-iterative solvers. The threads share each pass through the cells in ranges; a cell takes whatever
// value its neighbours hold at that moment, so with several threads the result varies a little from run to
// run.
#include <atomic>
#include <cmath>

#include "solvers/linear_solvers.h"

namespace kor {

namespace {

// Makes the sweeps with the factor of over-relaxation that w(sweep) gives.
template <class Factor>
void point_iterate(int sweeps, bool symmetric, const Factor& w, const face_array<float>& acoef,
                   const cell_array<float>& ap, const cell_array<float>& su, cell_array<float>& phi) {
    const auto value_of = [&](int i) { return std::atomic_ref(phi(i)); };
    const auto update = [&](int i, float factor) {
        float sum = su(i);
        for (int k = 1; k <= grid.ncface(i); ++k)
            sum += acoef(k, i) * value_of(grid.cell2cell(k, i)).load(std::memory_order_relaxed);
        float value = sum / ap(i);
        if (factor != 1.0f) value = (1.0f - factor) * phi(i) + factor * value;
        value_of(i).store(value, std::memory_order_relaxed);
    };
    const int n = grid.ncells;
#pragma omp parallel
    for (int sweep = 0; sweep < sweeps; ++sweep) {
        const float factor = w(sweep);
#pragma omp for schedule(static)
        for (int i = 1; i <= n; ++i) update(i, factor);
        if (symmetric) {
#pragma omp for schedule(static)
            for (int i = n; i >= 1; --i) update(i, factor);
        }
    }
}

}  // namespace

void gauss_seidel(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
                  const cell_array<float>& su, cell_array<float>& phi) {
    gauss_seidel_sor(nit, 1.0f, acoef, ap, su, phi);
}

void gauss_seidel_sor(int nit, float w, const face_array<float>& acoef, const cell_array<float>& ap,
                      const cell_array<float>& su, cell_array<float>& phi) {
    point_iterate(
        nit, false, [w](int) { return w; }, acoef, ap, su, phi);
}

void solv_sgs(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& su, cell_array<float>& phi) {
    solv_ssor(nit, 1.0f, acoef, ap, su, phi);
}

void solv_ssor(int nit, float w, const face_array<float>& acoef, const cell_array<float>& ap,
               const cell_array<float>& su, cell_array<float>& phi) {
    point_iterate(
        nit / 2, true, [w](int) { return w; }, acoef, ap, su, phi);
}

void solv_gs(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
             const cell_array<float>& su, cell_array<float>& phi) {
    gauss_seidel(nit, acoef, ap, su, phi);
}

void solv_sor(int nit, float w, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& su, cell_array<float>& phi) {
    gauss_seidel_sor(nit, w, acoef, ap, su, phi);
}

void solv_ssorac(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
                 const cell_array<float>& su, cell_array<float>& phi) {
    const auto growing = [](int sweep) { return 1.0f + 0.8f * std::tanh(0.3f * float(sweep)); };
    point_iterate(nit / 2, true, growing, acoef, ap, su, phi);
}

}  // namespace kor
