#pragma once

#include <filesystem>
#include <string>

namespace kor {

// A folder of its own for one test, removed with everything in it at the end.
class temp_folder {
  public:
    temp_folder();
    ~temp_folder();
    temp_folder(const temp_folder&) = delete;
    temp_folder& operator=(const temp_folder&) = delete;

    const std::filesystem::path& path() const { return path_; }
    std::string file(const std::string& name) const { return (path_ / name).string(); }
    // Writes a text file below the folder and returns its full name.
    std::string write(const std::string& name, const std::string& text) const;

  private:
    std::filesystem::path path_;
};

std::string read_text_file(const std::string& file);
int count_of(const std::string& text, const std::string& part);

}  // namespace kor
