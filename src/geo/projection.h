#pragma once

// The projection record that every set of horizontal coordinates carries, the names of its codes,
// and the conversion of points from one record's coordinates to another's.

#include <array>
#include <cmath>
#include <span>
#include <string>

namespace kor {

struct proj_record {
    int horizontal_datum = 2;      // code in hdatum_names
    int coordinate_system = 22;    // code in hsystem_names
    int coordinate_zone = 0;       // UTM zone number or state plane (FIPS) zone code; else unused
    int horizontal_units = 2;      // code in hunit_names
    int vertical_datum = 9;        // code in vdatum_names
    int vertical_units = 2;        // code in vunit_names, which count from 1
    float vertical_offset = 0.0f;  // m
};

enum horizontal_datum_code { datum_nad27 = 0, datum_nad83 = 1, datum_local = 2 };
enum coordinate_system_code {
    system_geographic = 0,
    system_utm = 1,
    system_state_plane = 2,
    system_local = 22
};

// The names by which cards, summaries and messages know the codes of a projection record.
inline constexpr std::array<const char*, 3> hdatum_names = {"NAD27", "NAD83", "LOCAL"};
inline constexpr std::array<const char*, 23> hsystem_names = {
    "GEOGRAPHIC",
    "UTM",
    "STATE_PLANE",
    "ALBERS_CONICAL_EQUAL-AREA",
    "LAMBERT_CONFORMAL_CONIC",
    "MERCATOR",
    "POLAR_STEREOGRAPHIC",
    "POLYCONIC",
    "EQUIDISTANT_CONIC",
    "TRANSVERSE_MERCATOR",
    "STEREOGRAPHIC",
    "LAMBERT_AZIMUTHAL_EQUAL-AREA",
    "AZIMUTHAL_EQUIDISTANT",
    "GNOMONIC",
    "ORTHOGRAPHIC",
    "GENERAL_VERTICAL_NEAR-SIDE_PERSPECTIVE",
    "SINUSOIDAL",
    "EQUIRECTANGULAR",
    "MILLER_CYLINDRICAL",
    "VAN_DER_GRINTEN_I",
    "OBLIQUE_MERCATOR",
    "SPACE_OBLIQUE_MERCATOR",
    "LOCAL",
};
inline constexpr std::array<const char*, 7> hunit_names = {
    "RADIANS", "FEET", "METERS", "SECONDS", "DEGREES", "US_FEET", "INTL_FEET",
};
inline constexpr std::array<const char*, 10> vdatum_names = {
    "SWL", "MSL", "MTL", "MLLW", "MLW", "MHHW", "MHW", "NAVD88", "NGVD29", "LOCAL",
};
inline constexpr std::array<const char*, 5> vunit_names = {"", "FEET", "METERS", "US_FEET", "INTL_FEET"};

// Local coordinates in metres; the zone keeps its value. No run calls it.
void proj_default(proj_record& proj);

// Longitude and latitude in degrees, NAD83.
inline proj_record geographic_nad83(int zone = 0) {
    return {.horizontal_datum = datum_nad83,
            .coordinate_system = system_geographic,
            .coordinate_zone = zone,
            .horizontal_units = 4};
}

// Converts n points in place. Geographic points are x = longitude (east positive) and y = latitude in
// degrees, others x = easting and y = northing. `grid_latitude` is the flow grid's average latitude in
// degrees: it decides the hemisphere, and between UTM and the polar projection, for all points alike.
// Returns the number of points that needed a conversion and are left as they were.
int proj_convert(const proj_record& from, const proj_record& to, int n, float* x, float* y,
                 float grid_latitude);

// For points that a run needs: one that cannot be converted stops it. `points` names them in the message.
void proj_convert_all(const proj_record& from, const proj_record& to, int n, float* x, float* y,
                      float grid_latitude, const std::string& points);

// The flow grid's latitude for the conversions. A grid without one (0) lies in the north, but in the south
// where what drives it is known for southern latitudes alone.
float latitude_beside(float grid_latitude, std::span<const float> latitudes);

// By how much x grows once round the earth, in the record's unit; 0 where it is no longitude.
double full_turn(const proj_record& proj);

// Longitudes count by whole turns: the same one, within half a turn of another place. A turn of 0 leaves x.
inline double nearest_turn(double x, double place, double turn) {
    return turn > 0 ? x + turn * std::round((place - x) / turn) : x;
}

// The code of a state plane zone by its name as grid files write it ("ALABAMA_EAST_ZONE"); 0 when no zone has
// that name. No run calls it.
int spzone_code(const std::string& zone_name);

}  // namespace kor
