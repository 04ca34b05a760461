// Spectra given at several points along the offshore boundary. One mean spectrum is transformed; each row of
// the boundary gets a factor for its energy and a shift of its direction, weighted by inverse squared
// distance.
#include <cmath>
#include <numeric>

#include "state/wave_state.h"
#include "wave/pass/wave_pass.h"

namespace kor {

namespace {

double squared_distance(const boundary_point& point, map_point to) {
    return (point.x - to.x) * (point.x - to.x) + (point.y - to.y) * (point.y - to.y);
}

// Energies become factors, and directions shifts in bins.
void relate_to_mean(std::vector<boundary_point>& points, float mean_direction) {
    double energy = 0.0, squared_height = 0.0;
    for (const boundary_point& point : points) {
        energy += point.energy / double(points.size());
        squared_height += point.height * point.height / double(points.size());
    }
    wave.href = float(std::sqrt(squared_height));
    for (boundary_point& point : points) {
        point.energy = energy > 0.0 ? float(point.energy / energy) : 1.0f;
        point.direction = (point.direction - mean_direction) / wave.dtheta;
    }
}

boundary_point like_nearest(const std::vector<boundary_point>& points, map_point place) {
    boundary_point point = std::ranges::min(
        points, {}, [&](const boundary_point& other) { return squared_distance(other, place); });
    point.x = place.x;
    point.y = place.y;
    return point;
}

void interpolate_row(int row, map_point place, const std::vector<boundary_point>& points) {
    constexpr double on_the_point = 25.0;  // m2
    const boundary_point* near = nullptr;
    double weights = 0.0, energy = 0.0, shift = 0.0;
    for (const boundary_point& point : points) {
        const double distance = squared_distance(point, place);
        if (distance < on_the_point) {
            near = &point;
        } else {
            weights += 1.0 / distance;
            energy += point.energy / distance;
            shift += point.direction / distance;
        }
    }
    wave.bnd_height_factor(row) = near ? near->energy : float(energy / weights);
    wave.bnd_shift(row) = near ? near->direction : float(shift / weights);
}

}  // namespace

void wave_boundary_variation(std::vector<boundary_point> points, float mean_direction) {
    relate_to_mean(points, mean_direction);
    const double width = std::accumulate(wave.dx_in.begin(), wave.dx_in.end(), 0.0);
    const double length = std::accumulate(wave.dy_in.begin(), wave.dy_in.end(), 0.0);
    points.insert(points.end(), {like_nearest(points, wave.on_map(0.0, 0.0)),
                                 like_nearest(points, wave.on_map(0.0, length))});

    // A second pass begins at the opposite edge, and counts its rows from the other end.
    const bool opposite = wave.wave_pass == second_pass;
    double along = 0.0;
    for (int row = 1; row <= wave.nj; ++row) {
        interpolate_row(row, opposite ? wave.on_map(width, length - along) : wave.on_map(0.0, along), points);
        along += wave.dy_in(opposite ? wave.nj + 1 - row : row);
    }
}

}  // namespace kor
