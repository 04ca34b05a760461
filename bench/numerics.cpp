// The loops over cells and faces that every outer iteration of the flow step runs: velocity gradients, their
// limiting, and the deferred corrections. "stream" reads and writes as many arrays as a gradient has, cell by
// cell, and is what the others may be measured against.
#include <benchmark/benchmark.h>

#include <cmath>

#include "numerics/advection/advection.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace {

using namespace kor;

cell_array<float> u, v, dux, duy, dvx, dvy, su, sv;

enum grid_case { uniform, cartesian, telescoping, mesh };

void prepare(grid_case kind, int method = der_green_gauss_cell_recon) {
    static int prepared = -1;
    if (prepared != kind) {
        const int n = 500;
        switch (kind) {
            case uniform:
                make_cartesian_grid(n, n, {.uniform = true});
                break;
            case cartesian:
                make_cartesian_grid(n, n);
                break;
            case telescoping:
                make_telescoping_grid(387, 387);
                break;
            case mesh:
                make_mesh_grid(409, 409, on_the_map());
                break;
        }
        prepared = kind;
    }
    timing = {};
    flow.iwet.alloc(grid.ncells_total, 1);
    flow.flux.alloc(grid.ncfacemax, grid.ncells_total);
    flow.acoef.alloc(grid.ncfacemax, grid.ncells_total, 1.0f);
    // A flow with eddies, as a step meets it: fluxes and slopes that keep their sign over many cells
    for (auto* field : {&u, &v, &dux, &duy, &dvx, &dvy, &su, &sv}) field->alloc(grid.ncells_total);
    for (int i = 1; i <= grid.ncells_total; ++i) {
        u(i) = std::sin(0.003f * grid.xrel(i)) * std::cos(0.004f * grid.yrel(i));
        v(i) = std::cos(0.003f * grid.xrel(i)) * std::sin(0.004f * grid.yrel(i));
    }
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            flow.flux(k, i) = u(i) * grid.dsx(k, i) + v(i) * grid.dsy(k, i);
    node_weights_init();
    der_default();
    der.der_method = method;
    der.der_limiter = limiter_minmod;
    der_init();
    der_gradvec_eval(der_stencil_wet, 0, u, v, dux, duy, dvx, dvy);
}

void per_cell(benchmark::State& state) {
    state.counters["per_cell"] = benchmark::Counter(
        double(grid.ncells), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void stream(benchmark::State& state) {
    prepare(grid_case(state.range(0)));
    for (auto _ : state) {
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            dux(i) = u(i) + 1.0f;
            duy(i) = u(i) - 1.0f;
            dvx(i) = v(i) + 1.0f;
            dvy(i) = v(i) - 1.0f;
        }
        benchmark::ClobberMemory();
    }
    per_cell(state);
}

void gradients(benchmark::State& state) {
    prepare(grid_case(state.range(0)));
    for (auto _ : state) der_gradvec_eval(der_stencil_wet, 0, u, v, dux, duy, dvx, dvy);
    per_cell(state);
}

void limiting(benchmark::State& state) {
    prepare(grid_case(state.range(0)));
    const int limiter = grid.ncells_mesh > 0 ? limiter_bj : limiter_minmod;
    for (auto _ : state) der_limit_vec(u, v, limiter, dux, duy, dvx, dvy);
    per_cell(state);
}

template <int Scheme>
void correction(benchmark::State& state) {
    prepare(grid_case(state.range(0)));
    for (auto _ : state) defcor_vec(Scheme, u, v, dux, duy, dvx, dvy, su, sv);
    per_cell(state);
}

void one_cell_dries(benchmark::State& state) {
    prepare(grid_case(state.range(0)));
    for (auto _ : state) {
        flow.iwet(grid.ncells / 2) ^= 1;
        der_update();
    }
    per_cell(state);
}

#define ON_ALL_GRIDS ArgName("grid")->DenseRange(uniform, mesh)->Unit(benchmark::kMillisecond)->UseRealTime()
BENCHMARK(stream)->ON_ALL_GRIDS;
BENCHMARK(gradients)->ON_ALL_GRIDS;
BENCHMARK(limiting)->ON_ALL_GRIDS;
BENCHMARK(correction<adv_scheme_exponential>)->ON_ALL_GRIDS;
BENCHMARK(correction<adv_scheme_hlpa>)->ON_ALL_GRIDS;
BENCHMARK(correction<adv_scheme_gamma>)->ON_ALL_GRIDS;
BENCHMARK(one_cell_dries)->ON_ALL_GRIDS;

}  // namespace

BENCHMARK_MAIN();
