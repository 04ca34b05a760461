// A text file of directional spectra: a header with the frequencies, then one record for each spectrum.
#pragma once

#include <string>
#include <vector>

#include "base/text_stream.h"

namespace kor {

struct spectrum_record {
    double stamp = 0.0;
    float wind_speed = 0.0f, wind_dir = 0.0f;  // m/s, degrees
    float peak_frequency = 0.0f;               // Hz; 0: that of the spectrum
    float water_level = 0.0f;                  // m
    double x = 0.0, y = 0.0;                   // of a nest point, m
    float height = 0.0f;                       // there, m
    float angle = 0.0f;                        // from which its directions count, degrees
    bool complete = true;       // false: the line ended early, and the values missing are the record's before
    std::vector<float> energy;  // m2/Hz/rad, frequency by frequency
};

class spectrum_file {
  public:
    enum form { plain, nested, second_sea };
    enum outcome { whole, no_record, cut_short };

    spectrum_file(text_stream in, form kind);  // reads the header; stops the run when it is unsound

    // The next records: one, or the points of a cycle. Stops the run at a value that is no number.
    outcome read(int count, std::vector<spectrum_record>& records);
    bool skip(long long count);  // false when the file has fewer whole records
    bool at_end();
    void restart();                // at the first record
    spectrum_record first_line();  // of the first record, all 0 without one; leaves the file there
    const text_stream& text() const { return in_; }

    int nf = 0, nd = 0;
    int per_cycle = 1;   // records of a cycle, one for each nest point
    float angle = 0.0f;  // of the grid that wrote a nested file, degrees
    std::vector<float> frequencies;
    int records_read = 0;  // since its beginning

  private:
    void read_sizes();
    void read_header();
    read_status read_numbers(int n, std::vector<float>& values);
    void read_first_line();  // of a record
    outcome read_record();

    text_stream in_;
    form form_;
    spectrum_record record_;
    bool doubtful_ = false;  // a warning has named a line that looks wrong
};

}  // namespace kor
