// The linear system of one frequency in one segment of a column, and its three solvers. For the wave action x
// of row r (from 0) and bin m:
//
//   diagonal x(r, m) + below x(r - 1, m) + above x(r + 1, m) + lower x(r, m - 1) + upper x(r, m + 1) = rhs
//
// There is nothing beyond the first and the last bin. Beyond the first row lies, for bin m, that row's own
// bin first_mirror[m], which a wall reflects into it, or nothing; likewise beyond the last row.
#pragma once

#include "state/wave_options.h"
#include "wave/transform/bins.h"

namespace kor {

struct column_system {
    static constexpr int no_mirror = -1;
    using mirror_bins = std::array<int, bin_values().size()>;

    int rows = 0, bins = 0;  // at least two rows
    bin_table diagonal, below, above, lower, upper, rhs;
    mirror_bins first_mirror, last_mirror;

    void alloc(int most_rows, int bin_count) {
        bins = bin_count;
        for (bin_table* table : {&diagonal, &below, &above, &lower, &upper, &rhs})
            table->alloc(bins, 0, most_rows - 1);
    }
};

struct solver_controls {
    float tolerance;  // of the largest relative change in a sweep
    int limit;        // of the Gauss-Seidel sweeps; ADI, which sweeps twice in an iteration, has half of it

    // Cells of a laboratory's size get the finer one.
    static solver_controls for_cell_size(float dx) {
        return dx > 0.5f ? solver_controls{0.001f, 1000} : solver_controls{1e-6f, 10000};
    }
};

struct solver_outcome {
    bool solved = true;  // otherwise the limit was reached, and act is as it was
    int sweeps = 0;
    float error = 0;
};

inline constexpr float smallest_diagonal = 1e-4f;   // an unknown with less has no first guess
inline constexpr float smallest_solution = 1e-20f;  // a first guess with nothing above it is not improved
inline constexpr float largest_action = 5000.0f;    // a value above it is a runaway and becomes 0

// Gauss-Seidel sweeps in the order of the rows and, within a row, of the bins. An unknown without a first
// guess stays 0, and neighbours without positive action are left out.
class gauss_seidel {
  public:
    void alloc(int most_rows, int bins);
    // The two differ in their limit alone: gsr must converge before the last sweep, gsm may do so in it.
    solver_outcome gsr(const column_system& system, solver_controls controls, bin_table& act);
    solver_outcome gsm(const column_system& system, solver_controls controls, bin_table& act);

  private:
    solver_outcome solve(const column_system& system, float tolerance, int most_sweeps, bin_table& act);

    bin_table coefficients_, x_;  // by wavefront
};

// Alternating line relaxation: tridiagonal solves along the bins of each row, then along the rows of each
// bin.
class line_relaxation {
  public:
    void alloc(int most_rows, int bins);
    solver_outcome adi(const column_system& system, solver_controls controls, bin_table& act);

  private:
    struct element {
        float from_previous, pivot, from_next;  // Thomas algorithm: a, p and c'
        float line_before, line_after, rhs;
    };
    // The unknowns as lines of one direction: (position, line), x with a margin all round.
    struct lines {
        array2<element> elements;
        array2<float> x;
        void factor(int line, int position, float previous, float diagonal, float next);
        void solve(int line, int length, float runaway);
    };

    bool start(const column_system& system);
    void sweep_rows(const column_system& system);
    float sweep_bins(const column_system& system);

    lines rows_, bins_;
    array2<float> before_;  // x at the start of an iteration, (row, bin)
};

}  // namespace kor
