#pragma once

// Units of measure: which unit a user's word means, and the way from one length, speed or other quantity to
// another unit of it. A conversion that cannot be made ends the run.

#include <string>
#include <string_view>

namespace kor {

// A unit by its kind (angle, time, length, ...) and its place among the units of that kind.
// Kind 0 with index 0 is "no unit"; `known` is false for a word that is neither a unit nor "no unit".
struct unit_code {
    int kind = 0;
    int index = 0;
    bool known = false;
    bool operator==(const unit_code&) const = default;
};

// Letter case and trailing blanks do not count, leading blanks do.
unit_code unitconv_parse(std::string_view word);

// value(to) = value(from) * factor + offset; the result is the factor, the offset comes on request.
float unitconv_factor(const std::string& from, const std::string& to, float* offset = nullptr);

void unitconv_scal(const std::string& from, const std::string& to, float& value);
void unitconv_vec(const std::string& from, const std::string& to, int n, float* values);

}  // namespace kor
