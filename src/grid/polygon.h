// Plane geometry of polygons, in double precision: map coordinates are large against the cells they span.
#pragma once

#include <span>
#include <vector>

namespace kor {

struct plane_point {
    double x = 0, y = 0;
    friend plane_point operator+(plane_point a, plane_point b) { return {a.x + b.x, a.y + b.y}; }
    friend plane_point operator-(plane_point a, plane_point b) { return {a.x - b.x, a.y - b.y}; }
    friend plane_point operator*(double f, plane_point a) { return {f * a.x, f * a.y}; }
};
inline double dot(plane_point a, plane_point b) { return a.x * b.x + a.y * b.y; }
inline double cross(plane_point a, plane_point b) { return a.x * b.y - a.y * b.x; }
double length(plane_point a);

// A polygon is given by its vertices in order, in either sense; edge k runs from vertex k to the next one.
using polygon_view = std::span<const plane_point>;

// Orders the vertices by their bearing from their mean, so that a convex cell may come in any order.
void geom_polygon_sort(std::span<plane_point> vertices);
// A point on a left or lower edge is inside, one on a right or upper edge is not.
bool geom_point_in_polygon(plane_point p, polygon_view vertices);
plane_point geom_nearest_on_edges(plane_point p, polygon_view vertices);

// Where two segments cross, or the lines through them when the segments do not.
enum class crossing { inside, outside, parallel };
crossing geom_segment_intersect(plane_point a1, plane_point a2, plane_point b1, plane_point b2,
                                plane_point& at);

struct polygon_props {
    double area = 0;
    plane_point centre;  // of the area
    struct face {
        double length;
        plane_point normal;  // outward, of length 1
        plane_point r;       // from the centre to the middle of the edge
        plane_point rn, rp;  // its parts along the normal and along the edge
    };
    std::vector<face> faces;
};
// An edge without length or a polygon without area gives values that are not finite.
void geom_polygon_props(polygon_view vertices, polygon_props& props);

}  // namespace kor
