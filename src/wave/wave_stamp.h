// The time stamp of the spectrum in hand as the console and the result files show it.
#pragma once

#include <string>

#include "base/fixed_text.h"
#include "state/wave_state.h"

namespace kor {

inline constexpr int stamp_time_range = 100000;  // stamp = spec_date * this + spec_time
inline constexpr std::size_t date_columns = 13;

// Intervals and saved times are in single precision: steering times count as equal within this share.
inline constexpr double steering_time_rounding = 1.0e-6;

// Takes a stamp apart into spec_date and spec_time. A plain index is at least the count of spectra and
// cycles.
void wave_set_stamp(double stamp);

inline bool stamp_has_short_time() { return wave.spec_time <= 9999; }

// A date in 13 columns. A time part of less than five digits borrows a digit of the date, so that its zeros
// are shown.
inline std::string wave_date_text(int time_width = 5) {
    const int date = wave.spec_date, time = wave.spec_time;
    if (!stamp_has_short_time()) return integer(date, 8) + integer(time, time_width);
    return integer(date / 10, 7) + integer(date % 10 * stamp_time_range + time, 6);
}

// The date, or a plain index in 8 columns after some blanks.
inline std::string wave_stamp_text(std::size_t indent = 0) {
    return wave.spec_date < 1 ? std::string(indent, ' ') + integer(wave.spec_time, 8) : wave_date_text();
}

}  // namespace kor
