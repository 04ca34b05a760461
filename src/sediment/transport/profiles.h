// How high the suspended sand travels: the mean of ln(z / h), weighted by the concentration, as a function of
// the Rouse number P. sedprof_tables fills the tables.
#pragma once

#include <algorithm>

namespace kor {

struct profile_table {
    static constexpr float largest_rouse_number = 5.0f;
    static constexpr int intervals = 100;
    float values[intervals + 1] = {};

    // Linear between the entries; the last one holds for larger P, and for one that is no number.
    float mean_log_height(float P) const {
        const float x = std::min(largest_rouse_number, P) * (intervals / largest_rouse_number);
        const int j = std::clamp(int(x), 0, intervals - 1);
        return values[j] + (x - float(j)) * (values[j + 1] - values[j]);
    }
};

inline profile_table exponential_profile;  // exp(-6 P z / h)
inline profile_table rouse_profile;        // ((h - z) / z)^P

}  // namespace kor
