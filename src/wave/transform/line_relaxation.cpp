// The ADI solver of a column system. The lines are factored once, and the unknowns are kept both by rows and
// by bins, so that every line lies together in memory.
#include <cmath>
#include <limits>

#include "wave/transform/column_system.h"

namespace kor {

void line_relaxation::alloc(int most_rows, int bins) {
    rows_.elements.alloc_range(0, bins - 1, 0, most_rows - 1);
    rows_.x.alloc_range(-1, bins, -1, most_rows);
    bins_.elements.alloc_range(0, most_rows - 1, 0, bins - 1);
    bins_.x.alloc_range(-1, most_rows, -1, bins);
    before_.alloc_range(0, most_rows - 1, 0, bins - 1);
}

void line_relaxation::lines::factor(int line, int position, float previous, float diagonal, float next) {
    element& e = elements(position, line);
    const float carried = position > 0 ? elements(position - 1, line).from_next : 0.0f;
    e.from_previous = -previous;
    e.pivot = 1 / (1e-10f + diagonal + previous * carried);
    e.from_next = -next * e.pivot;
}

// The margin of x holds the values beyond the line's ends. Values beyond `runaway` become 0.
void line_relaxation::lines::solve(int line, int length, float runaway) {
    float carried = x(-1, line);
    for (int n = 0; n < length; ++n) {
        const element& e = elements(n, line);
        const float known = e.rhs - e.line_before * x(n, line - 1) - e.line_after * x(n, line + 1);
        x(n, line) = carried = (known + e.from_previous * carried) * e.pivot;
    }
    carried = x(length, line);
    for (int n = length - 1; n >= 0; --n) {
        carried = x(n, line) + elements(n, line).from_next * carried;
        if (std::abs(carried) > runaway) [[unlikely]]
            carried = 0;
        x(n, line) = carried;
    }
}

// Factors the lines and makes the first guess; false when that is all there is to do.
bool line_relaxation::start(const column_system& s) {
    bool any = false;
    for (int r = 0; r < s.rows; ++r)
        for (int m = 0; m < s.bins; ++m) {
            const float diagonal = s.diagonal[r][m], rhs = s.rhs[r][m];
            rows_.elements(m, r) = {0, 0, 0, s.below[r][m], s.above[r][m], rhs};
            rows_.factor(r, m, s.lower[r][m], diagonal, s.upper[r][m]);
            bins_.elements(r, m) = {0, 0, 0, s.lower[r][m], s.upper[r][m], rhs};
            bins_.factor(m, r, s.below[r][m], diagonal, s.above[r][m]);
            rows_.x(m, r) = before_(r, m) = diagonal > smallest_diagonal ? rhs / diagonal : 0.0f;
            any |= rows_.x(m, r) > smallest_solution;
        }
    return any;
}

void line_relaxation::sweep_rows(const column_system& s) {
    const auto reflect = [&](const column_system::mirror_bins& mirror, int row, int beyond) {
        for (int m = 0; m < s.bins; ++m) rows_.x(m, beyond) = rows_.x(mirror[m], row);
    };
    static_assert(column_system::no_mirror == -1, "it names the margin, which is 0");
    reflect(s.first_mirror, 0, -1);
    reflect(s.last_mirror, s.rows - 1, s.rows);
    for (int r = 0; r < s.rows; ++r) rows_.solve(r, s.bins, std::numeric_limits<float>::infinity());
    for (int r = 0; r < s.rows; ++r)
        for (int m = 0; m < s.bins; ++m) bins_.x(r, m) = rows_.x(m, r);
}

// Returns the largest relative change of the whole iteration.
float line_relaxation::sweep_bins(const column_system& s) {
    float error = 0;
    for (int m = 0; m < s.bins; ++m) {
        bins_.x(-1, m) = bins_.x(0, s.first_mirror[m]);
        bins_.x(s.rows, m) = bins_.x(s.rows - 1, s.last_mirror[m]);
        bins_.solve(m, s.rows, largest_action);
        for (int r = 0; r < s.rows; ++r) {
            const float next = bins_.x(r, m), old = before_(r, m);
            error = larger(error, std::abs((next - old) / (old + 1e-20f)));
            before_(r, m) = next;
        }
    }
    for (int r = 0; r < s.rows; ++r)
        for (int m = 0; m < s.bins; ++m) rows_.x(m, r) = bins_.x(r, m);
    return error;
}

solver_outcome line_relaxation::adi(const column_system& system, solver_controls controls, bin_table& act) {
    solver_outcome outcome;
    if (start(system)) do {
            sweep_rows(system);
            outcome.error = sweep_bins(system);
            outcome.solved = ++outcome.sweeps < controls.limit / 2;
        } while (outcome.solved && outcome.error >= controls.tolerance);
    if (!outcome.solved) return outcome;

    for (int r = 0; r < system.rows; ++r)
        for (int m = 0; m < system.bins; ++m)
            act[r][m] = rows_.x(m, r) > largest_action ? 0.0f : rows_.x(m, r);
    return outcome;
}

}  // namespace kor
