#include "support/weather_files.h"

#include <cmath>
#include <numbers>

#include "base/calendar.h"
#include "base/fixed_text.h"

namespace kor {

namespace {

using value_of = double (*)(const weather_at_point&);

// yyyymmddhhmm
std::string date_digits(double hours) {
    const date_time date = daynum2cal(cal2daynum(2020, 3, 10) + hours / 24.0);
    return integer(date.year, 4) + integer(date.month, 2, 2) + integer(date.day, 2, 2) +
           integer(date.hour, 2, 2) + integer(date.minute, 2, 2);
}

std::string line_per_point(const weather_files& f, const std::function<std::string(double, double)>& line) {
    std::string text;
    for (int row = 0; row < f.rows; ++row)
        for (int column = 0; column < f.columns; ++column)
            text += line(f.west + column * f.dx, f.north - row * f.dy) + "\n";
    return text;
}

std::string oceanweather(const weather_files& f, std::initializer_list<value_of> grids) {
    std::string text = "Test weather\n";
    for (const double hours : f.hours) {
        text += "iLat=" + integer(f.rows, 4) + "iLong=" + integer(f.columns, 4) + "DX=" + fixed(f.dx, 6, 4) +
                "DY=" + fixed(f.dy, 6, 4) + "SWLat=" + fixed(f.north - (f.rows - 1) * f.dy, 6, 2) +
                "  SWLon=" + fixed(f.west, 6, 2) + "  DT=" + date_digits(hours) + "\n";
        for (const value_of value : grids)
            for (int n = 0, count = f.rows * f.columns; n < count; ++n) {
                const double x = f.west + n / f.rows * f.dx, y = f.north - n % f.rows * f.dy;
                text +=
                    fixed(value(f.weather(x, y, hours)), 11, 4) + (n % 8 == 7 || n == count - 1 ? "\n" : "");
            }
    }
    return text;
}

}  // namespace

std::string weather_files::grid_card() const {
    return "WIND_PRESSURE_GRID_PARAM " + free_form(rows) + " " + free_form(columns) + " " + free_form(north) +
           " " + free_form(west) + " " + free_form(dy) + " " + free_form(dx) + "\n";
}

std::string weather_files::single() const {
    std::string text;
    for (const double time : hours)
        text += line_per_point(*this, [&](double x, double y) {
            const weather_at_point w = weather(x, y, time);
            return fixed(w.u, 14, 6) + fixed(w.v, 14, 6) + fixed(w.pressure, 11, 2);
        });
    return text;
}

std::string weather_files::fleet() const {
    const value_of speed = [](const weather_at_point& w) { return std::hypot(w.u, w.v); };
    const value_of from = [](const weather_at_point& w) {
        return std::atan2(-w.u, -w.v) * 180.0 / std::numbers::pi;
    };
    std::string text;
    for (const double time : hours) {
        text += date_digits(time).substr(0, 10) + "\n";
        for (const value_of value : {speed, from})
            text += line_per_point(
                *this, [&](double x, double y) { return fixed(value(weather(x, y, time)), 10, 4); });
    }
    return text;
}

std::string weather_files::oceanweather_wind() const {
    return oceanweather(*this, {[](const weather_at_point& w) { return w.u; },
                                [](const weather_at_point& w) { return w.v; }});
}

std::string weather_files::oceanweather_pressure() const {
    return oceanweather(*this, {[](const weather_at_point& w) { return w.pressure / 100.0; }});
}

std::string weather_files::coordinates() const {
    return line_per_point(*this, [](double x, double y) { return free_form(x) + " " + free_form(y); });
}

}  // namespace kor
