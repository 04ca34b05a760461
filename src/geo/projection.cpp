// Decides by the two projection records how points are converted, and finds state plane zones by name.

#include "geo/projection.h"

#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "geo/ellipsoid.h"
#include "geo/nad27.h"
#include "geo/spcs83.h"
#include "geo/utm.h"

namespace kor {
namespace {

// Applies convert(x, y) to every point in double precision. Returns for how many it has said false.
template <class Convert>
int for_each_point(int n, float* x, float* y, Convert convert) {
    int refused = 0;
    for (int i = 0; i < n; ++i) {
        double px = x[i], py = y[i];
        refused += !convert(px, py);
        x[i] = static_cast<float>(px);
        y[i] = static_cast<float>(py);
    }
    return refused;
}

// The record's zone as it holds for the whole grid: polar or not, north or south.
utm_zone_data zone_of_grid(int zone, float grid_latitude) {
    constexpr int last_southern_band = 9, last_regular_band = 19, north_polar_band = 21;
    const double central_meridian = regular_central_meridian(zone);
    utm_zone_data data = utm_zone(central_meridian, grid_latitude);
    data.number = zone;
    // Rounding puts the first degrees south of the equator into the first northern band.
    if (grid_latitude < 0) data.band = std::min(data.band, last_southern_band);
    // Maps keep a zone's central meridian also where the zone is widened, near Norway and Svalbard.
    if (grid_latitude > 0 && data.band < north_polar_band) {
        data.central_meridian = central_meridian * degree;
        data.band = std::min(data.band, last_regular_band);
    }
    return data;
}

// Each conversion returns the number of points that it has left as they were.

int geographic_to_utm(int zone_number, float grid_latitude, int n, float* x, float* y) {
    if (!is_utm_zone(zone_number)) {
        diag_print_warning("Invalid UTM zone: " + free_form(zone_number));
        return n;
    }
    const double central_meridian = zone_of_grid(zone_number, grid_latitude).central_meridian;
    return for_each_point(n, x, y, [&](double& px, double& py) {
        const double latitude = py;
        ll2utm(px, py, central_meridian, wgs_84, px, py);
        // Beyond the equator northings count on as in the grid's own hemisphere.
        if (grid_latitude > 0 && latitude < 0) py -= utm_southern_northing;
        if (grid_latitude < 0 && latitude >= 0) py += utm_southern_northing;
        return true;
    });
}

int utm_to_geographic(int zone_number, float grid_latitude, int n, float* x, float* y) {
    const utm_zone_data zone = zone_of_grid(zone_number, grid_latitude);
    return for_each_point(n, x, y, [&](double& px, double& py) {
        utm2ll(px, py, zone.number, zone.band, wgs_84, px, py);
        return is_utm_zone(zone_number);
    });
}

// All zones lie in the west: a longitude counts from 0 to 360 towards the east, or else towards the west,
// whatever its sign.
int geographic_to_state_plane(int zone, int n, float* x, float* y) {
    return for_each_point(n, x, y, [&](double& px, double& py) {
        const double west = px > 180 ? 360 - px : std::abs(px);
        return geo_to_spcs83(west, py, zone, py, px);
    });
}

int state_plane_to_geographic(int zone, int n, float* x, float* y) {
    return for_each_point(n, x, y, [&](double& px, double& py) {
        double latitude, west;
        if (!spcs83_to_geo(py, px, zone, latitude, west)) return false;
        py = latitude / degree;
        px = -west / degree;
        if (px <= -180) px += 360;
        return true;
    });
}

// What the conversions count in: metres, or degrees of longitude and latitude.
double in_metres_or_degrees(const proj_record& proj) {
    constexpr double survey_foot = 1200.0 / 3937.0, international_foot = 0.3048;
    const std::string_view unit = hunit_names.at(proj.horizontal_units);
    if (proj.coordinate_system == system_geographic)
        return unit == "RADIANS" ? 1.0 / degree : unit == "SECONDS" ? 1.0 / 3600.0 : 1.0;
    return unit == "FEET" || unit == "US_FEET" ? survey_foot : unit == "INTL_FEET" ? international_foot : 1.0;
}

void scale(double factor, int n, float* x, float* y) {
    if (factor == 1.0) return;
    for_each_point(n, x, y, [factor](double& px, double& py) {
        px *= factor;
        py *= factor;
        return true;
    });
}

int proj_convert_nad83(const proj_record& from, const proj_record& to, int n, float* x, float* y,
                       float grid_latitude) {
    const int a = from.coordinate_system, b = to.coordinate_system;
    if (a == system_local && b != system_geographic) return 0;
    if (a > system_state_plane) return n;
    if (a == system_geographic && b == system_utm)
        return geographic_to_utm(to.coordinate_zone, grid_latitude, n, x, y);
    if (a == system_utm && b == system_geographic)
        return utm_to_geographic(from.coordinate_zone, grid_latitude, n, x, y);
    if (a == system_geographic && b == system_state_plane)
        return geographic_to_state_plane(to.coordinate_zone, n, x, y);
    if (a == system_state_plane && b == system_geographic)
        return state_plane_to_geographic(from.coordinate_zone, n, x, y);
    diag_print_error("Cannot convert from ", hsystem_names.at(a), " to ", hsystem_names.at(b));
}

bool has_zones(const proj_record& proj) {
    return proj.horizontal_datum != datum_local &&
           (proj.coordinate_system == system_utm || proj.coordinate_system == system_state_plane);
}

// A zone that is not given counts as the other one.
bool zones_differ(const proj_record& a, const proj_record& b) {
    return has_zones(a) && a.coordinate_zone != 0 && b.coordinate_zone != 0 &&
           a.coordinate_zone != b.coordinate_zone;
}

std::string description(const proj_record& proj) {
    return std::string(hdatum_names.at(proj.horizontal_datum)) + " " +
           hsystem_names.at(proj.coordinate_system) +
           (has_zones(proj) ? " zone " + std::to_string(proj.coordinate_zone) : "") + " in " +
           hunit_names.at(proj.horizontal_units);
}

struct named_zone {
    const char* name;
    int code;
};

constexpr named_zone spzone_table[] = {
    {"ALASKA ZONE 1", 5001},
    {"ALASKA ZONE 2", 5002},
    {"ALASKA ZONE 3", 5003},
    {"ALASKA ZONE 4", 5004},
    {"ALASKA ZONE 5", 5005},
    {"ALASKA ZONE 6", 5006},
    {"ALASKA ZONE 7", 5007},
    {"ALASKA ZONE 8", 5008},
    {"ALASKA ZONE 9", 5009},
    {"ALASKA ZONE 10", 5010},
    {"ALABAMA EAST ZONE", 101},
    {"ALABAMA WEST ZONE", 102},
    {"ARIZONA EAST ZONE", 201},
    {"ARIZONA CENTRAL ZONE", 202},
    {"ARIZONA WEST ZONE", 203},
    {"ARKANSAS NORTH ZONE", 301},
    {"ARKANSAS SOUTH ZONE", 302},
    {"CALIFORNIA ZONE I", 401},
    {"CALIFORNIA ZONE II", 402},
    {"CALIFORNIA ZONE III", 403},
    {"CALIFORNIA ZONE IV", 404},
    {"CALIFORNIA ZONE V", 405},
    {"CALIFORNIA ZONE VI", 406},
    {"CALIFORNIA ZONE VII", 407},
    {"COLORADO NORTH ZONE", 501},
    {"COLORADO CENTRAL ZONE", 502},
    {"COLORADO SOUTH ZONE", 503},
    {"CONNECTICUT", 600},
    {"DELAWARE", 700},
    {"FLORIDA EAST ZONE", 901},
    {"FLORIDA WEST ZONE", 902},
    {"FLORIDA NORTH ZONE", 903},
    {"GEORGIA EAST ZONE", 1001},
    {"GEORGIA WEST ZONE", 1002},
    {"HAWAII ZONE 1", 5101},
    {"HAWAII ZONE 2", 5102},
    {"HAWAII ZONE 3", 5103},
    {"HAWAII ZONE 4", 5104},
    {"HAWAII ZONE 5", 5105},
    {"IDAHO EAST ZONE", 1101},
    {"IDAHO CENTRAL ZONE", 1102},
    {"IDAHO WEST ZONE", 1103},
    {"ILLINOIS EAST ZONE", 1201},
    {"ILLINOIS WEST ZONE", 1202},
    {"INDIANA EAST ZONE", 1301},
    {"INDIANA WEST ZONE", 1302},
    {"IOWA NORTH ZONE", 1401},
    {"IOWA SOUTH ZONE", 1402},
    {"KANSAS NORTH ZONE", 1501},
    {"KANSAS SOUTH ZONE", 1502},
    {"KENTUCKY NORTH ZONE", 1601},
    {"KENTUCKY SOUTH ZONE", 1602},
    {"LOUISIANA NORTH ZONE", 1701},
    {"LOUISIANA SOUTH ZONE", 1702},
    {"MAINE EAST ZONE", 1801},
    {"MAINE WEST ZONE", 1802},
    {"MARYLAND", 1900},
    {"MASSACHUSETTS MAINLAND", 2001},
    {"MASSACHUSETTS ISLAND", 2002},
    {"MICHIGAN NORTH ZONE", 2111},
    {"MICHIGAN CENTRAL ZONE", 2112},
    {"MICHIGAN SOUTH ZONE", 2113},
    {"MINNESOTA NORTH ZONE", 2201},
    {"MINNESOTA CENTRAL ZONE", 2202},
    {"MINNESOTA SOUTH ZONE", 2203},
    {"MISSISSIPPI EAST ZONE", 2301},
    {"MISSISSIPPI WEST ZONE", 2302},
    {"MISSOURI EAST ZONE", 2401},
    {"MISSOURI CENTRAL ZONE", 2402},
    {"MISSOURI WEST ZONE", 2403},
    {"MONTANA", 2500},
    {"MONTANA NORTH ZONE", 2501},
    {"MONTANA CENTRAL ZONE", 2502},
    {"MONTANA SOUTH ZONE", 2503},
    {"NEBRASKA", 2600},
    {"NEBRASKA NORTH ZONE", 2601},
    {"NEBRASKA SOUTH ZONE", 2602},
    {"NEVADA EAST ZONE", 2701},
    {"NEVADA CENTRAL ZONE", 2702},
    {"NEVADA WEST ZONE", 2703},
    {"NEW HAMPSHIRE", 2800},
    {"NEW JERSEY", 2900},
    {"NEW MEXICO EAST ZONE", 3001},
    {"NEW MEXICO CENTRAL ZONE", 3002},
    {"NEW MEXICO WEST ZONE", 3003},
    {"NEW YORK EAST ZONE", 3101},
    {"NEW YORK CENTRAL ZONE", 3102},
    {"NEW YORK WEST ZONE", 3103},
    {"NEW YORK LONG ISLAND ZONE", 3104},
    {"NORTH DAKOTA NORTH ZONE", 3301},
    {"NORTH DAKOTA SOUTH ZONE", 3302},
    {"OHIO NORTH ZONE", 3401},
    {"OHIO SOUTH ZONE", 3402},
    {"OKLAHOMA NORTH ZONE", 3501},
    {"OKLAHOMA SOUTH ZONE", 3502},
    {"OREGON NORTH ZONE", 3601},
    {"OREGON SOUTH ZONE", 3602},
    {"PENNSYLVANIA NORTH ZONE", 3701},
    {"PENNSYLVANIA SOUTH ZONE", 3702},
    {"RHODE ISLAND", 3800},
    {"SOUTH CAROLINA", 3900},
    {"SOUTH CAROLINA NORTH ZONE (NAD27)", 3901},
    {"SOUTH CAROLINA SOUTH ZONE (NAD27)", 3902},
    {"SOUTH DAKOTA NORTH ZONE", 4001},
    {"SOUTH DAKOTA SOUTH ZONE", 4002},
    {"TENNESSEE", 4100},
    {"TEXAS NORTH ZONE", 4201},
    {"TEXAS NORTH CENTRAL ZONE", 4202},
    {"TEXAS CENTRAL ZONE", 4203},
    {"TEXAS SOUTH CENTRAL ZONE", 4204},
    {"UTAH NORTH ZONE", 4301},
    {"UTAH CENTRAL ZONE", 4302},
    {"UTAH SOUTH ZONE", 4303},
    {"VERMONT", 4400},
    {"VIRGINIA NORTH ZONE", 4501},
    {"VIRGINIA SOUTH ZONE", 4502},
    {"WASHINGTON NORTH ZONE", 4601},
    {"WASHINGTON SOUTH ZONE", 4602},
    {"WEST VIRGINIA NORTH ZONE", 4701},
    {"WEST VIRGINIA SOUTH ZONE", 4702},
    {"WISCONSIN NORTH ZONE", 4801},
    {"WISCONSIN CENTRAL ZONE", 4802},
    {"WISCONSIN SOUTH ZONE", 4803},
    {"WYOMING EAST ZONE", 4901},
    {"WYOMING EAST CENTRAL ZONE", 4902},
    {"WYOMING WEST CENTRAL ZONE", 4903},
    {"WYOMING WEST ZONE", 4904},
};

}  // namespace

void proj_default(proj_record& proj) {
    const int zone = proj.coordinate_zone;
    proj = proj_record();
    proj.coordinate_zone = zone;
}

int proj_convert(const proj_record& from, const proj_record& to, int n, float* x, float* y,
                 float grid_latitude) {
    if (from.horizontal_datum != to.horizontal_datum)
        diag_print_error("Cannot convert between different Horizontal Projections");
    const bool same_system = from.coordinate_system == to.coordinate_system;
    if (same_system && from.horizontal_units == to.horizontal_units) return zones_differ(from, to) ? n : 0;
    if (from.horizontal_datum == datum_nad27) return proj_convert_gctp(from, to, n, x, y);
    if (same_system && zones_differ(from, to)) return n;
    scale(in_metres_or_degrees(from), n, x, y);
    const int left = same_system || from.horizontal_datum == datum_local
                         ? 0
                         : proj_convert_nad83(from, to, n, x, y, grid_latitude);
    scale(1.0 / in_metres_or_degrees(to), n, x, y);
    return left;
}

void proj_convert_all(const proj_record& from, const proj_record& to, int n, float* x, float* y,
                      float grid_latitude, const std::string& points) {
    if (const int left = proj_convert(from, to, n, x, y, grid_latitude))
        diag_print_error("Could not convert the coordinates of " + points, "  From:   " + description(from),
                         "  To:     " + description(to),
                         "  Points: " + std::to_string(left) + " of " + std::to_string(n));
}

float latitude_beside(float grid_latitude, std::span<const float> latitudes) {
    const bool all_south = std::ranges::all_of(latitudes, [](float latitude) { return latitude <= 0.0f; });
    return grid_latitude == 0.0f && all_south ? -1.0f : grid_latitude;
}

double full_turn(const proj_record& proj) {
    const bool has_longitudes =
        proj.horizontal_datum != datum_local && proj.coordinate_system == system_geographic;
    return has_longitudes ? 360.0 / in_metres_or_degrees(proj) : 0.0;
}

int spzone_code(const std::string& zone_name) {
    const std::string name = trimmed(uppercase(underscore2blank(zone_name)));
    for (const named_zone& zone : spzone_table)
        if (name == zone.name) return zone.code;
    return 0;
}

}  // namespace kor
