// The non-equilibrium model (Wu 2004, 2007): the total load of each class follows
//     d(h C / beta)/dt + div(h u C) = div(h K grad C) + alphat w (C* - C).
#include <algorithm>
#include <limits>

#include "base/run_state.h"
#include "flow/flow.h"
#include "numerics/advection/advection.h"
#include "numerics/gradients/derivatives.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/thin_cover.h"
#include "solvers/shared_loops.h"
#include "solvers/solver_def.h"

namespace kor {

namespace {

// Of the class at hand, in the form that solver and gradients take. Kept, so that a step allocates nothing.
cell_array<float> C, dCx, dCy;

void load(const array2<float>& classes, int k, cell_array<float>& field) {
    if (field.extent() != grid.ncells_total) field.alloc(grid.ncells_total);
    for_rows(grid.ncells_total, [&, k](int i) { field(i) = classes(i, k); });
}

void store(const cell_array<float>& field, array2<float>& classes, int k) {
    for_rows(grid.ncells, [&, k](int i) { classes(i, k) = field(i); });
}

void load_gradient(int k) {
    load(sed.dCtkx, k, dCx);
    load(sed.dCtky, k, dCy);
}

// From the gradient that has been loaded, with which some methods correct the new one
void renew_gradient(int k) {
    load(sed.Ctk, k, C);
    der_grad_eval(der_stencil_wet, der.der_limiter, C, dCx, dCy);
    keep_in_range(C, 0.0f, std::numeric_limits<float>::max(), dCx, dCy);
    store(dCx, sed.dCtkx, k);
    store(dCy, sed.dCtky, k);
}

void add_exchange(const class_equation& equation) {
    for_rows(grid.ncells, [&, k = equation.k](int i) {
        const float exchange = exchange_rate(i, k);
        flow.su(i) += exchange * sed.Ctkstar(i, k);
        flow.sp(i) = equation.sp(i) - exchange;
    });
}

// Dry cells keep their value to the last digit; what is no number stays so.
void store_solution(int k) {
    for_rows(grid.ncells, [k](int i) {
        const float solved = std::max(C(i), 0.0f), kept = sed.Ctk(i, k);
        sed.Ctk(i, k) = flow.iwet(i) != 0 ? solved : kept;
    });
    copy_to_passive_ghosts(k);
}

}  // namespace

float net_solve_class(int k) {
    const bool needs_gradient = !grid_is_uniform();
    const class_equation equation(k);
    load(sed.Ctk, k, C);
    if (needs_gradient) load_gradient(k);
    set_equilibrium(k);
    equation.set_sources();
    defcor_scal(timing.adv_scheme, C, dCx, dCy, flow.su);
    const float moved = limit_by_cover(equation);
    if (moved > 0.0f) load(sed.Ctk, k, C);
    add_exchange(equation);
    if (run.debug_mode) check_transport_coefs(eq_sediment);
    solve(flow.acoef, flow.su, flow.sp, sed.conc_res, C, eq_sediment);
    store_solution(k);
    if (needs_gradient) renew_gradient(k);
    return std::max(solver.resid[eq_sediment], moved);
}

void net_gradients() {
    if (!grid_is_uniform()) return;
    for (int k = 1; k <= sed.nsed; ++k) {
        load_gradient(k);
        renew_gradient(k);
    }
}

}  // namespace kor
