// What the readers of tidal databases bring back for a number of points.
#pragma once

#include <cmath>
#include <numbers>
#include <string>
#include <vector>

#include "base/array.h"

namespace kor {

struct harmonic_field {
    static constexpr float no_tide = -999.0f;  // the amplitude where a database has none

    array2<float> amp, phase;  // (point, constituent); phases in degrees, 0 to 360
    void alloc(int npoints, int ncons) {
        amp.alloc(npoints, ncons);
        phase.alloc(npoints, ncons);
    }
};

struct tidal_extract {
    std::vector<std::string> names;  // of the constituents, six characters at most
    std::vector<float> speeds;       // degrees per hour; -1: the database does not tell
    harmonic_field wse, u, v;
};

// A weighted sum of oscillations of one speed. Amplitudes and phases are averaged as vectors: between 350 and
// 10 degrees lies 0, not 180. A sum of nothing is no tide.
class harmonic_sum {
  public:
    void add(double weight, double amp, double phase) {
        empty_ = false;
        along_ += weight * amp * std::cos(phase / radian_);
        across_ += weight * amp * std::sin(phase / radian_);
    }
    void store(harmonic_field& field, int point, int constituent) const {
        const double phase = std::atan2(across_, along_) * radian_;
        field.amp(point, constituent) = empty_ ? harmonic_field::no_tide : float(std::hypot(along_, across_));
        field.phase(point, constituent) = float(phase < 0.0 ? phase + 360.0 : phase);
    }

  private:
    static constexpr double radian_ = 180.0 / std::numbers::pi;  // in degrees
    bool empty_ = true;
    double along_ = 0.0, across_ = 0.0;
};

// Each reads the constituents at points in the coordinates of the database, whose files lie below `path`.
// Points on its land or outside it have no tide.

// Databases on a triangle mesh; they hold currents, too. `turn` is the full turn of its longitudes.
tidal_extract tdb_adcirc_load(const std::string& name, const std::string& path, const array1<float>& x,
                              const array1<float>& y, double turn, bool currents);
// Databases on grids of longitude and latitude, one file for each constituent: those asked for, or all that
// the database is known to have.
tidal_extract tdb_lonlat_load(const std::string& name, const std::string& path, const array1<float>& x,
                              const array1<float>& y, const std::vector<std::string>& requested);

}  // namespace kor
