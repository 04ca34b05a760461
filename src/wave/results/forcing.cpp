// The force of the waves on the water: minus the divergence of the radiation stresses (Longuet-Higgins and
// Stewart 1964), on request with the stresses of a surface roller, and limited beside land.
#include <algorithm>
#include <cmath>
#include <utility>

#include "wave/results/wave_results.h"
#include "wave/wave_cells.h"

namespace kor {

namespace {

constexpr float least_depth = 0.01f;

// From the centre of cell k - 1 to that of cell k + 1.
float central_span(const array1<float>& width, int k) { return width(k) + (width(k - 1) + width(k + 1)) / 2; }

// How the roller moves and decays in a cell.
struct roller_rates {
    float speed_x, speed_y;  // m/s
    float passage;           // the rate at which all that passes through the cell would be gone, 1/s
    float decay;             // 1/s
    bool has_waves;
};

array1<roller_rates> roller_column(const array2<float>& speed, int i) {
    array1<roller_rates> column(wave.nj_c);
    for (int j = 1; j <= wave.nj_c; ++j) {
        roller_rates& cell = column(j);
        const float angle = wave.wv_dir(i, j) * wave_deg2rad;
        cell.speed_x = speed(i, j) * std::cos(angle);
        cell.speed_y = speed(i, j) * std::sin(angle);
        cell.passage = std::abs(cell.speed_x) / wave.dx_c(i);
        // A faster decay would turn the energy's sign, and make it grow from column to column.
        cell.decay = std::min(0.025f * float(wave.iroll) * g_wave / speed(i, j), cell.passage);
        cell.has_waves = wave.tot_depth(i, j) >= least_depth && wave.wv_height_calc(i, j) >= 0.01f;
    }
    return column;
}

// Central differences across the march amplify ripples, the less the shorter a step is. In so many steps
// through the column, the decay damps them as fast.
int stable_steps(const array1<roller_rates>& column) {
    constexpr float most_steps = 1e5f;
    float steps = 1;
    for (int j = 2; j < wave.nj_c; ++j) {
        const roller_rates& cell = column(j);
        if (!cell.has_waves || cell.decay <= 0) continue;
        const float drift = 2 * cell.speed_y / central_span(wave.dy_c, j);  // rows a second
        steps = std::max(steps, (drift * drift + cell.decay * cell.decay) / (2 * cell.decay * cell.passage));
    }
    return int(std::ceil(std::min(steps, most_steps)));
}

// The energy that breaking puts into the roller is carried shorewards with the crests and decays. It is
// negative, like the dissipation that feeds it.
array2<float> roller_energy(const array2<float>& speed) {
    const int rows = wave.nj_c;
    array2<float> energy(wave.ni_c, rows);
    if (rows < 3) return energy;
    array1<float> before(rows), after(rows);
    array1<roller_rates> next = roller_column(speed, 1);
    for (int i = 1; i < wave.ni_c; ++i) {
        const array1<roller_rates> column = std::exchange(next, roller_column(speed, i + 1));
        const auto source = [&](int j) {
            const float outflow =
                column(j + 1).speed_y * before(j + 1) - column(j - 1).speed_y * before(j - 1);
            const float sum = -outflow / central_span(wave.dy_c, j) - column(j).decay * before(j) +
                              0.25f * float(wave.iroll) * wave.brk_diss(i + 1, j);
            const bool all_break =
                wave.brk_flag(i + 1, j - 1) && wave.brk_flag(i + 1, j) && wave.brk_flag(i + 1, j + 1);
            return wave.dx_c(i) > 10.0f && !all_break ? std::max(sum, -1.0e-7f) : sum;
        };
        const int steps = stable_steps(column);
        for (int step = 1; step <= steps; ++step) {
            before.swap(after);
            for (int j = 2; j < rows; ++j) {
                const float flux = column(j).speed_x * before(j) + wave.dx_c(i) / float(steps) * source(j);
                const float speed_x = step < steps ? column(j).speed_x : std::max(0.5f, next(j).speed_x);
                after(j) = column(j).has_waves ? flux / speed_x : 0.0f;
            }
            after(1) = after(2);
            after(rows) = after(rows - 1);
        }
        for (int j = 1; j <= rows; ++j) energy(i + 1, j) = after(j);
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
        const float angle = wave.wv_dir(i, j) * wave_deg2rad, c = std::cos(angle), s = std::sin(angle);
        wave.rs_xx(i, j) -= c * c * energy(i, j);
        wave.rs_xy(i, j) -= 2 * s * c * energy(i, j);
        wave.rs_yy(i, j) -= s * s * energy(i, j);
    });
}

// Of second order, also at the ends.
float d_dx(const array2<float>& f, int i, int j) {
    const auto& dx = wave.dx_c;
    const int n = wave.ni_c;
    if (n < 3) return n == 1 ? 0.0f : (f(2, j) - f(1, j)) / ((dx(1) + dx(2)) / 2);
    if (i == 1) return (-3 * f(1, j) + 4 * f(2, j) - f(3, j)) / (dx(1) + dx(2));
    if (i == n) return (3 * f(n, j) - 4 * f(n - 1, j) + f(n - 2, j)) / (dx(n - 1) + dx(n));
    return (f(i + 1, j) - f(i - 1, j)) / central_span(dx, i);
}

// Of an inner row, or of a grid without any.
float d_dy(const array2<float>& f, int i, int j) {
    const auto& dy = wave.dy_c;
    if (wave.nj_c < 3) return wave.nj_c == 1 ? 0.0f : (f(i, 2) - f(i, 1)) / ((dy(1) + dy(2)) / 2);
    return (f(i, j + 1) - f(i, j - 1)) / central_span(dy, j);
}

// The dry cells among the four beside a cell; when there are none, among the four at its corners.
int dry_neighbours(int i, int j) {
    const auto dry = [&](int di, int dj) {
        return int(wave.tot_depth(std::clamp(i + di, 1, wave.ni_c), std::clamp(j + dj, 1, wave.nj_c)) <=
                   0.0f);
    };
    const int beside = dry(-1, 0) + dry(1, 0) + dry(0, -1) + dry(0, 1);
    return beside > 0 ? beside : dry(-1, -1) + dry(1, -1) + dry(-1, 1) + dry(1, 1);
}

wave_vector forcing(int i, int j) {
    if (wave.tot_depth(i, j) < least_depth) return {};
    const int row = wave.nj_c < 3 ? j : std::clamp(j, 2, wave.nj_c - 1);  // side rows are as their neighbours
    const float x = -(d_dx(wave.rs_xx, i, row) + d_dy(wave.rs_xy, i, row));
    const float y = -(d_dx(wave.rs_xy, i, row) + d_dy(wave.rs_yy, i, row));
    const int dry = dry_neighbours(i, j);
    if (dry == 0) return {x, y};
    const float limit = 0.0005f * std::hypot(wave.dx_c(i), wave.dy_c(j)) / float(dry);
    const float share = std::min(1.0f, limit / std::sqrt(x * x + 1.0e-10f + y * y));
    return {share * x, share * y};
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
