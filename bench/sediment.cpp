// What sediment adds to a flow step on a coast of 250,000 cells, by the number of classes and threads.
#include "sediment/sediment.h"

#include <benchmark/benchmark.h>
#include <omp.h>

#include <cmath>

#include "control/control.h"
#include "flow/flow.h"
#include "support/flow_run.h"
#include "support/take_cards.h"
#include "support/test_grids.h"

namespace {

using namespace kor;

std::string sediment_cards(int classes) {
    const std::string on = "CALC_SEDIMENT_TRANSPORT ON\n", count = std::to_string(classes);
    if (classes == 1) return on + "SEDIMENT_GRAIN_SIZE 0.25\n";
    std::string diameters, fractions;
    for (int k = 0; k < classes; ++k) {
        diameters += " " + std::to_string(0.15 * std::pow(4.0, double(k) / (classes - 1)));
        fractions += " " + std::to_string(100.0 / classes);
    }
    return on + "SEDIMENT_SIZE_CLASS_DIAMETERS " + count + diameters + "\nSEDIMENT_SIZE_CLASS_FRACTIONS " +
           count + fractions + "\n";
}

// A bay with banks and a dry shore, whose water swings along it at about 1 m/s. The counters are for one
// step.
void sediment_steps(benchmark::State& state) {
    constexpr int side = 500;
    constexpr double cell = 50.0, length = side * cell;
    const auto depth = [](double x, double y) {
        return 10.0 - 12.0 * x / length + 1.5 * std::sin(y / 900.0) * std::sin(x / 700.0);
    };
    make_cartesian_grid(side, side, {.depth = depth, .cell_size = cell});
    flow_run run(60.0f);
    timing.omp_threads = int(state.range(1));
    omp_set_num_threads(timing.omp_threads);
    flow.water_ponding = true;
    take_cards(sed_cards, sediment_cards(int(state.range(0))));
    const auto still = [](double, double) { return 0.0; };
    run.start(still, still, [&](double x, double y) {
        return std::clamp(depth(x, y) / 5.0, 0.0, 1.0) * std::sin(M_PI * y / length);
    });
    run.step(2);

    double flow_seconds = 0.0, sediment_seconds = 0.0, flow_iterations = 0.0, sediment_iterations = 0.0;
    for (auto _ : state) {
        flow_time_advance();
        const double start = omp_get_wtime();
        flow_imp();
        const double between = omp_get_wtime();
        sed_imp();
        sediment_seconds += omp_get_wtime() - between;
        flow_seconds += between - start;
        flow_iterations += timing.flow_iter;
        sediment_iterations += sed.sed_iter;
        flow_update();
    }
    const double steps = double(state.iterations());
    state.counters["flow_ms"] = 1000.0 * flow_seconds / steps;
    state.counters["flow_iterations"] = flow_iterations / steps;
    state.counters["sed_ms"] = 1000.0 * sediment_seconds / steps;
    state.counters["sed_iterations"] = sediment_iterations / steps;
    state.counters["sed_ms_per_class"] = 1000.0 * sediment_seconds / steps / sed.nsed;
    state.counters["sed_over_flow"] = sediment_seconds / flow_seconds;
}

BENCHMARK(sediment_steps)
    ->ArgNames({"classes", "threads"})
    ->ArgsProduct({{1, 2, 4, 8}, {1, 8}})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(4);

}  // namespace

BENCHMARK_MAIN();
