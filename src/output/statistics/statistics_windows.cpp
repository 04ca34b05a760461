// The time over which each group of statistics gathers its samples: set-up, summary, the test of every step,
// and the file that a group writes at its end.
#include <array>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/interruption.h"
#include "base/messages.h"
#include "output/due_times.h"
#include "output/output.h"
#include "output/statistics/statistics.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"

namespace kor {

namespace {

constexpr float hour = 3600.0f;

std::string name_of(const stat_group& group) {
    const stat_state& s = statistics;
    const char* kind = &group == &s.flow       ? "Flow"
                       : &group == &s.sediment ? "Sediment"
                       : &group == &s.salinity ? "Salinity"
                                               : "Wave";
    return std::string(kind) + " Statistics";
}

std::string hours_text(double time) { return free_form(float(time / hour)) + " hrs"; }

// No run samples the waves.
std::array<stat_group*, 3> sampled_groups() {
    return {&statistics.flow, &statistics.sediment, &statistics.salinity};
}

// Whether the window has a multiple of its interval behind that time
bool samples_after(const stat_group& group, double time) {
    const double next = group.interval * (std::floor((time + clock_tolerance()) / group.interval) + 1.0);
    return next <= group.end + clock_tolerance() + time_rounding(next);
}

void warn_of_missed_samples(const stat_group& group) {
    const double interval = group.interval;
    if (interval <= 0.0 ||
        std::abs(std::remainder(interval, timing.dt_base)) <= 2.0 * time_rounding(interval))
        return;
    diag_print_warning("The interval of the " + name_of(group) +
                           " is no whole number of time steps: " + hours_text(interval),
                       "  Samples are taken only when a step ends on a multiple of it");
}

// A group without an end of its own follows the global card.
void settle_window(stat_group& group) {
    const stat_group& global = statistics.global;
    if (group.end < 0.0f) {
        group.start = global.start;
        group.end = global.end;
        group.interval = global.interval;
    } else {
        group.interval = std::max(group.interval, float(timing.dt_base));
    }
}

void start_group(stat_group& group, bool computed, void (*alloc)()) {
    group.on = computed && (group.on || statistics.global.on);
    if (!group.on) return;
    settle_window(group);
    alloc();
}

void write_step(const dataset_table& table, float time) {
    write_datasets(table, statistics.stat_file, statistics.stat_group_path, time / hour);
}

void write_steps(const stat_group& group, const dataset_table& at_start, const dataset_table& at_end) {
    const interruption_later file_stays_whole;
    write_step(at_start, group.start);
    write_step(at_end, group.last_sample);
}

// Samples are taken from that time on, s. The earlier ones are gone with their run.
void resume(stat_group& group, double time) {
    if (group.end < 0.0f || time <= group.start + clock_tolerance()) return;
    if (!samples_after(group, time)) {
        group.on = false;
        diag_print_message("   " + name_of(group) +
                           " have ended before this run, which adds nothing to them");
        return;
    }
    diag_print_warning(
        "The " + name_of(group) + " cover only the rest of their window",
        "  It began at " + hours_text(group.start) + "; this run samples from " + hours_text(time) + " on");
    group.start = float(time);
    group.shortened = true;
}

}  // namespace

void stat_init() {
    stat_state& s = statistics;
    s.stat_group_path = solution_group();
    if (s.global.on) s.global.interval = std::max(s.global.interval, float(timing.dt_base));
    start_group(s.flow, always, flow_stat_alloc);
    start_group(s.sediment, sed.calc_sedtrans, sed_stat_alloc);
    start_group(s.salinity, salinity.calc_salinity, sal_stat_alloc);
    start_group(s.wave, steer.steer_run_mode >= run_steered, wave_stat_alloc);
    for (const stat_group* group : sampled_groups())
        if (group->on) warn_of_missed_samples(*group);
}

void stat_print() {
    message_lines lines;
    const auto add = [&](const stat_group& group) {
        if (!group.on) return;
        const auto time_line = [](const char* label, float time) {
            return left(label, 30) + fixed(time / hour, 7, 2) + " hrs";
        };
        lines.insert(lines.end(),
                     {left(name_of(group) + ":", 32) + "ON", time_line("  Starting at:", group.start),
                      time_line("  Ending at:", group.end), time_line("  Interval:", group.interval)});
    };
    for (const stat_group* group : sampled_groups()) add(*group);
    add(statistics.wave);
    if (!lines.empty()) diag_print_message(lines);
}

void stat_resume() {
    const double time = std::max(timing.time_sec_dp, double(hotstart.last_output_time) * hour);
    for (stat_group* group : sampled_groups())
        if (group->on) resume(*group, time);
}

bool stat_is_cut_off(const stat_group& group, double run_end) {
    return group.on && samples_after(group, run_end);
}

bool gather(stat_group& group, void (*take_sample)()) {
    if (!clock_has_reached(group.start)) return false;
    const double now = timing.time_sec_dp;
    if (now <= group.end + clock_tolerance() && clock_is_multiple_of(group.interval)) {
        take_sample();
        group.last_sample = clock_is_at(group.end) ? group.end : float(now);
        if (++group.count == 1) group.first_sample = group.last_sample;
    }
    if (!clock_has_reached(group.end) && samples_after(group, now)) return false;

    group.on = false;
    if (group.count == 0) {
        diag_print_warning("No " + name_of(group) + " are written: no sample was taken in their window");
        return false;
    }
    console_line("");
    console_line("Writing " + name_of(group) + " at: " + fixed(timing.time_hrs, 7, 2) + " hrs");
    console_line("");
    return true;
}

void write_results(const stat_group& group, const dataset_table& results) {
    dataset_table zeros = results;
    for (dataset_row& row : zeros)
        for (cell_field& component : row.components) component = uniform(0.0f);
    write_steps(group, zeros, results);
}

void write_constants(const stat_group& group, const dataset_table& constants) {
    write_steps(group, constants, constants);
}

}  // namespace kor
