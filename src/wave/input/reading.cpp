#include "wave/input/reading.h"

#include <sstream>

#include "base/card_values.h"
#include "base/files.h"
#include "base/messages.h"
#include "io/free_values.h"

namespace kor {

namespace {

read_status failure_of(const free_reader& reader) {
    return reader.status() == read_status::end_of_data ? read_status::end_of_data : read_status::bad_value;
}

bool is_followed_by_number(const free_reader& reader) {
    free_reader rest(reader.rest_of_line());
    return has_surplus(rest);
}

read_status read_rows(text_stream& in, int components, field_place place, std::vector<float>& values) {
    bool has_comma = false;
    for (int row = 1; row <= wave.nj; ++row) {
        free_reader reader(in);
        if (!read_values(reader, wave.ni * components, values)) return failure_of(reader);
        if (place == field_place::in_series && is_followed_by_number(reader)) return read_status::bad_value;
        has_comma = has_comma || warn_of_decimal_comma(in, reader.rest_of_line());
    }
    return read_status::ok;
}

}  // namespace

std::string quoted_line(const text_stream& in) {
    constexpr std::size_t shown = 100;
    if (in.line_number() == 0) return in.name() + " is empty";
    std::string text(in.line(in.line_number()));
    if (text.size() > shown) {
        std::istringstream words(text);
        for (std::string word; words >> word;)
            if (float value; read_free(word, value) != read_status::ok) {
                text = "... " + word;
                break;
            }
        text = text.substr(0, shown) + " ...";
    }
    return in.place() + (in.at_end() ? " (the last): " : ": ") + text;
}

void stop_at_line(const text_stream& in, const std::string& text) {
    diag_print_error(text, "  " + quoted_line(in));
}

bool is_blank(std::string_view line) { return line.find_first_not_of(" \t") == std::string_view::npos; }

bool find_named_file(std::string wave_file_names::*file, const std::string& kind) {
    const std::string& name = wave.*file;
    if (file_exists(name)) return true;
    if (system_path(name).filename() != wave_file_names{}.*file)
        diag_print_warning("Could not find the " + kind + " file: ", "  " + name);
    return false;
}

bool next_filled_line(text_stream& in, std::size_t width, std::string_view& line) {
    while (in.next_line(line)) {
        if (is_blank(line)) continue;
        line = line.substr(0, width);
        return true;
    }
    return false;
}

bool only_blank_lines_left(text_stream& in) {
    std::string_view line;
    if (!next_filled_line(in, 0, line)) return true;
    in.step_back();
    return false;
}

read_status read_list(text_stream& in, long long n, std::vector<float>& values, bool* ends_within_line) {
    free_reader reader(in);
    if (!read_values(reader, n, values)) return failure_of(reader);
    if (ends_within_line) *ends_within_line = is_followed_by_number(reader);
    return read_status::ok;
}

void warn_of_surplus(text_stream& in) {
    free_reader rest(in);
    if (has_surplus(rest))
        diag_print_warning("A file holds more numbers than its first line says; the rest is not read",
                           "  " + quoted_line(in));
}

array2<float> field_from_rows(const std::vector<float>& values, int component, int components) {
    array2<float> field(wave.ni, wave.nj);
    std::size_t at = std::size_t(component);
    for (int j = wave.nj; j >= 1; --j)
        for (int i = 1; i <= wave.ni; ++i, at += std::size_t(components)) field(i, j) = values[at];
    return field;
}

read_status read_field(text_stream& in, field_place place, array2<float>& field) {
    std::vector<float> values;
    const read_status status = read_rows(in, 1, place, values);
    if (status == read_status::ok) field = field_from_rows(values);
    return status;
}

read_status read_field(text_stream& in, array2<float>& u, array2<float>& v) {
    std::vector<float> values;
    const read_status status = read_rows(in, 2, field_place::in_series, values);
    if (status == read_status::ok) {
        u = field_from_rows(values, 0, 2);
        v = field_from_rows(values, 1, 2);
    }
    return status;
}

}  // namespace kor
