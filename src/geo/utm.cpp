// UTM and UPS: zone data of a place, the projection of a point and its inverse.

#include "geo/utm.h"

#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "geo/ellipsoid.h"

namespace kor {
namespace {

constexpr double utm_scale = 0.9996;
constexpr double utm_false_easting = 500000;  // m
constexpr double ups_scale = 0.994;
constexpr double ups_false_origin = 2000000;  // m, easting and northing

struct ellipsoid_axes {
    double a, b;  // m
    double e2() const {
        const double f = 1 - b / a;
        return 2 * f - f * f;
    }
    // Radius of curvature across the meridian.
    double nu(double sin_phi) const { return a / std::sqrt(1 - e2() * sin_phi * sin_phi); }
    // Length of the meridian arc for each radian of rectifying latitude.
    double rectifying_radius() const {
        const double e = e2();
        return a * (1 - e / 4 - 3 * e * e / 64 - 5 * e * e * e / 256);
    }
    double meridian_arc(double phi) const {
        const double e = e2(), e4 = e * e, e6 = e4 * e;
        return rectifying_radius() * phi -
               a * ((3 * e / 8 + 3 * e4 / 32 + 45 * e6 / 1024) * std::sin(2 * phi) -
                    (15 * e4 / 256 + 45 * e6 / 1024) * std::sin(4 * phi) +
                    (35 * e6 / 3072) * std::sin(6 * phi));
    }
};

bool find_ellipsoid(int code, ellipsoid_axes& axes) {
    switch (code) {
        case clarke_1866:
            axes = {6378206.4, 6356583.8};
            return true;
        case grs_80:
            axes = {6378137, 6356752.3};
            return true;
        case wgs_84:
            axes = {6378137, 6356752.31425};
            return true;
    }
    console_line(" Unknown datum: " + free_form(code));
    return false;
}

// The four wide zones north of 72 N; the longitude lies between 0 and 42 E.
double svalbard_central_meridian(double longitude) {
    return longitude < 9 ? 4.5 : longitude < 21 ? 15 : longitude < 33 ? 27 : 37.5;
}

double central_meridian_at(double longitude, double latitude, int zone) {
    if (latitude < -80 || latitude > 84) return 0;
    if (latitude > 72 && longitude > 0 && longitude < 42) return svalbard_central_meridian(longitude);
    if (latitude > 56 && latitude < 64 && longitude > 0 && longitude < 12) return longitude < 3 ? 1.5 : 7.5;
    return regular_central_meridian(zone);
}

// 2 a k / sqrt((1 + e)^(1 + e) (1 - e)^(1 - e)): distance from the pole for a unit of tan(colatitude / 2).
double polar_radius(const ellipsoid_axes& axes) {
    const double e = std::sqrt(axes.e2());
    return 2 * axes.a * ups_scale / std::sqrt(std::pow(1 + e, 1 + e) * std::pow(1 - e, 1 - e));
}

// Distance from the nearer pole in the polar projection; sin_phi is taken towards that pole.
double distance_from_pole(const ellipsoid_axes& axes, double sin_phi) {
    const double e = std::sqrt(axes.e2());
    return polar_radius(axes) *
           std::sqrt((1 - sin_phi) / (1 + sin_phi) * std::pow((1 + e * sin_phi) / (1 - e * sin_phi), e));
}

// The inverse of distance_from_pole, as a latitude towards that pole.
double latitude_at_pole_distance(const ellipsoid_axes& axes, double distance) {
    constexpr double right_angle = 90 * degree, tolerance = 1e-14;
    const double e2 = axes.e2(), e = std::sqrt(e2);
    const double t = distance / polar_radius(axes);
    double phi = latitude_of_conformal(right_angle - 2 * std::atan(t), e2);
    if (std::abs(phi) <= tolerance) return 0;
    double previous;
    do {
        previous = phi;
        const double s = e * std::sin(phi);
        phi = right_angle - 2 * std::atan(t * std::pow((1 - s) / (1 + s), e / 2));
    } while (std::abs(phi - previous) > tolerance);
    return phi;
}

}  // namespace

utm_zone_data utm_zone(double longitude, double latitude) {
    const int number = static_cast<int>((180 + longitude) / 6) + 1;
    const int band = static_cast<int>(std::lround((latitude + 80) / 8));
    return {number, band, central_meridian_at(longitude, latitude, number) * degree};
}

void ll2utm(double longitude, double latitude, double central_meridian, int ellipsoid, double& easting,
            double& northing) {
    ellipsoid_axes axes;
    if (!find_ellipsoid(ellipsoid, axes)) return;
    const double phi = latitude * degree;
    // The short way round: longitudes may count from 0 to 360, or lie across the date line.
    const double dlambda = std::remainder(longitude * degree - central_meridian, 360 * degree);
    const double sin_phi = std::sin(phi), cos_phi = std::cos(phi), tan_phi = std::tan(phi);

    if (latitude > 84 || latitude < -80) {
        const double pole = latitude > 0 ? 1 : -1;
        const double rho = distance_from_pole(axes, pole * sin_phi);
        easting = ups_false_origin + rho * std::sin(dlambda);
        northing = ups_false_origin - pole * rho * std::cos(dlambda);
        return;
    }

    const double e2 = axes.e2(), ep2 = e2 / (1 - e2);
    const double A = dlambda * cos_phi, A2 = A * A, A4 = A2 * A2;
    const double T = tan_phi * tan_phi, C = ep2 * cos_phi * cos_phi, nu = axes.nu(sin_phi);
    northing =
        utm_scale * (axes.meridian_arc(phi) + nu * tan_phi * A2 *
                                                  (1.0 / 2 + (5 - T + 9 * C + 4 * C * C) * A2 / 24 +
                                                   (61 - 58 * T + T * T + 600 * C - 330 * ep2) * A4 / 720));
    easting =
        utm_false_easting +
        utm_scale * nu * A * (1 + (1 - T + C) * A2 / 6 + (5 - 18 * T + T * T + 72 * C - 58 * ep2) * A4 / 120);
    if (northing < 0) northing += utm_southern_northing;
}

void utm2ll(double easting, double northing, int zone, int band, int ellipsoid, double& longitude,
            double& latitude) {
    ellipsoid_axes axes;
    if (!find_ellipsoid(ellipsoid, axes)) return;
    if (!is_utm_zone(zone)) {
        console_line(" Invalid grid zone format: " + free_form(zone) + " " + free_form(band));
        console_line(" Unable to translate UTM to LL");
        return;
    }
    const double band_latitude = 8.0 * band - 80;

    if (band_latitude > 84 || band_latitude < -80) {
        const double pole = band_latitude > 0 ? 1 : -1;
        const double x = easting - ups_false_origin, y = northing - ups_false_origin;
        latitude = pole * latitude_at_pole_distance(axes, std::hypot(x, y)) / degree;
        longitude = std::atan2(x, -pole * y) / degree;
        return;
    }

    const double west_edge = 6.0 * (zone - 1) - 180;
    const bool wide_zone = band_latitude > 72 && west_edge > 0 && west_edge < 42;
    const double central_meridian =
        wide_zone ? svalbard_central_meridian(west_edge) : regular_central_meridian(zone);

    const double e2 = axes.e2(), ep2 = e2 / (1 - e2);
    const double arc = (northing - (band_latitude < 0 ? utm_southern_northing : 0)) / utm_scale;
    const double n = (axes.a - axes.b) / (axes.a + axes.b);
    const double phi1 = footpoint_latitude(arc / axes.rectifying_radius(), n);
    const double sin1 = std::sin(phi1), cos1 = std::cos(phi1), tan1 = std::tan(phi1);
    const double nu = axes.nu(sin1), nu_over_r = (1 - e2 * sin1 * sin1) / (1 - e2);
    const double T = tan1 * tan1, C = ep2 * cos1 * cos1;
    const double D = (easting - utm_false_easting) / (utm_scale * nu), D2 = D * D, D4 = D2 * D2;
    const double phi = phi1 - nu_over_r * tan1 * D2 *
                                  (1.0 / 2 - (5 + 3 * T + 10 * C - 4 * C * C - 9 * ep2) * D2 / 24 +
                                   (61 + 90 * T + 298 * C + 45 * T * T - 252 * ep2 - 3 * C * C) * D4 / 720);
    const double dlambda =
        D *
        (1 - (1 + 2 * T + C) * D2 / 6 + (5 - 2 * C + 28 * T - 3 * C * C + 8 * ep2 + 24 * T * T) * D4 / 120) /
        cos1;
    latitude = phi / degree;
    longitude = central_meridian + dlambda / degree;
}

}  // namespace kor
