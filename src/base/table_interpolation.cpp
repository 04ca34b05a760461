#include "base/table_interpolation.h"

#include <algorithm>

#include "base/messages.h"

namespace kor {
namespace {

// The first point of the window: from the stored start forward, else by bisection.
int window_start(int n, const float* xtab, float x, int order, int start) {
    const auto xt = [xtab](int i) { return xtab[i - 1]; };
    const int last = n - order;
    int g = std::max(start, 1);
    while (g <= last && xt(g + order) < x) ++g;
    if (g <= last && xt(g) <= x && x <= xt(g + order)) return g;

    console_line(" WARNING: Problem calculating starting location in plagr_fit");
    console_line("   Using Bisection search");
    int lo = 1, hi = last + 1;
    while (hi > lo + 1) {
        const int mid = (lo + hi) / 2;
        (xt(mid) <= x ? lo : hi) = mid;
    }
    return lo;
}

// Whether the longest interval between points is over twice the shortest.
bool are_uneven(const float* points, int intervals) {
    float shortest = points[1] - points[0], longest = shortest;
    for (int k = 1; k < intervals; ++k) {
        shortest = std::min(shortest, points[k + 1] - points[k]);
        longest = std::max(longest, points[k + 1] - points[k]);
    }
    return longest > 2.0f * shortest;
}

}  // namespace

void plagr_fit(int n, const float* xtab, float x, int m, float* w, int order, int& order_used, int& start) {
    const int nord = order_used = std::min({n - 1, m - 1, order});
    std::fill(w, w + std::max(m, 0), 0.0f);
    if (nord < 0) return;
    if (x < xtab[0]) {
        w[0] = 1;
        start = 1;
        return;
    }
    if (x > xtab[n - 1]) {
        w[nord] = 1;
        start = n - nord;
        return;
    }
    start = window_start(n, xtab, x, nord, start);
    const float* window = xtab + start - 1;
    float sum = 0;
    for (int k = 0; k <= nord; ++k) {
        w[k] = 1;
        for (int j = 0; j <= nord; ++j)
            if (j != k) w[k] *= (x - window[j]) / (window[k] - window[j]);
        sum += w[k];
    }
    for (int k = 0; k <= nord; ++k) w[k] /= sum;
}

float plagr_eval([[maybe_unused]] int n, const float* values, [[maybe_unused]] int m, const float* w,
                 int order_used, int start) {
    float value = 0;
    for (int k = 0; k <= order_used; ++k) value += w[k] * values[start - 1 + k];
    return value;
}

series_at::series_at(const array1<float>& times, float time, int order, int& start) {
    plagr_fit(times.extent(), times.data(), time, most_records, weights_, order, order_, start);
    first_ = start;
    if (order_ > 1 && are_uneven(&times(start), order_))
        plagr_fit(times.extent(), times.data(), time, most_records, weights_, 1, order_, first_);
}

float series_at::value(const array1<float>& values) const {
    return plagr_eval(values.extent(), values.data(), most_records, weights_, order_, first_);
}

void series_at::values(const array2<float>& table, array1<float>& now) const {
    for (int j = 1; j <= now.extent(); ++j)
        now(j) = plagr_eval(table.extent(1), &table(1, j), most_records, weights_, order_, first_);
}

}  // namespace kor
