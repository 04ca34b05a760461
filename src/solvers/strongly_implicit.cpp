// The strongly implicit procedure on the five-point system of a Cartesian grid: an approximate factorisation
// whose extra entries are largely cancelled, and corrections with it.
#include <algorithm>
#include <cmath>

#include "solvers/linear_solvers.h"
#include "solvers/row_schedule.h"
#include "solvers/shared_loops.h"
#include "solvers/vector_kernels.h"

namespace kor {

void sip5(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
          cell_array<float>& phi) {
    constexpr float cancellation = 0.92f;
    // Factors of the upper faces 1 and 2 and the lower faces 3 and 4, reciprocal pivots, and the correction.
    static cell_array<float> upper1, upper2, lower3, lower4, inverse_pivot, delta;
    for (auto* work : {&upper1, &upper2, &lower3, &lower4, &inverse_pivot, &delta}) ready_work_vector(*work);
    const auto& cell2cell = grid.cell2cell;
    const int n = grid.ncells;

    cell_schedule.ascending(cell_schedule.to_lower_cells(), [&](int part) {
        const auto [first, last] = cell_schedule.part(part);
        for (int i = first; i <= last; ++i) {
            const int c3 = cell2cell(3, i), c4 = cell2cell(4, i);
            const float x = cancellation * upper2(c3), y = cancellation * upper1(c4);
            lower3(i) = -acoef(3, i) / (1.0f + x);
            lower4(i) = -acoef(4, i) / (1.0f + y);
            const float extra3 = x * lower3(i), extra4 = y * lower4(i);
            const float pivot = extra3 + extra4 + ap(i) - lower3(i) * upper1(c3) - lower4(i) * upper2(c4);
            // Nothing holds the level of a strip of dry cells without neighbours: its last one keeps its own.
            inverse_pivot(i) = pivot != 0.0f ? 1.0f / pivot : 0.0f;
            upper2(i) = -(extra3 + acoef(2, i)) * inverse_pivot(i);
            upper1(i) = -(extra4 + acoef(1, i)) * inverse_pivot(i);
        }
    });

    float first_norm = 0.0f;
    for (int iteration = 1; iteration <= nit; ++iteration) {
        const float sum = sum_over(n, [&](int i) {
            delta(i) = neighbour_sum(acoef, phi, i) + su(i) - ap(i) * phi(i);
            return delta(i) * delta(i);
        });
        const float norm = std::sqrt(sum / float(n));
        if (iteration == 1) first_norm = norm;
        cell_schedule.ascending(cell_schedule.to_lower_cells(), [&](int part) {
            const auto [first, last] = cell_schedule.part(part);
            for (int i = first; i <= last; ++i)
                delta(i) =
                    (delta(i) - lower3(i) * delta(cell2cell(3, i)) - lower4(i) * delta(cell2cell(4, i))) *
                    inverse_pivot(i);
        });
        cell_schedule.descending(cell_schedule.to_upper_cells(), [&](int part) {
            const auto [first, last] = cell_schedule.part(part);
            for (int i = last; i >= first; --i)
                delta(i) -= upper1(i) * delta(cell2cell(1, i)) + upper2(i) * delta(cell2cell(2, i));
        });
        aeapbk(n, phi.data(), delta.data());

        // The norm is that before this correction, so a divergence is noticed one iteration late.
        const float ratio = norm / std::max(first_norm, 1e-6f);
        const bool converged = iteration > nit / 2 && ratio < 0.001f;
        if (converged || ratio > 10.0f) return;
    }
}

}  // namespace kor
