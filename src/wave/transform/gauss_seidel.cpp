// Gauss-Seidel sweeps over a column system. Unknown (r, m) needs the new values of (r - 1, m) and (r, m - 1)
// and the old ones of (r + 1, m) and (r, m + 1). So those with the same r + m, a wavefront, do not depend on
// one another: stored by wavefront they are updated as vectors, with just the values of the plain order.
#include <cmath>

#include "wave/transform/column_system.h"

namespace kor {
namespace {

// The rows of a wavefront in the table of coefficients. A diagonal of 0 marks a place that keeps its value.
enum slot { diagonal_slot, below_slot, above_slot, lower_slot, upper_slot, rhs_slot, slots };

int wavefronts(int rows, int bins) { return rows + bins - 1; }

void arrange_by_wavefront(const column_system& system, bin_table& coefficients) {
    const bin_table* const tables[slots] = {&system.diagonal, &system.below, &system.above,
                                            &system.lower,    &system.upper, &system.rhs};
    const int lanes = whole_vectors(system.bins);
    for (int front = 0; front < wavefronts(system.rows, system.bins); ++front) {
        const int first = std::max(front - system.rows + 1, 0), last = std::min(front, system.bins - 1);
        if (last - first + 1 < system.bins) std::fill_n(coefficients[front * slots], slots * lanes, 0.0f);
        for (int s = 0; s < slots; ++s) {
            float* to = coefficients[front * slots + s];
            for (int m = first; m <= last; ++m) to[m] = (*tables[s])[front - m][m];
        }
    }
}

struct first_guess {
    float highest = 0, magnitude = 0;
};

// Also clears the diagonals that are too small to divide by.
KOR_WIDE_VECTORS
first_guess guess_solution(int fronts, int bins, bin_table& coefficients, bin_table& x) {
    const int lanes = whole_vectors(bins);
    bin_values highest{}, magnitude{};
    for (int front = 0; front < fronts; ++front) {
        float *a = coefficients[front * slots], *guess = x[front];
        const float* rhs = a + rhs_slot * lanes;
#pragma omp simd
        for (int m = 0; m < lanes; ++m) {
            a[m] = std::abs(a[m]) >= smallest_diagonal ? a[m] : 0.0f;
            const float quotient = rhs[m] / a[m], value = a[m] != 0 ? quotient : 0.0f;
            guess[m] = value;
            highest[m] = larger(highest[m], value);
            magnitude[m] = larger(magnitude[m], std::abs(value));
        }
    }
    std::fill_n(x[-1], lanes, 0.0f);
    std::fill_n(x[fronts], lanes, 0.0f);
    return {std::ranges::max(highest), std::ranges::max(magnitude)};
}

// A sum that has run away starts again.
inline float add_neighbour(float sum, float coefficient, float x) {
    const float kept = std::abs(sum) > 100 ? 0.0f : sum;
    return (coefficient != 0) & (x > 1e-18f) ? kept + coefficient * x : sum;
}

// The places beyond the end rows take the mirrored bins' values just before these are needed.
inline void reflect(const column_system& system, int front, bin_table& x) {
    const int last_row = system.rows - 1;
    if (const int m = front; m < system.bins && system.first_mirror[m] != column_system::no_mirror)
        x[front - 1][m] = x[system.first_mirror[m]][system.first_mirror[m]];
    if (const int m = front - last_row; m >= 0 && system.last_mirror[m] != column_system::no_mirror)
        x[front + 1][m] = x[last_row + system.last_mirror[m]][system.last_mirror[m]];
}

// Returns the largest relative change among the unknowns that are at least `significant`.
KOR_WIDE_VECTORS
float sweep(const column_system& system, const bin_table& coefficients, float significant, bin_table& x) {
    const int lanes = whole_vectors(system.bins), fronts = wavefronts(system.rows, system.bins);
    bin_values error{};
    for (int front = 0; front < fronts; ++front) {
        reflect(system, front, x);
        const float *a = coefficients[front * slots], *done = x[front - 1], *ahead = x[front + 1];
        float* here = x[front];
#pragma omp simd
        for (int m = 0; m < lanes; ++m) {
            float sum = add_neighbour(0.0f, a[below_slot * lanes + m], done[m]);
            sum = add_neighbour(sum, a[above_slot * lanes + m], ahead[m]);
            sum = add_neighbour(sum, a[lower_slot * lanes + m], done[m - 1]);
            sum = add_neighbour(sum, a[upper_slot * lanes + m], ahead[m + 1]);
            const float old = here[m], diagonal = a[diagonal_slot * lanes + m];
            const float solved = (a[rhs_slot * lanes + m] - sum) / diagonal;
            const float next = diagonal != 0 ? solved : old, change = std::abs((next - old) / old);
            here[m] = next;
            error[m] = larger(error[m], std::abs(old) >= significant ? change : 0.0f);
        }
    }
    return std::ranges::max(error);
}

}  // namespace

void gauss_seidel::alloc(int most_rows, int bins) {
    const int fronts = wavefronts(most_rows, bins);
    coefficients_.alloc(bins, 0, fronts * slots - 1);
    x_.alloc(bins, -2, fronts + 1);  // the end bins look one place further, with a coefficient of 0
}

solver_outcome gauss_seidel::gsr(const column_system& system, solver_controls controls, bin_table& act) {
    return solve(system, controls.tolerance, controls.limit, act);
}

solver_outcome gauss_seidel::gsm(const column_system& system, solver_controls controls, bin_table& act) {
    return solve(system, controls.tolerance, controls.limit + 1, act);
}

solver_outcome gauss_seidel::solve(const column_system& system, float tolerance, int most_sweeps,
                                   bin_table& act) {
    arrange_by_wavefront(system, coefficients_);
    const first_guess guess =
        guess_solution(wavefronts(system.rows, system.bins), system.bins, coefficients_, x_);
    solver_outcome outcome;
    if (guess.highest > smallest_solution) do {
            outcome.error = sweep(system, coefficients_, guess.magnitude / 1000, x_);
            outcome.solved = ++outcome.sweeps < most_sweeps;
        } while (outcome.solved && outcome.error > tolerance);
    if (!outcome.solved) return outcome;

    for (int r = 0; r < system.rows; ++r)
        for (int m = 0; m < system.bins; ++m) act[r][m] = x_[r + m][m] > largest_action ? 0.0f : x_[r + m][m];
    return outcome;
}

}  // namespace kor
