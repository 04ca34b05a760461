// Reading and measuring grids of a quarter of a million and of a million cells: the time must grow with the
// cells.
#include "grid/grid.h"

#include <benchmark/benchmark.h>

#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace {

using namespace kor;

void telescoping(benchmark::State& state) {
    const temp_folder folder;
    const int n = int(state.range(0));
    const std::string file = folder.write("grid.tel", telescoping_grid_text(n, n));
    for (auto _ : state) {
        grid_default();
        grid.grid_type = grid_telescoping;
        grid.tel_file = file;
        read_grid_tel();
        grid_metrics();
    }
    state.counters["cells"] = grid.ncells;
}

void mesh(benchmark::State& state) {
    const temp_folder folder;
    const int n = int(state.range(0));
    const std::string file = folder.write("grid.2dm", mesh_grid_text(n, n, on_the_map()));
    for (auto _ : state) {
        grid_default();
        grid.grid_type = grid_mesh;
        grid.grid_file = file;
        read_grid_2dm();
        grid_geometry();
    }
    state.counters["cells"] = grid.ncells;
}

BENCHMARK(telescoping)->Arg(433)->Arg(866)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(mesh)->Arg(409)->Arg(818)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
