// The time over which each group of statistics gathers its samples: set-up, summary, the test of every step,
// and the file that a group writes at its end.
#include "base/fixed_text.h"
#include "base/interruption.h"
#include "base/messages.h"
#include "base/text.h"
#include "datafile/zelb.h"
#include "io/datasets.h"
#include "output/due_times.h"
#include "output/output.h"
#include "output/statistics/statistics.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"

namespace kor {

namespace {

constexpr float hour = 3600.0f;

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
    write_step(at_end, group.end);
}

bool has_earlier_statistics() {
    const std::string &name = statistics.stat_file, label = trimmed(out.sim_label);
    zl_file file;
    zl_group group;
    zl_id status = 0;
    zelb_open_file(name, zelb_read_only, file, status);
    if (status < 0) {
        diag_print_warning("Could not open simulation statistics file: ", name);
        return false;
    }
    zelb_open_group(file, label, group, status);
    if (status < 0)
        diag_print_warning("Invalid dataset in simulation statistics file: ", name, "  Path: ", label);
    return status >= 0;
}

bool has_earlier(const std::string& dataset) {
    zl_file file;
    zl_group group;
    zl_id status = 0;
    zelb_open_file(statistics.stat_file, zelb_read_only, file, status);
    zelb_open_group(file, statistics.stat_group_path + dataset, group, status);
    return status >= 0;
}

}  // namespace

void stat_init() {
    stat_state& s = statistics;
    s.stat_group_path = solution_group();
    if (hotstart.cold_start) file_delete(s.stat_file);
    if (s.global.on) s.global.interval = std::max(s.global.interval, float(timing.dt_base));
    start_group(s.flow, always, flow_stat_alloc);
    start_group(s.sediment, sed.calc_sedtrans, sed_stat_alloc);
    start_group(s.salinity, salinity.calc_salinity, sal_stat_alloc);
    start_group(s.wave, steer.steer_run_mode >= run_steered, wave_stat_alloc);
}

void stat_print() {
    message_lines lines;
    const auto add = [&](const stat_group& group, const std::string& name) {
        if (!group.on) return;
        const auto time_line = [](const char* label, float time) {
            return left(label, 30) + fixed(time / hour, 7, 2) + " hrs";
        };
        lines.insert(lines.end(),
                     {left(name + " Statistics:", 32) + "ON", time_line("  Starting at:", group.start),
                      time_line("  Ending at:", group.end), time_line("  Interval:", group.interval)});
    };
    add(statistics.flow, "Flow");
    add(statistics.sediment, "Sediment");
    add(statistics.salinity, "Salinity");
    add(statistics.wave, "Wave");
    if (!lines.empty()) diag_print_message(lines);
}

bool count_sample(stat_group& group) {
    if (!clock_has_reached(group.start) || !clock_is_multiple_of(group.interval)) return false;
    ++group.count;
    return true;
}

bool window_ends(stat_group& group, const std::string& name) {
    if (!clock_is_at(group.end)) return false;
    group.on = false;
    console_line("");
    console_line("Writing " + name + " Statistics at: " + fixed(timing.time_hrs, 7, 2) + " hrs");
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

void stat_read() {
    if (!has_earlier_statistics()) return;
    stat_state& s = statistics;
    const auto scalar = [&](const char* name, cell_array<float>& values) {
        dset_read_scalar(s.stat_file, s.stat_group_path + name, values);
    };
    const auto vector = [&](const char* name, cell_array<float>& x, cell_array<float>& y) {
        dset_read_vector(s.stat_file, s.stat_group_path + name, x, y);
    };
    vector("Current_Max", s.cur_max_u, s.cur_max_v);
    scalar("Current_Max_Mag", s.cur_max_mag);
    scalar("Water_Level_Max", s.wl_max);
    vector("Current_Residual", s.cur_res_u, s.cur_res_v);
    scalar("Current_Residual_Mag", s.cur_res_mag);
    scalar("Hydroperiod", s.hydroperiod);
    scalar("Water_Level_Grad_Max_Mag", s.wl_grad_max);
    scalar("Cur_Grad_Max_Mag", s.cur_grad_max);
    if (!sed.calc_sedtrans || !has_earlier("Sed_Transp_Net")) return;  // sand may join at a hot start
    vector("Sed_Transp_Net", s.sed_net_x, s.sed_net_y);
    scalar("Sed_Transp_Net_Mag", s.sed_net_mag);
    scalar("Sed_Transp_Gross_Mag", s.sed_gross);
    vector("Sed_Transp_Max", s.sed_max_x, s.sed_max_y);
}

}  // namespace kor
