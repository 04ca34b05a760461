// Plane geometry of triangles and polygons: the shape of mesh cells, and whether a point lies in a shape.
//
// Vertices stand in order around the shape, in either direction; edge k joins vertices k and k + 1, the last
// edge the last vertex and the first. Coordinates may be large map coordinates: only their differences are
// multiplied, in double precision.
#pragma once

#include <span>
#include <vector>

namespace kor {

// A face of a polygonal cell. r is the vector from the cell's centroid to the middle of the face.
struct polygon_face {
    float fnx, fny;  // outward unit normal
    float ds;        // length
    float dsx, dsy;  // length times normal
    float rx, ry;
    float rnx, rny;  // the part of r along the normal
    float rpx, rpy;  // the part along the face
};

struct polygon_props {
    float area, xc, yc;               // and the centroid
    std::vector<polygon_face> faces;  // faces[k - 1] is face k
};

polygon_props geom_polygon_props(std::span<const float> xn, std::span<const float> yn);

float geom_triangle_area(std::span<const float, 3> xt, std::span<const float, 3> yt);
float geom_quad_area(std::span<const float, 4> xq, std::span<const float, 4> yq);
float geom_polygon_area(std::span<const float> xp, std::span<const float> yp);

// By the areas of the triangles that the point forms with the edges; a point on an edge is inside. The
// shape's area is computed when none is given.
inline constexpr float area_unknown = -1.0f;
bool geom_point_in_triangle(double xi, double yi, std::span<const float, 3> xt, std::span<const float, 3> yt,
                            float area = area_unknown);
bool geom_point_in_quad(double xi, double yi, std::span<const float, 4> xq, std::span<const float, 4> yq,
                        float area = area_unknown);
bool geom_point_in_polygon_area(double xi, double yi, std::span<const float> xp, std::span<const float> yp,
                                float area = area_unknown);

// By counting crossings, after the vertices have been sorted by their bearing from the vertex mean: for
// convex shapes the order in which the vertices come does not matter.
bool geom_point_in_polygon(double xi, double yi, std::span<const float> xp, std::span<const float> yp);
void geom_polygon_sort(std::span<float> xp, std::span<float> yp);

struct segment_crossing {
    int flag;       // 0: within both segments, 1: of their lines only, -1: parallel
    double xs, ys;  // the crossing point; 0 for parallel segments
};
segment_crossing geom_segment_intersect(double x1, double y1, double x2, double y2,  // one segment
                                        double x3, double y3, double x4, double y4);

}  // namespace kor
