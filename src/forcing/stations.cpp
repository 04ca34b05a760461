// Wind from meteorological stations: every cell takes the mean of their winds, weighted by a power of the
// inverse distance.
#include <algorithm>
#include <cmath>
#include <limits>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/vector_field.h"
#include "forcing/forcing.h"
#include "forcing/met_grid.h"
#include "forcing/wind_series.h"
#include "forcing/wind_stress.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// A wrong sign, unit or order in a position seldom moves a station by less.
void warn_if_far_from_grid(const met_station& s, const std::string& position) {
    constexpr double far = 200e3;  // m
    const auto &x = grid.map_x(), &y = grid.map_y();
    double nearest = std::numeric_limits<double>::infinity();
    for (int i = 1; i <= grid.ncells; ++i)
        nearest = std::min(nearest, std::hypot(double(s.x) - x(i), double(s.y) - y(i)));
    if (nearest > far)
        diag_print_warning("Met Station far from the grid: ", s.name, "  It stands at " + position,
                           "  Its wind acts all the same");
}

std::string position_text(const met_station& s) {
    const std::string unit = " " + std::string(coordinate_unit(s.proj));
    if (s.proj.coordinate_system != system_geographic)
        return "x = " + free_form(s.x) + unit + ", y = " + free_form(s.y) + unit;
    return free_form(std::abs(s.y)) + (s.y < 0.0f ? " S, " : " N, ") + free_form(std::abs(s.x)) +
           (s.x < 0.0f ? " W" : " E") + "; the card LONGITUDE counts to the west below 180";
}

// Points of the map's own system keep their place, but for those of another zone. They go by way of longitude
// and latitude.
void convert_to(met_station& s, const proj_record& map) {
    s.proj.horizontal_datum = map.horizontal_datum;
    if (s.proj.coordinate_system == system_local) {
        s.proj.coordinate_system = map.coordinate_system;
        s.proj.coordinate_zone = map.coordinate_zone;
    }
    const auto convert = [&](const proj_record& from, const proj_record& to) {
        proj_convert_all(from, to, 1, &s.x, &s.y, grid.grid_latitude, "a meteorological station");
    };
    if (s.proj.coordinate_system != map.coordinate_system) return convert(s.proj, map);
    const bool in_other_zone = proj_convert(s.proj, map, 1, &s.x, &s.y, grid.grid_latitude) > 0;
    if (!in_other_zone) return;
    proj_record degrees = geographic_nad83();
    degrees.horizontal_datum = map.horizontal_datum;
    convert(s.proj, degrees);
    convert(degrees, map);
}

void place_on_grid(met_station& s) {
    if (s.lon != no_position && s.lat != no_position) {
        s.x = s.lon;
        s.y = s.lat;
        s.proj = geographic_nad83();
    }
    const proj_record& map = grid.grid_proj;
    const int system = s.proj.coordinate_system;
    const bool is_placed = s.x != no_position || s.y != no_position;
    if (!is_placed || (system == system_geographic && map.horizontal_datum == datum_local)) {
        // A single station counts alone, wherever it stands.
        if (wind.nmetsta > 1)
            diag_print_warning("Met Station without a position on the grid: ", s.name,
                               "  Give its COORDINATES, or latitude and longitude and the grid's projection");
        return;
    }
    const std::string position = position_text(s);
    const input_place place([&] { return "Met Station " + s.name; });
    convert_to(s, map);
    warn_if_far_from_grid(s, position);
}

wind_series read_station(met_station& s) {
    const path_parts file = fileparts(s.file);
    if (!file.name.empty()) {
        s.file = input_file(s.file);
        if (!file_exists(s.file)) diag_print_error("Could not Find Meteorological File: ", s.file);
    }
    if (!file.extension.empty()) return read_wind_series(s.file, s.path);
    if (s.path.empty()) s.path = wind.wind_path;
    return read_station_years(s.name, s.path);
}

void prepare_series(met_station& s) {
    wind_series series = read_station(s);
    check_wind(series, s.file.empty() ? "Met Station " + s.name : s.file);
    s.nrec = series.time.extent();
    s.ts_time = series.time;
    for (int k = 1; k <= s.nrec; ++k)  // a missing value counts as a calm
        if (is_missing(series, k)) series.speed(k) = 0.0f;
    wind_components(series, s.wind_factor * wind_height_adjust(s.anemometer_height), s.ts_x, s.ts_y);
    if (s.smooth_iter < 1 || s.smooth_width < 2) return;
    running_mean(s.smooth_iter, s.smooth_width, s.ts_x);
    running_mean(s.smooth_iter, s.smooth_width, s.ts_y);
}

void station_weights() {
    constexpr double least_distance = 0.001;  // m
    const auto &x = grid.map_x(), &y = grid.map_y();
    const auto closeness = [&](int i, const met_station& s) {
        const double distance = std::hypot(double(s.x) - x(i), double(s.y) - y(i));
        return std::pow(std::max(distance, least_distance), -double(s.power));
    };
    wind.metsta_wgt.alloc(grid.ncells, wind.nmetsta);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        double sum = 0.0;
        for (const met_station& s : wind.met_stations) sum += closeness(i, s);
        for (int s = 1; s <= wind.nmetsta; ++s)
            wind.metsta_wgt(i, s) = float(closeness(i, wind.met_stations[s - 1]) / sum);
    }
}

}  // namespace

void metsta_read() {
    for (met_station& s : wind.met_stations) {
        place_on_grid(s);
        prepare_series(s);
    }
    station_weights();
}

void metsta_eval() {
    for (met_station& s : wind.met_stations) {
        const series_at now = weights_now(s.ts_time, s.search_start);
        s.wind_x = timing.ramp * now.value(s.ts_x);
        s.wind_y = timing.ramp * now.value(s.ts_y);
    }
    const auto& weight = wind.metsta_wgt;
    const auto& stations = wind.met_stations;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        float x = 0.0f, y = 0.0f;
        for (int s = 1; s <= wind.nmetsta; ++s) {
            x += weight(i, s) * stations[s - 1].wind_x;
            y += weight(i, s) * stations[s - 1].wind_y;
        }
        wind.windx(i) = x;
        wind.windy(i) = y;
    }
    if (!wind.wind_lagrangian) cell_wind_stress();
}

}  // namespace kor
