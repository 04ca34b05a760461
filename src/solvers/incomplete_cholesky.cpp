// Krylov solvers that need no more than a diagonal for their preconditioner: of the incomplete Cholesky
// factor only the pivots are formed, its other entries are those of the matrix. Neighbours with lower numbers
// make up its lower part, those with higher numbers the upper one.
#include <algorithm>
#include <cmath>

#include "solvers/bicgstab.h"
#include "solvers/row_schedule.h"

namespace kor {

namespace {

cell_array<float> inverse_pivot;

// inverse(pivot) gives the reciprocal.
template <class Inverse>
void form_pivots(const face_array<float>& acoef, const cell_array<float>& ap, const Inverse& inverse) {
    ready_work_vector(inverse_pivot);
    cell_schedule.ascending(cell_schedule.to_lower_cells(), [&](int part) {
        const auto [first, last] = cell_schedule.part(part);
        for (int i = first; i <= last; ++i) {
            float pivot = ap(i);
            for (int k = grid.ncface(i); k >= 1; --k) {
                const int neighbour = grid.cell2cell(k, i);
                if (neighbour < i)
                    pivot -=
                        acoef(k, i) * acoef(grid.cell_from_cell(k, i), neighbour) * inverse_pivot(neighbour);
            }
            inverse_pivot(i) = inverse(pivot);
        }
    });
}

// Solves M y = x with M = (P + L) / P (P + U), P being the pivots, L and U the parts of the matrix.
void apply_factor(const face_array<float>& acoef, const cell_array<float>& x, cell_array<float>& y) {
    const auto solve_row = [&](int i, float value, auto needed) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int neighbour = grid.cell2cell(k, i);
            if (needed(neighbour)) value += acoef(k, i) * y(neighbour);
        }
        return value * inverse_pivot(i);
    };
    cell_schedule.ascending(cell_schedule.to_lower_cells(), [&](int part) {
        const auto [first, last] = cell_schedule.part(part);
        for (int i = first; i <= last; ++i) y(i) = solve_row(i, x(i), [i](int j) { return j < i; });
    });
    cell_schedule.descending(cell_schedule.to_upper_cells(), [&](int part) {
        const auto [first, last] = cell_schedule.part(part);
        for (int i = last; i >= first; --i)
            y(i) = solve_row(i, y(i) / inverse_pivot(i), [i](int j) { return j > i; });
    });
}

void stabilised_iterations(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
                           const cell_array<float>& su, cell_array<float>& phi) {
    const auto precondition = [&](const cell_array<float>& x, cell_array<float>& y) {
        apply_factor(acoef, x, y);
    };
    bicgstab(nit, acoef, ap, su, phi, precondition, {0.0f, 1e-20f, 1e-10f});
}

// A dry cell's level follows its wet neighbours, and theirs do not follow it. Nor does fast water follow the
// level below it.
bool has_one_way_faces(const face_array<float>& acoef) {
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (const int n = grid.cell2cell(k, i);
                n <= grid.ncells && acoef(k, i) != acoef(grid.cell_from_cell(k, i), n))
                return true;
    return false;
}

}  // namespace

void iccg5(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
           cell_array<float>& phi) {
    constexpr float least_pivot = 0.001f, tiny = 1e-10f;
    form_pivots(acoef, ap, [=](float pivot) { return 1.0f / std::max(pivot, least_pivot); });
    // Conjugate gradients need a symmetric matrix.
    if (has_one_way_faces(acoef)) return stabilised_iterations(nit, acoef, ap, su, phi);

    static cell_array<float> r, z, p;
    for (auto* work : {&r, &z, &p}) ready_work_vector(*work);
    const int n = grid.ncells;
    const float first_residual = sum_over(n, [&](int i) {
        r(i) = neighbour_sum(acoef, phi, i) + su(i) - ap(i) * phi(i);
        p(i) = 0.0f;
        return std::fabs(r(i));
    });

    float previous_r_z = 1e20f;
    for (int iteration = 1; iteration <= nit; ++iteration) {
        apply_factor(acoef, r, z);
        const float r_z = adbk(n, r.data(), z.data());
        const float beta = r_z / std::max(previous_r_z, tiny);
        for_rows(n, [=](int i) { p(i) = z(i) + beta * p(i); });
        auto& q = z;  // no longer needed
        matrix_product(acoef, ap, p, q.data());
        const float alpha = r_z / std::max(adbk(n, p.data(), q.data()), tiny);
        const float residual = sum_over(n, [&](int i) {
            phi(i) += alpha * p(i);
            r(i) -= alpha * q(i);
            return std::fabs(r(i));
        });
        const float ratio = residual / std::max(first_residual, tiny);
        const bool converged = iteration > nit / 2 && ratio < 0.001f;
        if (converged || ratio > 10.0f) return;
        previous_r_z = r_z;
    }
}

void iccgstab5(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
               const cell_array<float>& su, cell_array<float>& phi) {
    form_pivots(acoef, ap, [](float pivot) { return 1.0f / pivot + 1e-20f; });
    stabilised_iterations(nit, acoef, ap, su, phi);
}

}  // namespace kor
