#include <gtest/gtest.h>
#include <omp.h>

#include <cmath>
#include <limits>
#include <vector>

#include "solvers/compressed_rows.h"
#include "solvers/incomplete_lu.h"
#include "solvers/matrix_product.h"
#include "solvers/row_schedule.h"
#include "solvers/solver_def.h"
#include "solvers/vector_kernels.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace kor {
namespace {

TEST(VectorKernels, AgreeWithPlainLoopsForAnyLengthAndThreads) {
    const int threads = omp_get_max_threads();
    for (const int n : {0, 1, 7, 1003, 300000}) {
        std::vector<float> a(n + 1), b(n + 1);
        double product = 0.0, squares = 0.0, absolute = 0.0;
        for (int i = 0; i <= n; ++i) {
            a[i] = std::sin(0.37f * float(i));
            b[i] = 0.5f + std::cos(0.11f * float(i));
            if (i == n) break;  // the last value lies behind the vectors
            product += double(a[i]) * double(b[i]);
            squares += double(a[i]) * double(a[i]);
            absolute += std::fabs(double(a[i]));
        }
        std::vector<float> sums;
        for (const int count : {1, 4}) {
            omp_set_num_threads(count);
            sums.push_back(adbk(n, a.data(), b.data()));
            EXPECT_NEAR(sums.back(), product, 1e-6 * (absolute + 1.0));
            EXPECT_NEAR(adak(n, a.data()), squares, 1e-6 * squares);
            EXPECT_NEAR(sumabsk(n, a.data()), absolute, 1e-6 * absolute);

            std::vector<float> c = a, d = a, e = a, f = a;
            aesmbpak(n, 2.0f, b.data(), c.data());
            aeambk(n, d.data(), b.data());
            std::vector<float> columns(a.begin(), a.begin() + n);
            columns.insert(columns.end(), b.begin(), b.begin() + n);
            const float factors[] = {3.0f, -1.0f};
            aesumbmck(n, 2, columns.data(), factors, e.data());
            aeapbk(n, f.data(), b.data());
            for (int i = 0; i < n; ++i) {
                ASSERT_FLOAT_EQ(c[i], a[i] + 2.0f * b[i]);
                ASSERT_EQ(d[i], a[i] * b[i]);
                ASSERT_FLOAT_EQ(e[i], 3.0f * a[i] - b[i]);
                ASSERT_EQ(f[i], a[i] + b[i]);
            }
            for (const auto* vector : {&c, &d, &e, &f}) ASSERT_EQ((*vector)[n], a[n]);
        }
        EXPECT_EQ(sums[0], sums[1]);
    }
    omp_set_num_threads(threads);
}

TEST(VectorKernels, AFactorOfZeroLeavesTheOtherVectorUnread) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    std::vector<float> a = {1, 2, 3};
    const std::vector<float> bad(3, nan);
    aesmbpak(3, 0.0f, bad.data(), a.data());
    EXPECT_EQ(a, (std::vector<float>{1, 2, 3}));
    aesmbk(3, -0.0f, bad.data(), a.data());
    EXPECT_EQ(a, (std::vector<float>{0, 0, 0}));
    a = bad;
    aesmak(3, 0.0f, a.data());
    EXPECT_EQ(a, (std::vector<float>{0, 0, 0}));
}

TEST(CompressedRows, HoldTheActiveCellsInOrder) {
    test_grid_options options;
    options.uniform = true;
    make_cartesian_grid(2, 2, options);
    csr_pattern();
    const std::vector<int> ia(matrix.ia.begin(), matrix.ia.end()), ja(matrix.ja.begin(), matrix.ja.end());
    EXPECT_EQ(ia, (std::vector<int>{1, 4, 7, 10, 13}));
    EXPECT_EQ(ja, (std::vector<int>{1, 2, 3, 1, 2, 4, 1, 3, 4, 2, 3, 4}));

    face_array<float> acoef(4, grid.ncells_total);
    cell_array<float> ap(grid.ncells_total), x(grid.ncells_total), y(grid.ncells_total);
    for (int i = 1; i <= 4; ++i) {
        ap(i) = 10.0f * float(i);
        x(i) = float(1 << i);
        for (int k = 1; k <= 4; ++k) acoef(k, i) = float(i) + 0.1f * float(k);
    }
    coef2csr_s(acoef, ap);
    const array1<float> by_one_thread = matrix.a_csr;
    coef2csr(acoef, ap);
    EXPECT_TRUE(std::ranges::equal(matrix.a_csr, by_one_thread));
    EXPECT_TRUE(std::ranges::equal(matrix.idiag, std::vector<int>{1, 5, 8, 12}));
    ceaambk(4, matrix.a_csr, matrix.ja, matrix.ia, x, y);
    EXPECT_FLOAT_EQ(y(1), 10 * 2 - 1.2f * 4 - 1.1f * 8);   // east is 2, north is 3
    EXPECT_FLOAT_EQ(y(4), 40 * 16 - 4.4f * 8 - 4.3f * 4);  // west is 3, south is 2
}

TEST(CompressedRows, TwoFacesTowardsOneCellShareAnEntry) {
    make_cartesian_grid(2, 1, {.uniform = true});
    grid.cell2cell(1, 1) = 2;  // besides its east face
    csr_pattern();
    coef2csr(face_array<float>(4, grid.ncells_total, 1.0f), cell_array<float>(grid.ncells_total, 5.0f));
    EXPECT_TRUE(std::ranges::equal(matrix.a_csr, std::vector<float>{5, -2, -1, 5}));
}

TEST(MatrixProduct, IsTheSumOverAllFacesOnEveryGrid) {
    for (void (*make_grid)() : {+[] { make_cartesian_grid(70, 45); }, +[] { make_telescoping_grid(60, 30); },
                                +[] { make_mesh_grid(60, 30); }}) {
        make_grid();
        matrix_product_init();
        const int total = grid.ncells_total;
        face_array<float> acoef(grid.ncfacemax, total);
        cell_array<float> ap(total), x(total), y(total, -1.0f);
        for (int i = 1; i <= total; ++i) {
            ap(i) = 3.0f + 0.001f * float(i);
            x(i) = std::sin(float(i));
            for (int k = 1; k <= grid.ncfacemax; ++k) acoef(k, i) = float(k) + 0.1f * float(i % 7);
        }
        matrix_product(acoef, ap, x, y.data());
        for (int i = 1; i <= grid.ncells; ++i) {
            float expected = ap(i) * x(i);
            for (int k = 1; k <= grid.ncface(i); ++k) expected -= acoef(k, i) * x(grid.cell2cell(k, i));
            ASSERT_NEAR(y(i), expected, 1e-5f) << i;
        }
        EXPECT_EQ(y(grid.ncells + 1), -1.0f);
    }
}

// Gives the module's matrix the rows of a full one, without its zeros.
void set_matrix(const std::vector<std::vector<float>>& rows) {
    const int n = int(rows.size());
    grid = grid_def{};
    grid.ncells = grid.ncells_total = n;
    grid.ncface.alloc(n);
    ++matrix.pattern;
    std::vector<int> columns;
    std::vector<float> values;
    matrix.ia.alloc(n + 1, 1);
    for (int i = 1; i <= n; ++i) {
        for (int j = 1; j <= n; ++j) {
            if (rows[i - 1][j - 1] == 0.0f) continue;
            columns.push_back(j);
            values.push_back(rows[i - 1][j - 1]);
        }
        matrix.ia(i + 1) = int(columns.size()) + 1;
    }
    matrix.ja.alloc(int(columns.size()));
    matrix.a_csr.alloc(int(columns.size()));
    std::copy(columns.begin(), columns.end(), matrix.ja.begin());
    std::copy(values.begin(), values.end(), matrix.a_csr.begin());
}

TEST(IncompleteLu, SolvesWhatItFactorisesCompletely) {
    const std::vector<std::vector<float>> tridiagonal = {
        {4, -1, 0, 0, 0}, {-1, 4, -1, 0, 0}, {0, -1, 4, -1, 0}, {0, 0, -1, 4, -1}, {0, 0, 0, -1, 4}};
    // Several entries exceed twice the diagonal, so columns change places more than once.
    const std::vector<std::vector<float>> pivoting = {
        {1, 5, 0, 2, 0}, {3, 1, 0, 0, 1}, {0, 2, 1, 7, 0}, {4, 0, 1, 1, 0}, {1, 0, 9, 0, 2}};
    const std::vector<float> x = {1, -2, 3, 5, -4};
    solver_names();
    for (const auto& rows : {tridiagonal, pivoting, tridiagonal}) {
        set_matrix(rows);
        std::vector<float> y(5);
        for (int i = 0; i < 5; ++i)
            for (int j = 0; j < 5; ++j) y[i] += rows[i][j] * x[j];
        for (int repeat = 0; repeat < 2; ++repeat) {
            std::vector<float> solution = y;
            ilutp(5);
            ilu_solve(5, solution.data(), solution.data());
            for (int i = 0; i < 5; ++i) EXPECT_NEAR(solution[i], x[i], 2e-5f);
        }
    }
    set_matrix(tridiagonal);
    ilu0(5);
    std::vector<float> solution = {1, 0, 0, 0, 0};
    ilu_solve(5, solution.data(), solution.data());
    EXPECT_NEAR(solution[0], 209.0f / 780.0f, 1e-6f);
}

// A grid large enough for blocks that threads share
TEST(IncompleteLu, NearlySolvesLargeGridsWhateverTheThreads) {
    make_cartesian_grid(250, 150, {.uniform = true});
    const int n = grid.ncells;
    solver_names();
    solver_alloc();
    face_array<float> acoef(grid.ncfacemax, grid.ncells_total, 1.0f);
    cell_array<float> ap(grid.ncells_total, 4.1f), r(grid.ncells_total), z(grid.ncells_total), first, az = r;
    for (int i = 1; i <= n; ++i) r(i) = std::sin(0.01f * float(i % 250)) + std::cos(0.0003f * float(i));
    for (const int threads : {1, 3}) {
        omp_set_num_threads(threads);
        factorise_equation(acoef, ap);
        ilu_solve(n, r.data(), z.data());
        matrix_product(acoef, ap, z, az.data());
        float left = 0.0f, size = 0.0f;
        for (int i = 1; i <= n; ++i) {
            left += (r(i) - az(i)) * (r(i) - az(i));
            size += r(i) * r(i);
        }
        EXPECT_LT(std::sqrt(left / size), 0.5f);
        if (threads == 1) first = z;
        EXPECT_TRUE(std::equal(z.begin(), z.end(), first.begin()));
        ap.fill(8.0f);  // changes too much for the factors to serve again
        factorise_equation(acoef, ap);
        ap.fill(4.1f);
    }
    omp_set_num_threads(2);
}

TEST(IncompleteLu, FactorsServeUntilTheirMatrixHasChanged) {
    make_cartesian_grid(3, 2, {.uniform = true});
    solver_names();
    solver_alloc();
    const face_array<float> uncoupled(4, grid.ncells_total);
    cell_array<float> ap(grid.ncells_total, 4.0f);
    const auto pivot_with = [&](float diagonal) {
        ap(5) = diagonal;
        factorise_equation(uncoupled, ap);
        std::vector<float> x(6, 1.0f);
        ilu_solve(6, x.data(), x.data());
        return 1.0f / x[4];
    };
    EXPECT_FLOAT_EQ(pivot_with(4.0f), 4.0f);
    EXPECT_FLOAT_EQ(pivot_with(5.0f), 4.0f);
    EXPECT_FLOAT_EQ(pivot_with(6.0f), 6.0f);  // small changes add up
    EXPECT_FLOAT_EQ(pivot_with(9.0f), 9.0f);
    EXPECT_FLOAT_EQ(pivot_with(3.9f), 4.0f);  // equations take turns
}

TEST(IncompleteLu, SplitKeepsTheLargest) {
    std::vector<factor_entry> entries = {{1, 0.1f}, {2, -3}, {3, 2}, {4, -0.5f}, {5, 4}, {6, 1}};
    ilu_qsplit(entries, 7);
    EXPECT_EQ(entries[0].column, 1);
    ilu_qsplit(entries, 3);
    EXPECT_EQ(entries[2].column, 3);
    EXPECT_EQ(entries[0].column + entries[1].column, 2 + 5);
}

}  // namespace
}  // namespace kor
