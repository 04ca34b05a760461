#include "base/files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "base/run_files.h"
#include "base/text.h"

namespace kor {

path_parts fileparts(std::string_view path) {
    path = path.substr(0, trimlen(path));
    path_parts parts;
    const std::size_t name_start = path.find_last_of("/\\") + 1;
    parts.folder = path.substr(0, name_start);
    const std::string_view name = path.substr(name_start);
    const std::size_t dot = name.rfind('.');
    parts.name = name.substr(0, dot);
    if (dot != std::string_view::npos) parts.extension = name.substr(dot + 1);
    return parts;
}

std::string filepath(std::string_view path) { return fileparts(path).folder; }
std::string fileext(std::string_view path) { return fileparts(path).extension; }

std::filesystem::path system_path(std::string_view name) {
    std::string path = trimmed(name);
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

bool file_exists(std::string_view name) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(system_path(name), ignored);
}

std::string file_in_any_case(std::string_view name) {
    const std::string written = trimmed(name);
    if (file_exists(written)) return written;
    const std::string folder = filepath(written), wanted = lowercase(written.substr(folder.size()));
    std::string found;  // the first one in alphabetical order: folders have none of their own
    std::error_code error;
    std::filesystem::directory_iterator entry(system_path(folder.empty() ? "." : folder), error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        const std::string candidate = entry->path().filename().string();
        if (lowercase(candidate) != wanted || !file_exists(folder + candidate)) continue;
        if (found.empty() || candidate < found) found = candidate;
    }
    return found.empty() ? written : folder + found;
}

std::string found_file(std::string_view name, std::string_view folder) {
    const std::string written = trimmed(name), in_folder = trimmed(folder) + written;
    if (written.empty() || system_path(written).is_absolute()) return written;
    const auto exists = [](const std::string& path) {
        std::error_code ignored;
        return std::filesystem::exists(system_path(path), ignored);
    };
    const bool has_folder = !filepath(written).empty();
    const std::string& first = has_folder ? written : in_folder;
    const std::string& second = has_folder ? in_folder : written;
    return exists(second) && !exists(first) ? second : first;
}

void file_delete(std::string_view name) {
    note_output(name);
    std::error_code ignored;
    std::filesystem::remove(system_path(name), ignored);
}

temporary_file::temporary_file(const std::string& beginning) {
    for (int number = getpid(); name_.empty() || file_exists(name_); ++number)
        name_ = trimmed(beginning) + "." + std::to_string(number) + ".tmp";
}

// The copy of a protected file is protected too, but no result.
temporary_file::~temporary_file() {
    std::error_code ignored;
    std::filesystem::remove(system_path(name_), ignored);
}

bool is_foreign_file(std::string_view name) {
    const std::string file = system_path(name).string();
    struct stat about {};
    return ::access(file.c_str(), W_OK) != 0 && ::stat(file.c_str(), &about) == 0 &&
           about.st_uid != ::geteuid() && (about.st_mode & S_IWUSR) != 0;
}

void replace_by_own_copy(std::string_view name) {
    const temporary_file copy(trimmed(name));
    const auto file = system_path(name), copied = system_path(copy.name());
    std::error_code error;
    if (std::filesystem::copy_file(file, copied, error)) std::filesystem::rename(copied, file, error);
}

bool may_replace(std::string_view name) {
    const std::filesystem::path file = system_path(name);
    const std::string folder = file.has_parent_path() ? file.parent_path().string() : ".";
    if (::access(folder.c_str(), W_OK | X_OK) != 0) return errno != EACCES && errno != EROFS;
    // A folder for everyone, such as that for temporary files, may keep the files of each from the others.
    struct stat about {};
    struct stat about_folder {};
    const uid_t user = ::geteuid();
    return ::lstat(file.c_str(), &about) != 0 || ::stat(folder.c_str(), &about_folder) != 0 ||
           (about_folder.st_mode & S_ISVTX) == 0 || user == 0 || user == about.st_uid ||
           user == about_folder.st_uid;
}

bool may_write(std::string_view name) {
    const std::string file = system_path(name).string();
    if (::access(file.c_str(), W_OK) == 0) return true;
    if (errno != EACCES && errno != EROFS) return may_replace(name);
    return is_foreign_file(name) && may_replace(name);
}

}  // namespace kor
