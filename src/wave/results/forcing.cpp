// The force of the waves on the water: minus the divergence of the radiation stresses (Longuet-Higgins and
// Stewart 1964), on request with the stresses of a surface roller.
#include <algorithm>
#include <cmath>
#include <utility>

#include "base/angles.h"
#include "wave/results/wave_results.h"
#include "wave/stress_beside.h"
#include "wave/wave_cells.h"

namespace kor {

namespace {

constexpr float least_depth = 0.01f;

// From the centre of cell k - 1 to that of cell k + 1.
float central_span(const array1<float>& width, int k) { return width(k) + (width(k - 1) + width(k + 1)) / 2; }

// How the crests carry the roller through a cell.
struct roller_rates {
    float speed_x = 0;  // m/s
    float decay = 0;    // share of the energy that is gone after the passage; above 1: gone before
    float drift = 0;    // how far the roller comes to the side meanwhile, m
    bool has_waves = false;
};

roller_rates rates_in(const array2<float>& speed, int i, int j) {
    if (wave.tot_depth(i, j) < least_depth || wave.wv_height_calc(i, j) < 0.01f) return {};
    const float angle = wave.wv_dir(i, j) * radians_per_degree;
    const float speed_x = std::max(speed(i, j) * std::cos(angle), 0.0f);
    const float decay = 0.025f * float(wave.iroll) * g_wave / speed(i, j) * wave.dx_c(i) / speed_x;
    return {speed_x, decay, decay < 1 ? std::tan(angle) * wave.dx_c(i) : 0.0f, true};
}

// The side rows are as their neighbours, unless they are land.
array1<roller_rates> roller_column(const array2<float>& speed, int i) {
    const int rows = wave.nj_c;
    array1<roller_rates> column(rows);
    for (int j = 2; j < rows; ++j) column(j) = rates_in(speed, i, j);
    if (rates_in(speed, i, 1).has_waves) column(1) = column(2);
    if (rates_in(speed, i, rows).has_waves) column(rows) = column(rows - 1);
    return column;
}

// The change from the middle of row j to its upper edge, such that neither edge leaves the range of the
// neighbours.
float rise_to_edge(const array1<float>& f, int j) {
    const float below = f(j) - f(j - 1), above = f(j + 1) - f(j);
    if (below * above <= 0) return 0;
    const float middle = (f(j + 1) - f(j - 1)) / central_span(wave.dy_c, j) * wave.dy_c(j) / 2;
    return std::copysign(std::min({std::abs(below), std::abs(above), std::abs(middle)}), middle);
}

// Moves what passes through a column across the rows, in steps of a row at most. What leaves a row enters the
// next one or is lost on land.
void drift_across(const array1<roller_rates>& column, array1<float>& flux) {
    const int rows = wave.nj_c;
    const auto rows_crossed = [&](int j) { return std::abs(column(j).drift) / wave.dy_c(j); };
    float most = 0;
    for (int j = 1; j <= rows; ++j) most = std::max(most, rows_crossed(j));
    const int steps = int(std::ceil(most));
    array1<float> before(rows);
    for (int step = 1; step <= steps; ++step) {
        before = flux;
        for (int j = 1; j <= rows; ++j) {
            const float share = rows_crossed(j) / float(steps);
            if (share == 0 || before(j) == 0) continue;
            const int side = column(j).drift > 0 ? 1 : -1, to = j + side;
            const float rise = j > 1 && j < rows ? float(side) * rise_to_edge(before, j) : 0.0f;
            const float leaving = share * (before(j) + (1 - share) * rise);
            flux(j) -= leaving;
            if (to >= 1 && to <= rows && column(to).has_waves)
                flux(to) += leaving * wave.dy_c(j) / wave.dy_c(to);
        }
        flux(1) = column(1).has_waves ? flux(2) : 0.0f;
        flux(rows) = column(rows).has_waves ? flux(rows - 1) : 0.0f;
    }
}

// The energy that breaking puts into the roller is carried shorewards with the crests and decays.
array2<float> roller_energy(const array2<float>& speed) {
    constexpr float slowest = 0.5f;       // m/s
    constexpr float wide_column = 10.0f;  // m: in these the roller grows only where three rows break
    const int rows = wave.nj_c;
    array2<float> energy(wave.ni_c, rows);
    if (rows < 3) return energy;
    array1<float> flux(rows);
    array1<roller_rates> next = roller_column(speed, 1);
    for (int i = 1; i < wave.ni_c; ++i) {
        const array1<roller_rates> column = std::exchange(next, roller_column(speed, i + 1));
        for (int j = 1; j <= rows; ++j) flux(j) = column(j).speed_x * energy(i, j);
        drift_across(column, flux);
        for (int j = 2; j < rows; ++j) {
            if (!column(j).has_waves || !next(j).has_waves) continue;
            const float decay = column(j).decay;
            // In a column longer than the roller, this is what balances the decay.
            const float fed =
                -0.25f * float(wave.iroll) * wave.brk_diss(i + 1, j) * wave.dx_c(i) / std::max(decay, 1.0f);
            float passing = std::max(1 - decay, 0.0f) * flux(j) + fed;
            const bool all_break =
                wave.brk_flag(i + 1, j - 1) && wave.brk_flag(i + 1, j) && wave.brk_flag(i + 1, j + 1);
            if (wave.dx_c(i) > wide_column && !all_break) passing = std::min(passing, flux(j));
            energy(i + 1, j) = passing / std::max(slowest, next(j).speed_x);
        }
        if (next(1).has_waves) energy(i + 1, 1) = energy(i + 1, 2);
        if (next(rows).has_waves) energy(i + 1, rows) = energy(i + 1, rows - 1);
    }
    return energy;
}

void add_roller_stresses() {
    auto& speed = wave.wv_wavenum;
    for_each_wave_cell([&](int i, int j) {
        speed(i, j) = std::min(std::sqrt(g_wave * std::max(wave.tot_depth(i, j), least_depth)),
                               2 * wave_pi / ((wave.wv_period(i, j) + 1.0e-10f) * (speed(i, j) + 1.0e-10f)));
    });
    const array2<float> energy = roller_energy(speed);
    for_each_wave_cell([&](int i, int j) {
        const float angle = wave.wv_dir(i, j) * radians_per_degree, c = std::cos(angle), s = std::sin(angle);
        wave.rs_xx(i, j) += c * c * energy(i, j);
        wave.rs_xy(i, j) += 2 * s * c * energy(i, j);
        wave.rs_yy(i, j) += s * s * energy(i, j);
    });
}

// 0 on land, and in the margin around the grid
float water_depth(int i, int j) { return wave.tot_depth(i, j) >= least_depth ? wave.tot_depth(i, j) : 0.0f; }

bool has_water(int i, int j) { return water_depth(i, j) > 0; }

float beside(const array2<float>& f, int i, int j, int di, int dj) {
    return stress_beside(f, i, j, di, dj, water_depth);
}

// At an end of the grid, with the cells on its inner side; of second order if there are two.
float one_sided(const array2<float>& f, int i, int j, int inwards) {
    const int next = i + inwards, second = next + inwards;
    if (!has_water(next, j)) return 0;
    const float distance = float(inwards) * (wave.dx_c(i) + wave.dx_c(next));
    if (!has_water(second, j)) return 2 * (f(next, j) - f(i, j)) / distance;
    return (-3 * f(i, j) + 4 * f(next, j) - f(second, j)) / distance;
}

float d_dx(const array2<float>& f, int i, int j) {
    if (i == 1) return one_sided(f, i, j, 1);
    if (i == wave.ni_c) return one_sided(f, i, j, -1);
    return (beside(f, i, j, 1, 0) - beside(f, i, j, -1, 0)) /
           span_of_stresses(wave.dx_c, i, has_water(i - 1, j), has_water(i + 1, j));
}

// Of an inner row, or of a grid without any.
float d_dy(const array2<float>& f, int i, int j) {
    const auto& dy = wave.dy_c;
    if (wave.nj_c >= 3)
        return (beside(f, i, j, 0, 1) - beside(f, i, j, 0, -1)) /
               span_of_stresses(dy, j, has_water(i, j - 1), has_water(i, j + 1));
    return has_water(i, 1) && has_water(i, 2) ? (f(i, 2) - f(i, 1)) / ((dy(1) + dy(2)) / 2) : 0.0f;
}

wave_vector forcing(int i, int j) {
    const int row = wave.nj_c < 3 ? j : std::clamp(j, 2, wave.nj_c - 1);  // side rows are as their neighbours
    if (!has_water(i, j) || !has_water(i, row)) return {};
    return {-(d_dx(wave.rs_xx, i, row) + d_dy(wave.rs_xy, i, row)),
            -(d_dx(wave.rs_xy, i, row) + d_dy(wave.rs_yy, i, row))};
}

}  // namespace

void wave_fields() {
    if (wave.writes_dissipation() && wave.iroll != 0) add_roller_stresses();

    // These are 0, or in a second pass the first one's forcing on this grid.
    const array2<float> earlier_x = wave.rs_gradx, earlier_y = wave.rs_grady;
    for_each_wave_cell([](int i, int j) {
        const wave_vector force = forcing(i, j);
        wave.rs_gradx(i, j) = force.x;
        wave.rs_grady(i, j) = force.y;
    });
    for (int i = 1, last = wave_uniform_columns(); i <= last; ++i) {
        if (i <= wave.ni_c - 2 && wave.col_varies3(i)) continue;
        spread_middle_row(wave.rs_gradx, i);
        spread_middle_row(wave.rs_grady, i);
    }
    for_each_wave_cell([&](int i, int j) {
        wave.rs_gradx(i, j) += earlier_x(i, j);
        wave.rs_grady(i, j) += earlier_y(i, j);
    });

    if (wave.wave_pass != first_pass) return;
    for (auto* component : {&wave.rs_gradx, &wave.rs_grady}) {
        turn_by_half(*component);
        for (float& value : *component) value = -value;
    }
}

}  // namespace kor
