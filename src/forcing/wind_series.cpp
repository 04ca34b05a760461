#include "forcing/wind_series.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "base/calendar.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/text.h"
#include "base/text_stream.h"
#include "io/datasets.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/wind_state.h"

namespace kor {

namespace {

// ---- Yearly files of a station

struct observation {
    date_time date;
    float direction = 0.0f, speed = 0.0f, pressure = 0.0f;

    bool read(std::string_view line, bool has_minutes) {
        std::array<float, 5> others;  // gust, wave height, two periods, wave direction
        free_reader fields(line);
        if (!fields.read(date.year, date.month, date.day, date.hour) ||
            (has_minutes && !fields.read(date.minute)) || !fields.read(direction, speed, others, pressure))
            return false;
        if (date.year < 100) date.year += 1900;  // up to 1998 the archives have two digits
        return is_plausible(date);
    }
    bool has_wind() const {
        return std::abs(direction - 999.0f) >= 1e-4f && std::abs(speed - 99.0f) >= 1e-4f;
    }
};

// In the archives, years before 2005 lack the column of minutes: the wind's direction stands in its place.
bool names_minutes(std::string_view heading) {
    std::array<std::string, 5> names;
    free_reader(heading).read(names);
    return !names.back().starts_with("WD");
}

// Adds those with a wind between two days.
void read_year(const std::string& file, double from, double to, std::vector<observation>& found) {
    if (!file_exists(file)) diag_print_error("Could not find Met Station File: ", file);
    text_stream in(file);
    std::string_view line;
    in.next_line(line);
    const bool has_minutes = names_minutes(line);
    while (in.next_line(line)) {
        if (line.find_first_not_of(" \t") == line.npos) continue;
        observation one;
        if (!one.read(line, has_minutes)) {
            if (in.line_number() == 2) continue;  // newer headings have a line of units
            diag_print_warning("Invalid line in Met Station File: ", "  " + in.place(),
                               "  The rest of the file is ignored");
            return;
        }
        if (!one.has_wind()) continue;
        const double day = cal2realday(one.date);
        if (day > to) return;
        if (day >= from) found.push_back(one);
    }
}

// ---- The other forms

wind_series read_data_file(const std::string& file, const std::string& group) {
    return {dset_read_real_property(file, group, "Times"), dset_read_real_property(file, group, "Magnitude"),
            dset_read_real_property(file, group, "Direction")};
}

wind_series read_table(const std::string& file) {
    const tsd_series table = tsd_read(file);
    if (table.nval < 2)
        diag_print_error("A wind series needs a column of speeds and one of directions: ", file);
    return {hours_of_run(table), table_column(table, 1), table_column(table, 2)};
}

// The times are those of the directions.
wind_series read_curves(const std::string& speed_file, const std::string& direction_file) {
    if (fileparts(direction_file).name.empty())
        diag_print_error("A curve of wind speeds needs a WIND_DIRECTION_CURVE: ", speed_file);
    wind_series series;
    xys_read(speed_file, series.time, series.speed);
    xys_read(input_file(direction_file), series.time, series.direction);
    return series;
}

wind_series read_by_extension(const std::string& file, const std::string& path) {
    const std::string extension = fileext(file);
    if (extension.starts_with("h5")) return read_data_file(file, path);
    if (extension == "tsd") return read_table(file);
    if (extension == "xys") return read_curves(file, path);
    diag_print_error("Invalid file format for wind series: ", file, "  File must be *.h5, *.tsd or *.xys");
}

}  // namespace

std::string station_file(const std::string& name, const std::string& path, int year) {
    return input_file(path + name + "h" + integer(year, 4, 4) + ".txt");
}

wind_series metsta_file_read(const std::string& name, const std::string& path, double first_day,
                             double last_day, array1<float>* pressures) {
    // The wind at both ends lies between two observations, of which one is outside; some stations give four a
    // day.
    constexpr double margin = 1.0;  // days
    const int first_year = daynum2cal(first_day).year, last_year = daynum2cal(last_day).year;
    std::vector<observation> found;
    std::string file;
    const input_place place([&] { return file; });
    for (int year = daynum2cal(first_day - margin).year; year <= daynum2cal(last_day + margin).year; ++year) {
        file = station_file(name, path, year);
        const bool is_needed = first_year <= year && year <= last_year;
        if (is_needed || file_exists(file)) read_year(file, first_day - margin, last_day + margin, found);
    }
    constexpr double hour = 0.041667;  // days, rounded up
    const auto day = [](const observation& one) { return cal2realday(one.date); };
    if (found.empty() || day(found.back()) < first_day - hour || day(found.front()) > last_day + hour)
        diag_print_error("No valid data found for Met Station: ", name,
                         " Remove station or replace with another");

    const int n = int(found.size());
    wind_series series{array1<float>(n), array1<float>(n), array1<float>(n)};
    if (pressures) pressures->alloc(n);
    for (int k = 1; k <= n; ++k) {
        const observation& one = found[k - 1];
        series.time(k) = float(24.0 * (day(one) - first_day));
        series.speed(k) = one.speed;
        series.direction(k) = one.direction;
        if (pressures) (*pressures)(k) = one.pressure;
    }
    check_times(series.time, file);
    return series;
}

wind_series read_wind_series(const std::string& file, const std::string& path) {
    wind_series series = read_by_extension(file, path);
    const std::string source = trimmed(file + " " + path);
    if (series.speed.size() != series.time.size() || series.direction.size() != series.time.size())
        diag_print_error("Time series length in wind speed and direction ", "  files do not match",
                         "  " + source);
    check_times(series.time, source);
    constexpr float light_air = 3.0f;  // m/s; it may not turn a vane
    for (int k = 1; k <= series.speed.extent(); ++k)
        if (series.direction(k) < -900.0f && series.speed(k) > 0.0f && series.speed(k) < light_air)
            series.speed(k) = 0.0f;
    return series;
}

wind_series read_station_years(const std::string& name, const std::string& path) {
    return metsta_file_read(name, path, timing.start_daynum,
                            timing.start_daynum + timing.duration_run / 24.0);
}

void wind_components(const wind_series& series, float factor, array1<float>& x, array1<float>& y) {
    const int n = series.time.extent();
    x.alloc(n);
    y.alloc(n);
    for (int k = 1; k <= n; ++k) {
        // Where the wind goes to, clockwise from the grid's y axis
        const double heading = (series.direction(k) + 180.0 + grid.grid_angle) * std::numbers::pi / 180.0;
        x(k) = float(factor * series.speed(k) * std::sin(heading));
        y(k) = float(factor * series.speed(k) * std::cos(heading));
    }
}

array1<float> hours_of_run(const tsd_series& table) {
    array1<float> hours = table.times;
    for (float& time : hours) time = float(time / 3600.0 + (table.t0 - timing.start_daynum) * 24.0);
    return hours;
}

array1<float> table_column(const tsd_series& table, int column) {
    array1<float> values(table.nrow);
    for (int row = 1; row <= table.nrow; ++row) values(row) = table.values(row, column);
    return values;
}

void check_times(const array1<float>& times, const std::string& source) {
    if (times.empty()) diag_print_error("No records found in meteorological series: ", source);
    for (int k = 2; k <= times.extent(); ++k)
        if (!(times(k) >= times(k - 1)))
            diag_print_error("Times of a meteorological series must not decrease: ", source,
                             "  " + free_form(times(k)) + " h follows " + free_form(times(k - 1)) + " h");
}

void check_wind(const wind_series& series, const std::string& source) {
    const float fastest = *std::ranges::max_element(series.speed);
    if (fastest > wind.wind_vel_max)
        diag_print_warning("No storm has such a wind: " + free_form(fastest) + " m/s", "  " + source,
                           "  Do speed and direction stand in each other's place?");
    const bool ends_calm = series.speed(series.speed.extent()) == 0.0f;
    check_span(series.time, ends_calm || (never_changes(series.speed) && never_changes(series.direction)),
               source);
}

bool is_missing(const wind_series& series, int record) {
    const float speed = series.speed(record);
    return speed < -90.0f || (series.direction(record) < -900.0f && speed != 0.0f);
}

series_at weights_now(const array1<float>& times, int& start) {
    return weights_at(timing.time_hrs, times, start);
}

series_at weights_at(float hours, const array1<float>& times, int& start) {
    // Of records at the very same time the last holds.
    const float* later = std::upper_bound(times.begin(), times.end(), hours);
    if (later != times.begin() && later[-1] == hours) return series_at(int(later - times.begin()));
    return series_at(times, hours, 1, start);
}

}  // namespace kor
