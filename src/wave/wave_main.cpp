// The run driver of the wave model: the set-up, and the loop over the input spectra. A run alone works
// through its whole spectrum file; a steered call takes one spectrum and leaves the files open for the next
// call.
//
// The options in force are not always those of the file. The routines named override_... below change them
// for the kind of run and for each other. Elsewhere the input does:
//   options_file.cpp          "std.dat" goes before the file; coefficients and threads have limits
//   structure_file.cpp        irs: run-up cells need the set-up
//   field_files.cpp           iark, iarkr, imud: without their files; icur: at the end of its file;
//                             ibf: a large constant is Manning's n
//   text_files.cpp            iwet: a "total.wav" or "swell.wav" that is there asks to be written
// What holds for one pass alone is in iprp_run and iwvbk_run.
#include <cmath>
#include <optional>

#include "base/angles.h"
#include "base/held_log.h"
#include "base/run_files.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "wave/input/field_files.h"
#include "wave/input/spectrum_input.h"
#include "wave/input/wave_input.h"
#include "wave/local_files.h"
#include "wave/pass/spectrum_bins.h"
#include "wave/pass/wave_pass.h"
#include "wave/results/data_file.h"
#include "wave/results/wave_results.h"
#include "wave/transform/transform.h"
#include "wave/wave.h"
#include "wave/wave_cells.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

// The files of a simulation, and how far each has been read.
struct wave_files {
    cycle_label label;
    water_level_file levels;
    bed_fields bed;
    current_fields currents;
    wind_fields wind;
    spectrum_input spectra;
    wave_text_files output;
};
std::optional<wave_files> open_files;

// ---- Set-up

void print_wave_banner() {
    const std::string rule(39, '*');
    wave_say_lines({"KOR-Wave V-3.2, last update 20 May 2013", rule,
                    "  Point of Contact:", "  whoever maintains your copy of KOR;",
                    "  options and files are described in docs/", rule, " "});
}

text_stream open_input(const std::string& name, const std::string& sim_name) {
    const input_place asked_for([&] { return "Simulation file: " + sim_name; });
    return text_stream(name);
}

// The data file is made anew by every run, so the cycles of a series would keep only the last one's results.
void settle_result_format() {
    if (wave.is_in_series()) wave.izelb = fields_as_text;
    if (wave.izelb < fields_as_text)
        diag_print_warning("The wave option izelb is negative: the fields of the case are not written",
                           "  Choose 0 for text files, 1 or 2 for the data file");
}

// A run has the choice of two bore formulas only.
void override_breaking_formula() {
    if (wave.iwvbk != janssen_battjes) wave.iwvbk = battjes_janssen;
}

// The flow needs the waves' force, and makes the set-up from it by itself; only run-up needs the waves' own.
void override_stresses_for_steering() {
    wave.irs = wave.runup_cells.empty() ? stresses_alone : stresses_and_setup;
}

// Two passes have their corners fixed, so the wind cannot choose one. Spectra from the opposite side go
// before the wind's choice; a second pass for the wind's sea alone gives way to it.
void override_corner_or_passes() {
    if (wave.iprp == wind_chooses_corner && wave.iview == opposite_spectra) {
        wave_say("*** Conflict: iprp(=iview)= 2, reset to 0 ***");
        wave.iprp = waves_and_wind;
    } else if (wave.iprp == wind_chooses_corner && wave.iview == opposite_wind_sea) {
        wave_say("*** Given: iview=1 but iprp=2, reset to 0 ***");
        wave.iview = no_second_pass;
    }
}

// Without wind and without spectra of its own a second pass would have no waves.
void override_empty_second_pass(const spectrum_input& spectra) {
    if (wave.iprp == waves_alone && !spectra.has_second_sea()) wave.iview = no_second_pass;
}

// One for the start, and one for the end of every interval that begins within the run.
int wave_runs_of_steered_run() {
    if (steer.steering_interval <= 0.0f) return 1;
    return 1 + int(std::ceil(timing.time_end / steer.steering_interval * (1.0 - steering_time_rounding)));
}

// After a warm start inputs and results go on where an uninterrupted run would be: the first wave run is that
// of the last steering time which the clock has reached.
void join_flow_clock(wave_files& files) {
    const bool goes_on = !hotstart.cold_start && steer.steering_interval > 0.0f;
    const double intervals = goes_on ? timing.time_sec_dp / steer.steering_interval : 0.0;
    wave.spectra_skipped = int(intervals * (1.0 + steering_time_rounding));
    const int wave_runs = wave_runs_of_steered_run();
    files.spectra.warn_of_repetition(wave_runs);
    if (!goes_on) return;
    wave.saved_hours = timing.time_sec_dp / 3600.0;
    files.wind.skip_for_warm_start(wave.spectra_skipped);
    files.output.earlier_stamps = files.spectra.skip_for_warm_start(wave.spectra_skipped, wave_runs);
}

// The wind writes its counter before the other fields are read.
void open_wind(wave_files& files) {
    const possible_inputs fields({wave.curr_file, wave.level_file, wave.mud_file, wave.fric_file,
                                  wave.fref_file, wave.bref_file, wave.spec2_file});
    files.wind.open(files.label);
}

// These are first opened after the text files of the results.
void note_late_files() {
    if (!wave_is_steered() && wave.asks_for_currents()) note_input(wave.curr_file);
    note_input(local_files::blocked_cells);
    note_input(local_files::lattice);
    if (wave.writes_data_file()) note_own_output(wave.zelb_file, &wave.zelb_file);
}

// ---- One pass

// Over a smooth bed a current that runs mainly across the march also opposes waves that are about to plunge
// or surge: a, the inverse square of their surf similarity but for a factor, is then small.
void oppose_cross_current() {
    if (wave.hs_in < 0.001f || wave.imod != lower_left || !wave.asks_for_currents() ||
        wave.fric_max >= 0.005f)
        return;
    for_each_wave_cell([](int i, int j) {
        if (i == wave.ni_c) return;
        const float slope = std::max(0.02f, (wave.tot_depth(i, j) - wave.tot_depth(i + 1, j)) / wave.dx_c(i));
        const float a = wave.spec_fp * wave.spec_fp * wave.hs_in / (slope * slope);
        if (a >= 20.0f || std::abs(wave.curr_u(i, j)) >= std::abs(wave.curr_v(i, j))) return;
        wave_oppose_march(wave.curr_u(i, j), wave.curr_v(i, j));
        // The top row has the corners above it too: left as they are, they would make a shear.
        for (int corner = j; corner <= (j == wave.nj_c ? j + 1 : j); ++corner)
            wave_oppose_march(wave.curr_u_face(i, corner), wave.curr_v_face(i, corner));
    });
}

// Input far outside all nature can overflow in the march; such results must not pass for waves.
void require_finite_results() {
    for_each_wave_cell([](int i, int j, wave_cell cell) {
        if (std::isfinite(wave.wv_height_calc(i, j) + wave.wv_height2(i, j) + wave.wv_dir(i, j))) return;
        diag_print_error("The waves of spectrum" + wave_stamp_text(1) + " are no numbers from cell" +
                             free_record(cell.i, cell.j) + " on",
                         "  Check the input of " + wave_sim_path());
    });
}

void transform_spectrum(wave_files& files, bool from_file) {
    wave_orient_grid(wave_choose_corner());
    wave_limit_height();
    wave_clean_depths();
    files.bed.apply();
    files.currents.apply();
    files.wind.apply();
    wave_warn_of_opposing_wind();
    wave_place_mounds();
    wave_flag_varying_columns();
    wave_corner_depths();
    wave_classify_cells();
    const int march_start = wave_march_start();
    wave_list_reflections();
    if (wave_is_steered() || wave.asks_for_currents()) wave_corner_currents();
    wave_prepare_spectrum(from_file);

    const bool nothing_to_march = wave.wave_pass == second_pass && wave.hs_in < 0.001f &&
                                  (std::abs(wave.wind_dir) >= 2.1f || wave.wind_speed < least_wind);
    if (!nothing_to_march) {
        oppose_cross_current();
        wave_spec_init();
        wave_transform(march_start);
        require_finite_results();
    }
    wave_restore_first_column();
    if (wave.computes_stresses()) wave_fields();
}

void announce_spectrum() {
    wave_say(" ");
    wave_report("inside time loop, itms = ", wave.itms);
    wave_say(" ");
}

void begin_pass(int pass) {
    wave.wave_pass = pass;
    wave.iprp_run = wave.iprp;
    announce_spectrum();
}

// False when the input has no more spectra.
bool run_first_pass(wave_files& files) {
    begin_pass(wave.has_two_passes() ? first_pass : only_pass);
    if (!files.spectra.next_spectrum()) return false;
    if (wave.itms >= 2) files.levels.next_field();
    wave_build_depth();
    files.currents.next_record();
    files.wind.next_record();

    wave_take_spectrum(files.spectra.records());
    if (wave.reads_nested_form() && !wave.wind_found) wave.wind_degrees += wave_turn_of_parent();
    wave_check_height(wave.joins_nest_points());
    if (wave_is_calm())
        wave_set_calm_results();
    else
        transform_spectrum(files, true);
    files.output.begin_record();
    wave_postproc(files.output);
    return true;
}

// From the opposite side: the sea of the second wave file, or what the wind makes by itself.
void run_second_pass(wave_files& files) {
    begin_pass(second_pass);
    const float degrees = wave.wind_dir / radians_per_degree;  // of the first pass
    wave.wind_degrees = (degrees < 0.0f ? degrees + 360.0f : degrees) - 180.0f;

    if (files.spectra.has_second_sea()) {
        files.spectra.next_second_sea();
        wave_take_spectrum(files.spectra.records());
        if (wave.reads_nested_form() && files.spectra.records()[0].complete)
            wave.wind_degrees += wave_turn_of_parent();
        wave_check_height(wave.joins_nest_points());
        transform_spectrum(files, true);
    } else if (std::abs(wave.wind_degrees) < 120.0f || wave.wind_found) {
        wave_take_spectrum({});
        wave_check_height(false);
        transform_spectrum(files, false);
    } else {  // the wind blows against this pass
        wave_orient_grid(upper_right);
        files.currents.apply();
        wave.fix_wind_dir();
    }
    wave_postproc(files.output);
}

// ---- One spectrum; false when there was none left

bool run_spectrum(wave_files& files) {
    wave_echo_options();
    ++wave.itms;
    if (files.spectra.uses_nest_dat() && wave.itms == 2) {
        announce_spectrum();
        if (files.label.labelled && !wave_is_steered()) return false;  // the next one is the next cycle's
    }
    if (!run_first_pass(files)) return false;
    if (wave.wave_pass == first_pass) run_second_pass(files);
    if (wave.writes_data_file()) wave_output_zelb();
    return true;
}

}  // namespace

void wave_default() {
    open_files.reset();
    wave = {};
}

void wave_set_up() {
    wave_default();
    wave_files& files = open_files.emplace();
    const bool steered = wave_is_steered();
    if (!steered) print_wave_banner();
    const std::string sim_name = steered ? wave_sim_path() : wave_sim_name();
    wave_sim_read(sim_name);
    files.label = read_cycle_label(sim_name);
    wave.isteer = files.label.labelled;
    wave.iidate = files.label.cycle;

    text_stream options = open_input(wave.opts_file, sim_name);
    text_stream spectra = open_input(wave.spec_file, sim_name);
    text_stream depths = open_input(wave.dep_file, sim_name);
    text_stream structures = wave_open_structures();
    open_wind(files);
    wave_read_options(options);
    settle_result_format();
    override_breaking_formula();
    note_late_files();

    wave_read_depth(depths);
    files.wind.settle();
    wave_check_point_cells();
    if (!steered) files.levels.open();
    wave_build_depth();

    override_corner_or_passes();
    files.spectra.open_second_sea(files.label);
    override_empty_second_pass(files.spectra);
    files.spectra.open(std::move(spectra), files.label);
    wave_read_structures(structures);
    wave_read_reflection_fields();
    files.bed.open();
    if (steered) override_stresses_for_steering();
    if (steered) join_flow_clock(files);
    files.output.open_fields(files.label);
    files.output.open_points(files.label);
    log_release();
}

void wave_main() {
    if (!wave_is_steered()) wave_set_up();
    if (wave_is_steered()) {
        run_spectrum(*open_files);
        return;
    }
    if (!run_spectrum(*open_files)) open_files->spectra.stop_without_spectrum();
    while (run_spectrum(*open_files)) continue;
    open_files.reset();
}

}  // namespace kor
