// The fields that the wave model takes besides the depth: reflection coefficients, bottom friction, mud,
// current and wind. They are kept on the file's grid and turned onto the computational grid for every pass.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "base/array.h"
#include "base/text_stream.h"
#include "state/wave_orientation.h"
#include "wave/input/cycles.h"

namespace kor {

// Settles iark and iarkr, and reads the coefficient fields that they ask for.
void wave_read_reflection_fields();

// Bottom friction and mud.
class bed_fields {
  public:
    void open();   // reads the files that there are
    void apply();  // bfric, fric_max and mud_visc of the pass

  private:
    void open_mud();
    void open_friction();

    bool have_friction_file_ = false;
    array2<float> friction_, mud_;  // empty when there is none, or when the friction could not be read
};

// The current: from a file with one record for each spectrum, or from the flow model.
class current_fields {
  public:
    void next_record();  // once for each spectrum
    void apply();        // curr_u and curr_v of the pass

  private:
    std::optional<text_stream> in_;
    array2<float> u_, v_;
};

// The wind file: one record for each spectrum, from the first again after the last.
class wind_fields {
  public:
    void open(const cycle_label& label);  // sets wind_found and, in a run alone, counts the cycle
    void settle();                        // wind_found, once the options and the grid are known
    void skip_for_warm_start(int records) { cycles_to_skip_ = records; }
    void next_record();  // once for each spectrum; its direction chooses the side of a wind sea
    void apply();        // wind_u and wind_v of the pass, with the speed and direction that stand for them

  private:
    bool try_file(const std::string& name, const char* reading);
    bool read_record();  // true when the file had to be begun again
    void skip_earlier_cycles();

    text_stream in_;
    std::set<std::string> passed_over_;  // first lines of files that hold something else
    int cycles_to_skip_ = 0;
    int records_read_ = 0;  // since the file's beginning
    bool repetition_told_ = false;
    array2<float> u_, v_;
    wave_vector strongest_;    // of the record, m/s
    float mean_speed_ = 0.0f;  // m/s
};

}  // namespace kor
