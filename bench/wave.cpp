// The wave march over a coast of 62,500 to 1,000,000 cells with 35 directions and 10 frequencies: without and
// with a current, with one and eight threads, and the other solver and sources on the smallest grid.
#include <benchmark/benchmark.h>
#include <omp.h>
#include <sys/resource.h>

#include <cmath>

#include "state/wave_state.h"
#include "support/wave_basin.h"
#include "wave/transform/transform.h"

namespace {

using namespace kor;

// Oblique, short-crested waves over banks, from 20 m of water to the surf zone; every column is solved.
void lay_coast(int ni, int nj, bool current) {
    const auto banks = [](int i, int j) { return std::sin(float(i) / 35) * std::sin(float(j) / 45); };
    const float speed = current ? 0.6f : 0.0f;
    lay_wave_basin(
        {.ni = ni,
         .nj = nj,
         .depth = [=](int i,
                      int j) { return (20 - 19.5f * float(i) / float(ni)) * (1 + 0.15f * banks(i, j)); },
         .u = [=](int i, int j) { return speed * banks(i + 55, j); },
         .v = [=](int i, int j) { return speed * (1 + 0.5f * banks(i, j + 70)); },
         .hs = 1.5f,
         .degrees = 15,
         .spreading = 4,
         .frequencies = {0.06f, 0.08f, 0.10f, 0.12f, 0.14f, 0.16f, 0.18f, 0.20f, 0.22f, 0.24f},
         .peak = 3});
    wave.akap = 1;
    wave.irs = 1;
    wave.bfric.fill(0.005f);
}

// The time for each cell, direction and frequency, and the most memory that the process has had so far.
void time_march(benchmark::State& state) {
    start_basin_march();
    for (auto _ : state) console_of([] { wave_transform(1); });
    const double unknowns = double(wave.ni) * wave.nj * wave.nd_calc * wave.nf_calc;
    state.counters["per_unknown"] =
        benchmark::Counter(unknowns, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak_MB"] = double(usage.ru_maxrss) / 1024;
}

void coast(benchmark::State& state) {
    lay_coast(int(state.range(0)), int(state.range(1)), state.range(2) == 1);
    omp_set_num_threads(int(state.range(3)));
    time_march(state);
}

void variants(benchmark::State& state) {
    lay_coast(250, 250, false);
    wave.isolv = int(state.range(0));
    if (state.range(1) > 0) set_basin_wind(float(state.range(1)), 20);
    wave.nonln = int(state.range(2));
    omp_set_num_threads(int(state.range(3)));
    time_march(state);
}

// A march uses up its start, so each case runs once.
#define ONCE Iterations(1)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kSecond)
// The number of columns sets the slope of the bed, and with it the sweeps that a system needs.
BENCHMARK(coast)
    ->ArgNames({"columns", "rows", "current", "threads"})
    ->Args({250, 250, 0, 1})
    ->Args({1000, 250, 0, 1})
    ->ArgsProduct({{1000}, {1000}, {0, 1}, {1, 8}})
    ->ONCE;
BENCHMARK(variants)
    ->ArgNames({"isolv", "wind", "nonln", "threads"})
    ->Args({1, 0, 0, 1})
    ->Args({0, 12, 0, 1})
    ->Args({0, 12, 1, 1})
    ->Args({0, 12, 1, 8})
    ->ONCE;

}  // namespace

BENCHMARK_MAIN();
