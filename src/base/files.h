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

// The name of a file that does not exist yet, beginning as given. What has this name at the end is deleted.
class temporary_file {
  public:
    explicit temporary_file(const std::string& beginning);
    ~temporary_file();
    temporary_file(const temporary_file&) = delete;
    temporary_file& operator=(const temporary_file&) = delete;

    const std::string& name() const { return name_; }

  private:
    std::string name_;
};

// What another user has left and this one may not write. In a folder of one's own it can be replaced: by a
// new result, or by a copy, to which the run can then add. Not so a file that its user has write-protected.
bool is_foreign_file(std::string_view name);
void replace_by_own_copy(std::string_view name);

// Whether another file may take the place of this one, or a new one be made there. False only where the
// rights are missing: a folder that is not there has its own messages.
bool may_replace(std::string_view name);
bool may_write(std::string_view name);  // or replace what another user has left

}  // namespace kor
