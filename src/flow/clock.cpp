// The model clock's start: the flow model's initialisation calls it once the cards are read.
#include <algorithm>

#include "base/calendar.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "flow/flow.h"

namespace kor {

void check_time_step() {
    if (!(timing.dt >= 1.0e-6f))
        diag_print_error("Invalid time step: ", " " + free_form(timing.dt), "  Card: HYDRO_TIMESTEP");
}

void check_duration() {
    if (!timing.duration_given)
        diag_print_error("The duration of the run is not given", "  Card: DURATION_RUN");
    if (timing.duration_run < 0.0f)
        diag_print_error("Invalid duration: ", " " + free_form(float(timing.duration_run)) + " hrs",
                         "  Card: DURATION_RUN");
}

void clock_init() {
    time_state& t = timing;
    check_time_step();

    t.ramp = 1.0f;
    t.duration_ramp = std::max(t.duration_ramp, t.dt / 3600.0f);
    t.nramp = int(std::min(t.duration_ramp * 3600.0f / t.dt, 2.0e9f));
    if (t.nramp > 1) t.ramp = ramp_cos(t.time_hrs, t.duration_ramp);

    t.time_sec_dp = t.time_start;
    t.time_sec = float(t.time_start);
    t.time_hrs = t.time_sec / 3600.0f;
    t.halving_count = t.ntime = t.steps_since_dt_change = 0;

    t.temporal_scheme = three_level() ? scheme_three_level : scheme_two_level;
    if (t.solution_scheme == scheme_implicit) t.progress_interval = 20;
    if (t.solution_scheme == scheme_explicit || t.solution_scheme == scheme_semi_implicit)
        t.progress_interval = 4000;
}

}  // namespace kor
