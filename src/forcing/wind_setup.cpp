// Defaults, initialisation and summary of wind, atmospheric pressure and rain.
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "forcing/forcing.h"
#include "forcing/gridded_fields.h"
#include "state/grid_def.h"
#include "state/output_state.h"

namespace kor {

void wind_default() {
    windpresfield_close();
    wind = wind_state{};
}

void wind_init() {
    if (wind.wind_curve_on && wind.metsta_on) {
        diag_print_warning("A wind curve and stations are given: the stations have no effect");
        wind.metsta_on = false;
    }
    const bool stress_file = wind.wind_field_kind == field_single_stress;
    const bool gridded = wind.wind_field_on || wind.pres_field_on;
    if (stress_file) wind.wind_lagrangian = false;  // no wind to which a current could be related

    const int n = grid.ncells_total;
    if (wind.has_cell_wind()) {
        wind.windx.alloc(n);
        wind.windy.alloc(n);
        if (!wind.wind_lagrangian) {
            wind.windstrx.alloc(n);
            wind.windstry.alloc(n);
        }
    }
    if (wind.wind_lagrangian) wind.windcoef.alloc(n, 0.001f);

    if (wind.metsta_on) metsta_read();
    if (wind.wind_curve_on) wind_curve_read();
    if (wind.pres_curve_on) pres_curve_read();
    if (gridded) {
        if (run.debug_mode) wind.wind_grid_out = true;
        windpresfield_init();
    }
    wind_eval();

    if (stress_file) out.wind_mag_output = false;
    if (!(wind.rainevap_file + wind.rain_file + wind.evap_file).empty())
        diag_print_warning("Curves of precipitation and evaporation are not read",
                           "  Only the constant rates act: RAIN_VALUE, EVAPORATION_VALUE");
}

void wind_eval() {
    if (wind.wind_curve_on) wind_curve_eval();
    if (wind.pres_curve_on) pres_curve_eval();
    if (wind.wind_field_on || wind.pres_field_on) windpresfield_eval();
    if (wind.metsta_on) metsta_eval();  // last: stations replace a gridded wind
}

namespace {

std::string without_folder(const std::string& file) {
    const path_parts parts = fileparts(file);
    return parts.name + "." + parts.extension;
}

void add_projection(message_lines& lines) {
    const proj_record& proj = wind.wind_proj;
    lines.push_back("    Horizontal Projection");
    lines.push_back("      Coordinate System:        " + std::string(hsystem_names[proj.coordinate_system]));
    if (proj.coordinate_system != system_local) {
        lines.push_back("      Datum:                    " +
                        std::string(hdatum_names[proj.horizontal_datum]));
        if (proj.coordinate_zone != 0)
            lines.push_back("      Zone:                     " + integer(proj.coordinate_zone, 4));
    }
    lines.push_back("      Units:                    " + std::string(hunit_names[proj.horizontal_units]));
}

void add_layout(message_lines& lines, ow_layout layout) {
    lines.push_back(layout == ow_layout::published
                        ? "    Order of Values:            row by row from the south-west (published format)"
                        : "    Order of Values:            column by column from the north-west");
}

void add_reference_frame(message_lines& lines) {
    lines.push_back(wind.wind_lagrangian ? "  Reference frame:              LAGRANGIAN"
                                         : "  Reference frame:              EULERIAN");
}

void add_wind_curve(message_lines& lines) {
    const std::string extension = fileext(wind.wind_file);
    if (extension.empty()) {
        lines.push_back("  Met Station Name:             " + wind.wind_file);
        if (!wind.wind_path.empty()) lines.push_back("  Met Station Path:             " + wind.wind_path);
    } else if (extension == "xys") {
        lines.push_back("  Wind Speed:                   " + wind.wind_file);
        lines.push_back("  Wind Direction:               " + wind.wind_path);
    } else {
        lines.push_back("  Wind Curve:                   " + wind.wind_path);
    }
    lines.push_back("    Length of Wind Data:       " + integer(wind.nwind_curve, 8));
}

void add_stations(message_lines& lines) {
    add_reference_frame(lines);
    lines.push_back("  Number of Met Stations:    " + integer(wind.nmetsta, 8));
    for (const met_station& s : wind.met_stations) {
        lines.push_back("  Met Station:                  " + s.name);
        lines.push_back("    Anemometer Height:       " + fixed(s.anemometer_height, 9, 3) + " m");
        lines.push_back("    Wind Scaling Factor:     " + fixed(s.wind_factor, 8, 3));
        lines.push_back("    Coordinates:             " + fixed(s.x, 12, 3) + fixed(s.y, 12, 3) + " m");
        lines.push_back("    Power Parameter:         " + fixed(s.power, 8, 3));
        lines.push_back("    Time Series Length:      " + integer(s.nrec, 8));
        if (s.file.empty()) continue;
        lines.push_back("    File:                       " + s.file);
        lines.push_back("    Path:                       " + s.path);
    }
}

void add_wind(message_lines& lines) {
    lines.push_back("");
    lines.push_back(wind.wind_curve_on || wind.has_cell_wind() ? "Wind Forcing:                   ON"
                                                               : "Wind Forcing:                   OFF");
    if (wind.wind_curve_on) {
        add_wind_curve(lines);
    } else if (wind.wind_field_on) {
        lines.push_back("  Wind Field:                   " + without_folder(wind.wind_file));
        if (wind.wind_field_kind == field_oceanweather) add_layout(lines, wind_file_layout());
        add_projection(lines);
    }
    if (wind.wind_curve_on || wind.wind_field_on) {
        lines.push_back("  Anemometer Height:         " + fixed(wind.anemometer_height, 9, 3) + " m");
        lines.push_back("  Drag Coefficient Factor:   " +
                        fixed(wind.wind_drag_coef / standard_drag_coef, 8, 3));
        add_reference_frame(lines);
    }
    if (wind.metsta_on) add_stations(lines);
}

void add_pressure(message_lines& lines) {
    const bool own_field = wind.pres_field_on && wind.wind_field_kind == field_oceanweather;
    if (!own_field && !wind.pres_curve_on) return;
    lines.push_back("");
    lines.push_back("Atm Pressure Forcing:           ON");
    if (own_field) {
        if (!file_exists(wind.pres_file)) diag_print_error("Could not find pressure file: ", wind.pres_file);
        lines.push_back("  Pressure Field:               " + without_folder(wind.pres_file));
        add_layout(lines, pres_file_layout());
    }
    if (wind.pres_curve_on) lines.push_back("  Pressure Curve:               " + wind.pres_curve_file);
    lines.push_back("  Ambient Atm Pressure:        " + fixed(wind.atm_pressure, 10, 2) + " Pa");
    if (own_field) add_projection(lines);
}

void add_rain(message_lines& lines) {
    lines.push_back("");
    lines.push_back("Precipitation/Evaporation:      ON");
    if (wind.rainevap_file.empty()) {
        lines.push_back("  Precipitation:          " + fixed(wind.rain_rate, 13, 5) + " m/hr");
        lines.push_back("  Evaporation:            " + fixed(wind.evap_rate, 13, 5) + " m/hr");
    } else {
        lines.push_back("  File:                       " + wind.rainevap_file);
    }
}

}  // namespace

void wind_print() {
    message_lines lines;
    add_wind(lines);
    add_pressure(lines);
    if (wind.rainevap_on) add_rain(lines);
    diag_print_report(lines);
}

}  // namespace kor
