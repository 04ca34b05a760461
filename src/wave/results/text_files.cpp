// Which text files a wave run writes, whether it begins or continues them, and their headers.
#include "wave/results/text_files.h"

#include <filesystem>
#include <utility>

#include "base/files.h"
#include "base/run_files.h"
#include "state/wave_state.h"
#include "wave/local_files.h"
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

record_layout nest_layout() {
    if (wave.inest < 1) return {};
    return spectra_layout(free_record(wave.nf_in, wave.nd_in, wave.inest, wave.wave_grid_angle),
                          wave.nest_cells.size());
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
    waiting_.push_back(std::move(result));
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
    if (!wave.continues_run()) {
        result.begin();
        return true;
    }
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
    const bool has_case_files = wave.izelb == fields_as_text;
    const record_layout three_blocks = field_layout(wave_record_lines());
    if (has_case_files) open({&waves, wave.wave_file, three_blocks});
    if (has_case_files && wave.ibk >= breaking_marks)
        open({&breaking, wave.break_file, field_layout(breaking_record_lines())});

    // A file that is there asks to be written.
    if (file_exists("total.wav")) wave.iwet = total_file;
    if (file_exists("swell.wav")) wave.iwet = total_swell_and_sea_files;
    if (wave.splits_swell_and_sea() && wave.iwet != swell_and_sea_files)
        open_in_series({&total, "total.wav", three_blocks}, label.continues_series());
    if (wave.splits_swell_and_sea() && wave.iwet != total_file) {
        open_in_series({&swell, "swell.wav", three_blocks}, label.continues_series());
        open_in_series({&sea, "sea.wav", three_blocks}, label.continues_series());
    }

    if (!has_case_files || wave.observes_table_alone() || !wave.computes_stresses()) return;
    open({&forcing, wave.rads_file, field_layout(forcing_record_lines())});
    if (!wave.computes_setup()) return;
    const bool grows = wave.iwet == total_file;
    if (grows && !label.labelled)
        open({&setup, wave.setup_file, three_blocks, text_output::at_end});
    else
        open_in_series({&setup, wave.setup_file, three_blocks}, grows && label.continues_series());
}

void wave_text_files::open_points(const cycle_label& label) {
    if (wave.has_two_passes() && wave.computes_setup()) note_output(setup_exchange_name);
    if (!wave.has_two_passes() && file_exists(local_files::lattice)) note_output(point_table_name);
    const std::size_t cells = wave.kout_cells.size();
    const bool observes = wave.kout != 0 && wave.izelb != data_file_without_observations;
    if (observes) open({&table, wave.selht_file, {{}, cells, date_columns}});
    if (observes && !wave.observes_table_alone())
        open(
            {&spectra, wave.obse_file,
             spectra_layout(free_record(wave.nf_in, wave.nd_in), wave.has_two_passes() ? 2 * cells : cells)});
    if (wave.inest != 0) open({&nest, wave.nest_file, nest_layout()});
    if (wave.inest < 1) return;
    if (wave.has_two_passes())
        open_in_series({&nest_second_pass, "wav.spc", nest_layout()},
                       label.continues_series() && file_exists("wav.spc"));
    if (label.is_cycle(1) || file_exists(nest_series_name))
        open_in_series({&nest_series, nest_series_name, nest_layout()}, !label.is_cycle(1));
}

void wave_text_files::flush() {
    for (file* out : {&waves, &breaking, &forcing, &total, &swell, &sea, &setup, &spectra, &table, &nest,
                      &nest_series, &nest_second_pass})
        if (*out) (*out)->flush();
}

}  // namespace kor
