#include "numerics/interpolation/interpolation_weights.h"

#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "numerics/interpolation/box_tree.h"

namespace kor {
namespace {

struct labelled_values {
    std::string label;
    std::vector<double> values;
};

// Tells what went wrong at the console alone, and ends the run.
[[noreturn]] void stop_with_values(const std::string& message, const std::vector<labelled_values>& lines) {
    console_line(message);
    for (const labelled_values& line : lines) {
        std::string text = line.label + " =";
        for (double value : line.values) text.append(1, ' ').append(free_form(float(value)));
        console_line(text);
    }
    console_wait("  Press any key to continue.");
    throw fatal_stop(message);
}

plane_box bounding_box(polygon_view vertices) {
    plane_box box;
    for (plane_point v : vertices) box.include(v.x, v.y);
    return box;
}

std::vector<double> coordinates(polygon_view vertices, double plane_point::*coordinate) {
    std::vector<double> values;
    for (plane_point v : vertices) values.push_back(v.*coordinate);
    return values;
}

// shape, point and count name the vertices in the message when the weights fail.
void inverse_distance_weights(plane_point p, polygon_view vertices, std::span<float> w,
                              const std::string& shape, const std::string& point, const std::string& count) {
    const plane_box box = bounding_box(vertices);
    std::fill(w.begin(), w.end(), 0.0f);
    double sum = 0, total = 0;
    for (std::size_t k = 0; k < vertices.size(); ++k) {
        const double dx = (vertices[k].x - p.x) / (box.xmax - box.xmin);
        const double dy = (vertices[k].y - p.y) / (box.ymax - box.ymin);
        sum += w[k] = float(1.0 / std::max(std::hypot(dx, dy), 1e-6));
    }
    for (std::size_t k = 0; k < vertices.size(); ++k) total += w[k] = float(w[k] / sum);
    if (std::abs(total - 1.0) <= 1e-4) return;
    stop_with_values("ERROR: Problem calculating " + shape + " interpolation coefficients",
                     {{"w(1:" + count + ")", {w.begin(), w.end()}},
                      {"wsum", {total}},
                      {"x" + point + "(1:" + count + ")", coordinates(vertices, &plane_point::x)},
                      {"y" + point + "(1:" + count + ")", coordinates(vertices, &plane_point::y)},
                      {"xi", {p.x}},
                      {"yi", {p.y}}});
}

}  // namespace

std::array<float, 3> interp_weights_tri(plane_point p, plane_point a, plane_point b, plane_point c) {
    const double d = cross(b - a, c - a);
    const double share[3] = {cross(b - p, c - p) / d, cross(c - p, a - p) / d, cross(a - p, b - p) / d};
    const double sum = share[0] + share[1] + share[2];
    const std::array<float, 3> w = {float(share[0] / sum), float(share[1] / sum), float(share[2] / sum)};
    if (std::abs(sum - 1.0) <= 1e-5) return w;

    const plane_point vertices[] = {a, b, c};
    const plane_box box = bounding_box(vertices);
    stop_with_values("ERROR: Problem calculating interpolation coefficients",
                     {{"w", {w.begin(), w.end()}},
                      {"sum = w(1:3)", {sum}},
                      {"xt(1:3)", coordinates(vertices, &plane_point::x)},
                      {"yt(1:3)", coordinates(vertices, &plane_point::y)},
                      {"xi", {p.x}},
                      {"yi", {p.y}},
                      {"d", {d / ((box.xmax - box.xmin) * (box.ymax - box.ymin))}}});
}

void interp_weights_poly(plane_point p, polygon_view vertices, std::span<float> w) {
    inverse_distance_weights(p, vertices, w, "polygon", "p", "np");
}
void interp_weights_quad(plane_point p, polygon_view corners, std::span<float> w) {
    inverse_distance_weights(p, corners, w, "quadrilateral", "q", "4");
}

std::array<float, 4> bilinear_weights(double s, double t) {
    return {float((1 - s) * (1 - t)), float(s * (1 - t)), float(s * t), float((1 - s) * t)};
}

float interp_lin2pt(const float (&x)[2], const float (&y)[2], float xi) {
    const float t = std::clamp((xi - x[0]) / (x[1] - x[0]), 0.0f, 1.0f);
    return (1.0f - t) * y[0] + t * y[1];
}

float interp_quad3pt(const float (&x)[3], const float (&y)[3], float xi) {
    if (xi <= x[0]) return y[0];
    if (xi >= x[2]) return y[2];
    const float slope1 = (y[1] - y[0]) / (x[1] - x[0]), slope2 = (y[2] - y[1]) / (x[2] - x[1]);
    const float curvature = (slope2 - slope1) / (x[2] - x[0]);
    return y[0] + (xi - x[0]) * (slope1 + curvature * (xi - x[1]));
}

}  // namespace kor
