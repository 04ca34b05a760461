#include "base/vector_field.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

namespace kor {
namespace {

constexpr float pi = std::numbers::pi_v<float>;

void expect_near(const std::vector<float>& actual, const std::vector<float>& expected) {
    ASSERT_EQ(actual.size(), expected.size());
    for (std::size_t i = 0; i < actual.size(); ++i) EXPECT_NEAR(actual[i], expected[i], 2e-6f) << i;
}

TEST(RunningMean, WindowShrinksTowardsTheEnds) {
    std::vector<float> x = {7, 0, 0, 35, 0, 0, 14}, line = {1, 2, 3, 4, 5, 6, 7};
    int width = 4;
    running_mean(1, width, x);
    EXPECT_EQ(width, 5);
    expect_near(x, {7, 7.0f / 3, 42.0f / 5, 7, 49.0f / 5, 14.0f / 3, 14});
    running_mean(3, width, line);
    expect_near(line, {1, 2, 3, 4, 5, 6, 7});
}

TEST(RunningMean, DirectionsAreSmoothedAcrossTheirJump) {
    std::vector<float> mag(5, 2.0f), dir = {3.1f, -3.1f, 3.1f, -3.1f, 3.1f};
    int width = 3;
    running_mean_polar(2, width, mag, dir);
    for (int k = 0; k < 5; ++k) {
        EXPECT_GT(std::fabs(dir[k]), 3.09f);
        EXPECT_NEAR(mag[k], 2.0f, 0.01f);
    }
    std::vector<float> negative = {-2.0f}, angle = {0.5f};
    running_mean_polar(0, width, negative, angle);
    EXPECT_FLOAT_EQ(negative[0], 2.0f);
    EXPECT_FLOAT_EQ(angle[0], 0.5f - pi);
}

TEST(VectorField, MeanDirection) {
    const std::vector<float> mag = {1, 3}, dir = {0, -pi / 2};
    const polar_vector mean = direction_mean(mag, dir);
    EXPECT_FLOAT_EQ(mean.magnitude, std::sqrt(10.0f) / 2);
    EXPECT_FLOAT_EQ(mean.direction, 2 * pi - std::atan(3.0f));
    EXPECT_EQ(direction_mean({}, {}).magnitude, 0.0f);
}

TEST(VectorField, RotationIsClockwiseAndTurnsTheFirstVectorsOnly) {
    std::vector<float> vx = {1, 0, 1}, vy = {0, 1, 0};
    rotate_vector(2, 90.0f, vx, vy);
    expect_near(vx, {0, 1, 1});
    expect_near(vy, {-1, 0, 0});
    rotate_vector(3, 5e-5f, vx, vy);
    EXPECT_EQ(vx[2], 1.0f);
    EXPECT_EQ(vy[2], 0.0f);
}

TEST(VectorField, FiltersKeepTheirWeightAtTheEnds) {
    std::vector<float> odd = {1, 2, 3, 4}, even = odd, skewed = odd;
    box_filter(1, 3, odd);
    expect_near(odd, {1.5f, 2, 3, 3.5f});
    box_filter(1, 2, even);  // covers the value and the next one
    expect_near(even, {1.5f, 2.5f, 3.5f, 4});
    conv_filter(std::vector<float>{1, 0, 3}, skewed);  // the last weight meets the value before
    expect_near(skewed, {2, 1.5f, 2.5f, 3});
}

TEST(VectorField, PrincipalAxisOfALine) {
    const std::vector<float> u = {0, 1, 2, 3}, v = {5, 6, 7, 8};
    const principal_axes_result axes = principal_axes(u, v);
    EXPECT_FLOAT_EQ(axes.axis_angle, pi / 4);
    EXPECT_FLOAT_EQ(axes.opposite_angle, 5 * pi / 4);
    EXPECT_FLOAT_EQ(axes.major_variance, 10.0f / 3);
    EXPECT_NEAR(axes.minor_variance, 0.0f, 1e-6f);
    EXPECT_FLOAT_EQ(axes.correlation, 1.0f);
}

}  // namespace
}  // namespace kor
