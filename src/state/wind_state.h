// The record of wind, atmospheric pressure and rain.
#pragma once

#include "base/array.h"

namespace kor {

struct wind_state {
    // Which inputs are given; several may be on together
    bool wind_curve_on = false;
    bool pres_curve_on = false;
    bool wind_field_on = false;
    bool pres_field_on = false;
    bool metsta_on = false;  // meteorological stations
    bool rainevap_on = false;

    int wind_lagrangian = 0;  // 1: the stress follows from the wind relative to the current

    float windx_curve = 0.0f, windy_curve = 0.0f;        // wind of the curve at the current time, m/s
    float windstrx_curve = 0.0f, windstry_curve = 0.0f;  // its stress over the water's density, m2/s2
    float rain_rate = 0.0f, evap_rate = 0.0f;            // m/h

    // Cells (i), from gridded fields and stations
    cell_array<float> windx, windy;        // wind, m/s
    cell_array<float> windstrx, windstry;  // its stress over the water's density, m2/s2
    cell_array<float> windcoef;            // Lagrangian wind: stress times area over relative speed, m3/s
    cell_array<float> atm_pres;            // atmospheric pressure, Pa
    cell_array<float> atm_dpx, atm_dpy;    // gradient of the atmospheric pressure, Pa/m

    bool has_cell_wind() const { return wind_field_on || metsta_on; }
};
inline wind_state wind;

}  // namespace kor
