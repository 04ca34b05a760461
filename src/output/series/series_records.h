// The lines of the text series of observation cells and save points.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kor {

inline constexpr std::size_t values_per_line = 255;

// A value in its 11 columns. Of the level of a mountain lake five digits would show only centimetres or
// decimetres, so levels stand in plain figures from 100 m on.
using value_text = std::string (*)(float value);
std::string five_digits(float value);
std::string level_figures(float value);

// Adds the present time, h, and the values to the end of a file.
void append_record(const std::string& file, const std::vector<float>& values, value_text text);

using cell_formula = std::function<float(int cell)>;
float suspended_concentration(int cell);  // kg/m3; 0 where it is dry

}  // namespace kor
