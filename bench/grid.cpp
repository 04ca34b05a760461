// Reading and measuring grids of a quarter of a million and of a million cells: the time must grow with the
// cells.
#include "grid/grid.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace {

using namespace kor;

// A run reads its grid once, into memory that it has never touched. Repetitions must do so too: the allocator
// would keep the arrays of a small grid for the next one, but not those of a large grid.
void time_reading(benchmark::State& state, void (*read)()) {
    for (auto _ : state) {
        state.PauseTiming();
        grid_default();
        malloc_trim(0);
        state.ResumeTiming();
        read();
    }
    state.counters["cells"] = grid.ncells;
}

void telescoping(benchmark::State& state) {
    const temp_folder folder;
    const int n = int(state.range(0));
    grid.tel_file = folder.write("grid.tel", telescoping_grid_text(n, n));
    time_reading(state, [] {
        grid.grid_type = grid_telescoping;
        read_grid_tel();
        grid_metrics();
    });
}

void mesh(benchmark::State& state) {
    const temp_folder folder;
    const int n = int(state.range(0));
    grid.grid_file = folder.write("grid.2dm", mesh_grid_text(n, n, on_the_map()));
    time_reading(state, [] {
        grid.grid_type = grid_mesh;
        read_grid_2dm();
        grid_geometry();
    });
}

BENCHMARK(telescoping)->Arg(433)->Arg(866)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(mesh)->Arg(409)->Arg(818)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

}  // namespace

BENCHMARK_MAIN();
