// Whether the model clock stands at a given time, for all output that follows an interval: hot-start files,
// statistics, save points and observation cells. Times are in s.
#pragma once

#include <algorithm>
#include <cmath>

#include "state/flow_state.h"

namespace kor {

// Cards and files hold times in single precision, most of them in hours: 0.1 h is not quite 360 s.
inline double time_rounding(double time) { return 2.0e-7 * std::abs(time); }

// Never so wide that two steps meet the same time.
inline double clock_tolerance(double time = timing.time_sec_dp) {
    return std::min(0.001 * timing.dt + time_rounding(time), 0.49 * timing.dt);
}

inline bool clock_is_at(double time) { return std::abs(timing.time_sec_dp - time) <= clock_tolerance(); }

inline bool clock_has_reached(double time) { return timing.time_sec_dp >= time - clock_tolerance(); }

// Whether a time does not lie behind that of a result in a file; both in hours.
inline bool is_covered_by(double hours, double result_hours) {
    const double result = 3600.0 * result_hours;
    return 3600.0 * hours <= result + clock_tolerance(result);
}

inline bool clock_is_multiple_of(double interval) {
    return interval > 0.0 && std::abs(std::remainder(timing.time_sec_dp, interval)) <= clock_tolerance();
}

}  // namespace kor
