#include "numerics/interpolation/geometry.h"

#include <cmath>

namespace kor {

double geom_triangle_area(plane_point a, plane_point b, plane_point c) {
    return 0.5 * std::abs(cross(b - a, c - a));
}

double geom_polygon_area(polygon_view vertices) {
    double sum = 0;
    for (std::size_t k = 2; k < vertices.size(); ++k)
        sum += cross(vertices[k - 1] - vertices[0], vertices[k] - vertices[0]);
    return 0.5 * std::abs(sum);
}
double geom_quad_area(polygon_view corners) { return geom_polygon_area(corners); }

bool geom_point_in_triangle(plane_point p, plane_point a, plane_point b, plane_point c, double area) {
    if (area == area_unknown) area = geom_triangle_area(a, b, c);
    if (area <= 1e-15) return false;
    const double seen =
        geom_triangle_area(p, b, c) + geom_triangle_area(p, a, c) + geom_triangle_area(p, a, b);
    return std::abs(seen - area) <= 1e-4 * area;
}

bool geom_point_in_polygon_area(plane_point p, polygon_view vertices, double area) {
    if (area == area_unknown) area = geom_polygon_area(vertices);
    double seen = 0;
    for (std::size_t k = 0; k < vertices.size(); ++k)
        seen += geom_triangle_area(p, vertices[k], vertices[k + 1 < vertices.size() ? k + 1 : 0]);
    return std::abs(seen - area) < 0.001 * area;
}
bool geom_point_in_quad(plane_point p, polygon_view corners, double area) {
    return geom_point_in_polygon_area(p, corners, area);
}

}  // namespace kor
