// The weights with which the values at the vertices of a shape are combined at a point.
#pragma once

#include <array>
#include <span>

#include "grid/polygon.h"

namespace kor {

// Those of the linear function through the three vertices; a point outside gets negative ones.
std::array<float, 3> interp_weights_tri(plane_point p, plane_point a, plane_point b, plane_point c);

// By the inverse of the distance, in coordinates in which the shape's bounding box is a unit square.
void interp_weights_poly(plane_point p, polygon_view vertices, std::span<float> w);
void interp_weights_quad(plane_point p, polygon_view corners, std::span<float> w);  // No run calls it.

// Weights (i, j), (i+1, j), (i+1, j+1), (i, j+1) at the fractions s and t of the way along i and j.
std::array<float, 4> bilinear_weights(double s, double t);

// Between two points, with the end values outside them; and through three. No run calls these.
float interp_lin2pt(const float (&x)[2], const float (&y)[2], float xi);
float interp_quad3pt(const float (&x)[3], const float (&y)[3], float xi);

}  // namespace kor
