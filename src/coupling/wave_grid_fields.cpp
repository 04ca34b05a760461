// Care of single fields on the wave grid: smoothing, and the search for values that are not numbers.
//
// A smoothing pass gives a cell a third of its own value and a sixth of each side neighbour's. Beyond the
// edge of the grid, and for dry cells where only wet ones count, the cell's own value stands in.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "coupling/exchange.h"

namespace kor {

namespace {

template <class Counts>
void smooth(array2<float>& a, int passes, Counts counts) {
    if (passes <= 0) return;
    const int ni = exchange.WNI, nj = exchange.WNJ;
    array2<float> smoothed(ni, nj);
    for (int pass = 1; pass <= passes; ++pass) {
        for_each_wave_cell([&](int i, int j) {
            const float own = a(i, j);
            const auto at = [&](int k, int l) { return counts(k, l) ? a(k, l) : own; };
            const float sum = 2.0f * own + at(std::min(i + 1, ni), j) + at(std::max(i - 1, 1), j) +
                              at(i, std::min(j + 1, nj)) + at(i, std::max(j - 1, 1));
            smoothed(i, j) = counts(i, j) ? sum / 6.0f : own;
        });
        a.swap(smoothed);
    }
}

}  // namespace

void smooth_wavegrid_scal(array2<float>& field, int passes, int mode) {
    if (mode == smooth_all_cells) smooth(field, passes, [](int, int) { return true; });
    if (mode == smooth_wet_cells) smooth(field, passes, wavegrid_has_water);
}

void smooth_wavegrid_vec(array2<float>& u, array2<float>& v, int passes) {
    smooth_wavegrid_scal(u, passes, smooth_wet_cells);
    smooth_wavegrid_scal(v, passes, smooth_wet_cells);
}

bool steer_nan_check(array2<float>& field, const std::string& name) {
    message_lines found;
    for (int i = 1; i <= field.extent(1); ++i) {
        for (int j = 1; j <= field.extent(2); ++j) {
            if (!std::isnan(field(i, j))) continue;
            found.push_back(name + "(" + integer(i, 5) + integer(j, 5) + ")=" + fixed(field(i, j), 12, 5));
            field(i, j) = 0.0f;
        }
    }
    if (!found.empty()) diag_print_report(found);
    return !found.empty();
}

}  // namespace kor
