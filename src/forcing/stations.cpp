// Wind from meteorological stations: every cell takes the mean of their winds, weighted by a power of the
// inverse distance.
#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/vector_field.h"
#include "forcing/forcing.h"
#include "forcing/wind_series.h"
#include "forcing/wind_stress.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

void place_on_grid(met_station& s) {
    const bool has_degrees = s.lon != no_position && s.lat != no_position;
    const bool converts = has_degrees && wind.wind_proj.coordinate_system == system_geographic;
    if (converts) {
        s.x = s.lon;
        s.y = s.lat;
        const input_place place([&] { return "Met Station " + s.name; });
        proj_convert_all(wind.wind_proj, grid.grid_proj, 1, &s.x, &s.y, grid.grid_latitude,
                         "a meteorological station");
    }
    // A single station counts alone, wherever it stands.
    const bool lost =
        converts ? grid.grid_proj.horizontal_datum == datum_local : s.x == no_position && s.y == no_position;
    if (lost && wind.nmetsta > 1)
        diag_print_warning("Met Station without a position on the grid: ", s.name,
                           "  Give its COORDINATES, or latitude and longitude and the grid's projection");
}

wind_series read_station(met_station& s) {
    const path_parts file = fileparts(s.file);
    if (!file.name.empty()) {
        s.file = beside_card_file(s.file);
        if (!file_exists(s.file)) diag_print_error("Could not Find Meteorological File: ", s.file);
    }
    if (!file.extension.empty()) return read_wind_series(s.file, s.path);
    if (s.path.empty()) s.path = wind.wind_path;
    return read_station_years(s.name, s.path);
}

void prepare_series(met_station& s) {
    wind_series series = read_station(s);
    check_wind_span(series, s.file.empty() ? "Met Station " + s.name : s.file);
    s.nrec = series.time.extent();
    s.ts_time = series.time;
    for (int k = 1; k <= s.nrec; ++k)  // a missing value counts as a calm
        if (series.speed(k) < -90.0f || series.direction(k) < -900.0f) series.speed(k) = 0.0f;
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
    if (wind.wind_proj.coordinate_system == system_geographic)
        wind.wind_proj.horizontal_datum = grid.grid_proj.horizontal_datum;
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
