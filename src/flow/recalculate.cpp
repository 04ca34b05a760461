// Undoes a flow step that broke down and prepares it with half the time step.
#include <algorithm>
#include <cmath>

#include "base/messages.h"
#include "boundary/boundary.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "numerics/gradients/derivatives.h"
#include "output/output.h"

namespace kor {

namespace {

// Back to the start of the failed step, never before that of the run, and forward by the new step.
void halve_time_step() {
    time_state& t = timing;
    const double step_start = std::max(t.time_start, t.time_sec_dp - t.dt_dp);
    ++t.halving_count;
    t.temporal_scheme = scheme_two_level;
    t.steps_since_dt_change = 1;
    t.dt_dp = std::ldexp(t.dt_base, -t.halving_count);
    t.dt = float(t.dt_dp);
    t.time_sec_dp = step_start + t.dt_dp;
    t.time_sec = float(t.time_sec_dp);
    t.time_hrs = t.time_sec / 3600.0f;
}

// Some gradients are corrected with their last values, which may be what broke the step.
void forget_gradients() {
    flow_state& f = flow;
    for (cell_array<float>* gradient :
         {&f.dux, &f.duy, &f.dvx, &f.dvy, &f.duhatx, &f.duhaty, &f.dvhatx, &f.dvhaty, &f.ddcoefx, &f.ddcoefy})
        gradient->fill(0.0f);
}

}  // namespace

void stop_divergent() {
    diag_output();
    diag_print_error("Model is divergent", "  Please check model setup and restart run");
}

void flow_recalculate() {
    halve_time_step();
    if (timing.dt_base / 256.0 >= timing.dt) stop_divergent();
    console_line("");
    console_line(" Time Step Reduced. Recalculating ...");

    restore_previous_level();
    forget_gradients();
    bound_xshore_reset();
    flow_wetdry();
    der_update();
    flux_bnd_update();
    flow_grad_restart();
    fric_eval();
    flow_eddyvis();
}

}  // namespace kor
