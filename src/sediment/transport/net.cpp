// The non-equilibrium model (Wu 2004, 2007): the total load of each class follows
//     d(h C / beta)/dt + div(h u C) = div(h K grad C) + alphat w (C* - C).
#include <algorithm>

#include "base/run_state.h"
#include "flow/flow.h"
#include "numerics/advection/advection.h"
#include "sediment/transport/class_field.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/thin_cover.h"
#include "solvers/shared_loops.h"
#include "solvers/solver_def.h"

namespace kor {

namespace {

class_field field;  // kept, so that a step allocates nothing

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
        const float solved = std::max(field.C(i), 0.0f), kept = sed.Ctk(i, k);
        sed.Ctk(i, k) = flow.iwet(i) != 0 ? solved : kept;
    });
    copy_to_passive_ghosts(k);
}

}  // namespace

float net_solve_class(int k) {
    const bool needs_gradient = !grid_is_uniform();
    const class_equation equation(k);
    field.load(k);
    if (needs_gradient) field.load_gradient(k);
    set_equilibrium(k);
    equation.set_sources();
    defcor_scal(timing.adv_scheme, field.C, field.dCx, field.dCy, flow.su);
    const float moved = limit_by_cover(equation);
    if (moved > 0.0f) field.load(k);
    add_exchange(equation);
    if (run.debug_mode) check_transport_coefs(eq_sediment);
    solve(flow.acoef, flow.su, flow.sp, sed.conc_res, field.C, eq_sediment);
    store_solution(k);
    if (needs_gradient) field.renew_gradient(k);
    return std::max(solver.resid[eq_sediment], moved);
}

void net_gradients() {
    if (!grid_is_uniform()) return;
    for (int k = 1; k <= sed.nsed; ++k) field.renew_gradient(k);
}

}  // namespace kor
