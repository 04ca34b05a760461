// The cards of wind, atmospheric pressure and rain, and their four blocks. Files are only named here; the
// initialisation opens them.
#include <algorithm>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/files.h"
#include "base/run_state.h"
#include "forcing/air_pressure.h"
#include "forcing/forcing.h"
#include "forcing/met_grid.h"
#include "grid/grid.h"
#include "state/output_state.h"

namespace kor {

namespace {

using card_names = std::vector<std::string_view>;
using card_entries = std::vector<card_entry>;

// ---- Kinds of cards

// A file that switches its input on.
card_entry file_card(card_names names, std::string& file, bool& on) {
    return {std::move(names), [&file, &on](text_stream& cards) {
                card_read(cards, file);
                on = true;
            }};
}

card_entry dataset_card(card_names names, std::string& file, std::string& path, bool& on, counted_in card) {
    return {std::move(names), [&file, &path, &on, card](text_stream& cards) {
                card_read_dataset(cards, card, run.mp_file, run.card_dir, file, path);
                on = true;
            }};
}

// The speeds or the directions of a wind: a text file, kept in `named`, or a data file and its group of both.
card_entry curve_card(card_names names, std::string& named, std::string& file, std::string& path, bool& on,
                      counted_in card) {
    return {std::move(names), [&, card](text_stream& cards) {
                const std::string_view rest_of_line = card_read_fields(cards, named);
                if (fileext(named) == "h5")
                    card_read(cards, file, path);
                else
                    warn_of_ignored_unit(cards, rest_of_line, card);
                on = true;
            }};
}

card_entry gridded_file_card(card_names names, std::string& file, bool& on, wind_field_format format) {
    return {std::move(names), [&file, &on, format](text_stream& cards) {
                card_read(cards, file);
                on = true;
                wind.wind_field_kind = format;
                // An Oceanweather pressure has a file and a card of its own.
                if (format != field_oceanweather) wind.pres_field_on = format != field_fleet;
            }};
}

// They count in the unit of the weather's projection, which may still come.
card_entry grid_parameters_card(card_names names) {
    return {std::move(names), [](text_stream& cards) {
                const std::string_view rest_of_line = card_read_fields(
                    cards, wind.met_dim1, wind.met_dim2, wind.met_y0, wind.met_x0, wind.met_dy, wind.met_dx);
                const word_behind_card unit = lone_word_behind(cards, rest_of_line);
                wind.met_grid_unit = unit.word;
                wind.met_grid_card = unit.card;
            }};
}

card_entry time_increment_card(card_names names) {
    return {std::move(names),
            [](text_stream& cards) { wind.wind_time_increment = card_read_real(cards, "sec", "hrs"); }};
}

card_entry ambient_pressure_card(card_names names) {
    return {std::move(names), [](text_stream& cards) {
                wind.atm_pressure = card_read_real(cards, "mb", "Pa");
                check_air_pressure(wind.atm_pressure, card_at_place(cards), "mb");
            }};
}

card_entry smoothing_card(card_names names, int& passes) {
    return {std::move(names), [&passes](text_stream& cards) {
                card_read(cards, passes);
                passes = std::clamp(passes, 0, 100);
            }};
}

constexpr float most_rain = 1.0f;  // m/hr: a figure above that is meant in mm

card_entry rate_card(card_names names, float& rate) {
    return {std::move(names), [&rate](text_stream& cards) {
                rate = card_read_real(cards, "m/hr", "m/hr");
                wind.rainevap_on = true;
                if (std::abs(rate) > most_rain)
                    diag_print_warning("More than a metre of water in an hour: " + free_form(rate) + " m/hr",
                                       "  " + card_at_place(cards),
                                       "  Without a unit word the card counts in m/hr");
            }};
}

card_entry projection_card(proj_record& proj, bool* given = nullptr) {
    return {{"HORIZONTAL_PROJECTION_BEGIN", "HORIZ_PROJ_BEGIN"}, [&proj, given](text_stream& cards) {
                hproj_cards(cards, proj);
                if (given) *given = true;
            }};
}

// These entries, and those of the cards that may stand both inside the block of a wind curve and outside.
card_table with_stress_cards(card_entries entries) {
    const card_entries shared = {
        {{"WIND_REFERENCE_FRAME", "WIND_RELATIVE_VELOCITY"},
         [](text_stream& cards) {
             std::string frame;
             card_read(cards, frame);
             wind.wind_lagrangian = frame.starts_with("LAG");
             if (!frame.starts_with("LAG") && !frame.starts_with("EUL"))
                 warn_unknown_choice(cards, frame, "EULERIAN");
         }},
        value_card({"WIND_DRAG_COEFFICIENT"}, wind.wind_drag_coef),
        {{"WIND_DRAG_SCALE_FACTOR"},
         [](text_stream& cards) {
             float factor = 1.0f;
             card_read(cards, factor);
             wind.wind_drag_coef = standard_drag_coef * factor;
         }},
        value_card({"WIND_FACTOR", "WIND_VELOCITY_FACTOR"}, wind.wind_factor),
        quantity_card({"ANEMOMETER_HEIGHT"}, wind.anemometer_height, "m"),
        ambient_pressure_card(
            {"AMBIENT_ATM_PRESSURE", "AMBIENT_ATMOSPHERIC_PRESSURE", "ATMOSPHERIC_PRESSURE"}),
    };
    entries.insert(entries.end(), shared.begin(), shared.end());
    return card_table(std::move(entries));
}

// ---- Blocks. Each takes a limited number of lines; what lies beyond goes back to the ordinary cards.

constexpr int curve_block_lines = 15, gridded_block_lines = 4, station_block_lines = 20;

void wind_curve_block(text_stream& cards) {
    wind.wind_curve_on = true;
    const card_table table = with_stress_cards({
        {{"WIND_FILE"},
         [](text_stream& cards) {
             card_read_dataset(cards, {"m/s"}, run.mp_file, run.card_dir, wind.wind_file, wind.wind_path);
             if (wind.wind_file.empty()) wind.wind_file.swap(wind.wind_path);
         }},
        value_card({"STATION_NAME"}, wind.wind_file),
        value_card({"STATION_PATH"}, wind.wind_path),
        projection_card(wind.wind_proj),
    });
    read_card_block(cards, table, {"WIND_CURVE_END"}, curve_block_lines);
    if (wind.wind_path.empty()) wind.wind_path = run.card_dir;
}

void oceanweather_block(text_stream& cards) {
    wind.wind_field_kind = field_oceanweather;
    const auto file_and_folder = [](std::string& file, std::string& folder, bool& on) {
        return [&](text_stream& cards) {
            card_read(cards, file);
            file = input_file(file);
            folder = filepath(file);
            on = true;
        };
    };
    bool has_projection = false;
    const card_table table = {
        {{"WIND_FILE"}, file_and_folder(wind.wind_file, wind.wind_path, wind.wind_field_on)},
        {{"PRESSURE_FILE", "PRES_FILE", "PRESS_FILE"},
         file_and_folder(wind.pres_file, wind.pres_path, wind.pres_field_on)},
        projection_card(wind.wind_proj, &has_projection),
    };
    read_card_block(cards, table, {"OCEANWEATHER_END"}, gridded_block_lines);
    if (!has_projection) wind.wind_proj = geographic_nad83();
}

// A block that names no other file than an earlier card only adds to it.
void wind_pres_single_block(text_stream& cards) {
    const std::string file_before = wind.wind_field_on ? wind.wind_file : "";
    const card_table table = {
        value_card({"FILE", "WIND_PRESSURE_FILE"}, wind.wind_file),
        grid_parameters_card({"GRID_PARAM", "GRID_PARAMETERS"}),
        time_increment_card({"TIME_INCREMENT"}),
        file_card({"XY_FILE", "COORDINATES_FILE"}, wind.wind_xy_file, wind.wind_xy_on),
        value_card({"UNDEFINED_VELOCITY", "VELOCITY_UNDEFINED"}, wind.wind_undef_vel, "m/s"),
        value_card({"DEFAULT_VELOCITY", "VELOCITY_DEFAULT"}, wind.wind_default_vel, "m/s"),
        value_card({"UNDEFINED_PRESSURE", "PRESSURE_UNDEFINED"}, wind.pres_undef, "Pa"),
        {{"DEFAULT_PRESSURE", "PRESSURE_DEFAULT"},
         [](text_stream& cards) {
             card_read(cards, counted_in{"Pa"}, wind.pres_default);
             if (wind.pres_default != no_default_pres)
                 check_air_pressure(wind.pres_default, card_at_place(cards), "Pa");
         }},
        file_card({"OUTPUT_GRID_FILE"}, wind.wind_grid_out_file, wind.wind_grid_out),
        projection_card(wind.wind_proj),
    };
    read_card_block(cards, table, {"WIND_PRESSURE_SINGLE_END", "WIND_PRESSURE_END"}, gridded_block_lines);
    if (!file_before.empty() && wind.wind_file == file_before) return;
    wind.wind_field_kind = field_single_wind;
    wind.wind_field_on = wind.pres_field_on = true;
}

// Cards count longitudes below 180 degrees towards the west.
float east_longitude(float on_card) { return on_card < 180.0f ? -on_card : on_card; }

void met_station_block(text_stream& cards) {
    wind.metsta_on = true;
    ++wind.nmetsta;
    met_station& s = wind.met_stations.emplace_back();
    word_behind_card behind_coordinates;
    const card_table table = {
        value_card({"NAME", "STATION_NAME"}, s.name),
        value_card({"MET_FILE", "METEOROLOGICAL_FILE", "FILE", "WIND_DATASET", "WIND_DATA"}, s.file),
        value_card({"WIND_PATH", "PATH"}, s.path),
        {{"WIND_INPUT_CURVE", "WIND_CURVE"}, [&](text_stream& cards) { card_read(cards, s.file, s.path); }},
        curve_card({"WIND_SPEED_CURVE"}, s.file, s.file, s.path, wind.metsta_on, {"m/s"}),
        curve_card({"WIND_DIRECTION_CURVE"}, s.path, s.file, s.path, wind.metsta_on, {"deg"}),
        {{"COORDINATES"},
         [&](text_stream& cards) {
             behind_coordinates = lone_word_behind(cards, card_read_fields(cards, s.x, s.y));
         }},
        {{"LATITUDE_LONGITUDE"},
         [&](text_stream& cards) {
             card_read(cards, counted_in{"deg"}, s.lat, s.lon);
             s.lon = east_longitude(s.lon);
         }},
        value_card({"LATITUDE"}, s.lat, "deg"),
        {{"LONGITUDE"},
         [&](text_stream& cards) {
             card_read(cards, counted_in{"deg"}, s.lon);
             s.lon = east_longitude(s.lon);
         }},
        value_card({"WIND_FACTOR", "WIND_VELOCITY_FACTOR"}, s.wind_factor),
        quantity_card({"ANEMOMETER_HEIGHT"}, s.anemometer_height, "m"),
        value_card({"TIME_SMOOTH_ITER", "SMOOTHING_ITERATIONS"}, s.smooth_iter),
        {{"TIME_SMOOTH_WIDTH", "SMOOTHING_WIDTH"},
         [&](text_stream& cards) {
             card_read(cards, s.smooth_width);
             if (s.smooth_width % 2 == 0) ++s.smooth_width;
         }},
        {{"POWER_PARAMETER"},
         [&](text_stream& cards) {
             card_read(cards, s.power);
             s.power = std::clamp(s.power, 1.0f, 5.0f);
         }},
        projection_card(s.proj),
    };
    read_card_block(cards, table, {"MET_STATION_END", "METEOROLOGICAL_STATION_END", "MET_STA_END"},
                    station_block_lines);
    warn_of_ignored_unit(behind_coordinates, {coordinate_unit(s.proj)});
}

}  // namespace

bool wind_cards(text_stream& cards, const std::string& card) {
    wind_state& w = wind;
    static const card_table table = with_stress_cards({
        {{"WIND_OUT_TIMES_LIST"}, [](text_stream& in) { card_read(in, out.groups(group_met).list_no); }},
        ambient_pressure_card({"AMB_ATM_PRESSURE", "AMB_ATM_PRES"}),

        // Curves and stations
        dataset_card({"WIND_INPUT_CURVE"}, w.wind_file, w.wind_path, w.wind_curve_on, {"m/s"}),
        curve_card({"WIND_SPEED_CURVE"}, w.wind_file, w.wind_file, w.wind_path, w.wind_curve_on, {"m/s"}),
        curve_card({"WIND_DIRECTION_CURVE"}, w.wind_path, w.wind_file, w.wind_path, w.wind_curve_on, {"deg"}),
        {{"WIND_CURVE_BEGIN"}, wind_curve_block},
        dataset_card(
            {"ATM_PRESSURE_INPUT_CURVE", "ATM_PRESSURE_CURVE", "PRESSURE_INPUT_CURVE", "PRESSURE_CURVE"},
            w.pres_curve_file, w.pres_curve_path, w.pres_curve_on, {"Pa"}),
        {{"MET_STATION_BEGIN", "METEOROLOGICAL_STATION_BEGIN", "MET_STA_BEGIN"}, met_station_block},

        // Gridded files
        gridded_file_card({"OCEANWEATHER_WIND_FILE"}, w.wind_file, w.wind_field_on, field_oceanweather),
        gridded_file_card({"OCEANWEATHER_PRES_FILE", "OCEANWEATHER_PRESSURE_FILE"}, w.pres_file,
                          w.pres_field_on, field_oceanweather),
        gridded_file_card({"OCEANWEATHER_XY_FILE"}, w.wind_xy_file, w.wind_xy_on, field_oceanweather),
        {{"OCEANWEATHER_BEGIN"}, oceanweather_block},
        gridded_file_card({"WIND_FLEET_FILE"}, w.wind_file, w.wind_field_on, field_fleet),
        gridded_file_card({"WIND_PRESSURE_SINGLE_FILE", "WIND_PRESSURE_FLEET_FILE", "WIND_AND_PRESSURE_FILE"},
                          w.wind_file, w.wind_field_on, field_single_wind),
        gridded_file_card({"STRESS_PRESSURE_SINGLE_FILE"}, w.wind_file, w.wind_field_on, field_single_stress),
        {{"WIND_PRESSURE_SINGLE_BEGIN", "WIND_PRESSURE_BEGIN"}, wind_pres_single_block},
        file_card({"WIND_PRESSURE_XY_FILE", "WIND_PRES_XY_FILE", "WIND_PRESSURE_COORDINATES_FILE"},
                  w.wind_xy_file, w.wind_xy_on),
        grid_parameters_card(
            {"WIND_PRESSURE_GRID_PARAM", "WIND_GRID_PARAMETERS", "STRESS_PRESSURE_GRID_PARAMETERS"}),
        time_increment_card(
            {"WIND_PRESSURE_TIME_INCREMENT", "WIND_TIME_INCREMENT", "STRESS_PRESSURE_TIME_INCREMENT"}),
        switch_card({"OUTPUT_WIND_PRESSURE_GRID"}, w.wind_grid_out),
        file_card({"OUTPUT_WIND_PRESSURE_GRID_FILE"}, w.wind_grid_out_file, w.wind_grid_out),
        smoothing_card({"WIND_SPATIAL_SMOOTHING_ITERATIONS", "WIND_SPATIAL_SMOOTH_ITER"}, w.wind_smooth_iter),
        smoothing_card({"ATM_PRESSURE_SPATIAL_SMOOTHING_ITERATIONS", "ATM_PRES_SPATIAL_SMOOTHING_ITERATIONS",
                        "ATM_PRES_SPATIAL_SMOOTH_ITER"},
                       w.pres_smooth_iter),

        // Rain and evaporation
        file_card(
            {"RAIN_EVAP_INPUT_CURVE", "PRECIP_EVAP_INPUT_CURVE", "RAIN_EVAP_CURVE", "PRECIP_EVAP_CURVE"},
            w.rainevap_file, w.rainevap_on),
        file_card({"RAIN_INPUT_CURVE", "PRECIPITATION_INPUT_CURVE", "RAIN_CURVE", "PRECIPITATION_CURVE"},
                  w.rain_file, w.rainevap_on),
        file_card({"EVAP_INPUT_CURVE", "EVAPORATION_INPUT_CURVE", "EVAP_CURVE", "EVAPORATION_CURVE"},
                  w.evap_file, w.rainevap_on),
        rate_card({"RAIN_VALUE", "RAIN", "RAIN_CONSTANT", "PRECIPITATION_CONSTANT", "PRECIPITATION_VALUE"},
                  w.rain_rate),
        rate_card({"EVAPORATION_VALUE", "EVAPORATION", "EVAPORATION_CONSTANT"}, w.evap_rate),
    });
    return table.read(cards, card);
}

}  // namespace kor
