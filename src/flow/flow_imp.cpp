// One time step of the implicit flow model. Outer iterations solve the two momentum equations and the
// pressure correction in turn until all three agree. A step that breaks down is undone and repeated with half
// the time step.
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/thread_count.h"
#include "boundary/boundary.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "forcing/forcing.h"
#include "numerics/gradients/derivatives.h"
#include "output/output.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"
#include "structures/structures.h"

namespace kor {

namespace {

void evaluate_forcing() {
    bound_eval();
    flow_wetdry();
    der_update();
    if (steer.have_wave_sim) wave_wetdry();
    wind_eval();
}

std::string residual_line(int iteration = timing.flow_iter) {
    std::string line = " " + integer(iteration, 8);
    for (int ieq : {eq_pressure, eq_u, eq_v}) line += "   " + scientific(solver.resid[ieq], 12, 4);
    return line;
}

bool is_print_iteration() { return timing.flow_iter % timing.iter_print_interval == 0; }

void print_residuals() {
    if (timing.flow_iter == 2) console_line(residual_line(1));
    if (is_print_iteration()) console_line(residual_line());
}

// Solves one equation; false when its solution is not a number.
bool solve_field(int equation, cell_array<float>& su, const cell_array<float>& sp,
                 cell_array<float>& residual, cell_array<float>& field) {
    solve(flow.acoef, su, sp, residual, field, equation);
    if (solver.solver_status != status_divergent) return true;
    if (timing.variable_timestep) return false;
    if (!is_print_iteration()) diag_print_message(residual_line());
    flow_step_stat(true);
    stop_divergent();
}

// One outer iteration; false when a solution is not a number.
bool iterate() {
    flow_state& f = flow;
    flux_bnd_distrib();
    if (wind.wind_lagrangian) wind_lagrangian_update();
    coeffsourcesink_uv(adv_weight_momentum(timing.adv_scheme));
    defcor_vec(timing.adv_scheme, f.u, f.v, f.dux, f.duy, f.dvx, f.dvy, f.su, f.sv);
    bound_uv();
    if (run.debug_mode) check_uv_coefs();
    if (!solve_field(eq_u, f.su, f.spu, f.velx_res, f.u)) return false;
    if (!solve_field(eq_v, f.sv, f.spv, f.vely_res, f.v)) return false;

    coefsourcesink_pp();
    bound_pp();
    if (run.debug_mode) check_transport_coefs(eq_pressure);
    if (!solve_field(eq_pressure, f.su, f.sp, f.pres_res, f.pp)) return false;
    shift_free_bodies();
    pvfc();

    flow_grad_interp();
    flux_bnd_distrib();
    flux_bnd_update();
    part_levels_at_overfalls();
    fric_eval();
    flow_eddyvis();
    if (run.debug_mode) flow_step_stat(false);
    return true;
}

// The residuals are those before each solve. They do not show whether the last solution is sound.
bool is_solution_finite() {
    bool finite = true;
#pragma omp parallel for schedule(static) reduction(&& : finite)
    for (int i = 1; i <= grid.ncells; ++i)
        finite = finite && std::isfinite(flow.p(i)) && std::isfinite(flow.u(i)) && std::isfinite(flow.v(i));
    return finite;
}

// Iterates until the step converges or the iterations run out; false when it breaks down.
bool try_step() {
    evaluate_forcing();
    diag_print_message(" ", "ntime=" + integer(timing.ntime, 8) + ",  dt=" + fixed(timing.dt, 8, 3) +
                                ", time=" + scientific(timing.time_sec, 12, 5));
    forget_closed_faces();
    flow_srcsnk_static();
    if (struct_any() || any_overfalls()) {  // a new jump of the level must not act as a slope
        flow_grad_interp();
        struct_flux();
        part_levels_at_overfalls();
    }

    int& iteration = timing.flow_iter;
    const int last = solver.outer_maxit;
    for (iteration = 1; iteration <= last; ++iteration) {
        leave_busy_processors();
        if (!iterate()) return false;
        print_residuals();
        flow_conv_check();
        int& status = solver.solver_status;
        const bool ends = status == status_divergent || status == status_converged || iteration == last;
        if (!ends) continue;

        if (status != status_divergent && !is_solution_finite()) status = status_divergent;
        // Debug mode has shown the residuals of a converged iteration already.
        if (!is_print_iteration() && !(status == status_converged && run.debug_mode))
            console_line(residual_line());
        log_lines({residual_line()});
        if (status == status_converged) return true;
        if (status != status_divergent) continue;
        flow_step_stat(true);
        if (!timing.variable_timestep) stop_divergent();
        diag_repeated_step();
        return false;
    }
    return true;
}

}  // namespace

void flow_imp() {
    while (!try_step()) flow_recalculate();

    hold_dry_cells();
    if (wind.rainevap_on) flow_rainevap();
    cut_overdrawn_fluxes();
    velface_eta();
    fric_eval();
    struct_report();
    flow_step_stat(true);
    if (flow.water_balance) flow_vol_balance();
}

}  // namespace kor
