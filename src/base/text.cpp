#include "base/text.h"

#include <algorithm>

namespace kor {

std::string trimmed(std::string_view text) { return std::string(text.substr(0, trimlen(text))); }

int trimlen(std::string_view text) { return int(text.find_last_not_of(' ') + 1); }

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

}  // namespace kor
