// The parts of the coupling, in the order in which a run needs them. They work on the records wave_forcing,
// exchange and roller.
#pragma once

#include <algorithm>
#include <string>

#include "coupling/exchange_state.h"
#include "state/flow_state.h"
#include "wave/stress_beside.h"

namespace kor {

// Wave energy per density is this times the square of the significant height: 9.81 / 16.
inline constexpr float energy_per_height2 = 0.613125f;
inline constexpr float shortest_period = 0.2f;   // s: laboratories make waves of half a second
inline constexpr float period_of_a_calm = 1.0f;  // s

// How much waves of this height count where directions and periods are averaged, over cells or times. A calm
// has neither, but defaults, and the wave model gives it a height of 0.01 m.
inline float weight_of_waves(float height) {
    constexpr float highest_calm = 0.05f;  // m
    const float ratio = std::clamp(height / highest_calm, 0.03f, 1.0f);
    return ratio * ratio * ratio * ratio;
}

// ---- Set-up of a steered run, after steer_alloc and that of the wave model

void steer_init();
void intpcoef_flow2wave();  // each builds its table, and brings its file up to date
void intpcoef_wave2flow();
void check_wave_grid_place();  // warns when the tables show no flow cell on the wave grid
void check_wave_grid_bed();    // and when its depths seem to belong to another place or another datum
void roller_grid_init();
void steer_dealloc();  // releases the wave grid's centres and widths

// ---- Around every wave run

void setwave();  // the flow's bed, level and current into the wave model
void getwave();  // its results into wave_forcing.next

void steer_wave_flux();  // takes the momentum flux of the waves' mass transport out of the forcing
void rol_solve();        // the steady roller; adds its force and dissipation to those of the waves
void roller_output_zelb();

// Forcing and dissipation from height, period and direction alone. No run calls these: the exchange takes
// the wave model's.
void steer_wave_rad_stress();
void steer_wave_flux_diss();

// ---- Waves from datasets

void read_first_wave_records();  // the two around the start time, or the first two
void read_due_wave_records();    // on until the later one lies ahead of the clock, or the records end

// ---- Single fields

// What a target beyond the other grid takes from its nearest cell there
enum extrapolation { beyond_unchanged = 0, beyond_fading = 1, beyond_nearest = 3 };

// From the wet flow cells; no_value where all of a wave cell's are dry. Only beyond_nearest reaches past a
// wall.
void steer_scal_flow2wave(const cell_array<float>& flow_field, array2<float>& wave_field,
                          extrapolation beyond);
void steer_vec_flow2wave(const cell_array<float>& flow_u, const cell_array<float>& flow_v,
                         array2<float>& wave_u, array2<float>& wave_v, extrapolation beyond);

enum wavegrid_smoothing { smooth_all_cells = 0, smooth_wet_cells = 1 };  // No run calls for the first.
void smooth_wavegrid_scal(array2<float>& field, int passes, int mode);
void smooth_wavegrid_vec(array2<float>& u, array2<float>& v, int passes);

// For the search of a fault: reports every value that is not a number and sets it to 0. True when there was
// one. No run calls it.
bool steer_nan_check(array2<float>& field, const std::string& name);

// ---- Loops and derivatives on the wave grid

// Calls f(i, j) for every cell; threads share the rows.
template <class F>
void for_each_wave_cell(F f) {
    const int ni = exchange.WNI, nj = exchange.WNJ;
#pragma omp parallel for schedule(static)
    for (int j = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i) f(i, j);
}

// The depth of the waves' water, m; 0 on land and beyond the grid. Land has no share in what goes on in the
// water: not in the smoothing, not in differences, and not in the flow cells that lie between the two.
inline float wavegrid_water(int i, int j) {
    const exchange_state& x = exchange;
    if (i < 1 || i > x.WNI || j < 1 || j > x.WNJ || x.wg_depth(i, j) <= flow.drying_depth) return 0.0f;
    return x.wg_depth(i, j);
}
inline bool wavegrid_has_water(int i, int j) { return wavegrid_water(i, j) > 0.0f; }

// Central differences in the water; one-sided at the edges.
inline float wavegrid_ddx(const array2<float>& f, int i, int j) {
    if (!wavegrid_has_water(i, j)) return 0.0f;
    const float before = i > 1 ? stress_beside(f, i, j, -1, 0, wavegrid_water) : f(i, j);
    const float behind = i < exchange.WNI ? stress_beside(f, i, j, 1, 0, wavegrid_water) : f(i, j);
    return (behind - before) / exchange.wdxc(i);
}
inline float wavegrid_ddy(const array2<float>& f, int i, int j) {
    if (!wavegrid_has_water(i, j)) return 0.0f;
    const float before = j > 1 ? stress_beside(f, i, j, 0, -1, wavegrid_water) : f(i, j);
    const float behind = j < exchange.WNJ ? stress_beside(f, i, j, 0, 1, wavegrid_water) : f(i, j);
    return (behind - before) / exchange.wdyc(j);
}

// A symmetric tensor on the wave grid; a momentum flux acts with the negative of its divergence.
struct wavegrid_tensor {
    array2<float> xx{exchange.WNI, exchange.WNJ}, xy = xx, yy = xx;

    // The flux of momentum along the waves' direction, and a pressure.
    void set(int i, int j, float along, float pressure = 0.0f) {
        const float ex = exchange.wg_unitx(i, j), ey = exchange.wg_unity(i, j);
        xx(i, j) = along * ex * ex + pressure;
        xy(i, j) = along * ex * ey;
        yy(i, j) = along * ey * ey + pressure;
    }
    float divergence_x(int i, int j) const { return wavegrid_ddx(xx, i, j) + wavegrid_ddy(xy, i, j); }
    float divergence_y(int i, int j) const { return wavegrid_ddx(xy, i, j) + wavegrid_ddy(yy, i, j); }
};

}  // namespace kor
