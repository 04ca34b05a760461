// After a wave run: its results become the waves of the later wave time on the flow grid. On the way they are
// smoothed, the forcing is confined to where waves break, and mass flux and roller add their parts.
#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/calendar.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "state/flow_state.h"
#include "state/wave_forcing.h"
#include "state/wave_state.h"

namespace kor {

namespace {

void print_wave_time() {
    const int index = exchange.wave_index = wave.spec_time;
    console_line("  Wave index = " + integer(index, 10));
    if (index <= 10000000) return;
    const date_time date = intdate_parts(index);
    std::string line = "  Wave date = " + integer(date.year, 4);
    for (int part : {date.month, date.day, date.hour, date.minute, date.second})
        line += " " + integer(part, 2);
    console_line(line);
}

// From the computational grid of the last pass. Its forcing is in that grid's axes, but its directions
// already count from the file's first axis.
void copy_results() {
    exchange_state& x = exchange;
    const wave_orientation orientation = wave.orientation();
    for_each_wave_cell([&](int i, int j) {
        const auto [k, l] = orientation.to_comp({i, j});
        const float breaking = float(wave.brk_flag(k, l)), direction = wave.wv_dir(k, l) * radians_per_degree;
        const wave_vector force = orientation.vec_to_file({wave.rs_gradx(k, l), wave.rs_grady(k, l)});
        x.wg_depth(i, j) = wave.tot_depth(k, l);
        x.wg_hgt(i, j) = wave.wv_height(k, l);
        x.wg_per(i, j) = std::max(wave.wv_period(k, l), shortest_period);
        x.wg_diss(i, j) = -(wave.brk_diss(k, l) * flow.water_density * breaking);
        x.wg_break(i, j) = x.wg_diss(i, j) > steer.wave_diss_threshold ? std::max(breaking, 0.0f) : 0.0f;
        x.wg_strx(i, j) = force.x;
        x.wg_stry(i, j) = force.y;
        x.wg_unitx(i, j) = std::cos(direction);
        x.wg_unity(i, j) = std::sin(direction);
    });
}

void smooth_results() {
    exchange_state& x = exchange;
    smooth_wavegrid_scal(x.wg_break, steer.wave_breaking_smooth_iter, smooth_wet_cells);
    smooth_wavegrid_scal(x.wg_diss, steer.wave_dissipation_smooth_iter, smooth_wet_cells);
    smooth_wavegrid_vec(x.wg_strx, x.wg_stry, steer.wave_stress_smooth_iter);
}

void confine_forcing_to_breakers() {
    exchange_state& x = exchange;
    for_each_wave_cell([&](int i, int j) {
        x.wg_strx(i, j) *= x.wg_break(i, j);
        x.wg_stry(i, j) *= x.wg_break(i, j);
    });
}

// The force belongs to the water of the wave grid. A flow cell that is shallower, as at the foot of a groyne
// or at the water's edge, takes it in proportion. Both depths are those at the waves' own level.
void share_force_by_depth(interpolated_waves& waves) {
    const exchange_state& x = exchange;
    cell_array<float> level(grid.ncells_total), depth(grid.ncells_total);
    steer_scal_wave2flow(wave.level_base, level);
    steer_scal_wave2flow(x.wg_depth, depth);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells_total; ++i) {
        const float own_depth = level(i) + wave.water_level - grid.zb(i);
        const float share = std::clamp(own_depth / std::max(depth(i), flow.drying_depth), 0.0f, 1.0f);
        waves.wavestrx(i) *= share;
        waves.wavestry(i) *= share;
    }
}

// Smoothed on the way. The weights also keep the period where the waves fade out beyond the wave grid.
void carry_periods(cell_array<float>& periods) {
    const exchange_state& x = exchange;
    array2<float> weight(x.WNI, x.WNJ), weighted(x.WNI, x.WNJ);
    for_each_wave_cell([&](int i, int j) {
        weight(i, j) = weight_of_waves(x.wg_hgt(i, j));
        weighted(i, j) = weight(i, j) * x.wg_per(i, j);
    });
    for (auto* field : {&weight, &weighted})
        smooth_wavegrid_scal(*field, steer.wave_period_smooth_iter, smooth_wet_cells);
    cell_array<float> sum(grid.ncells_total);
    steer_scal_wave2flow(weight, sum);
    steer_scal_wave2flow(weighted, periods);
    for (int i = 1; i <= grid.ncells_total; ++i)
        periods(i) = sum(i) > 0.0f ? std::max(periods(i) / sum(i), shortest_period) : period_of_a_calm;
}

void carry_directions(cell_array<float>& towards_x, cell_array<float>& towards_y) {
    array2<float> x = exchange.wg_unitx, y = exchange.wg_unity;
    for_each_wave_cell([&](int i, int j) {
        const float weight = weight_of_waves(exchange.wg_hgt(i, j));
        x(i, j) *= weight;
        y(i, j) *= weight;
    });
    steer_vec_wave2flow(x, y, towards_x, towards_y);
    turn_to_flow_axes(towards_x, towards_y);
}

void carry_to_flow_grid(interpolated_waves& waves) {
    const exchange_state& x = exchange;
    steer_vec_wave2flow(x.wg_strx, x.wg_stry, waves.wavestrx, waves.wavestry);
    share_force_by_depth(waves);
    turn_to_flow_axes(waves.wavestrx, waves.wavestry);
    carry_directions(waves.wunitx, waves.wunity);
    carry_periods(waves.Wper);
    steer_scal_wave2flow(x.wg_hgt, waves.Whgt);
    steer_scal_wave2flow(x.wg_break, waves.wbreak);
    steer_scal_wave2flow(x.wg_diss, waves.wdiss);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        waves.Whgt(i) = std::max(waves.Whgt(i), 0.0f);
        waves.wbreak(i) = std::max(waves.wbreak(i), 0.0f);
    }
}

}  // namespace

void getwave() {
    console_line(" Starting wave-to-flow interpolation");
    console_line("  imod=" + integer(wave.imod, 3));
    print_wave_time();
    copy_results();
    if (flow.wave_mass_flux) steer_wave_flux();
    smooth_results();
    confine_forcing_to_breakers();
    if (roller.calc_roller) rol_solve();
    carry_to_flow_grid(wave_forcing.next);
    console_line(" Wave-to-flow interpolation complete");
}

}  // namespace kor
