#include "wave/input/spectrum_file.h"

#include <cmath>
#include <utility>

#include "base/card_values.h"
#include "state/wave_state.h"
#include "wave/input/reading.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

constexpr int most_points = 4000;  // of a cycle

// Beyond these a value is a mistake, and would overflow in what is computed from it.
bool is_plausible(const spectrum_record& record) {
    constexpr double largest_stamp = 2.0e14;
    constexpr float largest = 1.0e4f;
    const auto values = {record.wind_speed,  record.wind_dir, record.peak_frequency,
                         record.water_level, record.height,   record.angle};
    return record.stamp > -1.0e9 && record.stamp < largest_stamp && record.peak_frequency >= 0.0f &&
           std::ranges::all_of(values, [](float value) { return std::abs(value) < largest; });
}

std::string stamp_text(double stamp) { return free_form(static_cast<long long>(stamp)); }

void limit_bins(const text_stream& in, int count, const std::string& kind) {
    if (count > wave_max_bins)
        diag_print_error("Number of input " + kind + " " + free_form(count),
                         "  is larger than then maximum value of " + free_form(wave_max_bins),
                         "  " + quoted_line(in));
}

}  // namespace

spectrum_file::spectrum_file(text_stream in, form kind) : in_(std::move(in)), form_(kind) { read_header(); }

void spectrum_file::read_sizes() {
    bool readable = false;
    if (form_ == second_sea) {
        std::string_view line;
        in_.next_line(line);
        free_reader reader(line.substr(0, 80));
        readable = reader.read(nf, nd);
        reader.read(per_cycle);
    } else {
        readable = (form_ == plain ? read_free(in_, nf, nd) : read_free(in_, nf, nd, per_cycle, angle)) ==
                   read_status::ok;
    }
    if (!readable) stop_at_line(in_, "Could not read the header of the spectra");
    limit_bins(in_, nf, "frequencies");
    limit_bins(in_, nd, "directions");
    if (nf < 3 || nd < 1) stop_at_line(in_, "A spectrum needs at least three frequencies and one direction");
    if (per_cycle < 1 || per_cycle > most_points) stop_at_line(in_, "A cycle must have 1 to 4000 spectra");
}

// Most writers begin a new line where a list or a frequency ends, so that a wrong number in the header shows.
read_status spectrum_file::read_numbers(int n, std::vector<float>& values) {
    bool ends_within_line = false;
    const read_status status = read_list(in_, n, values, &ends_within_line);
    if (ends_within_line && !doubtful_) {
        diag_print_warning("A list in a file of spectra ends within a line: ", "  " + quoted_line(in_),
                           "  Check the " + free_form(nf) + " frequencies and " + free_form(nd) +
                               " directions of its first line");
        doubtful_ = true;
    }
    return status;
}

void spectrum_file::read_header() {
    read_sizes();
    frequencies.clear();
    if (read_numbers(nf, frequencies) != read_status::ok) stop_at_line(in_, "Could not read the frequencies");
    if (form_ == second_sea) return;  // they must be those of the first sea
    if (frequencies[0] <= 0.0f ||
        std::ranges::adjacent_find(frequencies, std::greater_equal{}) != frequencies.end())
        stop_at_line(in_, "The frequencies must be positive and ascending");
}

void spectrum_file::restart() {
    records_read = 0;
    in_.rewind();
    read_header();
}

bool spectrum_file::at_end() { return only_blank_lines_left(in_); }

spectrum_record spectrum_file::first_line() {
    if (at_end()) return {};
    read_first_line();
    restart();
    return std::exchange(record_, {});
}

void spectrum_file::read_first_line() {
    spectrum_record& r = record_;
    read_status status;
    if (form_ == plain) {
        free_reader values(in_);
        values.read(r.stamp, r.wind_speed, r.wind_dir, r.peak_frequency, r.water_level);
        status = values.status();
        doubtful_ = doubtful_ || warn_of_decimal_comma(in_, values.rest_of_line());
    } else {
        std::string_view line;
        next_filled_line(in_, 150, line);
        r.height = 0.0f;
        r.angle = angle;
        free_reader values(line);
        values.read(r.stamp, r.wind_speed, r.wind_dir, r.peak_frequency, r.water_level, r.x, r.y, r.height);
        status = values.status();
        if (status == read_status::ok) values.read(r.angle);
    }
    if (status == read_status::bad_value || !is_plausible(r))
        stop_at_line(in_, "Could not use the first line of a spectrum");
    r.complete = status == read_status::ok;
}

spectrum_file::outcome spectrum_file::read_record() {
    if (at_end()) return no_record;
    read_first_line();
    spectrum_record& r = record_;
    r.energy.clear();
    const read_status status = read_numbers(nf * nd, r.energy);
    if (status == read_status::bad_value)
        stop_at_line(in_, "Could not read the energies of spectrum " + stamp_text(r.stamp));
    for (const float energy : r.energy)
        if (energy < 0.0f || energy > 1.0e9f)
            diag_print_error("Spectrum " + stamp_text(r.stamp) + " has the energy " + free_form(energy),
                             "  It ends in " + in_.place());
    if (status != read_status::ok) return cut_short;
    ++records_read;
    return whole;
}

spectrum_file::outcome spectrum_file::read(int count, std::vector<spectrum_record>& records) {
    records.clear();
    for (int n = 0; n < count; ++n) {
        if (const outcome found = read_record(); found != whole) return n == 0 ? found : cut_short;
        records.push_back(record_);
    }
    return whole;
}

bool spectrum_file::skip(long long count) {
    for (; count > 0; --count)
        if (read_record() != whole) return false;
    return true;
}

}  // namespace kor
