// The record of wind, atmospheric pressure and rain: what the cards say, the series of curves and stations,
// and the forcing at the current time. Vectors are on the grid's axes, times in hours since the run's start.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "geo/projection.h"

namespace kor {

enum wind_field_format {
    field_oceanweather = 0,  // a wind file, and perhaps a pressure file
    field_fleet = 3,         // wind only
    field_single_wind = 6,   // one file with wind and pressure
    field_single_stress = 7  // one file with stress and pressure; it gives no wind velocity
};

inline constexpr float standard_drag_coef = 0.4f;   // von Karman's constant in the drag law
inline constexpr float no_position = -999.0f;       // a coordinate of a station that no card gave
inline constexpr float no_default_pres = -9999.0f;  // pres_default when no card gave it

struct met_station {
    std::string name, file, path;
    float wind_factor = 1.0f;
    float anemometer_height = 10.0f;             // m
    float x = no_position, y = no_position;      // m, once placed in the projection of the flow grid
    float lon = no_position, lat = no_position;  // degrees, east and north positive
    proj_record proj;                            // of x and y on the card; local: that of the flow grid
    float power = 1.0f;                          // of the inverse distance in the station's weight
    int smooth_iter = 0, smooth_width = 0;       // running mean over its records

    int nrec = 0;
    int search_start = 1;                // of the interpolation in time
    array1<float> ts_time, ts_x, ts_y;   // (record): time, and wind, m/s
    float wind_x = 0.0f, wind_y = 0.0f;  // at the current time, times the ramp, m/s
};

struct wind_state {
    // Which inputs are given; several may be on together
    bool wind_curve_on = false;
    bool pres_curve_on = false;
    bool wind_field_on = false;
    bool pres_field_on = false;
    bool metsta_on = false;  // meteorological stations
    bool rainevap_on = false;

    // Files. A curve and a gridded wind share theirs.
    std::string wind_file, wind_path;              // the path: a group, the curve of directions, or a folder
    std::string pres_file, pres_path;              // of a gridded pressure
    std::string pres_curve_file, pres_curve_path;  // which may act beside it
    std::string rainevap_file, rain_file, evap_file;  // kept with their cards; no computation reads them

    // From wind to stress
    bool wind_lagrangian = false;               // the stress follows from the wind relative to the current
    float wind_stress_fac = 0.0012f;            // density of air over that of water
    float anemometer_height = 10.0f;            // of curves and gridded files, m
    float wind_factor = 1.0f;                   // multiplies their speeds
    float wind_drag_coef = standard_drag_coef;  // numerator of the drag law
    float atm_pressure = 101325.0f;             // ambient, Pa

    float rain_rate = 0.0f, evap_rate = 0.0f;  // m/h; the three-level scheme takes them as constant

    // Curves (point)
    int nwind_curve = 0, npres_curve = 0;
    int wind_curve_start = 1, pres_curve_start = 1;          // of the interpolation in time
    array1<float> wind_curve_t, wind_curve_x, wind_curve_y;  // time, and wind, m/s
    array1<float> pres_curve_t, pres_curve_p;                // time, and pressure, Pa
    float windx_curve = 0.0f, windy_curve = 0.0f;            // wind of the curve at the current time, m/s
    float windstrx_curve = 0.0f, windstry_curve = 0.0f;      // its stress over the water's density, m2/s2
    float atm_pres_curve = 0.0f;                             // pressure of the curve at the current time, Pa

    // Stations
    int nmetsta = 0;
    std::vector<met_station> met_stations;
    array2<float> metsta_wgt;  // (i, s): share of station s in active cell i

    // The weather grid: rows from north to south, columns from west to east
    int wind_field_kind = field_oceanweather;
    proj_record wind_proj;               // of its points
    int met_dim1 = 0, met_dim2 = 0;      // rows and columns
    float met_x0 = 0.0f, met_y0 = 0.0f;  // north-west corner
    float met_dx = 0.0f, met_dy = 0.0f;
    std::string met_grid_unit, met_grid_card;  // a word behind these on their card, and that card's place
    bool wind_xy_on = false;                   // the points stand in a file instead
    std::string wind_xy_file;
    bool wind_grid_out = false;  // the points are written to a file
    std::string wind_grid_out_file = "wind_grid.xyz";
    array2<float> met_x, met_y;  // (row, column): the points in the coordinates of wind_proj
    array2<int> met_idx;         // (1..2, i): row and column of the first of the four points around cell i
    array3<float> met_wgt;       // (a, b, i): weight of the point a - 1 rows and b - 1 columns further
    std::string wind_coef_file;  // gets a copy of these two tables

    // Its records
    float wind_time_increment = 0.0f;                             // between those of a file without dates, h
    float wind_undef_vel = -9999.0f, wind_default_vel = 0.0f;     // mark of no value, and what stands in, m/s
    float wind_vel_min = -100.0f, wind_vel_max = 100.0f;          // valid values lie between these, m/s
    float pres_undef = -9999.0f, pres_default = no_default_pres;  // the same for the pressure, Pa
    float pres_min = 80000.0f, pres_max = 110000.0f;
    int wind_smooth_iter = 0, pres_smooth_iter = 5;  // passes over the wind and the pressure gradient
    array2<float> met_gu, met_gv, met_gp;            // (row, column): the last record read
    float wind_t1 = -1.0f, wind_t2 = -1.0f;          // times of the two records around the clock
    float pres_t1 = -1.0f, pres_t2 = -1.0f;
    cell_array<float> windx1, windy1, windx2, windy2;  // those records on the cells, m/s
    cell_array<float> atm_pres1, atm_pres2;            // Pa

    // Cells (i) at the current time, from gridded fields and stations
    cell_array<float> windx, windy;        // wind, m/s
    cell_array<float> windstrx, windstry;  // its stress over the water's density (not Lagrangian), m2/s2
    cell_array<float> windcoef;            // Lagrangian wind: stress times area over relative speed, m3/s
    cell_array<float> atm_pres;            // atmospheric pressure (gridded only), Pa
    cell_array<float> atm_dpx, atm_dpy;    // gradient of the atmospheric pressure, Pa/m

    bool has_cell_wind() const { return wind_field_on || metsta_on; }
};
inline wind_state wind;

}  // namespace kor
