#include "base/text.h"

#include <algorithm>

#include "base/run_files.h"

namespace kor {

std::string trimmed(std::string_view text) { return std::string(text.substr(0, trimlen(text))); }

int trimlen(std::string_view text) { return int(text.find_last_not_of(' ') + 1); }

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

namespace {

template <class F>
std::string mapped(std::string_view text, F change) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), change);
    return result;
}

}  // namespace

std::string uppercase(std::string_view text) {
    return mapped(text, [](char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; });
}

std::string lowercase(std::string_view text) {
    return mapped(text, [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
}

std::string underscore2blank(std::string_view text) {
    return mapped(text, [](char c) { return c == '_' ? ' ' : c; });
}

std::string strip_quotes(std::string_view text) {
    const std::size_t first = text.find('"');
    const std::size_t second = first == std::string_view::npos ? first : text.find('"', first + 1);
    return std::string(second == std::string_view::npos ? text : text.substr(first + 1, second - first - 1));
}

std::filesystem::path system_path(std::string_view name) {
    return mapped(name.substr(0, trimlen(name)), [](char c) { return c == '\\' ? '/' : c; });
}

bool file_exists(std::string_view name) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(system_path(name), ignored);
}

void file_delete(std::string_view name) {
    note_output(name);
    std::error_code ignored;
    std::filesystem::remove(system_path(name), ignored);
}

}  // namespace kor
