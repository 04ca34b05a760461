// Lists of free-form numbers whose length a file states itself.
#pragma once

#include <cmath>
#include <limits>
#include <vector>

#include "base/text_stream.h"

namespace kor {

// One number. An empty field counts as missing.
inline bool read_value(free_reader& in, float& value) {
    value = std::numeric_limits<float>::quiet_NaN();
    return in.read(value) && std::isfinite(value);
}

// Adds n numbers to the list, which grows only as they arrive: a wrong length reserves nothing. False when
// one is missing or no number.
inline bool read_values(free_reader& in, long long n, std::vector<float>& values) {
    for (float value; n > 0; --n) {
        if (!read_value(in, value)) return false;
        values.push_back(value);
    }
    return true;
}

// Whether a further number follows those that a length has asked for: most likely the length is wrong.
inline bool has_surplus(free_reader& in) {
    float value = 0.0f;
    return read_value(in, value);
}

}  // namespace kor
