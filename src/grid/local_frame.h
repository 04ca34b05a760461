// Where a grid lies on the map.
#pragma once

#include <cmath>

#include "grid/polygon.h"

namespace kor {

// Between map coordinates and a frame of its own: an origin and an angle in degrees, counter-clockwise.
class local_frame {
  public:
    local_frame(double x0, double y0, double angle)
        : origin_{x0, y0}, cos_(std::cos(angle * (M_PI / 180))), sin_(std::sin(angle * (M_PI / 180))) {}

    plane_point to_map(plane_point p) const {
        return origin_ + plane_point{p.x * cos_ - p.y * sin_, p.x * sin_ + p.y * cos_};
    }
    // In single precision: the noise of the turn goes, and a point on a line of cell centres stays on it.
    plane_point from_map(plane_point p) const {
        const plane_point d = p - origin_;
        return {float(d.x * cos_ + d.y * sin_), float(-d.x * sin_ + d.y * cos_)};
    }

  private:
    plane_point origin_;
    double cos_, sin_;
};

}  // namespace kor
