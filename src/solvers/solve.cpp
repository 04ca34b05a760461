// The one way to solve an implicit equation: relaxation, residual, and the solver of the user's choice.
#include <cmath>

#include "base/messages.h"
#include "base/run_state.h"
#include "solvers/compressed_rows.h"
#include "solvers/incomplete_lu.h"
#include "solvers/linear_solvers.h"
#include "solvers/matrix_product.h"
#include "solvers/row_schedule.h"
#include "solvers/shared_loops.h"
#include "solvers/solver_def.h"
#include "solvers/vector_kernels.h"
#include "state/flow_state.h"

namespace kor {

void ready_work_vector(cell_array<float>& work) {
    if (work.extent() != grid.ncells_total) work.alloc(grid.ncells_total);
    for (int i = grid.ncells + 1; i <= grid.ncells_total; ++i) work(i) = 0.0f;
}

void solver_alloc() {
    const int index = solver.solver_index;
    if (index < solver_iccg) {
        csr_pattern();
        keep_factors(flow_matrices);
        solver.ilu_lfil = index == solver_bicgstab || index == solver_hybrid ? 35 : 8;
    }
    if (index >= solver_sip) cell_schedule.build();
    matrix_product_init();
}

namespace {

// Of one cell, divided by the diagonal
float residual(const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
               const cell_array<float>& phi, int i) {
    return flow.iwet(i) == 0 ? 0.0f : (su(i) - ap(i) * phi(i) + neighbour_sum(acoef, phi, i)) / ap(i);
}

// The root mean square of what residual_of(i) gives for the active cells
template <class Residual>
float norm_of(const Residual& residual_of) {
    const float sum = sum_over(grid.ncells, [&](int i) {
        const float value = residual_of(i);
        return value * value;
    });
    return std::sqrt(sum / float(grid.ncells));
}

// Forms the relaxed diagonal, adds the relaxation's share to the source, and gives the norm of the residual.
float relax_equation(const face_array<float>& acoef, cell_array<float>& su, const cell_array<float>& sp,
                     cell_array<float>& res, const cell_array<float>& phi, float relaxation,
                     cell_array<float>& ap) {
    return norm_of([&](int i) {
        float diagonal = -sp(i);
        for (int k = 1; k <= grid.ncface(i); ++k) diagonal += acoef(k, i);
        ap(i) = diagonal * (1.0f / relaxation);
        su(i) += (1.0f - relaxation) * ap(i) * phi(i);
        return res(i) = residual(acoef, ap, su, phi, i);
    });
}

void use_chosen_solver(const face_array<float>& acoef, const cell_array<float>& ap,
                       const cell_array<float>& su, cell_array<float>& phi, int ieq) {
    using solver_call = void (*)(int, const face_array<float>&, const cell_array<float>&,
                                 const cell_array<float>&, cell_array<float>&);
    const auto run_solver = [&](solver_call call) { call(solver.maxit[ieq], acoef, ap, su, phi); };
    const auto run_relaxed = [&](auto call) {
        call(solver.maxit[ieq], solver.sor_constant, acoef, ap, su, phi);
    };
    const bool pressure = ieq == eq_pressure;
    const float norm = solver.resid[ieq];
    const bool nearly_solved = pressure && norm < 0.001f;
    switch (solver.solver_index) {
        case solver_gauss_seidel:
            run_solver(gauss_seidel);
            break;
        case solver_sor:
            if (nearly_solved)
                run_relaxed(solv_ssor);
            else
                run_solver(solv_sgs);
            break;
        case solver_bicgstab:
            run_solver(pbicgstab);
            break;
        case solver_gmres:
            run_solver(pgmres);
            break;
        case solver_hybrid:
            if (pressure && norm > 1e-4f) {
                run_solver(pbicgstab);
                break;
            }
            // Sweeps need higher limits. Those of sediment and salinity follow the velocity and stay.
            for (int eq : {eq_pressure, eq_u, eq_v}) solver.maxit[eq] = 4 * solver.maxit_base[eq];
            solver.maxit[eq_sediment] = 3 * solver.maxit_base[eq_u];
            solver.maxit[eq_salinity] = 3 * solver.maxit_base[eq_v];
            if (nearly_solved)
                run_relaxed(gauss_seidel_sor);
            else
                run_solver(gauss_seidel);
            for (int eq : {eq_pressure, eq_u, eq_v}) solver.maxit[eq] = solver.maxit_base[eq];
            break;
        case solver_sip:
            run_solver(sip5);
            break;
        case solver_iccg:
            run_solver(pressure ? iccg5 : sip5);
            break;
        case solver_iccgstab:
            run_solver(pressure ? iccg5 : iccgstab5);
            break;
        default:
            break;  // ADI solves nothing
    }
}

// Gauss-Seidel sweeps and SIP carry a correction only some cells far, and SIP may diverge beside dry cells.
bool may_miss_the_level() { return solver_depends_on_threads() || solver.solver_index == solver_sip; }

// What such a solver leaves shows in no residual by which a step is judged, so GMRES takes its place where
// that is much. It starts afresh: a diverged solution would lead it astray.
void solve_level(const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
                 cell_array<float>& phi) {
    static cell_array<float> first_guess;
    ready_work_vector(first_guess);
    aesmbk(grid.ncells, 1.0f, phi.data(), first_guess.data());
    use_chosen_solver(acoef, ap, su, phi, eq_pressure);
    const float left = norm_of([&](int i) { return residual(acoef, ap, su, phi, i); });
    if (left <= 0.001f * solver.resid[eq_pressure]) return;
    aesmbk(grid.ncells, 1.0f, first_guess.data(), phi.data());
    pgmres(solver.maxit[eq_pressure], acoef, ap, su, phi);
}

}  // namespace

void solve(const face_array<float>& acoef, cell_array<float>& su, const cell_array<float>& sp,
           cell_array<float>& res, cell_array<float>& phi, int ieq) {
    static cell_array<float> ap;
    ready_work_vector(ap);
    solver.resid[ieq] = relax_equation(acoef, su, sp, res, phi, solver.relax[ieq], ap);
    if (ieq == eq_pressure && may_miss_the_level())
        solve_level(acoef, ap, su, phi);
    else
        use_chosen_solver(acoef, ap, su, phi, ieq);

    solver.solver_status = status_iterate;
    if (!run.debug_mode) return;
    for (int i = 1; i <= grid.ncells; ++i) {
        if (std::isnan(phi(i))) {
            console_line("isnan(phi(i))");
            diag_solver_failure(i, ieq);
            solver.solver_status = status_divergent;
            return;
        }
    }
}

}  // namespace kor
