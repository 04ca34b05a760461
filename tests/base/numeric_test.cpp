// Special functions, water properties, interpolation in tables and root finding.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "base/root_finding.h"
#include "base/special_functions.h"
#include "base/table_interpolation.h"
#include "base/water.h"

namespace kor {
namespace {

TEST(SpecialFunctions, ErrorFunctionAndItsInverse) {
    for (float x : {0.0f, 0.1f, 0.7f, 1.3f, 2.0f, 2.9f, 3.5f})
        EXPECT_NEAR(erf_series(x), std::erf(x), 2e-4) << x;
    for (float y : {-0.96f, -0.3f, 0.0f, 0.5f, 0.9f}) EXPECT_NEAR(std::erf(inv_erf(y)), y, 2e-3) << y;
    EXPECT_EQ(inv_erf(1), INFINITY);
}

TEST(SpecialFunctions, LognormalQuantileIsTheIntegralOfTheDensity) {
    const float mu = -1.2f, sigma = 0.4f;
    EXPECT_FLOAT_EQ(lognormal_inv(0.5f, mu, sigma), std::exp(mu));
    for (float p : {0.05f, 0.5f, 0.98f}) {
        const float end = lognormal_inv(p, mu, sigma);
        double integral = 0;
        for (int i = 0; i < 10000; ++i)
            integral += lognormal_pdf(end * (i + 0.5f) / 10000, mu, sigma) * end / 10000;
        EXPECT_NEAR(integral, p, 2e-3);
    }
}

TEST(SpecialFunctions, GammaAndBeta) {
    EXPECT_NEAR(beta_func(1, 1), 1, 1e-5);
    EXPECT_NEAR(beta_func(2, 3), 1.0 / 12, 1e-6);
    EXPECT_NEAR(log_gamma(10), std::lgamma(10.0), 1e-5);
}

TEST(SpecialFunctions, ExponentialIntegral) {
    struct {
        float x;
        double e1;  // real part
    } const cases[] = {
        {0.01f, 4.03792958}, {1, 0.219383934},     {2, 0.0489005107},  {2.1f, 0.0426143415},
        {6, 3.60082452e-4},  {9.9f, 4.6368863e-6}, {12, 4.7510818e-7}, {-1, -1.89511782},
        {-15, -234955.85},   {-25, -3.0059509e9},
    };
    for (const auto& c : cases) {
        const std::complex<float> real = expint_e1(c.x), general = expint_e1_cplx({c.x, 0});
        const double tolerance = 2e-5 * std::abs(c.e1);
        EXPECT_NEAR(real.real(), c.e1, tolerance) << c.x;
        EXPECT_NEAR(general.real(), c.e1, tolerance) << c.x;
        EXPECT_FLOAT_EQ(real.imag(), c.x < 0 ? -3.1415927f : 0) << c.x;
        EXPECT_NEAR(general.imag(), real.imag(), 1e-5) << c.x;
    }
    EXPECT_NEAR(expint_ei(1), 1.895117816, 1e-6);
    EXPECT_NEAR(expint_ei(50) / 1.0585636897e20, 1, 1e-5);
    EXPECT_EQ(expint_ei(0), -1.0e25f);
    EXPECT_EQ(expint_e1(0).real(), 1.0e30f);
}

TEST(SpecialFunctions, SortKeepsTheFormerPositions) {
    std::vector<float> values = {3, 1, 3, 2, 1};
    std::vector<int> index(5);
    sort_index(5, values.data(), index.data());
    EXPECT_EQ(values, (std::vector<float>{1, 1, 2, 3, 3}));
    // The swaps carry the leading 3 behind its twin.
    EXPECT_EQ(index, (std::vector<int>{2, 5, 4, 3, 1}));
    float with_gap[] = {NAN, 2, 1};
    sort_index(3, with_gap);
    EXPECT_TRUE(with_gap[0] == 1 && with_gap[1] == 2 && std::isnan(with_gap[2]));
    sort_index(0, nullptr, nullptr);
    EXPECT_FLOAT_EQ(mean_value(5, values.data()), 2);
    EXPECT_EQ(mean_value(0, nullptr), 0);
}

TEST(Water, DensitiesAndViscosities) {
    EXPECT_NEAR(water_visc(20), 1.0043e-6, 1e-10);
    EXPECT_FLOAT_EQ(water_visc_sal(0, 0), 1.802863e-3f);
    EXPECT_FLOAT_EQ(water_dens_eos80(0, 0), 999.8426f);
    EXPECT_NEAR(water_dens_eos80(25, 35), 1023.343, 1e-3);
    EXPECT_NEAR(water_dens_unesco(25, 35), 1023.343, 1e-3);
    EXPECT_NEAR(water_dens_eckart(25, 35), 1023.51, 1e-2);
    EXPECT_NEAR(water_dens_linear(10, 35), 1026.936, 1e-3);
}

TEST(Water, SalinityOfADensityAndBack) {
    for (float density = 1000; density <= 1030; density += 2.5f)
        EXPECT_NEAR(water_dens_eos80(15, water_salinity(15, density)), density, 2e-3) << density;
    EXPECT_NEAR(water_salinity(20, 1025), 35.31, 0.01);
    EXPECT_EQ(water_salinity(15, 998), 0);  // lighter than fresh water
}

TEST(Water, FlowFormulas) {
    EXPECT_FLOAT_EQ(coriolis_fplane(90), 1.4544411e-4f);
    EXPECT_FLOAT_EQ(coriolis_fplane(-30), -1.4544411e-4f / 2);
    cell_array<float> y(2), f(2);
    y(1) = 1000;
    y(2) = 1000 + 111194.93f;  // a degree further north
    coriolis_betaplane(45, 1000, y, f);
    EXPECT_FLOAT_EQ(f(1), coriolis_fplane(45));
    EXPECT_NEAR(f(2), coriolis_fplane(46), 3e-8);

    // Solid rotation about the origin at (r, 0): the streamlines are circles of radius r.
    EXPECT_FLOAT_EQ(streamline_curv(0, 4, 16, 0, -2, 2, 0), 0.5f);
    EXPECT_EQ(streamline_curv(0, 0, 0, 1, 1, 1, 1), 0);

    float a, b;
    forchheimer_coef_power(1, 1, a, b);
    EXPECT_FLOAT_EQ(a, 0.00333f);
    EXPECT_FLOAT_EQ(b, 0.194f);
    forchheimer_coef_viscous(1e-6f, 10, 0.5f, 0.5f, a, b);
    EXPECT_NEAR(a, 255e-6 * 0.5 / (std::pow(0.5, 3.7) * 10 * 0.25), 1e-9);
    EXPECT_FLOAT_EQ(b, 1.6f);
}

class TableInterpolation : public testing::Test {
  protected:
    const std::vector<float> times = {0, 1, 1.5f, 3, 4, 6};
    int start = 1;

    // The interpolated value of a polynomial of the given degree at x, and what the console showed.
    float value(int order, int degree, float x, std::string* console = nullptr) {
        std::vector<float> values;
        for (float t : times) values.push_back(polynomial(degree, t));
        float w[4];
        int used;
        testing::internal::CaptureStdout();
        plagr_fit(6, times.data(), x, 4, w, order, used, start);
        const std::string said = testing::internal::GetCapturedStdout();
        if (console) *console = said;
        return plagr_eval(6, values.data(), 4, w, used, start);
    }
    static float polynomial(int degree, float t) {
        return degree == 0 ? 2 : polynomial(degree - 1, t) * t - 1;
    }
};

TEST_F(TableInterpolation, APolynomialOfTheOrderIsReproducedForwardAndAfterAJumpBack) {
    for (int order = 1; order <= 3; ++order) {
        start = 0;
        std::string console;
        for (float x = 0; x <= 6; x += 0.25f) {
            EXPECT_NEAR(value(order, order, x, &console), polynomial(order, x), 2e-3) << order << " " << x;
            EXPECT_EQ(console, "") << order << " " << x;
        }
        EXPECT_NEAR(value(order, order, 0.5f, &console), polynomial(order, 0.5f), 1e-3) << order;
        EXPECT_NE(console.find("Using Bisection search"), std::string::npos);
    }
}

TEST_F(TableInterpolation, EndsAreConstantAndOrderZeroHoldsTheLastValue) {
    EXPECT_FLOAT_EQ(value(2, 1, -5), polynomial(1, 0));
    EXPECT_EQ(start, 1);
    EXPECT_FLOAT_EQ(value(2, 1, 7), polynomial(1, 6));
    EXPECT_EQ(start, 4);
    EXPECT_FLOAT_EQ(value(0, 1, 3.9f), polynomial(1, 3));

    const float time = 5, level = 7;
    float w[3];
    int used, first = 1;
    for (float x : {4.0f, 5.0f, 6.0f}) {
        plagr_fit(1, &time, x, 3, w, 2, used, first);
        EXPECT_EQ(plagr_eval(1, &level, 3, w, used, first), 7);
    }
}

// A surge of 2 m on a level sea. Where the points are even the parabola remains.
TEST(SeriesInTime, NeverRunBeyondPointsAtUnevenTimes) {
    array1<float> times(5), levels(5);
    std::ranges::copy(std::array{0.0f, 24.0f, 30.0f, 36.0f, 240.0f}, times.begin());
    levels(3) = 2.0f;
    for (const int order : {2, 3}) {
        int start = 1;
        for (float hours = 0.0f; hours <= 240.0f; hours += 3.0f) {
            const float level = series_at(times, hours, order, start).value(levels);
            const float line = std::max(0.0f, 2.0f - std::abs(hours - 30.0f) / 3.0f);
            EXPECT_FLOAT_EQ(level, order == 2 && hours == 33.0f ? 1.5f : line) << order << " " << hours;
        }
    }
}

TEST(RootFinding, SecantMethod) {
    const auto linear = [](float x) { return 3 * x + 1; };
    secant_result r = secant_solve(linear, 7, 0, 1, 1e-3f, 1e-3f, 10);
    EXPECT_FLOAT_EQ(r.x, 2);
    EXPECT_EQ(r.iterations, 1);

    const auto square = [](float x) { return x * x; };
    r = secant_solve(square, 2, 1, 2, 1e-5f, 1e-5f, 50);
    EXPECT_NEAR(r.x, std::sqrt(2.0f), 1e-5);
    EXPECT_LT(r.iterations, 10);
    EXPECT_EQ(secant_solve(square, 2, 1, 2, 0, 0, 3).iterations, 4);  // the limit shows
}

}  // namespace
}  // namespace kor
