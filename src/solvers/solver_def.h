// The settings that all linear solvers share, and the one way to solve an implicit equation on the grid.
//
// Each active cell i has one row:
//     ap(i) phi(i) = sum over its faces k of acoef(k, i) phi(cell2cell(k, i)) + su(i),
// ap(i) being the sum of acoef(k, i) minus sp(i); dummy cells keep their phi.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

enum equation { eq_pressure = 1, eq_u = 2, eq_v = 3, eq_sediment = 4, eq_salinity = 5 };

inline constexpr std::array<std::string_view, 9> solver_name = {
    "ADI", "GAUSS-SEIDEL", "GAUSS-SEIDEL-SOR", "BICGSTAB", "GMRES", "HYBRID", "SIP", "ICCG", "ICCGSTAB",
};
enum solver_code {
    solver_adi,
    solver_gauss_seidel,
    solver_sor,
    solver_bicgstab,
    solver_gmres,
    solver_hybrid,
    solver_sip,
    solver_iccg,
    solver_iccgstab
};

// How the last solve, or the flow step's last convergence test, has ended
enum solver_status_code {
    status_divergent,  // not a number, or far off
    status_iterate,    // solved; the outer iterations go on
    status_converged,
    status_reduce_next_step,  // the step is accepted, but the next one is halved
};

struct solver_def {
    int solver_index = solver_gmres;
    // By equation; entry 8 relaxes the pressure update. Entry 0 is not used.
    float relax[11] = {0, 1.0f, 0.8f, 0.8f, 0.8f, 0.8f, 0.6f, 0.6f, 1.0f, 0.6f, 0.6f};
    int maxit[6] = {}, maxit_base[6] = {};  // iteration limits by equation, and as configured
    float resid[6] = {};                    // norm of the residual of the last solve, by equation
    float rms_res0[6] = {};                 // of the first outer iterations; the flow step writes it
    float sor_constant = 1.8f;
    int solver_status = status_iterate;
    float ilu_droptol = 0.001f, ilu_permtol = 0.5f;
    int ilu_lfil = 8;
    int outer_maxit = 0, outer_maxit_base = 0;  // outer iterations of the flow step
};
extern solver_def solver;

void solver_names();  // defaults, after those of the flow model
// The solver choice, iteration limits and relaxation factors.
bool solver_cards(text_stream& cards, const std::string& card);
// Whether the chosen solver takes the cells in rows and columns, as a Cartesian grid has them.
bool solver_needs_rows();
// Whether its results differ a little with the number of threads.
bool solver_depends_on_threads();
// Settles the solver and its iteration limits for the grid; part of the flow model's initialisation.
void solver_init();
void solver_alloc();  // right after the flow model's initialisation

// Relaxes and solves one equation in place. su grows by the relaxation term; res receives the residual before
// the solve, divided by the diagonal.
void solve(const face_array<float>& acoef, cell_array<float>& su, const cell_array<float>& sp,
           cell_array<float>& res, cell_array<float>& phi, int ieq);

// Shows the state of the cell whose equation failed, and returns; in flow/solver_failure.cpp.
void diag_solver_failure(int i, int ieq);

}  // namespace kor
