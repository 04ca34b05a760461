// Gridded weather files in each format, from a function of place and time.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kor {

struct weather_at_point {
    double u, v, pressure;  // m/s to the east and the north, Pa
};

struct weather_files {
    int rows = 3, columns = 3;
    double west = 0.0, north = 0.0, dx = 1.0, dy = 1.0;
    std::vector<double> hours;  // of the records; the dated formats count them from start_card
    std::function<weather_at_point(double x, double y, double hours)> weather;

    static constexpr const char* start_card = "STARTING_DATE_TIME 2020-03-10 00:00:00\n";
    std::string grid_card() const;
    std::string single() const;
    std::string fleet() const;
    std::string oceanweather_wind() const;
    std::string oceanweather_pressure() const;
    std::string coordinates() const;
};

}  // namespace kor
