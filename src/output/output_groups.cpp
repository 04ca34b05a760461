// Makes the output ready once all settings are known: which groups are written, when and into which files.
#include "output/output_groups.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/card_values.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "base/text.h"
#include "datafile/calendar.h"
#include "io/ascii_datasets.h"
#include "output/dataset_table.h"
#include "output/hotstart/hotstart.h"
#include "output/output.h"
#include "output/solution/solution_datasets.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wind_state.h"

namespace kor {

const std::array<output_group_kind, output_group_count> output_group_kinds = {{
    {"WSE", "_wse.h5", {"WSE_OUT_TIMES_LIST"}},
    {"VEL", "_vel.h5", {"VEL_OUT_TIMES_LIST"}},
    {"EDDY", "_visc.h5", {"EDDY_OUT_TIMES_LIST", "VISC_OUT_TIMES_LIST", "EDDY_VISCOSITY_OUT_TIMES_LIST"}},
    {"SED", "_sed.h5", {"SED_OUT_TIMES_LIST"}},
    {"MORPH", "_morph.h5", {"MORPH_OUT_TIMES_LIST"}},
    {"SALT", "_salt.h5", {}},  // its card is the salinity reader's
    {"WAVE", "_wave.h5", {"WAVE_OUT_TIMES_LIST", "WAVES_OUT_TIMES_LIST"}},
    {"MET", "_met.h5", {}},  // its card is the wind reader's
    {"TRANS", "_trans.h5", {"TRANS_OUT_TIMES_LIST"}},
    {"BEDCOMP", "_bedcomp.h5", {"BED_OUT_TIMES_LIST", "BEDCOMP_OUT_TIMES_LIST"}},
    {"SEDFRAC", "_sedfrac.h5", {"SEDMIX_OUT_TIMES_LIST"}},
    {"WAVEADV", "_wave.h5", {"WAVE_DETAILS_OUT_TIMES_LIST"}},
    {"FRIC",
     "_fric.h5",
     {"STRESS_OUT_TIMES_LIST", "BED_SHEAR_STRESS_OUT_TIMES_LIST", "ROUGHNESS_OUT_TIMES_LIST",
      "ROUGHNESS_STRESS_OUT_TIMES_LIST", "FRICTION_OUT_TIMES_LIST"}},
}};

namespace {

const std::string area_tag = "area";

void name_files() {
    const std::string prefix = trimmed(out.output_path) + trimmed(run.case_name);
    out.tecplot_his_file = prefix + "_tecplot.his";
    out.tecplot_dat_file = prefix + "_tecplot.dat";
    out.sol_file = prefix + "_sol.h5";
    out.diag_file = prefix + "_diag.h5";
    const bool one_file_for_all = run.input_version < 3.8f;
    for (int g = 1; g <= output_group_count; ++g)
        out.groups(g).file =
            one_file_for_all ? out.sol_file : prefix + std::string(output_group_kinds[g - 1].suffix);
}

template <class... Switches>
void set_switches(bool on, Switches&... switches) {
    ((switches = on), ...);
}

template <class... Groups>
void drop_groups(Groups... groups) {
    ((out.groups(groups).list_no = 0), ...);
}

// Groups and datasets of what the run does not compute are not written, whatever the cards say.
void settle_sediment_and_salinity() {
    output_group &bedcomp = out.groups(group_bedcomp), &morph = out.groups(group_morph);
    if (!sed.calc_sedtrans)
        drop_groups(group_sed, group_morph, group_bedcomp, group_sedfrac);
    else if (sed.single_grain_size)
        drop_groups(group_bedcomp, group_sedfrac);
    else if (bedcomp.list_no == 0)
        bedcomp = morph;
    if (!salinity.calc_salinity) drop_groups(group_salt);
    if (!sed.calc_sedtrans && !salinity.calc_salinity) drop_groups(group_trans);
}

void settle_waves() {
    if (!steer.have_wave_sim) {
        drop_groups(group_wave, group_waveadv);
        set_switches(false, out.wave_details_output, out.wave_diss_output, out.wave_rad_output,
                     out.wave_orb_vel_output, out.wave_length_output, out.wave_vel_output,
                     out.wave_vel_mag_output, out.roller_energy_output, out.roller_stress_output);
        return;
    }
    if (out.wave_details_output)
        set_switches(true, out.wave_diss_output, out.wave_break_index_output, out.wave_rad_output,
                     out.wave_orb_vel_output, out.wave_length_output, out.roller_energy_output,
                     out.roller_stress_output);
    if (!roller.calc_roller)
        set_switches(false, out.roller_energy_output, out.roller_stress_output, out.roller_diss_output);
}

void settle_weather() {
    if (!wind.metsta_on && !wind.wind_curve_on && !wind.wind_field_on) {
        drop_groups(group_met);
        set_switches(false, out.wind_mag_output, out.wind_stress_output, out.wind_stress_mag_output);
    }
    if (!wind.pres_curve_on && !wind.pres_field_on)
        set_switches(false, out.atm_pres_output, out.atm_pres_grad_output);
}

void settle_flow() {
    if (!timing.predictor_corrector)
        set_switches(false, out.pred_water_depth_output, out.pred_water_level_output,
                     out.pred_cur_vel_output);
    if (timing.solution_scheme != scheme_implicit)
        set_switches(false, out.pressure_residuals_output, out.velocity_residuals_output);
    else if (run.debug_mode)
        set_switches(true, out.pressure_residuals_output, out.velocity_residuals_output);

    if (!flow.wave_mass_flux)
        set_switches(false, out.total_vel_output, out.wave_vel_output, out.wave_vel_mag_output);
    if (!out.total_vel_output) out.total_vel_mag_output = false;

    const bool friction =
        out.mean_bed_shear_output || out.norm_bed_rough_output || out.norm_bed_app_rough_output;
    if (friction && out.groups(group_fric).list_no == 0) out.groups(group_fric) = out.groups(group_vel);
}

void take_times(int g) {
    output_group& group = out.groups(g);
    if (group.list_no < 0 || group.list_no > time_list_count)
        diag_print_error(
            "Invalid output time list: ", "  Group: " + std::string(output_group_kinds[g - 1].name),
            "  List:  " + free_form(group.list_no), "  The lists are numbered 1 to 4");
    group.times = group.list_no > 0 ? out.time_lists(group.list_no) : std::vector<double>();
    group.on = !group.times.empty();
    if (group.list_no > 0 && !group.on)
        diag_print_warning("Output group without times: nothing of it is written",
                           "  Group: " + std::string(output_group_kinds[g - 1].name),
                           "  List:  " + free_form(group.list_no));
    std::sort(group.times.begin(), group.times.end());  // lists given time by time may have any order
    const double now = timing.time_sec_dp / 3600.0;
    group.met_time.reset();
    group.next_index = 0;
    while (group.next_index < group.times.size() && now > group.times[group.next_index] + 1.0e-4f)
        ++group.next_index;
    group.file = output_file(group.file);
}

// Groups without times of their own may share those of a related one, and then its file.
void lend_times() {
    const auto lend = [](int from, int to, bool computed) {
        if (out.groups(from).list_no > 0 && out.groups(to).list_no == 0 && computed)
            out.groups(to) = out.groups(from);
    };
    lend(group_trans, group_sed, sed.calc_sedtrans);
    lend(group_trans, group_salt, salinity.calc_salinity);
    lend(group_wave, group_waveadv, out.wave_details_output);
}

// The first output may be hours of computing away.
void check_output_folder() {
    const std::string folder = filepath(out.sol_file);
    const bool used = std::any_of(out.groups.begin(), out.groups.end(), [](const auto& g) { return g.on; });
    std::error_code error;
    if (used && !folder.empty() && !std::filesystem::is_directory(system_path(folder), error))
        diag_print_error("Could not find the output folder: ", "  " + folder, "  Card: OUTPUT_PATH");
}

[[noreturn]] void stop_at_old_file(const std::string& file) {
    diag_print_error("Could not access output file ", "  " + file,
                     "  It is protected, or in use by another program");
}

// All of them before the first is removed, and long before the last is written.
void note_files() {
    // Members of a group may write files that they cannot remove.
    const auto note_removed_file = [](const std::string& file) {
        note_own_output(file, &out);
        if (file_exists(file) && !may_replace(file)) stop_at_old_file(file);
    };
    const auto note_data_file = [&](const std::string& file) {
        if (hotstart.cold_start) return note_removed_file(file);
        note_if_continued(file);
        note_own_output(file, &out);
    };
    const auto note_text = [](const std::string& tag) {
        const std::string file = dset_ascii_file(case_prefix(), tag);
        if (!hotstart.cold_start && same_file(file, hotstart.ic_file)) note_continued(file);
        note_output(file);
    };
    note_removed_file(out.diag_file);
    if (hotstart.cold_start || out.cell_area_output) note_data_file(out.sol_file);
    for (int g = 1; g <= output_group_count; ++g) {
        if (!out.groups(g).on) continue;
        note_data_file(out.groups(g).file);
        if (!out.super_files_output) continue;
        for (const dataset_row& row : solution_datasets(g))
            if (row.wanted && !row.tag.empty()) note_text(row.tag);
    }
    if (out.super_files_output) note_super_files(case_prefix());
    if (out.super_files_output && out.cell_area_output) note_text(area_tag);
    if (out.tecplot_files_output)
        for (const std::string& file : {out.tecplot_dat_file, out.tecplot_his_file}) note_output(file);
    const stat_state& s = statistics;
    const bool is_removed = hotstart.cold_start && file_exists(s.stat_file);
    if (is_removed || s.global.on || s.flow.on || s.sediment.on || s.salinity.on) note_data_file(s.stat_file);
}

void remove_old_file(const std::string& file) {
    file_delete(file);
    if (file_exists(file)) stop_at_old_file(file);
}

void remove_old_files() {
    remove_old_file(out.diag_file);
    if (!hotstart.cold_start) return;  // it goes on with the others
    remove_old_file(out.sol_file);
    for (const output_group& group : out.groups)
        if (group.on) remove_old_file(group.file);
    if (file_exists(statistics.stat_file)) remove_old_file(statistics.stat_file);
    if (hotstart.hotstart_write_on) remove_old_file(hotstart.hotstart_file);
}

void write_grid_datasets() {
    const dataset_table area = {
        {out.cell_area_output, "Cell_Area", "m^2", all_cells, {grid.areap}, area_tag, area_tag}};
    // They have the time of the first start, also where this run goes on from a later one.
    const float now = std::exchange(timing.time_hrs, 0.0f);
    if (out.super_files_output) {
        super_file_create(case_prefix());
        scatter_file_write(case_prefix(), run.case_name);
        write_text_datasets(area);
    }
    write_datasets(area, out.sol_file, solution_group(), timing.time_hrs);
    timing.time_hrs = now;
}

}  // namespace

void output_init() {
    const int* date = timing.start_date;
    zlCalendarToJulian(true, date[0], date[1], date[2], date[3], date[4], date[5], timing.ref_julian);
    name_files();
    settle_sediment_and_salinity();
    settle_waves();
    settle_weather();
    settle_flow();
    for (int g = 1; g <= output_group_count; ++g) take_times(g);
    lend_times();
    check_output_folder();
    note_files();
    warn_missing_datasets();
}

void output_begin() {
    remove_old_files();
    write_grid_datasets();
    if (out.obs_cells_on) obs_cell_begin();
    if (out.save_points_on) save_point_begin();
}

bool output_time_check(int g) {
    output_group& group = out.groups(g);
    if (!group.on) return false;
    const double now = timing.time_sec_dp / 3600.0;  // after a year time_hrs moves in strides of 3.5 s
    // A third of a time step, in hours; half a step with the explicit schemes.
    const float tolerance = timing.dt / (timing.solution_scheme == scheme_implicit ? 10800.0f : 7200.0f);
    std::size_t& next = group.next_index;
    const auto is_past = [&](double listed) {
        // After a step much shorter than the one before, the clock can still be near a time that it has met.
        const bool met_before = listed == group.met_time && timing.time_sec_dp != group.met_clock;
        return met_before || now > listed + tolerance;
    };
    while (next < group.times.size() && is_past(group.times[next])) ++next;
    if (next == group.times.size()) return false;
    const double time = group.times[next];
    if (!(std::abs(now - time) < tolerance)) return false;
    group.met_time = time;
    group.met_clock = timing.time_sec_dp;
    timing.time_hrs = float(time);
    timing.time_sec = timing.time_hrs * 3600.0f;
    return true;
}

}  // namespace kor
