// Which text files a wave run writes, whether it begins or continues them, and their headers.
#include "wave/results/text_files.h"

#include <cmath>
#include <fstream>
#include <utility>

#include "base/files.h"
#include "base/run_files.h"
#include "base/text_stream.h"
#include "state/wave_state.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

const std::string nest_series_name = "nst.dat";

record_layout field_layout(std::size_t lines) { return {{free_record(wave.ni, wave.nj, wave.dx)}, lines}; }

// The first line of the header is followed by the frequencies.
record_layout spectra_layout(const std::string& first_line, std::size_t cells) {
    constexpr int per_line = 5;
    record_layout layout{{first_line}, cells * spectrum_lines(), date_columns};
    for (int f = 1; f <= wave.nf_in; ++f) {
        if (f % per_line == 1) layout.header.emplace_back();
        layout.header.back() += exponent(wave.freq_in(f), 15, 7);
    }
    return layout;
}

// The angle from which the directions of nested spectra count ends the first line of their file.
float angle_in_header(const std::string& name) {
    std::ifstream in(system_path(name));
    std::string line;
    std::getline(in, line);
    int nf = 0, nd = 0, points = 0;
    float angle = wave.wave_grid_angle;
    read_free(line, nf, nd, points, angle);
    return angle;
}

record_layout nest_layout(float angle) {
    if (wave.inest < 1) return {};
    return spectra_layout(free_record(wave.nf_in, wave.nd_in, wave.inest, angle), wave.nest_cells.size());
}

// An earlier run's spectra may count from any side of the grid.
record_layout nest_layout(const std::string& name) {
    const float earlier = wave.continues_run() ? angle_in_header(name) : wave.wave_grid_angle;
    const bool from_a_side = std::abs(std::remainder(earlier - wave.wave_grid_angle, 90.0f)) < 0.01f;
    return nest_layout(from_a_side ? earlier : wave.wave_grid_angle);
}

bool holds_more_than(const std::vector<std::string>& header, const std::string& name) {
    std::uintmax_t header_size = 0;
    for (const std::string& line : header) header_size += line.size() + 1;
    std::error_code error;
    return std::filesystem::file_size(system_path(name), error) > header_size && !error;
}

}  // namespace

void wave_text_files::result_file::begin() const {
    out->emplace(name, start);
    for (const std::string& line : layout.header) (*out)->line(line);
}

void wave_text_files::open(result_file result) {
    note_own_output(result.name, result.out);
    if (wave.continues_run())
        waiting_.push_back(std::move(result));
    else
        result.begin();
}

// What other cycles have written stays whole.
void wave_text_files::open_in_series(result_file result, bool later_cycle) {
    if (later_cycle)
        result.out->emplace(result.name, text_output::at_end);
    else
        open(std::move(result));
}

// False while the file has to wait for the next spectrum.
bool wave_text_files::go_on(result_file& result) const {
    const records_kept kept = result.has_this_record
                                  ? records_kept::some
                                  : keep_earlier_records(result.name, result.layout, earlier_stamps);
    result.has_this_record = kept == records_kept::with_this_one;
    if (kept == records_kept::some) result.out->emplace(result.name, text_output::at_end);
    if (kept != records_kept::none) return !result.has_this_record;

    if (result.start == text_output::anew && holds_more_than(result.layout.header, result.name))
        diag_print_warning("A file of wave results begins anew: ", "  " + result.name,
                           "  It holds no record of this case up to the saved time");
    result.begin();
    return true;
}

void wave_text_files::begin_record() {
    if (waiting_.empty()) return;
    earlier_stamps.push_back(wave.spec_time);
    std::vector<result_file> still_waiting;
    for (result_file& result : waiting_)
        if (!go_on(result)) still_waiting.push_back(result);
    waiting_ = still_waiting;
}

void wave_text_files::open_fields(const cycle_label& label) {
    if (wave.writes_data_file()) return;
    const record_layout three_blocks = field_layout(wave_record_lines());
    open({&waves, wave.wave_file, three_blocks});
    if (wave.ibk >= breaking_marks) open({&breaking, wave.break_file, field_layout(breaking_record_lines())});

    // A file that is there asks to be written.
    if (file_exists("total.wav")) wave.iwet = total_file;
    if (file_exists("swell.wav")) wave.iwet = total_swell_and_sea_files;
    if (wave.splits_swell_and_sea() && wave.iwet != swell_and_sea_files)
        open_in_series({&total, "total.wav", three_blocks}, label.continues_series());
    if (wave.splits_swell_and_sea() && wave.iwet != total_file) {
        open_in_series({&swell, "swell.wav", three_blocks}, label.continues_series());
        open_in_series({&sea, "sea.wav", three_blocks}, label.continues_series());
    }

    if (wave.observes_table_alone() || !wave.computes_stresses()) return;
    open({&forcing, wave.rads_file, field_layout(forcing_record_lines())});
    if (!wave.computes_setup()) return;
    const bool grows = wave.iwet == total_file;
    if (grows && !label.labelled)
        open({&setup, wave.setup_file, three_blocks, text_output::at_end});
    else
        open_in_series({&setup, wave.setup_file, three_blocks}, grows && label.continues_series());
}

void wave_text_files::open_points(const cycle_label& label) {
    const std::size_t cells = wave.kout_cells.size();
    const bool observes = wave.kout != 0 && wave.izelb != data_file_without_observations;
    if (observes) open({&table, wave.selht_file, {{}, cells, date_columns}});
    if (observes && !wave.observes_table_alone())
        open(
            {&spectra, wave.obse_file,
             spectra_layout(free_record(wave.nf_in, wave.nd_in), wave.has_two_passes() ? 2 * cells : cells)});
    if (wave.inest != 0) open({&nest, wave.nest_file, nest_layout(wave.nest_file)});
    if (wave.inest < 1) return;
    if (wave.has_two_passes())
        open_in_series({&nest_second_pass, "wav.spc", nest_layout("wav.spc")},
                       label.continues_series() && file_exists("wav.spc"));
    if (label.is_cycle(1) || file_exists(nest_series_name))
        open_in_series({&nest_series, nest_series_name, nest_layout(nest_series_name)}, !label.is_cycle(1));
}

// The directions of nested spectra count from the march, but a file has one angle for all: the first sea
// settles it. A second pass is always marched from the opposite side, and its reader knows that.
void wave_text_files::fit_nest_headers() {
    if (wave.wave_pass != only_pass) return;
    fit_nest_header(nest, wave.nest_file);
    fit_nest_header(nest_series, nest_series_name);
}

void wave_text_files::fit_nest_header(file& out, const std::string& name) {
    if (!out || wave.inest < 1) return;
    const float turn = wave.orientation().degrees();
    const float angle = turn > 0.0f ? std::fmod(wave.wave_grid_angle + turn, 360.0f) : wave.wave_grid_angle;
    out->flush();
    const float written = angle_in_header(name);
    if (std::abs(std::remainder(angle - written, 360.0f)) < 0.01f) return;
    if (!holds_more_than(nest_layout(written).header, name))
        result_file{&out, name, nest_layout(angle)}.begin();
    else if (!std::exchange(angle_told_[wave.imod], true))
        diag_print_warning("Nested spectra do not count from the angle in their header: ", "  File: " + name,
                           "  From spectrum" + wave_stamp_text(1) + " on the sea came from another side",
                           "  Give such spectra a file of their own, with the angle " + free_form(angle));
}

void wave_text_files::flush() {
    for (file* out : {&waves, &breaking, &forcing, &total, &swell, &sea, &setup, &spectra, &table, &nest,
                      &nest_series, &nest_second_pass})
        if (*out) (*out)->flush();
}

}  // namespace kor
