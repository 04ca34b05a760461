// The three projections of the state plane zones on the GRS 80 ellipsoid, forward and back. The formulas are
// those of the survey's manual; longitudes are positive west and angles in radians throughout.

#include "geo/spcs83.h"

#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "geo/ellipsoid.h"
#include "geo/spcs83_zones.h"

namespace kor {
namespace {

constexpr double a = 6378137;                // m, semi-major axis
constexpr double f = 1 / 298.257222101;      // flattening
constexpr double e2 = 0.006694380022900787;  // first eccentricity squared
constexpr double ep2 = e2 / (1 - e2);        // second eccentricity squared
const double e = std::sqrt(e2);

struct geo_point {
    double latitude, longitude;
};
struct plane_point {
    double northing, easting;
};

double sq(double x) { return x * x; }

double isometric_latitude(double sin_phi) { return std::atanh(sin_phi) - e * std::atanh(e * sin_phi); }

// a / (radius of curvature across the meridian)
double w(double sin_phi) { return std::sqrt(1 - e2 * sq(sin_phi)); }

// Lambert conformal conic with two standard parallels

struct lambert_constants {
    double sin_phi0;  // sine of the central parallel
    double K;         // mapping radius at the equator
    double Rb;        // mapping radius at the latitude of origin
};

lambert_constants spcs83_lambert_constants(double phi_s, double phi_n, double phi_b) {
    const double sin_s = std::sin(phi_s), sin_n = std::sin(phi_n);
    const double q_s = isometric_latitude(sin_s), q_n = isometric_latitude(sin_n);
    lambert_constants c;
    c.sin_phi0 = std::log(w(sin_n) * std::cos(phi_s) / (w(sin_s) * std::cos(phi_n))) / (q_n - q_s);
    c.K = a * std::cos(phi_s) * std::exp(q_s * c.sin_phi0) / (w(sin_s) * c.sin_phi0);
    c.Rb = c.K / std::exp(isometric_latitude(std::sin(phi_b)) * c.sin_phi0);
    return c;
}

lambert_constants lambert_of(const spcs83_zone& zone) {
    return spcs83_lambert_constants(zone.south_parallel * degree, zone.north_parallel * degree,
                                    zone.origin_latitude * degree);
}

plane_point lambert_forward(const spcs83_zone& zone, geo_point p) {
    const lambert_constants c = lambert_of(zone);
    const double R = c.K / std::exp(isometric_latitude(std::sin(p.latitude)) * c.sin_phi0);
    const double gamma = (zone.central_meridian * degree - p.longitude) * c.sin_phi0;
    return {c.Rb + zone.false_northing - R * std::cos(gamma), zone.false_easting + R * std::sin(gamma)};
}

geo_point lambert_inverse(const spcs83_zone& zone, plane_point p) {
    const lambert_constants c = lambert_of(zone);
    const double down = c.Rb - (p.northing - zone.false_northing), right = p.easting - zone.false_easting;
    const double Q = std::log(c.K / std::hypot(down, right)) / c.sin_phi0;
    // Three Newton steps from the latitude on the sphere reach the last digit everywhere in a zone.
    double s = std::tanh(Q);
    for (int step = 0; step < 3; ++step)
        s -= (isometric_latitude(s) - Q) / (1 / (1 - sq(s)) - e2 / (1 - e2 * sq(s)));
    return {std::asin(s), zone.central_meridian * degree - std::atan(right / down) / c.sin_phi0};
}

// Transverse Mercator

constexpr double n = f / (2 - f);  // third flattening
constexpr double rectifying_radius =
    a * (1 - n) * (1 - n * n) * (1 + 9.0 / 4 * n * n + 225.0 / 64 * n * n * n * n);

// Latitude that is proportional to the length of the meridian arc.
double rectifying_latitude(double phi) {
    constexpr double n2 = n * n, n3 = n2 * n, n4 = n2 * n2;
    return sine_series(phi, -3.0 / 2 * n + 9.0 / 16 * n3, 15.0 / 16 * n2 - 15.0 / 32 * n4, -35.0 / 48 * n3,
                       315.0 / 512 * n4);
}

plane_point transverse_forward(const spcs83_zone& zone, geo_point p) {
    const double k0 = zone.central_scale(), phi = p.latitude;
    const double L = (p.longitude - zone.central_meridian * degree) * std::cos(phi);
    const double S = k0 * rectifying_radius *
                     (rectifying_latitude(phi) - rectifying_latitude(zone.origin_latitude * degree));
    const double t = std::tan(phi), t2 = t * t, t4 = t2 * t2;
    const double eta2 = ep2 * sq(std::cos(phi)), nu = a / w(std::sin(phi));
    const double L2 = L * L, L4 = L2 * L2;
    const double northing = zone.false_northing + S +
                            k0 * nu * (t / 2) * L2 *
                                (1 + L2 * (5 - t2 + 9 * eta2 + 4 * eta2 * eta2) / 12 +
                                 L4 * (61 - 58 * t2 + t4 + 270 * eta2 - 330 * t2 * eta2) / 360);
    const double easting =
        zone.false_easting -
        k0 * nu * L *
            (1 + L2 * (1 - t2 + eta2) / 6 + L4 * (5 - 18 * t2 + t4 + 14 * eta2 - 58 * t2 * eta2) / 120 +
             L4 * L2 * (61 - 479 * t2 + 179 * t4 - t4 * t2) / 5040);
    return {northing, easting};
}

geo_point transverse_inverse(const spcs83_zone& zone, plane_point p) {
    const double k0 = zone.central_scale();
    const double omega = (p.northing - zone.false_northing) / (k0 * rectifying_radius) +
                         rectifying_latitude(zone.origin_latitude * degree);
    const double phi = footpoint_latitude(omega, n);
    const double t = std::tan(phi), t2 = t * t, t4 = t2 * t2;
    const double eta2 = ep2 * sq(std::cos(phi)), nu = a / w(std::sin(phi));
    const double Q = (p.easting - zone.false_easting) / (k0 * nu), Q2 = Q * Q, Q4 = Q2 * Q2;
    const double latitude =
        phi - (t / 2) * (1 + eta2) * Q2 *
                  (1 - Q2 * (5 + 3 * t2 + eta2 - 9 * t2 * eta2 - 4 * eta2 * eta2) / 12 +
                   Q4 * (61 + 90 * t2 + 45 * t4 + 46 * eta2 - 252 * t2 * eta2 - 60 * t4 * eta2) / 360);
    const double longitude =
        zone.central_meridian * degree - Q / std::cos(phi) *
                                             (1 - Q2 * (1 + 2 * t2 + eta2) / 6 +
                                              Q4 * (5 + 28 * t2 + 24 * t4 + 6 * eta2 + 8 * t2 * eta2) / 120 -
                                              Q4 * Q2 * (61 + 662 * t2 + 1320 * t4 + 720 * t4 * t2) / 5040);
    return {latitude, longitude};
}

// Oblique Mercator in rectified skew orthomorphic form (Alaska zone 1)

struct oblique_constants {
    double sin_azimuth, cos_azimuth;  // of the central line at the centre
    double B, ln_E, H;
    double sin_gamma0, cos_gamma0;
    double lambda0;  // longitude at which the central line crosses the equator of the conformal sphere
};

oblique_constants spcs83_oblique_constants(const spcs83_zone& zone) {
    oblique_constants c;
    // The central line runs along the azimuth arctan(-3/4).
    c.sin_azimuth = -0.6;
    c.cos_azimuth = 0.8;
    const double phi_c = zone.origin_latitude * degree, sin_c = std::sin(phi_c), cos_c = std::cos(phi_c);
    c.B = std::sqrt(1 + e2 * sq(sq(cos_c)) / (1 - e2));
    const double A = a * c.B * std::sqrt(1 - e2) / sq(w(sin_c));
    const double F = std::acosh(std::sqrt(1 - e2) * c.B / (w(sin_c) * cos_c));
    c.ln_E = F - c.B * isometric_latitude(sin_c);
    c.sin_gamma0 = cos_c * c.sin_azimuth * a / (w(sin_c) * A);
    c.cos_gamma0 = std::sqrt(1 - sq(c.sin_gamma0));
    c.lambda0 = zone.central_meridian * degree + std::asin(c.sin_gamma0 * std::sinh(F) / c.cos_gamma0) / c.B;
    c.H = zone.central_scale() * A / c.B;
    return c;
}

plane_point oblique_forward(const spcs83_zone& zone, geo_point p) {
    const oblique_constants c = spcs83_oblique_constants(zone);
    const double delta = c.B * (p.longitude - c.lambda0), sin_delta = std::sin(delta);
    const double Q = c.B * isometric_latitude(std::sin(p.latitude)) + c.ln_E;
    const double S = std::sinh(Q), T = std::cosh(Q);
    const double u = c.H * std::atan((S * c.cos_gamma0 - sin_delta * c.sin_gamma0) / std::cos(delta));
    const double across = sin_delta * c.cos_gamma0 + S * c.sin_gamma0;
    const double v = c.H / 2 * std::log((T - across) / (T + across));
    return {zone.false_northing + u * c.cos_azimuth - v * c.sin_azimuth,
            zone.false_easting + v * c.cos_azimuth + u * c.sin_azimuth};
}

geo_point oblique_inverse(const spcs83_zone& zone, plane_point p) {
    const oblique_constants c = spcs83_oblique_constants(zone);
    const double east = p.easting - zone.false_easting, north = p.northing - zone.false_northing;
    const double v = (c.cos_azimuth * east - c.sin_azimuth * north) / c.H;
    const double u = (c.sin_azimuth * east + c.cos_azimuth * north) / c.H;
    const double along = std::sinh(v) * c.sin_gamma0 - c.cos_gamma0 * std::sin(u);
    const double Q = std::log((std::cosh(v) - along) / (std::cosh(v) + along)) / 2;
    const double t = std::exp((Q - c.ln_E) / c.B);
    return {latitude_of_conformal(2 * std::atan((t - 1) / (t + 1)), e2),
            c.lambda0 -
                std::atan((c.sin_gamma0 * std::sin(u) + c.cos_gamma0 * std::sinh(v)) / std::cos(u)) / c.B};
}

plane_point forward(const spcs83_zone& zone, geo_point p) {
    switch (zone.projection) {
        case spcs83_projection::lambert:
            return lambert_forward(zone, p);
        case spcs83_projection::transverse_mercator:
            return transverse_forward(zone, p);
        default:
            return oblique_forward(zone, p);
    }
}

geo_point inverse(const spcs83_zone& zone, plane_point p) {
    switch (zone.projection) {
        case spcs83_projection::lambert:
            return lambert_inverse(zone, p);
        case spcs83_projection::transverse_mercator:
            return transverse_inverse(zone, p);
        default:
            return oblique_inverse(zone, p);
    }
}

// The zone's constants; null after saying on the console why there are none. Each direction has its own
// first character in that line.
const spcs83_zone* zone_for(int code, const char* mark) {
    if (code == 0) return nullptr;
    const spcs83_zone* zone = find_spcs83_zone(code);
    if (zone && zone->projection != spcs83_projection::none) return zone;
    const char* reason =
        zone ? "THE ZONE CONSTANTS ARE NOT YET AVAILABLE FOR -" : "IMPROPER STATE ZONE CODE-";
    console_line(mark + (reason + integer(code, 4)));
    return nullptr;
}

}  // namespace

bool geo_to_spcs83(double longitude_west, double latitude, int zone_code, double& northing, double& easting) {
    const spcs83_zone* zone = zone_for(zone_code, " ");
    if (!zone) return false;
    const plane_point plane = forward(*zone, {latitude * degree, longitude_west * degree});
    northing = plane.northing;
    easting = plane.easting;
    return true;
}

bool spcs83_to_geo(double northing, double easting, int zone_code, double& latitude, double& longitude_west) {
    const spcs83_zone* zone = zone_for(zone_code, "0");
    if (!zone) return false;
    const geo_point geo = inverse(*zone, {northing, easting});
    latitude = geo.latitude;
    longitude_west = geo.longitude;
    return true;
}

}  // namespace kor
