// Paths and keywords: taking file names apart, case, and the one place where a file name meets the system.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace kor {

inline constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";  // some editors begin a file with it

inline constexpr int card_name_width = 37;  // card names are compared as texts of this width

std::string trimmed(std::string_view text);  // without trailing blanks

struct path_parts {
    std::string folder;     // with its trailing separator, so that folder + name joins again
    std::string name;       // without extension
    std::string extension;  // without its dot
};
path_parts fileparts(std::string_view path);
std::string filepath(std::string_view path);
std::string fileext(std::string_view path);

std::string uppercase(std::string_view text);
std::string lowercase(std::string_view text);
std::string underscore2blank(std::string_view text);  // No run calls it.
int trimlen(std::string_view text);
// The part between the first two quotation marks; the text itself when there are not two. No run calls it.
std::string strip_quotes(std::string_view text);

// The name under which the system knows a file: trailing blanks cut, backslashes turned into slashes.
std::filesystem::path system_path(std::string_view name);
bool file_exists(std::string_view name);
void file_delete(std::string_view name);

}  // namespace kor
