// A flow step on a coast of 16,000 to 1,000,000 cells with one and eight threads, and where its time goes;
// and a step on a mesh whose file lists the cells in rows or scatters them.
#include "flow/flow.h"

#include <benchmark/benchmark.h>
#include <omp.h>

#include <cmath>
#include <optional>
#include <tuple>

#include "boundary/boundary.h"
#include "flow/flow_step.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"
#include "support/flow_run.h"
#include "support/test_grids.h"

namespace {

using namespace kor;

using grid_maker = void (*)(int, int, const test_grid_options&);

// A bay that slopes up to dry land, with banks; its water swings between the shores.
void prepare(std::optional<flow_run>& run, int threads, grid_maker make, int side, bool scattered = false) {
    static std::tuple<grid_maker, int, bool> prepared;
    const double cell = 50.0, length = side * cell;
    const auto depth = [=](double x, double y) {
        return 10.0 - 12.0 * x / length + 1.5 * std::sin(y / 900.0) * std::sin(x / 700.0);
    };
    if (prepared != std::tuple(make, side, scattered))
        make(side, side, {.depth = depth, .cell_size = cell, .scattered = scattered});
    prepared = {make, side, scattered};
    omp_set_num_threads(threads);
    run.emplace(60.0f);
    timing.omp_threads = threads;
    flow.water_ponding = true;
    run->start(
        [=](double x, double y) { return 0.3 * std::cos(M_PI * x / length) * std::cos(M_PI * y / length); });
    run->step();
}

void prepare_squares(std::optional<flow_run>& run, const benchmark::State& state) {
    prepare(run, int(state.range(1)), make_cartesian_grid, int(std::sqrt(1000.0 * double(state.range(0)))));
}

// ns for each cell and outer iteration, and the number of these in a step
void take_steps(benchmark::State& state, std::optional<flow_run>& run) {
    double iterations = 0.0;
    for (auto _ : state) {
        run->step();
        iterations += std::min(timing.flow_iter, solver.outer_maxit);
    }
    state.counters["iterations"] = iterations / double(state.iterations());
    state.counters["per_cell"] = benchmark::Counter(
        iterations * grid.ncells, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void flow_steps(benchmark::State& state) {
    std::optional<flow_run> run;
    prepare_squares(run, state);
    take_steps(state, run);
}

void mesh_steps(benchmark::State& state) {
    std::optional<flow_run> run;
    prepare(run, int(state.range(1)), make_mesh_grid, 250, state.range(0) == 1);
    take_steps(state, run);
}

// The parts of an outer iteration in their order; each counter is a part's share of the time in percent.
void shares(benchmark::State& state) {
    std::optional<flow_run> run;
    prepare_squares(run, state);
    flow_srcsnk_static();  // a new step begins
    flow_state& f = flow;
    double total = 0.0, spent[12] = {};
    for (auto _ : state) {
        int part = 0;
        const auto time = [&](auto work) {
            const double start = omp_get_wtime();
            work();
            const double seconds = omp_get_wtime() - start;
            spent[part++] += seconds;
            total += seconds;
        };
        time([] { coeffsourcesink_uv(adv_weight_momentum(timing.adv_scheme)); });
        time([] { bound_uv(); });
        time([&] { solve(f.acoef, f.su, f.spu, f.velx_res, f.u, eq_u); });
        time([&] { solve(f.acoef, f.sv, f.spv, f.vely_res, f.v, eq_v); });
        time([] { coefsourcesink_pp(); });
        time([] { bound_pp(); });
        time([&] { solve(f.acoef, f.su, f.sp, f.pres_res, f.pp, eq_pressure); });
        time([] { pvfc(); });
        time([] { flow_grad_interp(); });
        time([] { fric_eval(); });
        time([] { flow_eddyvis(); });
    }
    const char* names[] = {"momentum", "bound_uv", "solve_u",       "solve_v",  "fluxes", "bound_pp",
                           "solve_p",  "correct",  "grad_and_face", "friction", "eddyvis"};
    for (int part = 0; part < 11; ++part) state.counters[names[part]] = 100.0 * spent[part] / total;
    state.counters["solver_share"] = 100.0 * (spent[2] + spent[3] + spent[6]) / total;
}

#define SIZES_AND_THREADS                            \
    ArgNames({"thousand_cells", "threads"})          \
        ->ArgsProduct({{16, 65, 250, 1000}, {1, 8}}) \
        ->UseRealTime()                              \
        ->Unit(benchmark::kMillisecond)
BENCHMARK(flow_steps)->SIZES_AND_THREADS->Iterations(5);
BENCHMARK(shares)->SIZES_AND_THREADS->Iterations(10);
BENCHMARK(mesh_steps)
    ->ArgNames({"scattered", "threads"})
    ->ArgsProduct({{0, 1}, {1, 8}})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(5);

}  // namespace

BENCHMARK_MAIN();
