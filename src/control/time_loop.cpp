// One flow simulation: set-up, the time loop with its model clock, and the end summary.
#include <algorithm>
#include <cmath>

#include "base/clocks.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "output/due_times.h"
#include "output/output.h"
#include "salinity/salinity.h"
#include "sediment/sediment.h"
#include "solvers/solver_def.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

// Each routine decides itself whether one of its times has come.
void write_outputs() {
    if (is_covered_by(timing.time_sec_dp / 3600.0, hotstart.last_output_time)) return;
    if (steer.have_wave_sim) wave_limit_heights();
    struct_velface();
    output_write();
    if (statistics.flow.on) flow_stat();
    if (statistics.sediment.on) sed_stat();
    if (statistics.salinity.on) sal_stat();
    struct_velface_undo();
}

void report_progress() {
    const double elapsed = run_clock_elapsed();
    const double speed = timing.time_sec / elapsed;
    const double remaining = (timing.time_end - timing.time_sec) / speed;
    diag_print_message("", "Elapsed Clock Time:  " + time_sec2str(elapsed));
    diag_print_message("Computational Speed: " + fixed(speed, speed < 1e6 ? 10 : 14, 3));
    diag_print_message("Remaining Clock Time: " + time_sec2str(remaining));
}

void set_halvings(int count) {
    timing.halving_count = count;
    timing.dt_dp = std::ldexp(timing.dt_base, -count);
    timing.dt = float(timing.dt_dp);
    timing.steps_since_dt_change = 0;
}

// A poorly converged step halves the next one, down to a sixteenth of the base step.
bool step_must_shrink() {
    return solver.solver_status == status_reduce_next_step && timing.dt_base / timing.dt_dp <= 8.0;
}

// The step doubles again once the solution converges well and the clock stands at a multiple of the larger
// step, so that the base steps end at their usual times.
bool step_may_grow() {
    const int steps = timing.steps_since_dt_change;
    const float target = timing.pres_target_res, residual = solver.resid[eq_pressure];
    if (timing.halving_count == 0 || steps < 2) return false;
    const bool is_good = target / 100.0f > residual ||
                         (steps >= 4 && (target / 10.0f > residual || level_rounding() > residual));
    if (!is_good) return false;
    const double larger = 2.0 * timing.dt_dp;
    const double past_multiple = std::fmod(timing.time_sec_dp + larger, larger);
    return past_multiple < 0.01 || past_multiple / larger < 0.01;
}

}  // namespace

bool before_end() { return !clock_has_reached(timing.time_end); }

void flow_time_advance() {
    time_state& t = timing;
    ++t.ntime;
    if (t.ntime == 11 || t.ntime % t.progress_interval == 0) report_progress();

    if (step_must_shrink()) {
        console_line(" Time Step Reduced");
        set_halvings(t.halving_count + 1);
    } else if (step_may_grow()) {
        set_halvings(t.halving_count - 1);
    }

    ++t.steps_since_dt_change;
    t.time_sec_dp += t.dt_dp;
    t.time_sec = float(t.time_sec_dp);
    t.time_hrs = t.time_sec / 3600.0f;
    t.ramp = ramp_cos(t.time_hrs, t.duration_ramp);

    // Three levels need two steps of the same size.
    const bool same_step = t.ntime > 1 && std::abs(t.dt - t.dt_prev) < 1.0e-4f;
    t.temporal_scheme = three_level() && same_step ? scheme_three_level : scheme_two_level;
}

void flow_driver() {
    flow_setup();
    run_start_stamp();
    write_outputs();
    while (before_end()) {
        flow_time_advance();
        if (steer.have_wave_sim) wave_eval();
        flow_imp();
        if (sed.calc_sedtrans) sed_imp();
        if (salinity.calc_salinity) sal_imp();
        if (hotstart.hotstart_write_on) hotstart_write();
        write_outputs();
        flow_update();
    }
    run_end_summary();
    flow_dealloc();
}

}  // namespace kor
