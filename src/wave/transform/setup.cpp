// The wave set-up that the model reports, integrated along the march from the radiation stresses, with
// empirical rules for the surf zone and the water's edge. It does not act on the depths.
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

bool has_water(int c, int j) { return wave.tot_depth(c, j) > wave_no_water; }

// Of the mean level in the surf of row j, where the bed climbs so much.
float rise_over_climb(int j, float climb) {
    constexpr float climb_per_rise = 5;
    constexpr float most_climb = 5;  // of the wave height: waves feel no more of a steep coast
    return std::min(climb, most_climb * march.unbroken_hs(j)) / climb_per_rise;
}

float setup_from_stresses(int c, int j) {
    constexpr float largest_change = 0.001f;  // m in a column
    const auto &depth = wave.tot_depth, &eta = wave.wv_setup;
    const float dx = wave.dx_c(c), least_depth = wave.depth_max > 1 ? 0.5f : 0.05f;
    const float push = wave.rs_xx(c, j) - wave.rs_xx(c - 1, j) +
                       0.5f * dx / wave.dy_c(j) * (wave.rs_xy(c, j + 1) - wave.rs_xy(c, j - 1));
    const float fall = push / std::max({depth(c, j), least_depth, depth(c - 1, j) - 0.05f * dx});
    const float level =
        wave.brk_flag(c, j) == 1
            ? std::max(0.0f, eta(c - 1, j) + rise_over_climb(j, depth(c - 1, j) - depth(c, j)))
            : eta(c - 1, j) - std::clamp(fall, -largest_change, largest_change);
    return depth(c, j) > 2 ? std::min(level, 0.01f) : level;
}

void set_at_water_edge(int c, int j) {
    auto& eta = wave.wv_setup;
    const auto& hs = wave.wv_height_calc;
    if (!has_water(c, j - 1)) eta(c, j) = eta(c, j + 1);
    if (!has_water(c, j + 1)) eta(c, j) = eta(c, j - 1);
    if (!has_water(c + 1, j)) eta(c, j) = (0.085f * (hs(c - 1, j) + hs(c, j)) + eta(c - 1, j)) / 2;
}

void smooth_setup(int c) {
    auto& eta = wave.wv_setup;
    const int rows = wave.nj_c;
    float below = eta(c, 1);  // before its smoothing
    for (int j = 2; j < rows; ++j) {
        const float mean = (below + eta(c, j) + eta(c, j + 1)) / 3;
        below = eta(c, j);
        if (has_water(c, j)) eta(c, j) = (mean + eta(c - 1, j)) / 2;
    }
    if (has_water(c, 1)) eta(c, 1) = eta(c, 2);
    if (has_water(c, rows)) eta(c, rows) = eta(c, rows - 1);
}

void fill_end_columns() {
    auto& eta = wave.wv_setup;
    const int last = wave.ni_c;
    for (int j = 1; j <= wave.nj_c; ++j) {
        if (wave.tot_depth(last, j) > 1) eta(last, j) = eta(last - 1, j);
        if (wave.tot_depth(1, j) > 1e-4f) eta(1, j) = eta(2, j);
    }
}

}  // namespace

void wave_setup_column(int c) {
    if (c == wave.ni_c) return fill_end_columns();
    if (c == 1) return;
    for (int j = 2; j < wave.nj_c; ++j)
        if (has_water(c, j)) wave.wv_setup(c, j) = setup_from_stresses(c, j);
    for (int j = 2; j < wave.nj_c; ++j)
        if (has_water(c, j)) set_at_water_edge(c, j);
    smooth_setup(c);
    wave_runup(c);
}

}  // namespace kor
