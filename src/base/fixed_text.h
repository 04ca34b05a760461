// Numbers and words in fields of fixed width, as summaries and data files show them: right-aligned, asterisks
// where a number is too wide.
#pragma once

#include <string>
#include <string_view>

namespace kor {

std::string fixed(double value, int width,
                  int decimals);  // 3.142; the zero before the point goes when room is short
std::string integer(long long value, int width, int digits = 1);  // at least so many digits, zeros in front
std::string exponent(double value, int width, int decimals);      // 0.314E+01
std::string scientific(double value, int width, int decimals);    // 3.14E+00
std::string left(std::string_view text, int width);               // cut or padded with blanks behind

// A number in free form: as few digits as identify it.
std::string free_form(float value);
std::string free_form(double value);
std::string free_form(int value);
std::string free_form(long long value);

}  // namespace kor
