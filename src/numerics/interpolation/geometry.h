// Areas of plane shapes, and whether a point lies in one, judged by the areas of the triangles that it forms
// with the edges: a point on an edge is inside, and so is one that misses the shape by a hair.
#pragma once

#include "grid/polygon.h"

namespace kor {

double geom_polygon_area(polygon_view vertices);  // No run calls it.
double geom_triangle_area(plane_point a, plane_point b, plane_point c);
double geom_quad_area(polygon_view corners);  // No run calls it.

// The shape's area is computed when none is given.
inline constexpr double area_unknown = -1.0;
bool geom_point_in_triangle(plane_point p, plane_point a, plane_point b, plane_point c,
                            double area = area_unknown);

// No run calls these.
bool geom_point_in_quad(plane_point p, polygon_view corners, double area = area_unknown);
bool geom_point_in_polygon_area(plane_point p, polygon_view vertices, double area = area_unknown);

}  // namespace kor
