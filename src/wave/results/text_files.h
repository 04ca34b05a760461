// The text files of the wave model's results. They begin with the first record and stay open from spectrum to
// spectrum; one that the options do not ask for is not open, and its writer does nothing. A run that
// continues another opens them only when it has come to the first spectrum that they lack.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/text_output.h"
#include "wave/input/cycles.h"
#include "wave/results/earlier_records.h"

namespace kor {

struct wave_text_files {
    using file = std::optional<text_output>;
    file waves, breaking, forcing, total, swell, sea, setup;  // fields over the grid
    file spectra, table;                                      // at observation cells
    file nest, nest_series, nest_second_pass;                 // spectra at nest cells

    void open_fields(const cycle_label& label);  // may change iwet
    void open_points(const cycle_label& label);  // once the input's frequencies are known
    void begin_record();  // right before the spectrum's first record: old results go here
    void flush();

    std::vector<int> earlier_stamps;  // of the spectra that a continuing run has skipped

  private:
    struct result_file {
        file* out;
        std::string name;
        record_layout layout;
        text_output::start start = text_output::anew;  // unless it holds records of the run that is continued
        bool has_this_record = false;

        void begin() const;
    };
    void open(result_file result);
    void open_in_series(result_file result, bool later_cycle);
    bool go_on(result_file& result) const;

    std::vector<result_file> waiting_;
};

// Values in fields of one width, so many on a line; the first one begins a line.
template <class Format>
void write_in_lines(text_output& out, std::span<const float> values, std::size_t per_line, Format format) {
    std::string line;
    for (std::size_t n = 1; n <= values.size(); ++n) {
        line += format(values[n - 1]);
        if (n % per_line != 0 && n < values.size()) continue;
        out.numbers(line);
        line.clear();
    }
}

inline std::size_t lines_for(int values, std::size_t per_line) {
    return (std::size_t(values) + per_line - 1) / per_line;
}

// Files that begin anew with every spectrum
inline constexpr const char* point_table_name = "wave.pts";      // when there is a "simgrid.dat"
inline constexpr const char* setup_exchange_name = "setup.dat";  // what a first pass hands to the second

// ---- One spectrum's records

// How many lines they take
std::size_t wave_record_lines();  // of three blocks: waves or set-up
std::size_t breaking_record_lines();
std::size_t forcing_record_lines();
std::size_t spectrum_lines();  // at one cell

void write_nest_spectra(wave_text_files& files);
void write_point_table();
void write_dissipation_and_forcing(wave_text_files& files);
void write_setup_stamp(wave_text_files& files);
void write_setup_exchange();
void write_wave_fields(wave_text_files& files);
void write_observed_spectra(wave_text_files& files);  // of each pass
void write_observation_table(wave_text_files& files);

}  // namespace kor
