// Texts: case, blanks and quotation marks.
#pragma once

#include <string>
#include <string_view>

namespace kor {

inline constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";  // some editors begin a file with it

inline constexpr int card_name_width = 37;  // card names are compared as texts of this width

std::string trimmed(std::string_view text);  // without trailing blanks

std::string uppercase(std::string_view text);
std::string lowercase(std::string_view text);
std::string underscore2blank(std::string_view text);  // No run calls it.
int trimlen(std::string_view text);
// The part between the first two quotation marks; the text itself when there are not two. No run calls it.
std::string strip_quotes(std::string_view text);

}  // namespace kor
