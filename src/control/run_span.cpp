// Settings whose time never comes. Each is sound by itself; only beside the length of the run does it show
// that it has no effect.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "boundary/nesting/nesting.h"
#include "control/control.h"
#include "output/due_times.h"
#include "output/output.h"
#include "state/output_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

constexpr double hour = 3600.0;

std::string time_line(const std::string& card, double hours) {
    return "  " + card + ": " + free_form(float(hours)) + " hrs";
}

// These cards surprise: 3 stands for 72 hours.
std::string days_line(const std::string& card, double hours) {
    return time_line(card, hours) + " (a number without a unit counts days)";
}

void warn(const std::string& consequence, message_lines lines) {
    lines.insert(lines.begin(), consequence);
    lines.push_back(time_line("DURATION_RUN", timing.duration_run));
    diag_print_warning(lines);
}

// The last step may end behind the end of the run.
double last_step_end() {
    const double start = timing.time_sec_dp, rest = timing.time_end - start;
    return start + timing.dt_base * std::ceil(rest / timing.dt_base - 0.001);
}

bool never_comes(double hours) {
    const double end = last_step_end();
    return hours * hour > end + time_rounding(end);
}

void check_bed_change() {
    if (!sed.calc_sedtrans) return;
    // CALC_MORPH_DURING_RAMP may have set it to the ramp, which has a warning of its own.
    const bool follows_ramp = !sed.morph_during_ramp && sed.morph_start_time == timing.duration_ramp;
    if (sed.morph_accel_factor > 0.0f && never_comes(sed.morph_start_time) && !follows_ramp)
        warn("The bed never changes", {days_line("MORPH_START_TIME", sed.morph_start_time)});
    if (!sed.single_grain_size && sed.calc_bed_composition && never_comes(sed.bed_comp_start_time))
        warn("The bed never sorts itself",
             {days_line("BED_COMPOSITION_START_TIME", sed.bed_comp_start_time)});
}

bool falls_between_steps(double hours) {
    const double since_start = hours * hour - timing.time_sec_dp;
    return since_start > 0.0 && std::abs(std::remainder(since_start, timing.dt_base)) >
                                    clock_tolerance() + time_rounding(hours * hour);
}

double next_multiple(double interval) {
    return interval * (std::floor((timing.time_sec_dp + clock_tolerance()) / hour / interval) + 1.0);
}

// 20 min given as 0.333 hrs drift away from the steps.
bool some_fall_between_steps(double interval) {
    if (!(interval * hour > 0.99 * timing.dt_base)) return true;
    double hours = next_multiple(interval);
    while (!never_comes(hours) && !falls_between_steps(hours)) hours += interval;
    return !never_comes(hours);
}

// A gate is open or closed for whole steps.
void check_gates() {
    for (const gate_times& gate : struct_gate_times()) {
        if (never_comes(gate.first_opening))
            warn("A tide gate never opens",
                 {"  " + gate.block, time_line("First opening", gate.first_opening)});
        else if (gate.shortest * hour < 0.999 * timing.dt_base)
            warn("The steps are too long for a tide gate: they miss openings, or prolong them",
                 {"  " + gate.block, time_line("Shortest opening or closure", gate.shortest),
                  time_line("HYDRO_TIMESTEP", timing.dt_base / hour)});
    }
}

void check_saved_states() {
    const hotstart_state& h = hotstart;
    const message_lines once = {time_line("HOT_START_TIME", h.hotstart_out_time)};
    if (h.hotstart_once && never_comes(h.hotstart_out_time))
        warn("The run ends before its state is saved", once);
    else if (h.hotstart_once && falls_between_steps(h.hotstart_out_time))
        warn("The state is not saved: no step ends at its time", once);
    const message_lines again = {time_line("HOT_START_INTERVAL", h.hotstart_interval)};
    if (h.hotstart_recurring && never_comes(next_multiple(h.hotstart_interval)))
        warn("The run ends before its state is saved", again);
    else if (h.hotstart_recurring && some_fall_between_steps(h.hotstart_interval))
        warn("Not every state is saved: multiples of the interval fall between the steps", again);
}

void check_statistics() {
    const stat_state& s = statistics;
    message_lines cut_off;
    const auto check = [&](const stat_group& group, const char* card) {
        if (stat_is_cut_off(group, last_step_end())) cut_off.push_back(time_line(card, group.end / hour));
    };
    check(s.flow, "End of the flow's statistics");
    check(s.sediment, "End of the sediment's statistics");
    check(s.salinity, "End of the salinity's statistics");
    if (!cut_off.empty()) warn("The run ends before its statistics are written", cut_off);
}

bool has_due_time(const output_group& group) {
    return group.on && group.next_index < group.times.size() && !never_comes(group.times[group.next_index]);
}

// Seconds that count as hours leave nothing of the results but those of hour 0.
void check_output_intervals() {
    if (timing.time_sec_dp > 0.0) return;
    const auto may_be_seconds = [](double hours) { return never_comes(hours) && hours >= timing.dt_base; };
    message_lines doubtful;
    for (int list = 1; list <= time_list_count; ++list) {
        const std::vector<double>& times = out.time_lists(list);
        const auto follows = [&](const output_group& group) { return group.on && group.list_no == list; };
        if (times.size() > 1 && times[0] == 0.0 && may_be_seconds(times[1]) &&
            !out.time_list_has_unit(list) && std::ranges::any_of(out.groups, follows))
            doubtful.push_back(time_line("Second time of TIME_LIST_" + std::to_string(list), times[1]));
    }
    for (const save_point_group& group : out.save_groups)
        if (group.has_points() && may_be_seconds(group.interval / hour) && !group.interval_has_unit)
            doubtful.push_back(time_line("Interval of save points", group.interval / hour));
    if (!doubtful.empty()) warn("Results are written at hour 0 only: are these times in seconds?", doubtful);
}

void check_results() {
    const bool any_series = out.obs_cells_on || out.save_points_on || out.tecplot_files_output;
    const bool any_statistics = statistics.flow.on || statistics.sediment.on || statistics.salinity.on;
    if (any_series || any_statistics || hotstart.hotstart_write_on || steer.steer_run_mode == run_steered ||
        std::ranges::any_of(out.groups, has_due_time))
        return;
    warn("The run writes no results: no output time lies within it",
         {"  See the cards TIME_LIST_1 and WSE_OUT_TIMES_LIST"});
}

}  // namespace

void warn_of_settings_beyond_run() {
    if (timing.duration_run == 0.0f) return;  // only the start is wanted
    if (!before_end())
        return warn("The run makes no step: it starts at its end, or later",
                    {time_line("Start of the run", timing.time_sec_dp / hour)});
    if (timing.dt_base > 1.001 * timing.time_end)
        warn("The time step is longer than the run", {time_line("HYDRO_TIMESTEP", timing.dt_base / hour)});
    if (never_comes(timing.duration_ramp))
        warn("The forcing never reaches its full size: the ramp is longer than the run",
             {days_line("DURATION_RAMP", timing.duration_ramp)});
    nest_check_span(float(last_step_end() / hour));
    check_bed_change();
    check_gates();
    check_saved_states();
    check_statistics();
    check_output_intervals();
    check_results();
}

}  // namespace kor
