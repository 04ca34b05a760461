// The three solvers of a column system against direct elimination, and Gauss-Seidel by wavefronts against
// plain sweeps.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "wave/transform/column_system.h"

namespace kor {
namespace {

// Diagonally dominant, with walls at both ends that reflect the outer bins.
column_system random_system(int rows, int bins) {
    std::mt19937 numbers(rows * 100 + bins);
    const auto between = [&](float low, float high) {
        return low + (high - low) * float(numbers() % 1000) / 1000;
    };
    column_system s;
    s.alloc(s.rows = rows, bins);
    for (int r = 0; r < rows; ++r)
        for (int m = 0; m < bins; ++m) {
            s.diagonal[r][m] = between(1.5f, 2.5f);
            for (bin_table* table : {&s.below, &s.above, &s.lower, &s.upper})
                (*table)[r][m] = between(-0.3f, -0.01f);
            s.lower[r][0] = s.upper[r][bins - 1] = 0;
            s.rhs[r][m] = between(0.1f, 1);
        }
    for (int m = 0; m < bins; ++m) {
        const bool mirrored = std::abs(bins - 1 - 2 * m) > 1;
        s.first_mirror[m] = mirrored && m % 2 == 0 ? bins - 1 - m : column_system::no_mirror;
        s.last_mirror[m] = mirrored ? bins - 1 - m : column_system::no_mirror;
    }
    return s;
}

// Calls visit(coefficient, unknown) for the neighbours of an unknown; unknowns count row by row from 0.
template <class Visit>
void for_neighbours(const column_system& s, int l, const Visit& visit) {
    const int r = l / s.bins, m = l % s.bins, last = s.rows - 1;
    if (r > 0 || s.first_mirror[m] >= 0) visit(s.below[r][m], r > 0 ? l - s.bins : s.first_mirror[m]);
    if (r < last || s.last_mirror[m] >= 0)
        visit(s.above[r][m], r < last ? l + s.bins : l - m + s.last_mirror[m]);
    if (m > 0) visit(s.lower[r][m], l - 1);
    if (m < s.bins - 1) visit(s.upper[r][m], l + 1);
}

std::vector<double> eliminate(const column_system& s) {
    const int n = s.rows * s.bins;
    std::vector<std::vector<double>> a(n, std::vector<double>(n + 1));
    for (int l = 0; l < n; ++l) {
        a[l][l] = s.diagonal[l / s.bins][l % s.bins];
        a[l][n] = s.rhs[l / s.bins][l % s.bins];
        for_neighbours(s, l, [&](float coefficient, int other) { a[l][other] += coefficient; });
    }
    for (int p = 0; p < n; ++p)
        for (int l = 0; l < n; ++l)
            if (const double factor = a[l][p] / a[p][p]; l != p)
                for (int c = p; c <= n; ++c) a[l][c] -= factor * a[p][c];
    std::vector<double> x(n);
    for (int l = 0; l < n; ++l) x[l] = a[l][n] / a[l][l];
    return x;
}

struct solvers {
    gauss_seidel points;
    line_relaxation lines;
    bin_table act;

    solvers(int rows, int bins) {
        points.alloc(rows, bins);
        lines.alloc(rows, bins);
        act.alloc(bins, 0, rows - 1);
    }
    solver_outcome solve(int isolv, const column_system& s, solver_controls controls = {0.001f, 1000}) {
        act.clear();
        return isolv == solver_gsr   ? points.gsr(s, controls, act)
               : isolv == solver_adi ? lines.adi(s, controls, act)
                                     : points.gsm(s, controls, act);
    }
};

TEST(column_solvers, all_three_agree_with_direct_elimination) {
    for (int bins : {5, 8, 35}) {
        solvers solver(9, bins);
        for (int rows : {9, 2, 4}) {  // a shorter segment finds what a longer one has left
            const column_system s = random_system(rows, bins);
            const std::vector<double> exact = eliminate(s);
            for (int isolv : {solver_gsr, solver_adi, solver_gsm}) {
                ASSERT_TRUE(solver.solve(isolv, s).solved);
                for (int l = 0; l < rows * bins; ++l)
                    ASSERT_NEAR(solver.act[l / bins][l % bins] / exact[l], 1, 0.001)
                        << isolv << " " << rows << " " << l;
            }
        }
    }
}

TEST(column_solvers, wavefronts_give_the_values_of_plain_sweeps) {
    column_system s = random_system(40, 16);
    s.diagonal[3][3] = 5e-5f;  // left at 0
    s.above[7][2] = -9e-5f;    // counts, however small
    s.rhs[9][9] = -3;          // its neighbours take nothing from it
    s.rhs[20][5] = 2000;       // their sums start again
    solvers solver(40, 16);
    const int sweeps = solver.solve(solver_gsm, s).sweeps;

    std::vector<float> x(40 * 16);
    for (int sweep = 0; sweep <= sweeps; ++sweep)
        for (int l = 0; l < 40 * 16; ++l) {
            float sum = 0;
            for_neighbours(s, l, [&](float coefficient, int other) {
                if (sweep == 0 || x[other] <= 1e-18f) return;
                sum = (std::abs(sum) > 100 ? 0 : sum) + coefficient * x[other];
            });
            if (const float diagonal = s.diagonal[l / 16][l % 16]; diagonal >= 1e-4f)
                x[l] = (s.rhs[l / 16][l % 16] - sum) / diagonal;
        }
    for (int l = 0; l < 40 * 16; ++l) ASSERT_FLOAT_EQ(solver.act[l / 16][l % 16], x[l]) << l;
}

TEST(column_solvers, limits_runaways_and_empty_systems) {
    column_system s = random_system(4, 5);
    solvers solver(4, 5);
    for (int isolv : {solver_gsr, solver_adi, solver_gsm}) {
        // Only gsm may use the last sweep of its limit.
        const int needed = solver.solve(isolv, s).sweeps, per_sweep = isolv == solver_adi ? 2 : 1;
        const int least_limit = isolv == solver_gsm ? needed : needed + 1;
        EXPECT_TRUE(solver.solve(isolv, s, {0.001f, least_limit * per_sweep}).solved);
        const solver_outcome failed = solver.solve(isolv, s, {0.001f, (least_limit - 1) * per_sweep});
        EXPECT_FALSE(failed.solved);
        EXPECT_EQ(failed.sweeps, needed);
        EXPECT_EQ(solver.act[1][1], 0);
    }
    s.rhs[1][1] = 6000 * s.diagonal[1][1];
    for (int isolv : {solver_gsr, solver_adi, solver_gsm}) {
        EXPECT_TRUE(solver.solve(isolv, s).solved);
        EXPECT_EQ(solver.act[1][1], 0);
    }
    s.rhs.clear();
    for (int isolv : {solver_gsr, solver_adi, solver_gsm}) EXPECT_EQ(solver.solve(isolv, s).sweeps, 0);
    EXPECT_EQ(solver_controls::for_cell_size(0.5f).tolerance, 1e-6f);
}

}  // namespace
}  // namespace kor
