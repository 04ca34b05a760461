#pragma once

// Series on the ellipsoid of revolution that the map projections share. Angles are in radians.

#include <cmath>

namespace kor {

inline constexpr double degree = 3.141592653589793 / 180;  // rad

// phi + k2 sin(2 phi) + k4 sin(4 phi) + k6 sin(6 phi) + k8 sin(8 phi)
inline double sine_series(double phi, double k2, double k4, double k6, double k8) {
    return phi + k2 * std::sin(2 * phi) + k4 * std::sin(4 * phi) + k6 * std::sin(6 * phi) +
           k8 * std::sin(8 * phi);
}

// The latitude at which the meridian arc from the equator has the rectifying latitude mu; n is the third
// flattening (a - b) / (a + b).
inline double footpoint_latitude(double mu, double n) {
    const double n2 = n * n, n3 = n2 * n, n4 = n2 * n2;
    return sine_series(mu, 3.0 / 2 * n - 27.0 / 32 * n3, 21.0 / 16 * n2 - 55.0 / 32 * n4, 151.0 / 96 * n3,
                       1097.0 / 512 * n4);
}

// The geodetic latitude of a conformal latitude; e2 is the first eccentricity squared.
inline double latitude_of_conformal(double chi, double e2) {
    const double e4 = e2 * e2, e6 = e4 * e2, e8 = e4 * e4;
    return sine_series(chi, e2 / 2 + 5 * e4 / 24 + e6 / 12 + 13 * e8 / 360,
                       7 * e4 / 48 + 29 * e6 / 240 + 811 * e8 / 11520, 7 * e6 / 120 + 81 * e8 / 1120,
                       4279 * e8 / 161280);
}

}  // namespace kor
