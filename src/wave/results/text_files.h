// The text files of the wave model's results. They stay open from spectrum to spectrum; one that the options
// do not ask for is not open, and its writer does nothing.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "base/text_output.h"
#include "wave/input/cycles.h"

namespace kor {

struct wave_text_files {
    using file = std::optional<text_output>;
    file waves, breaking, forcing, total, swell, sea, setup;  // fields over the grid
    file spectra, table;                                      // at observation cells
    file nest, nest_series, nest_second_pass;                 // spectra at nest cells

    void open_fields(const cycle_label& label);  // may change iwet
    void open_points(const cycle_label& label);  // once the input's frequencies are known
    void flush();
};

// Values in fields of one width, so many on a line; the first one begins a line.
template <class Format>
void write_in_lines(text_output& out, std::span<const float> values, std::size_t per_line, Format format) {
    std::string line;
    for (std::size_t n = 1; n <= values.size(); ++n) {
        line += format(values[n - 1]);
        if (n % per_line != 0 && n < values.size()) continue;
        out.line(line);
        line.clear();
    }
}

// ---- One spectrum's records

void write_nest_spectra(wave_text_files& files);
void write_point_table();  // "wave.pts", when there is a "simgrid.dat"
void write_dissipation_and_forcing(wave_text_files& files);
void write_setup_stamp(wave_text_files& files);
void write_setup_exchange();  // "setup.dat": what a first pass hands to the second
void write_wave_fields(wave_text_files& files);
void write_observations(wave_text_files& files);

}  // namespace kor
