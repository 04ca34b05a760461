// One steering cycle on 500 x 500 flow cells and as many wave cells, in its parts: the exchange both ways
// should take less than a tenth of the wave run between them. Also what every flow step pays for having
// waves.
#include "coupling/steering.h"

#include <benchmark/benchmark.h>
#include <omp.h>

#include <cmath>
#include <iostream>

#include "base/run_state.h"
#include "coupling/exchange.h"
#include "state/flow_state.h"
#include "support/flow_run.h"
#include "support/test_grids.h"
#include "support/wave_case.h"
#include "wave/wave.h"

namespace kor {
namespace {

constexpr int n = 500;

// A beach of 1:400 under waves of 2 m, with 20 frequencies and 35 directions. The wave grid is turned a
// little, so that no cell has its like on the other grid.
struct steered_beach {
    wave_case waves;
    flow_run flow_model{60.0f};

    steered_beach() {
        const auto depth = [](double x, double y) { return 12.0 - x / 400.0 + 0.5 * std::sin(y / 300.0); };
        make_cartesian_grid(n, n, {.depth = depth, .uniform = true});
        flow_model.start([](double, double) { return 0.0; });
        waves.place_grid("3 -20 0.5");
        waves.depths(n, n, 10.0, [&](int i, int j) { return depth(10.0 * i, 10.0 * j); });
        waves.write("case.std", "1 !iprp\n1 !izelb\n");
        const test_sea sea{
            .height = 2.0, .direction = 20.0, .frequencies = 20, .lowest = 0.08, .step = 0.002};
        waves.write("case.eng", sea.header() + sea.record("1 0 0 0.1 0"));

        run.card_dir = steer.wave_dir = waves.folder.file("");
        steer.wave_sim_file = "case.sim";
        steer.steer_run_mode = run_steered;
        steer.steering_interval = 3600.0f;
        roller.calc_roller = true;
        steer_first_wave_run();
    }
};

// The argument is the number of threads. The beach is made within the first call, and serves all.
void measure(benchmark::State& state, void (*part)()) {
    std::streambuf* const console = std::cout.rdbuf(nullptr);
    static steered_beach beach;
    omp_set_num_threads(int(state.range(0)));
    roller.calc_roller = flow.wave_mass_flux = false;
    for (auto _ : state) part();
    std::cout.rdbuf(console);
}

void wave_run(benchmark::State& state) {
    measure(state, [] {
        ++steer.wave_run_count;
        wave_main();
    });
}

void exchange_both_ways(benchmark::State& state) {
    measure(state, [] {
        setwave();
        getwave();
    });
}

// The roller starts from nothing, and writes its datasets.
void exchange_with_roller_and_mass_flux(benchmark::State& state) {
    measure(state, [] {
        roller.calc_roller = flow.wave_mass_flux = true;
        roller.roller_energy.fill(0.0f);
        setwave();
        getwave();
    });
}

void waves_of_a_flow_step(benchmark::State& state) {
    measure(state, [] {
        wave_eval();
        wave_wetdry();
    });
}

void threads(benchmark::internal::Benchmark* b) {
    b->ArgName("threads")->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK(waves_of_a_flow_step)->Apply(threads);
BENCHMARK(wave_run)->Apply(threads)->Iterations(1);
BENCHMARK(exchange_both_ways)->Apply(threads);
BENCHMARK(exchange_with_roller_and_mass_flux)->Apply(threads);

}  // namespace
}  // namespace kor

BENCHMARK_MAIN();
