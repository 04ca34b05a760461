#include "wave/input/field_files.h"

#include <cmath>
#include <utility>

#include "base/angles.h"
#include "base/files.h"
#include "wave/input/reading.h"
#include "wave/local_files.h"
#include "wave/pass/spectrum_bins.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave_cells.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

constexpr std::size_t index_line_width = 150;

// A field file begins with the depth file's NI and NJ, and some with its cell size too.
enum class header { fits, differs, unreadable };

header read_header(text_stream& in, bool with_cell_size) {
    int ni = 0, nj = 0;
    float dx = wave.dx;
    if ((with_cell_size ? read_free(in, ni, nj, dx) : read_free(in, ni, nj)) != read_status::ok)
        return header::unreadable;
    return ni == wave.ni && nj == wave.nj && dx == wave.dx ? header::fits : header::differs;
}

bool read_index(text_stream& in, long long& index) {
    std::string_view line;
    return next_filled_line(in, index_line_width, line) && read_free(line, index) == read_status::ok;
}

void turn_field(const array2<float>& file, array2<float>& comp) {
    for_each_wave_cell([&](int i, int j, wave_cell from) { comp(i, j) = file(from.i, from.j); });
}

// Components below -900 are missing and count as 0.
float known(float component) { return component < -900.0f ? 0.0f : component; }

void turn_vectors(const array2<float>& file_u, const array2<float>& file_v, array2<float>& u,
                  array2<float>& v) {
    const wave_orientation turn = wave.orientation();
    for_each_wave_cell([&](int i, int j, wave_cell from) {
        const wave_vector turned =
            turn.vec_to_comp({known(file_u(from.i, from.j)), known(file_v(from.i, from.j))});
        u(i, j) = turned.x;
        v(i, j) = turned.y;
    });
}

void take_current_of_flow() {
    turn_vectors(wave.curr_u_base, wave.curr_v_base, wave.curr_u, wave.curr_v);
    const array2<float>& share = wave.orientation().axes_exchanged() ? wave.curr_v_share : wave.curr_u_share;
    for_each_wave_cell([&](int i, int j, wave_cell from) { wave.curr_u(i, j) *= share(from.i, from.j); });
}

void read_reflection_field(int& option, float& constant, std::string wave_file_names::*file,
                           array2<float>& field, const char* found, const std::string& side) {
    if (option == no_reflection) constant = 0.0f;
    if (option != reflection_from_file) return;
    if (!find_named_file(file, side + " reflection")) {
        option = constant_reflection;
        return;
    }
    wave_report_lines({found, "     Read " + side + " reflection coef file", " "});
    text_stream in(wave.*file);
    if (read_header(in, true) != header::fits) stop_at_line(in, "Wrong " + side + " reflection field file");
    if (read_field(in, field_place::alone, field) != read_status::ok)
        stop_at_line(in, "Could not read the reflection coefficients");
}

// Over a level bed no current across the march begins or ends in a side row.
void level_side_row(int row, int inner) {
    for (int i = 1; i <= wave.ni_c; ++i)
        if (std::abs(wave.tot_depth(i, row) - wave.tot_depth(i, inner)) < 0.01f &&
            std::abs(wave.curr_v(i, row) - wave.curr_v(i, inner)) > 0.01f)
            wave.curr_v(i, row) = wave.curr_v(i, inner);
}

float speed_of(wave_vector wind) { return std::hypot(wind.x, wind.y); }

// In a calm the direction of the spectrum's own line stays.
void point_along(wave_vector wind) {
    if (speed_of(wind) > 0.0f) wave.wind_degrees = std::atan2(wind.y, wind.x) / radians_per_degree;
}

}  // namespace

void wave_read_reflection_fields() {
    read_reflection_field(wave.iark, wave.ark, &wave_file_names::fref_file, wave.fref_coef,
                          " *** FrflFile Found ***", "forward");
    read_reflection_field(wave.iarkr, wave.arkr, &wave_file_names::bref_file, wave.bref_coef,
                          " *** BrflFile FOUND ***", "backward");
    wave.fwd_refl_on = wave.iark >= constant_reflection;
    wave.bwd_refl_on = wave.iarkr >= constant_reflection;
}

// ---- Friction and mud

void bed_fields::open() {
    if (wave.imud < no_mud && find_named_file(&wave_file_names::mud_file, "mud")) open_mud();
    if (mud_.empty()) wave.imud = no_mud;
    have_friction_file_ =
        wave.ibf != no_friction_given && find_named_file(&wave_file_names::fric_file, "friction");
    if (have_friction_file_) open_friction();
}

void bed_fields::open_mud() {
    wave_report_lines({" ", " *** MudFile Found ***", " "});
    text_stream in(wave.mud_file);
    const header first_line = read_header(in, true);
    if (first_line == header::differs) stop_at_line(in, "Wrong mud field file");
    if (first_line == header::fits && read_field(in, field_place::alone, mud_) != read_status::ok)
        stop_at_line(in, "Could not read the mud field");
}

void bed_fields::open_friction() {
    wave_say_lines({" ", " *** FricFile FOUND ***", "     Read friction coef file", " "});
    text_stream in(wave.fric_file);
    if (read_header(in, false) != header::fits) stop_at_line(in, "Wrong friction field file");
    if (read_field(in, field_place::alone, friction_) != read_status::ok)
        diag_print_warning("Could not read the friction field", "  " + quoted_line(in));
}

void bed_fields::apply() {
    constexpr float least_friction = 0.001f;
    wave_say(" ");
    if (friction_.empty()) {
        if (have_friction_file_) wave_say(" *** Error reading friction field data ***");
        wave_say("Use friction coef=", wave.bf);
        wave_say(" ");
        if (wave.hs_in * wave.bf > 0.05f && wave.ibf == friction_coefficient_or_manning) {
            wave.ibf = friction_manning;
            diag_print_warning(
                "A friction coefficient so large for the waves counts as Manning's n from now on: ",
                "  Spectrum" + wave_stamp_text(1) + ", coefficient " + free_form(wave.bf),
                "  Choose by ibf: 2 for a friction coefficient, 3 for Manning's n");
        }
    }
    const bool mud_alone = !mud_.empty() && wave.ibf == no_friction_given;
    wave.fric_max = 0.0f;
    for_each_wave_cell([&](int i, int j, wave_cell from) {
        float coef = std::max(friction_.empty() ? wave.bf : friction_(from.i, from.j), least_friction);
        float roughness = coef;  // in the measure of the rules that compare it with currents
        if (wave.ibf >= friction_manning) {
            roughness = coef * coef / std::pow(std::max(0.3f, wave.tot_depth(i, j)), 0.33333299f);
            coef = g_wave * roughness;
        }
        wave.fric_max = std::max(wave.fric_max, roughness);
        wave.bfric(i, j) = mud_alone ? 0.0f : coef;
    });
    if (!mud_.empty()) turn_field(mud_, wave.mud_visc);
}

// ---- Current

void current_fields::next_record() {
    if (wave_is_steered() || !wave.asks_for_currents()) return;
    if (!in_) {
        const input_place asked_for(
            [] { return "icur is " + free_form(wave.icur) + " in " + wave.opts_file; });
        in_.emplace(wave.curr_file);
    }
    if (in_->line_number() == 0 || wave.icur != current_for_each_spectrum) {
        in_->rewind();
        if (read_header(*in_, false) != header::fits)
            stop_at_line(*in_, " current field size does not match depth grid size");
    }
    long long index = 0;
    if (!read_index(*in_, index)) stop_at_line(*in_, "Current Input Index Error");
    wave_say("Current Index =", index);
    wave_say(" ");
    if (read_field(*in_, u_, v_) != read_status::ok) stop_at_line(*in_, "Could not read the current field");
    if (wave.igrav > no_infragravity)
        for (auto* component : {&u_, &v_})
            for (float& value : *component) value *= 1.2f;

    if (only_blank_lines_left(*in_)) {
        wave.icur = current_file_used_up;
        return;
    }
    if (!read_index(*in_, index)) stop_at_line(*in_, "Current Input Index Error");
    in_->step_back();
}

void current_fields::apply() {
    auto& u = wave.curr_u;
    auto& v = wave.curr_v;
    if (wave_is_steered()) take_current_of_flow();
    if (u_.empty()) return;
    turn_vectors(u_, v_, u, v);
    if (wave.nj_c >= 2) {
        level_side_row(1, 2);
        level_side_row(wave.nj_c, wave.nj_c - 1);
    }
    if (wave.hs_in >= 0.002f && wave.imod == lower_left && wave.fric_max >= 0.01f)  // over a rough bed
        for_each_wave_cell([&](int i, int j) {
            if (std::abs(v(i, j)) > std::abs(u(i, j))) wave_oppose_march(u(i, j), v(i, j));
        });
}

// ---- Wind

bool wind_fields::try_file(const std::string& name, const char* reading) {
    if (!file_exists(name)) return false;
    wave_say_lines({" *** wind FILE FOUND ***", reading, " "});
    wave_log_lines({" *** wind FILE FOUND ***", "     Read wind file", " "});
    in_ = text_stream(name);
    if (read_header(in_, false) != header::unreadable) return true;  // the grid is not known yet
    passed_over_.insert(quoted_line(in_));
    return false;
}

void wind_fields::open(const cycle_label& label) {
    const std::string counter = "wind1.dat";
    wave.wind_found =
        try_file(local_files::wind, "      Read wind.dat") || try_file(wave.wind_file, "     Read wind file");
    if (wave_is_steered()) return;
    cycles_to_skip_ = completed_cycles(counter, label, "*** Wind Steering No.1 Cycle ***");
    if (file_exists(counter)) count_cycle(counter, cycles_to_skip_);
    if (file_exists(local_files::wind) || file_exists(wave.wind_file)) count_cycle(counter, cycles_to_skip_);
}

void wind_fields::settle() {
    if (wave.iprp == waves_alone || wave.iwnd == wind_file_ignored) {
        wave.wind_found = false;
        return;
    }
    for (const std::string& first_line : passed_over_)
        diag_print_warning(
            "A wind file does not begin with its numbers of columns and rows, and is not read: ",
            "  " + first_line);
    if (wave.wind_found) {
        in_.rewind();
        if (read_header(in_, false) == header::differs)
            diag_print_warning("The wind file does not begin with the size of the wave grid: ",
                               "  " + quoted_line(in_));
    } else {
        find_named_file(&wave_file_names::wind_file, "wind");
    }
}

bool wind_fields::read_record() {
    long long index = 0;
    const bool begun_again = !read_index(in_, index);
    if (begun_again) {
        in_.rewind();
        read_header(in_, false);
        if (!read_index(in_, index)) stop_at_line(in_, "Could not read the index of a wind field");
        // A single record is meant to serve all spectra.
        if (std::exchange(records_read_, 0) > 1 && !std::exchange(repetition_told_, true))
            diag_print_warning("The wind file has fewer records than there are spectra, and begins again: ",
                               "  File: " + in_.name());
    }
    ++records_read_;
    wave_say("Wind Index =", index);
    if (read_field(in_, u_, v_) != read_status::ok) stop_at_line(in_, "Could not read the wind field");
    return begun_again;
}

// Whole rounds through the file need not be made.
void wind_fields::skip_earlier_cycles() {
    for (int records = 0; cycles_to_skip_ > 0; ++records) {
        --cycles_to_skip_;
        if (read_record() && records > 0) cycles_to_skip_ %= records;
    }
}

void wind_fields::next_record() {
    if (!wave.wind_found) return;
    skip_earlier_cycles();
    read_record();
    wave_say(" ");
    strongest_ = {0.0f, 0.0f};
    double sum = 0.0;
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i) {
            const wave_vector wind{known(u_(i, j)), known(v_(i, j))};
            sum += speed_of(wind);
            if (speed_of(wind) > speed_of(strongest_)) strongest_ = wind;
        }
    wave.wind_speed = mean_speed_ = float(sum / (wave.ni * wave.nj));
    point_along(strongest_);
}

void wind_fields::apply() {
    if (!wave.wind_found) return;
    turn_vectors(u_, v_, wave.wind_u, wave.wind_v);
    point_along(wave.orientation().vec_to_comp(strongest_));
    wave.wind_speed = mean_speed_ / 2;

    // The fetch of a sea that the wind alone makes begins at the first column.
    if (wave.hs_in < 0.005f && wave.wind_speed >= least_wind) {
        for (int j = 1; j <= wave.nj_c; ++j) wave.tot_depth(1, j) = -100.0f;
        wave.principal_dir = wave.wind_degrees * radians_per_degree;
    }
    wave_say("Max internal-grid wind (m/sec, deg)=", speed_of(strongest_), wave.wind_degrees);
    wave_say(" ");
}

}  // namespace kor
