// Lagrange interpolation of tabulated series that are mostly read forward: the caller keeps the start index
// of the interpolation window, so that the next search begins there.
#pragma once

#include "base/array.h"

namespace kor {

// Weights w[0..m-1] for the value at x in a table with n ascending abscissae. The order used is limited by n
// and m; outside the table the end values hold. start counts from 1 and goes in and out.
void plagr_fit(int n, const float* xtab, float x, int m, float* w, int order, int& order_used, int& start);

// The value that the weights give: the sum of w[k] * values[start - 1 + k] for k = 0..order_used.
float plagr_eval(int n, const float* values, int m, const float* w, int order_used, int start);

// The interpolation of a series at one time; one serves all columns with the same times.
class series_at {
  public:
    // Of the given order, at most a cubic. `start` is the place of the search, as in plagr_fit. A polynomial
    // through points at uneven distances runs far beyond their values: there a straight line joins the two
    // points around the time.
    series_at(const array1<float>& times, float time, int order, int& start);
    // One record, as it stands.
    explicit series_at(int record) : first_(record) {}

    float value(const array1<float>& values) const;
    // Of each column of a table (time, j)
    void values(const array2<float>& table, array1<float>& now) const;
    // Calls f(record, weight) for the records that count.
    template <class F>
    void for_each(F f) const {
        for (int k = 0; k <= order_; ++k) f(first_ + k, weights_[k]);
    }

  private:
    static constexpr int most_records = 4;
    float weights_[most_records] = {1.0f};
    int order_ = 0, first_ = 1;
};

}  // namespace kor
