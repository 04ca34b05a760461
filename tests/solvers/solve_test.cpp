#include <gtest/gtest.h>
#include <omp.h>

#include <cmath>

#include "solvers/linear_solvers.h"
#include "solvers/solver_def.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// An equation on the grid with a known solution: diffusion that is ten times stronger in x than in y, a sink,
// and, unless it is to be symmetric, an upwind current of a cell Peclet number above 1.
struct test_equation {
    face_array<float> acoef;
    cell_array<float> su, sp, res, exact;

    explicit test_equation(bool symmetric) {
        const int total = grid.ncells_total;
        acoef.alloc(grid.ncfacemax, total);
        for (auto* field : {&su, &sp, &res, &exact}) field->alloc(total);
        for (int i = 1; i <= total; ++i) exact(i) = 3.0f + std::sin(0.05f * grid.x(i)) + 0.01f * grid.y(i);
        for (int i = 1; i <= grid.ncells; ++i) {
            double sum = 0.0, neighbours = 0.0;
            for (int k = 1; k <= grid.ncface(i); ++k) {
                const float normal_x = grid.fnx(k, i);
                acoef(k, i) = grid.dsxy(k, i) * (0.1f + 0.9f * normal_x * normal_x);
                const float current = 0.2f * grid.dsx(k, i) - 0.3f * grid.dsy(k, i);
                if (!symmetric) acoef(k, i) += std::max(-current, 0.0f);
                sum += double(acoef(k, i));
                neighbours += double(acoef(k, i)) * double(exact(grid.cell2cell(k, i)));
            }
            sp(i) = -0.03f * float(sum);
            su(i) = float((sum - double(sp(i))) * double(exact(i)) - neighbours);
        }
    }

    // The known solution in dummy cells, another one in the rest.
    cell_array<float> first_guess() const {
        cell_array<float> phi = exact;
        for (int i = 1; i <= grid.ncells; ++i) phi(i) = 1.0f;
        return phi;
    }
    float solve_once(cell_array<float>& phi, int ieq) {
        cell_array<float> source = su;
        solve(acoef, source, sp, res, phi, ieq);
        return solver.resid[ieq];
    }
    float error(const cell_array<float>& phi) const {
        float largest = 0.0f;
        for (int i = 1; i <= grid.ncells_total; ++i) {
            const float difference = std::fabs(phi(i) - exact(i));
            if (std::isnan(difference) || difference > largest) largest = difference;
        }
        return largest;
    }
};

void choose_solver(int index) {
    solver_names();
    solver.solver_index = index;
    solver_init();
    solver_alloc();
    flow.iwet.alloc(grid.ncells_total, 1);
}

const std::pair<const char*, void (*)()> test_grids[] = {
    {"Cartesian", [] { make_cartesian_grid(22, 17); }},
    {"telescoping", [] { make_telescoping_grid(15, 12); }},
    {"mesh", [] { make_mesh_grid(18, 14); }},
};

class EverySolver : public testing::TestWithParam<int> {};

TEST_P(EverySolver, ReachesTheKnownSolutionOnEveryGrid) {
    const bool krylov = GetParam() == solver_gmres || GetParam() == solver_bicgstab;
    for (const auto& [name, make_grid] : test_grids) {
        make_grid();
        choose_solver(GetParam());
        for (float& relaxation : solver.relax) relaxation = 1.0f;
        for (const int ieq : {eq_pressure, eq_u, eq_sediment}) {
            SCOPED_TRACE(std::string(name) + ", equation " + std::to_string(ieq));
            test_equation equation(ieq == eq_pressure);
            cell_array<float> phi = equation.first_guess();
            const float first = equation.solve_once(phi, ieq);
            // Even a solver with a swapped face or sign may get there in the end, but not as fast.
            const bool strong = krylov || (GetParam() >= solver_sip && ieq == eq_pressure);
            EXPECT_LT(equation.solve_once(phi, ieq), (strong ? 0.002f : 0.2f) * first);
            for (int call = 0; call < 60; ++call) equation.solve_once(phi, ieq);
            EXPECT_LT(equation.error(phi), 2e-4f);
            for (int i = grid.ncells + 1; i <= grid.ncells_total; ++i) ASSERT_EQ(phi(i), equation.exact(i));
        }
    }
}

// A dry cell takes the mean level of its wet neighbours, or of all when none is wet; no wet cell follows it.
// In shallow water and short steps the wet cells are coupled far more weakly than the dry ones, and conjugate
// gradients alone would diverge.
TEST_P(EverySolver, CopesWithTheLevelsOfDryCells) {
    const struct {
        int rows, first_dry_column;
        float wet_coupling;
    } cases[] = {{4, 7, 1.0f}, {8, 5, 0.01f}};
    for (const auto& c : cases) {
        make_cartesian_grid(12, c.rows, {.uniform = true});
        choose_solver(GetParam());
        test_equation equation(true);
        const auto is_wet = [&](int i) { return i > grid.ncells || grid.x(i) < grid.x(c.first_dry_column); };
        for (int i = 1; i <= grid.ncells; ++i) {
            equation.sp(i) *= is_wet(i) ? c.wet_coupling : 0.0f;
            equation.su(i) = -equation.sp(i) * equation.exact(i);
            const bool beside_water = is_wet(i) || is_wet(grid.cell2cell(4, i));
            for (int k = 1; k <= 4; ++k) {
                const int n = grid.cell2cell(k, i);
                float& a = equation.acoef(k, i);
                a = is_wet(i) ? a * c.wet_coupling : float(n <= grid.ncells);
                if (beside_water && !is_wet(n)) a = 0.0f;
                equation.su(i) += a * (equation.exact(i) - equation.exact(n));
            }
        }
        cell_array<float> phi = equation.first_guess();
        for (int call = 0; call < 60; ++call) equation.solve_once(phi, eq_pressure);
        EXPECT_LT(equation.error(phi), 1e-3f) << c.wet_coupling;
    }
}

// Only one end gives the water of a closed channel its level.
TEST_P(EverySolver, BringsALevelToTheFarEndOfAChannel) {
    make_cartesian_grid(40, 3, {.uniform = true});
    choose_solver(GetParam());
    const int total = grid.ncells_total;
    face_array<float> acoef(4, total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= 4; ++k)
            acoef(k, i) = grid.cell2cell(k, i) <= grid.ncells || (k == 4 && grid.x(i) < grid.x(2));
    cell_array<float> su(total), res(total), phi(total);
    const cell_array<float> sp(total);
    for (int i = grid.ncells + 1; i <= total; ++i) phi(i) = 1.0f;
    solve(acoef, su, sp, res, phi, eq_pressure);
    float worst = 0.0f;
    for (int i = 1; i <= grid.ncells; ++i) worst = std::max(worst, std::fabs(1.0f - phi(i)));
    EXPECT_LT(worst, 0.01f);
}

TEST_P(EverySolver, LeavesAnExactStartUnchanged) {
    make_cartesian_grid(22, 17);
    choose_solver(GetParam());
    for (float& relaxation : solver.relax) relaxation = 1.0f;
    const int total = grid.ncells_total;
    const face_array<float> acoef(4, total, 2.0f);
    cell_array<float> su(total, 3.0f), res(total), phi(total, 3.0f);
    const cell_array<float> sp(total, -1.0f);
    for (const int ieq : {eq_pressure, eq_salinity}) {
        solve(acoef, su, sp, res, phi, ieq);
        EXPECT_EQ(solver.resid[ieq], 0.0f);
        for (int i = 1; i <= total; ++i) ASSERT_FLOAT_EQ(phi(i), 3.0f);
    }
}

TEST_P(EverySolver, TakesALimitOfZeroAsNoIteration) {
    make_cartesian_grid(22, 17);
    choose_solver(GetParam());
    for (int& limit : solver.maxit) limit = 0;
    for (int& limit : solver.maxit_base) limit = 0;
    test_equation equation(true);
    cell_array<float> phi = equation.first_guess();
    equation.solve_once(phi, eq_pressure);
    for (int i = 1; i <= grid.ncells; ++i) ASSERT_EQ(phi(i), 1.0f);
}

INSTANTIATE_TEST_SUITE_P(Solvers, EverySolver, testing::Range(1, int(solver_name.size())),
                         [](const auto& info) {
                             std::string name(solver_name[std::size_t(info.param)]);
                             std::erase(name, '-');
                             return name;
                         });

// The sweeps that threads share must give what one thread gives, to the last bit. The first sweep of each
// kind is made by one thread in any case, the second one is shared.
TEST(SharedSweeps, ResultDoesNotDependOnTheThreads) {
    const int threads = omp_get_max_threads();
    make_cartesian_grid(320, 60);
    for (const int index : {solver_gmres, solver_bicgstab, solver_sip, solver_iccgstab}) {
        cell_array<float> phi[2];
        for (const int shared : {0, 1}) {
            omp_set_num_threads(shared ? 5 : 1);  // which share the blocks unevenly
            choose_solver(index);
            std::fill(std::begin(solver.maxit), std::end(solver.maxit), 3);
            test_equation symmetric(true), equation(false);
            phi[shared] = equation.first_guess();
            symmetric.solve_once(phi[shared], eq_pressure);
            equation.solve_once(phi[shared], eq_u);
        }
        for (int i = 1; i <= grid.ncells; ++i) ASSERT_EQ(phi[0](i), phi[1](i)) << index << ", cell " << i;
    }
    omp_set_num_threads(threads);
}

// Two cells side by side, closed by dummy cells.
void make_two_cells() {
    grid = grid_def{};
    grid.ncells = 2;
    grid.ncells_total = 8;
    grid.ncface.alloc(8, 4);
    grid.cell2cell.alloc(4, 8, 0);
    const int neighbours[2][4] = {{3, 2, 4, 5}, {6, 7, 8, 1}};
    for (int i : {1, 2})
        for (int k = 1; k <= 4; ++k) grid.cell2cell(k, i) = neighbours[i - 1][k - 1];
    flow.iwet.alloc(8, 1);
}

// What is left in a laboratory's equations is minute from the start.
TEST(Solve, GmresIsAsFastInSmallEquationsAsInLargeOnes) {
    make_cartesian_grid(22, 17);
    choose_solver(solver_gmres);
    solver.maxit[eq_pressure] = 2;
    float errors[2];
    for (const int small : {0, 1}) {
        test_equation equation(true);
        const float scale = small ? 0x1p-34f : 1.0f;
        for (float& a : equation.acoef) a *= scale;
        for (auto* field : {&equation.su, &equation.sp})
            for (float& value : *field) value *= scale;
        cell_array<float> phi = equation.first_guess();
        equation.solve_once(phi, eq_pressure);
        errors[small] = equation.error(phi);
    }
    EXPECT_NEAR(errors[1], errors[0], 0.01f * errors[0]);
}

TEST(Solve, SipLeavesTheLevelOfADryStripAlone) {
    make_cartesian_grid(3, 1, {.uniform = true});
    choose_solver(solver_sip);
    const int total = grid.ncells_total;
    face_array<float> acoef(4, total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= 4; ++k) acoef(k, i) = grid.cell2cell(k, i) <= grid.ncells;
    cell_array<float> su(total), sp(total), res(total), phi(total, 2.0f);
    solve(acoef, su, sp, res, phi, eq_pressure);
    EXPECT_EQ(phi(2), 2.0f);
}

TEST(Solve, RelaxesAndMeasuresTheResidual) {
    make_two_cells();
    solver_names();
    solver.solver_index = solver_adi;  // solves nothing
    face_array<float> acoef(4, 8, 1.0f);
    cell_array<float> su(8, 5.0f), res(8), phi(8);
    const cell_array<float> sp(8, -4.0f);
    phi(1) = 2.0f, phi(2) = 3.0f, phi(3) = 7.0f;
    solver.relax[eq_u] = 0.5f;
    solver.solver_status = status_reduce_next_step;
    solve(acoef, su, sp, res, phi, eq_u);
    // diagonal 8 / 0.5 = 16; source 5 + 0.5 * 16 * phi
    EXPECT_FLOAT_EQ(su(1), 21.0f);
    EXPECT_FLOAT_EQ(su(2), 29.0f);
    EXPECT_FLOAT_EQ(res(1), (21.0f - 32.0f + 10.0f) / 16.0f);
    EXPECT_FLOAT_EQ(res(2), (29.0f - 48.0f + 2.0f) / 16.0f);
    EXPECT_FLOAT_EQ(solver.resid[eq_u], std::sqrt((1.0f + 17.0f * 17.0f) / 256.0f / 2.0f));
    EXPECT_EQ(solver.solver_status, 1);
    EXPECT_EQ(phi(1), 2.0f);

    // A dry cell counts as solved, whatever its coefficients are.
    flow.iwet(2) = 0;
    for (int k = 1; k <= 4; ++k) acoef(k, 2) = 0.0f;
    cell_array<float> no_sink(8);
    no_sink(1) = -4.0f;
    su.fill(5.0f);
    solve(acoef, su, no_sink, res, phi, eq_u);
    EXPECT_EQ(res(2), 0.0f);
    EXPECT_FLOAT_EQ(solver.resid[eq_u], std::sqrt(1.0f / 256.0f / 2.0f));
}

TEST(Solve, HybridRaisesTheLimitsOfItsSweeps) {
    make_two_cells();
    solver_names();
    solver.solver_index = solver_hybrid;
    const int limits[] = {0, 20, 5, 5, 3, 3}, afterwards[] = {0, 20, 5, 5, 15, 15};
    std::copy(std::begin(limits), std::end(limits), solver.maxit);
    std::copy(std::begin(limits), std::end(limits), solver.maxit_base);
    const face_array<float> acoef(4, 8, 1.0f);
    cell_array<float> su(8, 5.0f), sp(8, -0.5f), res(8), phi(8);
    solve(acoef, su, sp, res, phi, eq_u);
    for (int ieq = 1; ieq <= 5; ++ieq) EXPECT_EQ(solver.maxit[ieq], afterwards[ieq]);
}

TEST(PointIteration, OneSweepByHand) {
    // Three cells in a row, 1 - 2 - 3, with a dummy cell at both ends.
    grid = grid_def{};
    grid.ncells = 3;
    grid.ncells_total = 5;
    grid.ncface.alloc(5, 2);
    grid.cell2cell.alloc(2, 5);
    const int neighbours[3][2] = {{4, 2}, {1, 3}, {2, 5}};
    for (int i = 1; i <= 3; ++i)
        for (int k : {1, 2}) grid.cell2cell(k, i) = neighbours[i - 1][k - 1];
    const face_array<float> acoef(2, 5, 1.0f);
    const cell_array<float> ap(5, 2.0f), su(5, 1.0f);
    const int threads = omp_get_max_threads();
    omp_set_num_threads(1);
    using values = std::array<float, 3>;
    const auto result = [&](auto sweep) {
        cell_array<float> phi(5);
        phi(4) = 1.0f, phi(5) = 3.0f;
        sweep(phi);
        EXPECT_EQ(phi(4), 1.0f);
        EXPECT_EQ(phi(5), 3.0f);
        return values{phi(1), phi(2), phi(3)};
    };
    EXPECT_EQ(result([&](auto& phi) { gauss_seidel(1, acoef, ap, su, phi); }), (values{1, 1, 2.5f}));
    EXPECT_EQ(result([&](auto& phi) { solv_gs(1, acoef, ap, su, phi); }), (values{1, 1, 2.5f}));
    EXPECT_EQ(result([&](auto& phi) { gauss_seidel_sor(1, 1.5f, acoef, ap, su, phi); }),
              (values{1.5f, 1.875f, 4.40625f}));
    EXPECT_EQ(result([&](auto& phi) { solv_sor(2, 1.0f, acoef, ap, su, phi); }), (values{1.5f, 2.5f, 3.25f}));
    EXPECT_EQ(result([&](auto& phi) { solv_sgs(1, acoef, ap, su, phi); }), (values{0, 0, 0}));
    // forward 1, 1, 2.5; backward 2.5, 2.25, 2.125
    EXPECT_EQ(result([&](auto& phi) { solv_sgs(3, acoef, ap, su, phi); }), (values{2.125f, 2.25f, 2.5f}));
    EXPECT_EQ(result([&](auto& phi) { solv_ssorac(2, acoef, ap, su, phi); }), (values{2.125f, 2.25f, 2.5f}));
    omp_set_num_threads(threads);
}

}  // namespace
}  // namespace kor
