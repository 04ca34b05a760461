#include "wave/input/spectrum_input.h"

#include <cmath>
#include <utility>

#include "base/calendar.h"
#include "base/files.h"
#include "state/flow_state.h"
#include "state/steer_state.h"
#include "wave/input/reading.h"
#include "wave/local_files.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

int records_per_pass(const spectrum_file& file) { return wave.joins_nest_points() ? file.per_cycle : 1; }

[[noreturn]] void stop_cut_short(const spectrum_file& file) {
    stop_at_line(file.text(), "end of file encountered reading boundary spectrum");
}

void raise_plain_index() {
    if (wave.spec_date <= 0) wave.spec_time = std::max({wave.spec_time, wave.itms, wave.iidate});
}

void split_stamp(double stamp) {
    wave.spec_date = int(stamp / stamp_time_range);
    wave.spec_time = int(std::fmod(stamp, stamp_time_range));
}

// Of a steered run, from its hour 0 to the spectrum with this stamp. An index counts the spectra or, where it
// is too large for that, the hours; a long one is a date, as yymmddhh, yyyymmddhh or yyyymmddhhmm.
double intervals_until(double stamp) {
    constexpr double first_date = 1.0e7, first_with_minutes = 1.0e11, last_hour = 2.1e9;
    const double intervals_per_hour = 3600.0 / steer.steering_interval;
    if (stamp < first_date)
        return stamp <= 1.0 + wave.spectra_skipped ? stamp - 1.0 : stamp * intervals_per_hour;
    const bool has_minutes = stamp >= first_with_minutes;
    date_time date = intdate_parts(int(std::min(has_minutes ? stamp / 100.0 : stamp, last_hour)));
    if (has_minutes) date.minute = int(std::fmod(stamp, 100.0));
    return (cal2realday(date) - timing.start_daynum) * 24.0 * intervals_per_hour;
}

void require_bins_of_first(const spectrum_file& second, const spectrum_file& first) {
    constexpr float rounding = 0.01f;
    const auto is_same = [](float a, float b) { return std::abs(a - b) <= rounding * b; };
    const bool same_numbers = second.nf == first.nf && second.nd == first.nd;
    if (same_numbers && std::ranges::equal(second.frequencies, first.frequencies, is_same)) return;
    const auto described = [&](const spectrum_file& file) {
        return "  " + file.text().name() + " has" +
               (same_numbers ? free_record(file.frequencies) : free_record(file.nf, "and", file.nd));
    };
    diag_print_error("The second wave file must have the frequencies and directions of the first",
                     described(second), described(first));
}

}  // namespace

void wave_set_stamp(double stamp) {
    constexpr double first_date = 1.0e8;
    split_stamp(stamp);
    if (stamp < first_date) {
        wave.spec_date = 0;
        wave.spec_time = int(stamp);
    }
    raise_plain_index();
}

void spectrum_input::open_second_sea(const cycle_label& label) {
    if (!wave.has_two_passes()) return;
    if (wave.iview >= opposite_spectra && find_named_file(&wave_file_names::spec2_file, "second wave")) {
        wave_say_lines({" *** 2nd Wave FILE FOUND ***", "     Read 2nd wave file", " "});
        second_.emplace(text_stream(wave.spec2_file), spectrum_file::second_sea);
        wave_say("2nd Wave File header =", second_->nf, second_->nd, second_->per_cycle);
    }
    if (wave_is_steered()) return;
    const std::string counter = "wave1.dat";
    int cycles = completed_cycles(counter, label, "*** 2nd Wave Steering No.1 Cycle ***");
    if (!second_ || !label.labelled) return;
    if (label.is_cycle(2)) cycles = 1;
    if (!second_->skip(1LL * cycles * second_->per_cycle) || second_->at_end()) {
        second_->restart();
        cycles = 0;
    }
    count_cycle(counter, cycles);
}

void spectrum_input::open(text_stream spec_file, const cycle_label& label) {
    const bool is_nested = wave.reads_nested_form();
    nest_dat_ = is_nested && file_exists(local_files::nested_spectra);
    if (nest_dat_) {
        spec_file = text_stream(local_files::nested_spectra);
        wave_say_lines(
            {" ", " *** nest.dat FILE FOUND ***", "     Read new nested spectral input file", " "});
    }
    if (is_nested && !wave_is_steered()) {
        cycles_to_skip_ = completed_cycles("nest1.dat", label, "*** Start Steering No.1 Cycle ***");
        if (nest_dat_) count_cycle("nest1.dat", cycles_to_skip_);
    }

    file_.emplace(std::move(spec_file), is_nested ? spectrum_file::nested : spectrum_file::plain);
    wave.nf_in = file_->nf;
    wave.nd_in = file_->nd;
    std::ranges::copy(file_->frequencies, wave.freq_in.begin());
    const spectrum_record first = file_->first_line();
    wave.water_level = first.water_level;
    first_stamp_ = first.stamp;
    if (second_) require_bins_of_first(*second_, *file_);
}

// At the end of "nest.dat" its last whole cycle serves again.
void spectrum_input::return_to_last_cycle() {
    if (cycles_read_ == 0) stop_at_line(file_->text(), "The file holds no whole cycle of spectra");
    wave_say(" ");
    wave_say(" *** Reset Input Spectrum to No.", cycles_read_);
    wave_say(" ");
    --cycles_read_;
    file_->restart();
    file_->skip(1LL * cycles_read_ * file_->per_cycle);
}

void spectrum_input::skip_earlier_cycles() {
    while (cycles_read_ < cycles_to_skip_ && file_->skip(file_->per_cycle)) ++cycles_read_;
    cycles_to_skip_ = 0;
}

spectrum_input::reading spectrum_input::read_or_begin_again(spectrum_file& file) {
    const spectrum_file::outcome found = file.read(records_per_pass(file), records_);
    if (found == spectrum_file::whole) return reading::next;
    if (!wave_is_steered()) {
        if (found == spectrum_file::cut_short) stop_cut_short(file);
        return reading::ended;
    }
    wave_say_lines({" ", " *** Reset Input Spectrum ***", " "});
    file.restart();
    if (file.read(records_per_pass(file), records_) != spectrum_file::whole) stop_cut_short(file);
    return reading::begun_again;
}

spectrum_input::reading spectrum_input::read_cycle() {
    // A run alone returns only when it would otherwise have no spectrum at all: it has to end somewhere.
    const bool may_return = nest_dat_ && (wave_is_steered() || wave.itms <= 1);
    skip_earlier_cycles();
    if (may_return && file_->at_end()) return_to_last_cycle();
    const reading how = read_or_begin_again(*file_);
    cycles_read_ = how == reading::begun_again ? 1 : cycles_read_ + 1;
    return how;
}

void spectrum_input::take_stamp(reading how) const {
    const spectrum_record& first = records_[0];
    if (how == reading::begun_again) {
        split_stamp(first.stamp);
        wave.spec_time += wave.itms - 1;
    } else if (first.complete) {
        wave_set_stamp(first.stamp);
    }
    raise_plain_index();
}

// A coarser run that has gone on from a saved state writes nested spectra from there on: so many are missing
// at the beginning of the file, if its first stamp fits the run's clock.
int spectrum_input::missing_by_stamp() const {
    if (!wave.reads_nested_form() || wave.spectra_skipped == 0) return 0;
    const double missing = std::round(intervals_until(first_stamp_));
    return missing > 0.0 && missing <= wave.spectra_skipped ? int(missing) : 0;
}

// Stamps can also count from elsewhere. So where the file has enough for the whole run from hour 0, only that
// of the saved state is believed.
int spectrum_input::missing_spectra(int wave_runs) const {
    const int missing = missing_by_stamp();
    if (missing == 0 || missing == wave.spectra_skipped) return missing;
    spectrum_file ahead = *file_;
    return ahead.skip(1LL * wave_runs * records_per_pass(ahead)) ? 0 : missing;
}

// A single spectrum is meant to serve all runs, and "nest.dat" goes on with its last ones.
void spectrum_input::warn_of_repetition(int wave_runs) const {
    wave_runs -= missing_spectra(wave_runs);
    const auto check = [&](spectrum_file ahead) {
        const int per_run = records_per_pass(ahead);
        if (ahead.skip(1LL * wave_runs * per_run) || ahead.records_read <= per_run) return;
        diag_print_warning(
            "The spectra end before the run does, and begin again: ", "  File: " + ahead.text().name(),
            "  Spectra: " + free_form(ahead.records_read / per_run) + " of " + free_form(wave_runs) +
                " that the run takes",
            "  It takes one for hour 0, and one for the end of each steering interval");
    };
    if (!nest_dat_) check(*file_);
    if (second_) check(*second_);
}

std::vector<int> spectrum_input::skip_for_warm_start(int count, int wave_runs) {
    wave_report("");
    wave_report("Skipping ", count, " spectra");
    const int missing = missing_spectra(wave_runs);
    if (missing > 0) wave_report("  The file lacks the first ", missing);
    if (missing != missing_by_stamp())
        diag_print_warning("The first nested spectrum is taken for hour 0, though its stamp is later: ",
                           "  File: " + file_->text().name(),
                           "  If earlier ones are missing, delete those before the hot start");
    std::vector<int> stamps;
    for (int n = 0; n < count; ++n) {
        ++wave.itms;
        if (n < missing) {
            raise_plain_index();
        } else {
            take_stamp(read_cycle());
            if (second_) read_or_begin_again(*second_);
        }
        stamps.push_back(wave.spec_time);
    }
    return stamps;
}

void spectrum_input::warn_of_missing_wind(const spectrum_record& record) {
    const bool matters = record.wind_speed < 0.0f && wave.iprp_run != waves_alone;
    if (!matters || std::exchange(missing_wind_told_, true)) return;
    diag_print_warning(
        "The wind of a spectrum is missing, and counts as a calm: ", "  File: " + file_->text().name(),
        "  Spectrum" + wave_stamp_text(1) + ": " + free_form(record.wind_speed) + " m/s");
}

bool spectrum_input::next_spectrum() {
    const reading how = read_cycle();
    if (how == reading::ended) return false;
    take_stamp(how);
    console_line("Wave Input Index =" + wave_stamp_text());
    wave_say(" ");

    const spectrum_record& first = records_[0];
    warn_of_missing_wind(first);
    wave.wind_speed = wave.iprp_run == waves_alone ? 0.0f : std::max(first.wind_speed, 0.0f);
    wave.wind_degrees = first.wind_dir;
    if (std::abs(wave.wind_degrees) > 270.0f) wave.wind_degrees -= std::copysign(360.0f, wave.wind_degrees);
    wave.spec_fp = first.peak_frequency;
    wave.water_level = first.water_level;
    wave.spec_angle = first.angle;
    return true;
}

void spectrum_input::stop_without_spectrum() const {
    message_lines lines = {"No spectrum was computed: ", "  File: " + file_->text().name()};
    if (cycles_read_ <= 1)
        lines.push_back("  It holds none behind its frequencies");
    else
        lines.insert(lines.end(), {"  The counter nest1.dat says that earlier runs have used all its spectra",
                                   "  Delete nest1.dat to begin with the first"});
    diag_print_error(lines);
}

void spectrum_input::next_second_sea() {
    if (read_or_begin_again(*second_) == reading::ended) stop_cut_short(*second_);
    const spectrum_record& first = records_[0];
    wave.spec_fp = 0.0f;  // the spectrum's own peak, unless its record gives one
    if (first.complete) {
        wave.wind_degrees = std::abs(first.wind_speed) < 0.001f ? 0.0f : first.wind_dir;
        wave.wind_speed = wave.iprp_run == waves_alone ? 0.0f : first.wind_speed;
        if (first.peak_frequency > 0.001f) wave.spec_fp = first.peak_frequency;
    }
    wave_say("Wave Spc Input Index =", static_cast<long long>(first.stamp));
}

}  // namespace kor
