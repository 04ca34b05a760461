// What gridded wind and pressure add to a flow step on 250,000 cells, with one and eight threads.
#include <benchmark/benchmark.h>
#include <omp.h>

#include <cmath>

#include "base/run_state.h"
#include "forcing/forcing.h"
#include "state/flow_state.h"
#include "support/flow_run.h"
#include "support/take_cards.h"
#include "support/test_grids.h"
#include "support/weather_files.h"

namespace {

using namespace kor;

constexpr double length = 25e3;

// A storm on 101 x 101 points that crosses the bay, with a record for every third step.
weather_files storm() {
    weather_files files = {
        .rows = 101,
        .columns = 101,
        .west = -500,
        .north = length + 500,
        .dx = 260,
        .dy = 260,
        .hours = {},
        .weather = [](double x, double y, double hours) {
            const double east = (x - 20e3 * hours) / 30e3, north = (y - 10e3) / 30e3;
            const double core = std::exp(-east * east - north * north);
            return weather_at_point{-50 * north * core, 50 * east * core, 101325 - 4000 * core};
        }};
    for (int record = 0; record < 10; ++record) files.hours.push_back(record * 0.05);
    return files;
}

// A second evaluation at one time would read no record, so each step's
// weather is evaluated ahead of the step, which then only repeats the cheap part.
void gridded_weather(benchmark::State& state) {
    make_cartesian_grid(
        500, 500, {.depth = [](double x, double) { return 10.0 - 12.0 * x / length; }, .cell_size = 50.0});
    omp_set_num_threads(int(state.range(0)));
    const temp_folder folder;
    folder.write("storm.txt", storm().single());
    flow_run model(60.0f);
    run.card_dir = folder.path().string() + "/";
    timing.omp_threads = int(state.range(0));
    flow.water_ponding = true;
    take_cards(wind_cards,
               "WIND_AND_PRESSURE_FILE storm.txt\nWIND_TIME_INCREMENT 180\n" + storm().grid_card());
    model.start([](double, double) { return 0.0; });
    model.step(2);

    double weather = 0.0, steps = 0.0;
    for (auto _ : state) {
        const double start = omp_get_wtime();
        timing.time_hrs = float(timing.time_sec_dp + timing.dt_dp) / 3600.0f;
        wind_eval();
        const double evaluated = omp_get_wtime();
        model.step();
        weather += evaluated - start;
        steps += omp_get_wtime() - evaluated;
    }
    state.counters["weather_ms"] = 1e3 * weather / double(state.iterations());
    state.counters["percent_added"] = 100.0 * weather / (steps - weather);
}
BENCHMARK(gridded_weather)
    ->ArgName("threads")
    ->Arg(1)
    ->Arg(8)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(6);

}  // namespace

BENCHMARK_MAIN();
