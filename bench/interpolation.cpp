// The set-up of transfers between a flow grid and a wave grid of equally many cells, and the transfers
// themselves. Time per cell should hardly grow with the size of the grids.
#include "numerics/interpolation/interpolation.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <iostream>

#include "state/flow_state.h"
#include "support/test_grids.h"

namespace kor {
namespace {

wave_frame wave_grid_over_flow_grid(int n) {
    wave_frame wave;
    wave.WNI = wave.WNJ = n;
    wave.wave_x0 = 480000.0f;
    wave.wave_y0 = 4100000.0f;
    wave.wave_angle = 50.0f;
    const float width = 10.0f;
    wave.wx.alloc(n);
    wave.wdx.alloc(n, width);
    for (int i = 1; i <= n; ++i) wave.wx(i) = (i - 0.5f) * width;
    wave.wy = wave.wx;
    wave.wdy = wave.wdx;
    return wave;
}

// A grid of about n x n cells of one kind; made once, since reading it takes longer than what is measured.
void prepare(int kind, int n) {
    static int made_kind = -1, made_n = 0;
    if (kind == made_kind && n == made_n) return;
    made_kind = kind;
    made_n = n;
    if (kind == grid_cartesian) make_cartesian_grid(n, n, on_the_map());
    if (kind == grid_telescoping) make_telescoping_grid(n * 866 / 1000, n * 866 / 1000, on_the_map());
    if (kind == grid_mesh) make_mesh_grid(n * 816 / 1000, n * 816 / 1000, on_the_map());
    flow.iwet.alloc(grid.ncells_total, 1);
}

// Progress lines would spoil the table.
struct quiet_console {
    quiet_console() { std::cout.setstate(std::ios::failbit); }
    ~quiet_console() { std::cout.clear(); }
};

void label(benchmark::State& state) {
    const char* const names[] = {"Cartesian", "telescoping", "mesh"};
    state.SetLabel(std::string(names[state.range(0)]) + ", " + std::to_string(grid.ncells) + " cells");
    state.SetItemsProcessed(state.iterations() * grid.ncells);
}

void flow_to_wave_coefficients(benchmark::State& state) {
    prepare(int(state.range(0)), int(state.range(1)));
    const wave_frame wave = wave_grid_over_flow_grid(int(state.range(1)));
    array3<int> idx;
    array3<float> wts;
    for (auto _ : state) {
        const quiet_console quiet;
        if (grid.ncells_mesh > 0)
            interp_coef_poly2cart(grid, wave, 100.0f, idx, wts);
        else
            interp_coef_tel2cart(grid, {}, wave, 100.0f, idx, wts);
    }
    label(state);
}

void wave_to_flow_coefficients(benchmark::State& state) {
    prepare(int(state.range(0)), int(state.range(1)));
    const wave_frame wave = wave_grid_over_flow_grid(int(state.range(1)));
    array2<int> idx;
    array2<float> wts;
    for (auto _ : state) {
        const quiet_console quiet;
        (grid.ncells_mesh > 0 ? interp_coef_cart2poly : interp_coef_cart2tel)(wave, grid, 100.0f, idx, wts);
    }
    label(state);
}

void face_values(benchmark::State& state) {
    prepare(int(state.range(0)), int(state.range(1)));
    interp_face_weights();
    const cell_array<float> phi(grid.ncells_total, 1.0f), slope(grid.ncells_total);
    face_array<float> phik(grid.ncfacemax, grid.ncells_total);
    for (auto _ : state) interp_scal_cell2face(phi, face_from_wet, phik, slope, slope);
    label(state);
}

void sizes(benchmark::internal::Benchmark* b) {
    for (int kind : {grid_cartesian, grid_telescoping, grid_mesh})
        for (int n : {500, 1000}) b->Args({kind, n});
    b->Unit(benchmark::kMillisecond)->UseRealTime();
}
BENCHMARK(flow_to_wave_coefficients)->Apply(sizes);
BENCHMARK(wave_to_flow_coefficients)->Apply(sizes);
BENCHMARK(face_values)->Apply(sizes);

}  // namespace
}  // namespace kor

BENCHMARK_MAIN();
