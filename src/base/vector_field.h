// Small routines on series and on fields of vectors: smoothing, mean directions, rotation, principal axes.
//
// Angles are in radians but for rotate_vector, which takes degrees.
#pragma once

#include <span>

namespace kor {

// Smooths a series with a centred window that shrinks towards both ends, so that the end values stay. An even
// width is raised by one, also for the caller.
void running_mean(int passes, int& width, std::span<float> x);

// The same for a series of vectors given as magnitude and direction, by way of their components.
void running_mean_polar(int passes, int& width, std::span<float> mag, std::span<float> dir);

struct polar_vector {
    float magnitude = 0.0f;
    float direction = 0.0f;  // 0 to 2 pi
};
polar_vector direction_mean(std::span<const float> mag, std::span<const float> dir);

// Turns the first n vectors clockwise by the angle in degrees, which gives their components on axes turned
// counter-clockwise by it.
void rotate_vector(int n, float angle, std::span<float> vx, std::span<float> vy);

// Convolution whose weights are scaled to a sum of 1 over the part of the kernel that lies inside the series.
// No run calls these.
void conv_filter(std::span<const float> kernel, std::span<float> x);
void box_filter(int passes, int width, std::span<float> x);  // with equal weights

struct principal_axes_result {
    float axis_angle, opposite_angle;
    float major_variance, minor_variance;
    float correlation;  // of u and v
};
principal_axes_result principal_axes(std::span<const float> u, std::span<const float> v);  // No run calls it.

}  // namespace kor
