#include "forcing/met_files.h"

#include <array>
#include <cmath>
#include <vector>

#include "base/angles.h"
#include "base/calendar.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/text.h"
#include "io/framed_records.h"
#include "io/free_values.h"
#include "state/flow_state.h"

namespace kor {

met_file::met_file(const std::string& name) : name_(name) {
    note_input(name);
    if (file_exists(name)) in_.open(system_path(name), std::ios::binary);
    if (!in_.is_open()) diag_print_error("Could not open file: ", name);
}

bool met_file::next_line() {
    if (!std::getline(in_, line_)) return false;
    if (line_.ends_with('\r')) line_.pop_back();
    ++line_number_;
    return true;
}

bool met_file::next_filled_line() {
    while (next_line())
        if (trimlen(line_) > 0) return true;
    return false;
}

std::string met_file::place() const { return name_ + ", line " + std::to_string(line_number_); }

namespace {

// In columns of ten a minus may touch the number before it. What reads as an exponent without its letter,
// such as 1.5-102, has no point behind the minus.
void part_touching_numbers(std::string& line) {
    constexpr std::string_view digits = "0123456789";
    for (std::size_t at = 0; (at = line.find('-', at + 1)) != line.npos;) {
        const std::size_t end = line.find_first_not_of(digits, at + 1);
        const bool touches = digits.find(line[at - 1]) != digits.npos;
        if (touches && end != line.npos && line[end] == '.') line.insert(at++, 1, ' ');
    }
}

}  // namespace

read_status met_file::read(std::span<float> values) {
    for (std::size_t n = 0; n < values.size();) {
        if (!next_line()) return read_status::end_of_data;
        if (layout == ow_layout::published) part_touching_numbers(line_);
        free_reader fields(line_);
        while (n < values.size() && read_value(fields, values[n])) ++n;
        if (n < values.size() && fields.status() != read_status::end_of_data) return read_status::bad_value;
    }
    return read_status::ok;
}

read_status read_point_lines(met_file& in, std::initializer_list<array2<float>*> grids) {
    const array2<float>& first = **grids.begin();
    std::array<float, 3> values;
    for (int i = 1; i <= first.extent(1); ++i)
        for (int j = 1; j <= first.extent(2); ++j) {
            const read_status status = in.read(std::span(values).first(grids.size()));
            if (status != read_status::ok) return status;
            const float* value = values.data();
            for (array2<float>* grid : grids) (*grid)(i, j) = *value++;
        }
    return read_status::ok;
}

namespace {

// ---- Lines with fixed columns, counted from 1. Blanks do not count; a field of blanks is 0.

std::string columns(const std::string& line, std::size_t first, std::size_t last) {
    std::string field = first <= line.size() ? line.substr(first - 1, last - first + 1) : "";
    std::erase(field, ' ');
    return field.empty() ? "0" : field;
}

template <class Number>
bool read_field(const std::string& field, Number& value) {
    return field.find_first_of(",/*") == field.npos && read_free(field, value) == read_status::ok;
}

// Without a point, the last four digits are decimals.
bool read_degrees(const std::string& field, float& value) {
    if (!read_field(field, value)) return false;
    if (field.find('.') == field.npos) value /= 10000.0f;
    return true;
}

// yyyymmddhh from a column on, with or without minutes behind it
bool read_time(const std::string& line, std::size_t first, bool minutes, float& time) {
    const auto part = [&](std::size_t from, std::size_t to, int& value) {
        return read_field(columns(line, first + from, first + to), value);
    };
    date_time date;
    if (!part(0, 3, date.year) || !part(4, 5, date.month) || !part(6, 7, date.day) ||
        !part(8, 9, date.hour) || (minutes && !part(10, 11, date.minute)) || !is_plausible(date))
        return false;
    time = float(24.0 * cal2daynum(date.year, date.month, date.day) - timing.start_hours + date.hour +
                 date.minute / 60.0);
    return true;
}

met_status give_up(met_file& in, const std::string& warning, met_status status) {
    in.close();
    diag_print_warning(warning, "  " + in.place());
    return status;
}

// ---- Oceanweather: a line with the date, then each grid in free form

read_status read_ow_values(met_file& in, array2<float>& grid) {
    if (in.layout == ow_layout::by_columns) return in.read(grid);
    std::vector<float> values(grid.size());
    const read_status status = in.read(values);
    auto value = values.begin();
    for (int i = grid.extent(1); i >= 1; --i)
        for (int j = 1; j <= grid.extent(2); ++j) grid(i, j) = *value++;
    return status;
}

bool same_grid(const ow_grid& a, const ow_grid& b) {
    const auto near = [&](float of_a, float of_b) { return std::abs(of_a - of_b) <= 0.01f * std::abs(a.dx); };
    return a.rows == b.rows && a.columns == b.columns && near(a.dx, b.dx) && near(a.dy, b.dy) &&
           near(a.south, b.south) && near(std::remainder(a.west - b.west, 360.0f), 0.0f);  // 285 is -75
}

// All values are taken for the points of one grid.
void check_grid(met_file& in) {
    ow_grid grid;
    if (in.grid_differs || !ow_grid_read(in.line(), in.layout, grid) || grid.rows == 0) return;
    if (!in.grid) in.grid = grid;
    in.grid_differs = !same_grid(*in.grid, grid);
    if (in.grid_differs)
        diag_print_warning("An Oceanweather record has another grid than the first one of the wind file: ",
                           "  " + in.place(), "  Its values are taken for the points of that one");
}

met_status ow_record_read(met_file& in, const std::string& kind, float& time,
                          std::initializer_list<array2<float>*> grids) {
    constexpr std::size_t date_column = 69;
    if (!in.is_open()) return met_not_open;
    const std::string file_kind = "Oceanweather " + kind + " File";
    const auto malformed = [&](const std::string& place) {
        diag_print_error("Invalid format for " + file_kind, "  " + place);
    };
    float record_time = 0.0f;
    if (!in.next_filled_line() || !read_time(in.line(), date_column, true, record_time)) {
        // Only what follows it tells a malformed date from the stump of one.
        if (const std::string place = in.place(); in.next_filled_line()) malformed(place);
        return give_up(in, "End of " + file_kind + " Reached", met_end_of_file);
    }
    check_grid(in);
    for (array2<float>* values : grids) {
        const read_status status = read_ow_values(in, *values);
        if (status == read_status::bad_value && !in.line_is_cut()) malformed(in.place());
        if (status != read_status::ok)
            return give_up(in, "Missing data in " + file_kind,
                           values == *grids.begin() ? met_first_grid_short : met_second_grid_short);
    }
    time = record_time;
    ++in.records;
    return met_ok;
}

// ---- Fleet and single files: a line for each point, row by row

met_status failed(met_file& in, const std::string& kind, read_status status) {
    if (status == read_status::end_of_data)
        return give_up(in, "End of Meteorologic " + kind + " File Reached", met_end_of_file);
    in.close();
    diag_print_error("Invalid format for Meteorologic " + kind + " File", "  " + in.place());
}

read_status read_fleet_date(met_file& in, float& time) {
    if (!in.next_filled_line()) return read_status::end_of_data;
    return read_time(in.line(), 1, false, time) ? read_status::ok : read_status::bad_value;
}

}  // namespace

met_file ow_open(const std::string& name) {
    met_file in(name);
    in.next_line();
    std::string_view title = in.line();
    if (title.starts_with(byte_order_mark)) title.remove_prefix(byte_order_mark.size());
    if (title.starts_with("Oceanweather WIN/PRE Format") || title.starts_with("OWI "))
        in.layout = ow_layout::published;
    return in;
}

bool ow_grid_read(const std::string& line, ow_layout layout, ow_grid& grid) {
    const std::size_t corner_width = layout == ow_layout::published ? 8 : 6;
    const auto corner = [&](std::size_t first) { return columns(line, first, first + corner_width - 1); };
    return read_field(columns(line, 6, 9), grid.rows) && read_field(columns(line, 16, 19), grid.columns) &&
           read_degrees(columns(line, 23, 28), grid.dx) && read_degrees(columns(line, 32, 37), grid.dy) &&
           read_degrees(corner(44), grid.south) && read_degrees(corner(58), grid.west);
}

met_status ow_wind_read(met_file& in, float& time, array2<float>& u, array2<float>& v) {
    return ow_record_read(in, "Wind", time, {&u, &v});
}

met_status ow_pres_read(met_file& in, float& time, array2<float>& pressure) {
    const met_status status = ow_record_read(in, "Pressure", time, {&pressure});
    if (status == met_ok)
        for (float& millibars : pressure) millibars *= 100.0f;
    return status;
}

met_status met_fleet_read(met_file& in, float& time, array2<float>& u, array2<float>& v) {
    if (!in.is_open()) return met_not_open;
    float record_time = 0.0f;
    read_status status = read_fleet_date(in, record_time);
    if (status == read_status::ok) status = read_point_lines(in, {&u});  // speeds
    if (status == read_status::ok) status = read_point_lines(in, {&v});  // directions
    if (status != read_status::ok) return failed(in, "Fleet", status);
    for (std::size_t n = 0; n < u.size(); ++n) {
        const float speed = u.data()[n], from = v.data()[n] * radians_per_degree;
        u.data()[n] = -speed * std::sin(from);
        v.data()[n] = -speed * std::cos(from);
    }
    time = record_time;
    ++in.records;
    return met_ok;
}

met_status met_single_read(met_file& in, float& time, array2<float>& u, array2<float>& v,
                           array2<float>& pressure, float increment) {
    if (!in.is_open()) return met_not_open;
    const read_status status = read_point_lines(in, {&u, &v, &pressure});
    if (status != read_status::ok) return failed(in, "Single", status);
    time = float(in.records++) * increment;  // a running sum would drift
    return met_ok;
}

met_status bsw_read(const std::string& location, float time, array2<float>& u, array2<float>& v) {
    const date_time date = daynum2cal(time / 24.0 + timing.start_daynum);
    const std::string file =
        location + integer(date.year, 4, 4) + integer(date.month, 2, 2) + integer(date.day, 2, 2);
    console_line(" Reading Blended Sea Winds File: " + file);
    framed_record_reader in(file, std::endian::big);
    for (int hour = 0; hour <= 18; hour += 6) {
        if (!in.read(u.data(), int(u.size())) || !in.read(v.data(), int(v.size())))
            diag_print_error("Problem reading file: ", file);
        if (hour >= date.hour) break;
    }
    return met_ok;
}

}  // namespace kor
