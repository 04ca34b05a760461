// The frame of a run's report: start stamp, end summary, and the summary of its input files and steering.
#include <algorithm>

#include "base/clocks.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "control/control.h"
#include "state/flow_state.h"
#include "state/steer_state.h"

namespace kor {

double run_cpu_start = 0.0, run_clock_start = 0.0;

namespace {

std::string date_line() { return "  " + time_cal2str(local_time(), time_detail::second); }

std::string file_line(std::string_view label, const std::string& file) {
    const path_parts parts = fileparts(file);
    return std::string(label) + " " + parts.name + "." + parts.extension;
}

// The lines of a steering method by its number; a number that is none has no lines.
void add_method(message_lines& lines, int method, const std::vector<message_lines>& texts) {
    if (method < 0 || method >= int(texts.size())) return;
    lines.insert(lines.end(), texts[method].begin(), texts[method].end());
}

void add_steering(message_lines& lines) {
    lines.insert(lines.end(),
                 {"", "Steering Mode:                  ON",
                  "Steering Interval:           " + fixed(steer.steering_interval / 3600.0f, 8, 3) + " hrs",
                  "Wave-to-Flow Coupling:", "  Temporal Interpolation:       LINEAR", "",
                  "Wave-to-Flow Coupling:", "  Temporal Extrapolation: ", "    Water Level: "});
    add_method(lines, steer.flow_to_wave_wse,
               {{"      wse(wave_time,wave_grid) = 0.0"},
                {"      wse(wave_time,wave_grid) = wse(flow_time,flow_grid)"},
                {"      wse(wave_time,wave_grid) = tide(wave_time,flow_grid)"},
                {"      wse(wave_time,wave_grid) = wse(flow_time,flow_grid) ",
                 "             + tide(wave_time) - tide(flow_time)"}});
    lines.push_back("    Current Velocities:");
    add_method(lines, steer.flow_to_wave_vel,
               {{"      vel(wave_time,wave_grid) = 0.0"},
                {"      vel(wave_time,wave_grid) = vel(flow_time,flow_grid)"}});
    lines.push_back("    Bed Elevation: ");
    add_method(lines, steer.flow_to_wave_depth,
               {{"      zb(wave_grid) = zb(wave_grid)"},
                {"      zb(wave_time,wave_grid) = zb(flow_time,flow_grid)"},
                {"      zb(wave_time,wave_grid) = zb(start_time,wave_grid) ",
                 "           + zb(flow_time,flow_grid) - zb(start_time,flow_grid)"}});
}

}  // namespace

double run_clock_elapsed() { return std::max(wall_seconds() - run_clock_start, 0.001); }

void run_start_stamp() {
    run_cpu_start = cpu_seconds();
    run_clock_start = wall_seconds();
    const std::string rule(25, '*');
    diag_print_report({"", rule, "  START OF SIMULATION ", date_line(), rule});
}

void run_end_summary() {
    const double clock = run_clock_elapsed();
    const std::string rule(33, '*');
    message_lines lines = {"", rule, "  END OF SIMULATION ", date_line(),
                           "  - Clock time: " + time_sec2str(clock)};
    if (steer.have_flow_cards) {
        const double speed = timing.time_end / clock;  // small cases run a hundred thousand times as fast
        lines.push_back("  - Computational Speed: " + fixed(speed, speed < 1e5 ? 8 : 12, 2));
    }
    lines.push_back("  - CPU time:   " + time_sec2str(cpu_seconds() - run_cpu_start));
    lines.push_back(rule);
    diag_print_report(lines);
}

void steering_print() {
    const int mode = steer.steer_run_mode;
    message_lines lines;
    if (mode >= run_flow) {
        lines.insert(lines.end(), {"", "KOR-Flow Path:                  " + run.card_dir,
                                   file_line("KOR-Flow Card File:            ", run.card_file),
                                   "Input Version:                 " + fixed(run.input_version, 5, 2)});
    }
    if (mode == run_wave || mode == run_steered) {
        lines.insert(lines.end(), {"", "KOR-Wave Path:                  " + steer.wave_dir,
                                   file_line("KOR-Wave Sim File:             ", steer.wave_sim_file)});
    }
    if (mode == run_steered) add_steering(lines);
    if (mode == run_wave_datasets) {
        lines.insert(lines.end(), {"Wave Height Dataset:            " + steer.wave_height_path,
                                   "Wave Period Dataset:            " + steer.wave_period_path,
                                   "Wave Direction Dataset:         " + steer.wave_direction_path,
                                   "Wave Dissipation Dataset:       " + steer.wave_diss_path,
                                   "Radiation Stress Dataset:       " + steer.wave_rstress_path});
    }
    diag_print_report(lines);
}

}  // namespace kor
