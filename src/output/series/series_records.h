// The lines of the text series of observation cells and save points.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kor {

inline constexpr std::size_t values_per_line = 255;

// Adds the present time, h, and the values to the end of a file.
void append_record(const std::string& file, const std::vector<float>& values);

using cell_formula = std::function<float(int cell)>;
float suspended_concentration(int cell);  // kg/m3; 0 where it is dry

}  // namespace kor
