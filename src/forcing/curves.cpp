// A wind and an atmospheric pressure that are the same everywhere, each from a series in time. Such a
// pressure has no gradient: it only raises or lowers the sea beyond the boundaries.
#include <algorithm>
#include <cmath>

#include "base/calendar.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "forcing/air_pressure.h"
#include "forcing/forcing.h"
#include "forcing/wind_series.h"
#include "forcing/wind_stress.h"
#include "state/boundary_state.h"
#include "state/flow_state.h"

namespace kor {

namespace {

// The last "h" in the name of a yearly file parts the station from the year, as in chlv2h2020. With more
// behind the year, as in 44014h2020_hourly, it is the first one, and the year's own file lies beside this
// one.
std::string station_of(const std::string& file, const std::string& folder) {
    const int year = daynum2cal(timing.start_daynum).year;
    const std::string up_to_last = file.substr(0, file.rfind('h')),
                      up_to_first = file.substr(0, file.find('h'));
    const auto has_file = [&](const std::string& name) {
        return file_exists(station_file(name, folder, year));
    };
    return !has_file(up_to_last) && has_file(up_to_first) ? up_to_first : up_to_last;
}

wind_series read_wind_curve() {
    const path_parts file = fileparts(wind.wind_file);
    if (file.name.empty()) diag_print_error("A wind curve needs a file of speeds or a station name");
    if (file.extension.empty()) return read_station_years(wind.wind_file, wind.wind_path);
    if (file.extension == "txt") {
        const std::string folder = file.folder.empty() ? wind.wind_path : file.folder;
        return read_station_years(station_of(file.name, folder), folder);
    }

    wind.wind_file = input_file(wind.wind_file);
    if (file.extension == "xys") wind.wind_path = input_file(wind.wind_path);
    return read_wind_series(wind.wind_file, wind.wind_path);
}

// Those that the run does not reach do no harm.
void refuse_missing_wind(const wind_series& series) {
    const int n = series.time.extent();
    const float end = timing.time_end / 3600.0f;
    for (int k = 1; k <= n; ++k) {
        const bool is_reached = (k == 1 || series.time(k - 1) < end) && (k == n || series.time(k + 1) > 0.0f);
        if (is_reached && is_missing(series, k))
            diag_print_error("A value is missing in a wind curve: ", "  " + wind.wind_file,
                             "  At " + free_form(series.time(k)) + " h: " + free_form(series.speed(k)) +
                                 " m/s from " + free_form(series.direction(k)) + " degrees",
                             "  Leave its line out, and the wind is interpolated");
    }
}

// The rise of the sea, m
float inverse_barometer(float pressure) {
    return (wind.atm_pressure - pressure) * timing.ramp / (gravity * flow.water_density);
}

}  // namespace

void wind_curve_read() {
    const wind_series series = read_wind_curve();
    check_wind(series, wind.wind_file);
    refuse_missing_wind(series);
    wind.nwind_curve = series.time.extent();
    wind.wind_curve_t = series.time;
    wind_components(series, wind.wind_factor * wind_height_adjust(wind.anemometer_height), wind.wind_curve_x,
                    wind.wind_curve_y);
}

void pres_curve_read() {
    const std::string& file = wind.pres_curve_file = input_file(wind.pres_curve_file);
    if (!file_exists(file)) diag_print_error("Could not find atmospheric pressure curve file: ", file);
    const std::string extension = fileext(file);
    if (extension.starts_with("tsd")) {
        const tsd_series table = tsd_read(file);
        wind.pres_curve_t = hours_of_run(table);
        wind.pres_curve_p = table_column(table, 1);
    } else if (extension.starts_with("xys")) {
        xys_read(file, wind.pres_curve_t, wind.pres_curve_p);
    } else {
        diag_print_error("Invalid file format for pressure curve", file);
    }
    check_times(wind.pres_curve_t, file);
    const float last = wind.pres_curve_p(wind.pres_curve_p.extent());
    const bool ends_ambient = std::abs(last - wind.atm_pressure) < 1.0f;
    check_span(wind.pres_curve_t, ends_ambient || never_changes(wind.pres_curve_p), file);
    const float* strange = std::ranges::find_if_not(wind.pres_curve_p, is_air_pressure);
    if (strange != wind.pres_curve_p.end()) check_air_pressure(*strange, file, "Pa");
    wind.npres_curve = wind.pres_curve_t.extent();
}

void wind_curve_eval() {
    const series_at now = weights_now(wind.wind_curve_t, wind.wind_curve_start);
    wind.windx_curve = now.value(wind.wind_curve_x);
    wind.windy_curve = now.value(wind.wind_curve_y);
    if (wind.wind_lagrangian) return;
    const float coef = timing.ramp * wind_stress_coef(wind.windx_curve, wind.windy_curve);
    wind.windstrx_curve = coef * wind.windx_curve;
    wind.windstry_curve = coef * wind.windy_curve;
}

void pres_curve_eval() {
    wind.atm_pres_curve = weights_now(wind.pres_curve_t, wind.pres_curve_start).value(wind.pres_curve_p);
    const float rise = inverse_barometer(wind.atm_pres_curve);
    for_each_level_boundary([&](int kind, bnd_level& boundary) {
        if (!follows_pressure_curve(kind)) return;
        for (float& level : boundary.wse_now) level += rise;
    });
}

float pres_curve_rise(float hours) {
    if (!wind.pres_curve_on) return 0.0f;
    int start = wind.pres_curve_start;
    return inverse_barometer(weights_at(hours, wind.pres_curve_t, start).value(wind.pres_curve_p));
}

bool follows_pressure_curve(int kind) { return kind == bnd_kind_tidal || kind == bnd_kind_wse; }

}  // namespace kor
