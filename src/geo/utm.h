#pragma once

// Universal Transverse Mercator coordinates of single points, with the Universal Polar Stereographic
// projection beyond 84 N and 80 S. Longitudes are positive east.

namespace kor {

struct utm_zone_data {
    int number;               // regular zone, 1 to 60 (61 at 180 E)
    int band;                 // latitude band: (latitude + 80) / 8, rounded
    double central_meridian;  // rad; the widened zones near Norway and Svalbard have their own
};

constexpr double utm_southern_northing = 10000000;  // m, false northing south of the equator

enum ellipsoid_code { clarke_1866 = 1, grs_80 = 2, wgs_84 = 3 };

constexpr bool is_utm_zone(int number) { return number >= 1 && number <= 61; }
constexpr double regular_central_meridian(int zone) { return 6.0 * (zone - 1) - 177; }  // degrees

utm_zone_data utm_zone(double longitude, double latitude);  // degrees

// Angles in degrees (the central meridian in radians), coordinates in metres. An unknown ellipsoid or zone
// is reported on the console and leaves the results as they were.
void ll2utm(double longitude, double latitude, double central_meridian, int ellipsoid, double& easting,
            double& northing);
void utm2ll(double easting, double northing, int zone, int band, int ellipsoid, double& longitude,
            double& latitude);

}  // namespace kor
