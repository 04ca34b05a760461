#include "grid/polygon.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace kor {

double length(plane_point a) { return std::sqrt(dot(a, a)); }

namespace {

plane_point next_vertex(polygon_view vertices, std::size_t k) {
    return vertices[k + 1 < vertices.size() ? k + 1 : 0];
}

// Counts the edges to the right of the point.
bool inside_ordered(plane_point p, polygon_view vertices) {
    bool inside = false;
    for (std::size_t k = 0; k < vertices.size(); ++k) {
        const plane_point a = vertices[k], b = next_vertex(vertices, k);
        if ((a.y <= p.y) == (b.y <= p.y)) continue;
        if (p.x < a.x + (p.y - a.y) * (b.x - a.x) / (b.y - a.y)) inside = !inside;
    }
    return inside;
}

}  // namespace

void geom_polygon_sort(std::span<plane_point> vertices) {
    plane_point mean;
    for (plane_point v : vertices) mean = mean + 1.0 / double(vertices.size()) * v;
    const auto bearing = [&](plane_point v) { return std::atan2(v.x - mean.x, v.y - mean.y); };
    std::stable_sort(vertices.begin(), vertices.end(),
                     [&](plane_point a, plane_point b) { return bearing(a) < bearing(b); });
}

bool geom_point_in_polygon(plane_point p, polygon_view vertices) {
    std::vector<plane_point> ordered(vertices.begin(), vertices.end());
    geom_polygon_sort(ordered);
    return inside_ordered(p, ordered);
}

plane_point geom_nearest_on_edges(plane_point p, polygon_view vertices) {
    plane_point nearest;
    double least2 = std::numeric_limits<double>::max();
    for (std::size_t k = 0; k < vertices.size(); ++k) {
        const plane_point a = vertices[k], edge = next_vertex(vertices, k) - a;
        const double length2 = dot(edge, edge);
        const double along = length2 > 0 ? std::clamp(dot(p - a, edge) / length2, 0.0, 1.0) : 0.0;
        const plane_point on_edge = a + along * edge, off = p - on_edge;
        if (dot(off, off) >= least2) continue;
        least2 = dot(off, off);
        nearest = on_edge;
    }
    return nearest;
}

crossing geom_segment_intersect(plane_point a1, plane_point a2, plane_point b1, plane_point b2,
                                plane_point& at) {
    const plane_point a = a2 - a1, b = b2 - b1;
    const double denominator = cross(a, b);
    at = {};
    if (std::abs(denominator) < 1e-10) return crossing::parallel;
    at = a1 + cross(b1 - a1, b) / denominator * a;
    // Strictly between its ends, judged in the coordinate in which the segment is longer.
    const auto within = [&](plane_point from, plane_point to) {
        const bool by_x = std::abs(to.x - from.x) >= std::abs(to.y - from.y);
        const auto [low, high] = by_x ? std::minmax({from.x, to.x}) : std::minmax({from.y, to.y});
        const double value = by_x ? at.x : at.y;
        return low < value && value < high;
    };
    return within(a1, a2) && within(b1, b2) ? crossing::inside : crossing::outside;
}

void geom_polygon_props(polygon_view vertices, polygon_props& props) {
    const std::size_t n = vertices.size();
    // From the first vertex, so that no digits are lost on the distance to the map's origin.
    const plane_point origin = n > 0 ? vertices[0] : plane_point{};
    double area = 0;
    plane_point moment;
    for (std::size_t k = 0; k < n; ++k) {
        const plane_point a = vertices[k] - origin, b = next_vertex(vertices, k) - origin;
        area += 0.5 * cross(a, b);
        moment = moment + 0.5 * cross(a, b) * (a + b);
    }
    const plane_point centre = 1.0 / (3.0 * area) * moment;
    props.area = std::abs(area);
    props.centre = centre + origin;

    thread_local std::vector<plane_point> ordered;
    ordered.assign(vertices.begin(), vertices.end());
    for (plane_point& v : ordered) v = v - origin;
    geom_polygon_sort(ordered);

    props.faces.resize(n);
    for (std::size_t k = 0; k < n; ++k) {
        const plane_point a = vertices[k] - origin, b = next_vertex(vertices, k) - origin, edge = b - a;
        const plane_point middle = 0.5 * (a + b);
        polygon_props::face& face = props.faces[k];
        face.length = length(edge);
        face.r = middle - centre;
        face.normal = 1.0 / face.length * plane_point{-edge.y, edge.x};
        if (dot(face.normal, face.r) < 1e-7) face.normal = -1.0 * face.normal;
        face.rn = dot(face.normal, face.r) * face.normal;
        face.rp = face.r - face.rn;

        // In a strongly skewed cell the foot of the normal through the edge's middle lies outside: take the
        // point where the way there leaves the cell.
        const plane_point foot = centre + face.rp;
        if (inside_ordered(foot, ordered)) continue;
        for (std::size_t j = 0; j < n; ++j) {
            plane_point exit;
            if (j == k || geom_segment_intersect(middle, foot, next_vertex(vertices, j) - origin,
                                                 vertices[j] - origin, exit) != crossing::inside)
                continue;
            face.rp = exit - centre;
            face.rn = middle - exit;
            break;
        }
    }
}

}  // namespace kor
