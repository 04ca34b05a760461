// The stabilised bi-conjugate gradient method, with a preconditioner of the caller's choice.
#pragma once

#include <algorithm>
#include <cmath>

#include "solvers/linear_solvers.h"
#include "solvers/matrix_product.h"
#include "solvers/shared_loops.h"
#include "solvers/vector_kernels.h"

namespace kor {

struct bicgstab_guards {
    float source;          // added to every source, so that a residual is not 0
    float denominator;     // keeps quotients finite
    float first_residual;  // least value that the residual is compared with
};

// precondition(x, y) gives y, the approximate solution of A y = x. Ends when the sum of the absolute
// residuals has fallen to a thousandth.
template <class Precondition>
void bicgstab(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& su, cell_array<float>& phi, const Precondition& precondition,
              const bicgstab_guards& guards) {
    static cell_array<float> r, shadow, p, v, t, y;
    for (auto* work : {&r, &shadow, &p, &v, &t, &y}) ready_work_vector(*work);
    const int n = grid.ncells;

    const float first_residual = sum_over(n, [&](int i) {
        r(i) = (su(i) + guards.source) - ap(i) * phi(i) + neighbour_sum(acoef, phi, i);
        shadow(i) = r(i);
        p(i) = v(i) = 0.0f;
        return std::fabs(r(i));
    });
    if (first_residual == 0.0f) return;

    float previous_rho = 1.0f, alpha = 1.0f, omega = 1.0f;
    for (int iteration = 1; iteration <= nit; ++iteration) {
        const float rho = adbk(n, r.data(), shadow.data());
        const float beta = (alpha * rho) / (previous_rho * omega + guards.denominator);
        for_rows(n, [=](int i) { p(i) = r(i) + beta * (p(i) - omega * v(i)); });

        precondition(p, y);
        matrix_product(acoef, ap, y, v.data());
        const float shadow_v = adbk(n, shadow.data(), v.data());
        if (shadow_v == 0.0f) return;
        alpha = rho / shadow_v;
        aesmbpak(n, alpha, y.data(), phi.data());
        aesmbpak(n, -alpha, v.data(), r.data());

        precondition(r, y);
        matrix_product(acoef, ap, y, t.data());
        omega = adbk(n, t.data(), r.data()) / std::max(adak(n, t.data()), guards.denominator);
        const float residual = sum_over(n, [&](int i) {
            phi(i) += omega * y(i);
            r(i) -= omega * t(i);
            return std::fabs(r(i));
        });
        if (residual / std::max(first_residual, guards.first_residual) < 0.001f) return;
        previous_rho = rho;
    }
}

}  // namespace kor
