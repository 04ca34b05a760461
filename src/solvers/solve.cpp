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
#include "state/flow_state.h"

namespace kor {

void ready_work_vector(cell_array<float>& work) {
    if (work.extent() != grid.ncells_total) work.alloc(grid.ncells_total);
    for (int i = grid.ncells + 1; i <= grid.ncells_total; ++i) work(i) = 0.0f;
}

void solver_alloc() {
    const int index = solver.solver_index;
    const bool incomplete_lu = index == solver_bicgstab || index == solver_gmres || index == solver_hybrid;
    if (incomplete_lu) {
        csr_pattern();
        keep_factors(flow_matrices);
        solver.ilu_lfil = index == solver_gmres ? 8 : 35;
    }
    if (index >= solver_sip) cell_schedule.build();
    if (incomplete_lu || index >= solver_sip) matrix_product_init();
}

namespace {

// Forms the relaxed diagonal, adds the relaxation's share to the source, and gives the norm of the residual.
float relax_equation(const face_array<float>& acoef, cell_array<float>& su, const cell_array<float>& sp,
                     cell_array<float>& res, const cell_array<float>& phi, float relaxation,
                     cell_array<float>& ap) {
    const auto& iwet = flow.iwet;
    const float sum = sum_over(grid.ncells, [&](int i) {
        float diagonal = -sp(i);
        for (int k = 1; k <= grid.ncface(i); ++k) diagonal += acoef(k, i);
        ap(i) = diagonal * (1.0f / relaxation);
        su(i) += (1.0f - relaxation) * ap(i) * phi(i);
        res(i) = iwet(i) == 0 ? 0.0f : (su(i) - ap(i) * phi(i) + neighbour_sum(acoef, phi, i)) / ap(i);
        return res(i) * res(i);
    });
    return std::sqrt(sum / float(grid.ncells));
}

}  // namespace

void solve(const face_array<float>& acoef, cell_array<float>& su, const cell_array<float>& sp,
           cell_array<float>& res, cell_array<float>& phi, int ieq) {
    static cell_array<float> ap;
    ready_work_vector(ap);
    const float norm = relax_equation(acoef, su, sp, res, phi, solver.relax[ieq], ap);
    solver.resid[ieq] = norm;

    using solver_call = void (*)(int, const face_array<float>&, const cell_array<float>&,
                                 const cell_array<float>&, cell_array<float>&);
    const auto run_solver = [&](solver_call call) { call(solver.maxit[ieq], acoef, ap, su, phi); };
    const auto run_relaxed = [&](auto call) {
        call(solver.maxit[ieq], solver.sor_constant, acoef, ap, su, phi);
    };
    const bool pressure = ieq == eq_pressure;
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
