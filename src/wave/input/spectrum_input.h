// Where the spectra of a run come from and in which order: the input spectrum file or "nest.dat", and the
// second wave file for the second pass. Earlier cycles and a warm start skip records; a steered run begins a
// file again at its end.
#pragma once

#include <optional>
#include <vector>

#include "wave/input/cycles.h"
#include "wave/input/spectrum_file.h"

namespace kor {

class spectrum_input {
  public:
    void open_second_sea(const cycle_label& label);  // when iview asks for it and there is such a file
    // Sets nf_in, nd_in, freq_in and the water level of the first spectrum.
    void open(text_stream spec_file, const cycle_label& label);
    void warn_of_repetition(int wave_runs) const;  // when a steered run makes more than they serve
    // Of a run that makes so many from hour 0 on. Returns the time parts of their stamps.
    std::vector<int> skip_for_warm_start(int count, int wave_runs);

    bool has_second_sea() const { return second_.has_value(); }
    bool uses_nest_dat() const { return nest_dat_; }

    // These read the records of a pass and put the first one's stamp, wind, peak frequency, water level and
    // angle into the wave record. False after the last spectrum of a run alone; one that is cut short stops
    // the run.
    bool next_spectrum();
    void next_second_sea();
    [[noreturn]] void stop_without_spectrum() const;  // when not even the first was there

    // One record, or one for each nest point.
    const std::vector<spectrum_record>& records() const { return records_; }

  private:
    enum class reading { next, begun_again, ended };
    reading read_cycle();
    reading read_or_begin_again(spectrum_file& file);
    void take_stamp(reading how) const;
    void skip_earlier_cycles();
    void return_to_last_cycle();
    int missing_by_stamp() const;
    int missing_spectra(int wave_runs) const;
    void warn_of_missing_wind(const spectrum_record& record);

    std::optional<spectrum_file> file_, second_;
    bool nest_dat_ = false, missing_wind_told_ = false;
    double first_stamp_ = 0.0;  // in file_
    int cycles_to_skip_ = 0;
    int cycles_read_ = 0;  // whole cycles before the position in file_
    std::vector<spectrum_record> records_;
};

}  // namespace kor
