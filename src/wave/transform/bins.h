// What lets the loops over direction bins run as vector code: rows of bins padded to whole vectors, and
// hyperbolic functions without library calls. Within these rows the bins in use count from 0.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

#include "base/array.h"
#include "base/wide_vectors.h"

namespace kor {

inline constexpr int vector_lanes = 8;
constexpr int whole_vectors(int count) { return (count + vector_lanes - 1) / vector_lanes * vector_lanes; }

// Room for the edges of 50 bins and their padding.
struct alignas(32) bin_values : std::array<float, 64> {};

// A padded row of bins for each of the rows first to last.
class bin_table {
  public:
    void alloc(int bins, int first, int last) {
        values_.alloc_range(0, whole_vectors(bins) - 1, first, last);
    }
    float* operator[](int row) { return &values_(0, row); }
    const float* operator[](int row) const { return &values_(0, row); }
    void clear() { values_.fill(0.0f); }  // No run calls it.

  private:
    array2<float> values_;
};

// Unlike std::min and std::max these return values, which a vector loop can select.
inline float smaller(float a, float b) { return b < a ? b : a; }
inline float larger(float a, float b) { return a < b ? b : a; }

inline float squared(float x) { return x * x; }
inline float cubed(float x) { return x * x * x; }

// The sum of a padded row, whose padding must be 0. The order of the terms is the same on every processor.
inline float sum_of_bins(const float* values, int lanes) {
    float part[vector_lanes] = {};
    for (int m = 0; m < lanes; m += vector_lanes)
        for (int lane = 0; lane < vector_lanes; ++lane) part[lane] += values[m + lane];
    return ((part[0] + part[4]) + (part[2] + part[6])) + ((part[1] + part[5]) + (part[3] + part[7]));
}

// tanh, sinh and cosh of one argument from 0 to 40, to a few units of the last digit.
class hyperbolic {
  public:
    explicit hyperbolic(float x) : m_(exp_minus_one(2 * x)) {}
    float tanh() const { return m_ / (m_ + 2); }
    float sinh_squared() const { return 0.25f * m_ * (m_ / (m_ + 1)); }
    float cosh_squared() const { return 1 + sinh_squared(); }
    float sinh_of_double() const { return 0.5f * (m_ + m_ / (m_ + 1)); }
    float cosh_of_double() const { return 1 + 2 * sinh_squared(); }

  private:
    // With x = n ln 2 + r: exp(x) - 1 = 2^n (exp(r) - 1) + 2^n - 1, and a Taylor series in r.
    static float exp_minus_one(float x) {
        const std::int32_t n = std::int32_t(x * 1.442695f + 0.5f);
        const float r = (x - float(n) * 0.693359375f) + float(n) * 2.12194440e-4f;
        const float tail = 1.0f / 24 + r * (1.0f / 120 + r * (1.0f / 720 + r * (1.0f / 5040)));
        const float series = r + r * r * (0.5f + r * (1.0f / 6 + r * tail));
        const float power = std::bit_cast<float>((n + 127) << 23);
        return power * series + (power - 1);
    }

    float m_;  // exp(2 x) - 1
};

}  // namespace kor
