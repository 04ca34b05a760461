// File names: taking them apart, and the one place where a name meets the system.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace kor {

struct path_parts {
    std::string folder;     // with its trailing separator, so that folder + name joins again
    std::string name;       // without extension
    std::string extension;  // without its dot
};
path_parts fileparts(std::string_view path);
std::string filepath(std::string_view path);
std::string fileext(std::string_view path);

// The name under which the system knows a file: trailing blanks cut, backslashes turned into slashes.
std::filesystem::path system_path(std::string_view name);
bool file_exists(std::string_view name);
// The file of this name or, if there is none, one in its folder whose name differs in upper and lower case
// alone. What is not there comes back as it was.
std::string file_in_any_case(std::string_view name);
// An input, or a folder of them, that a text file names. A name without a folder counts from the folder of
// that file, given with its final separator, or else from the working directory; one with a folder the other
// way round, so that it finds what an output of this name has left. What is in neither place comes back as in
// the first.
std::string found_file(std::string_view name, std::string_view folder);
void file_delete(std::string_view name);
// What an earlier run has left gives way to a new result, also where this run may not write it: it is another
// user's then.
void delete_unwritable_file(std::string_view name);

}  // namespace kor
