// Reading what drives a boundary from large files: meshes and tidal databases of a quarter of a million and
// of a million nodes, a grid of the whole earth, and the snapshots of a parent simulation on such a mesh.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "boundary/lattice_mesh.h"
#include "boundary/nesting/nested_solution.h"
#include "boundary/tides/tidal_database.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/temp_folder.h"

namespace {

using namespace kor;

adcirc_mesh coast(int n) { return lattice_mesh(n, n, -80.0, 30.0, 10.0 / n); }

void mesh_file(benchmark::State& state) {
    const temp_folder folder;
    adcirc_write_grid(folder.file("coast.grd"), "coast", coast(int(state.range(0))));
    for (auto _ : state) benchmark::DoNotOptimize(adcirc_read_grid(folder.file("coast.grd")));
}

// 300 cells near the last nodes of that mesh
bnd_tdb_wsevel_rec boundary_in(const temp_folder& folder, const std::string& database) {
    grid.grid_proj = geographic_nad83();
    bnd_tdb_wsevel_rec boundary;
    boundary.db_name = database;
    boundary.db_path = folder.file("");
    boundary.db_proj = grid.grid_proj;
    boundary.ncells = 300;
    boundary.cell_x.alloc(boundary.ncells);
    boundary.cell_y.alloc(boundary.ncells, 39.9f);
    for (int j = 1; j <= boundary.ncells; ++j) boundary.cell_x(j) = -71.0f + 0.001f * float(j);
    return boundary;
}

void mesh_database(benchmark::State& state) {
    const int ncons = int(state.range(1));
    const temp_folder folder;
    const adcirc_mesh mesh = coast(int(state.range(0)));
    adcirc_write_grid(folder.file("ec2001.grd"), "coast", mesh);
    std::string text = std::to_string(ncons) + "\n", values;
    for (int c = 0; c < ncons; ++c) {
        text += "1.405189025e-4 1.0 0.0 M2\n";
        values += " 0.512345 123.4567";
    }
    text += std::to_string(mesh.x.extent()) + "\n";
    for (int n = 1; n <= mesh.x.extent(); ++n)
        text += std::to_string(n) + values + "\n" + values + "\n" + values + "\n";
    folder.write("ec2001.tdb", text);

    bnd_tdb_wsevel_rec boundary = boundary_in(folder, "EC2001");
    for (auto _ : state) bound_tidal_db_init(boundary);
}

// One constituent, at an eighth of a degree: four million nodes.
void lonlat_database(benchmark::State& state) {
    const temp_folder folder;
    std::string text = "0 360\n-90 90\n0.125 0.125\n2881 1441\n-9999 -9999\n", record;
    for (int i = 0; i < 30; ++i) record += " 123.45";
    for (int j = 0; j < 1441; ++j)
        for (int k = 0; k < 2 * 96 + 2; ++k) text += record + "\n";
    folder.write("M2_fes2004.asc", text);
    bnd_tdb_wse_rec boundary = boundary_in(folder, "FES2004");
    boundary.cons_req = {"M2"};
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());  // takes the extracts
    for (auto _ : state) bound_tidal_db_init(boundary);
    std::filesystem::current_path(before);
}

void snapshots(benchmark::State& state) {
    const temp_folder folder;
    const int nnodes = int(state.range(0) * state.range(0));
    std::string text = "sea\n4 " + std::to_string(nnodes) + " 3600.0 60 1\n";
    for (int hour = 0; hour < 4; ++hour) {
        text += std::to_string(3600 * hour) + " 1\n";
        for (int n = 1; n <= nnodes; ++n) text += std::to_string(n) + " 0.1234567\n";
    }
    bnd_parent_rec parent;
    parent.wse_sol_file = folder.write("fort.63", text);
    parent.npar = nnodes;
    parent.time_scale = 1.0 / 3600.0;
    parent.wse_times.alloc(3);
    parent.wse_buf.alloc(nnodes, 3);
    for (auto _ : state) {
        parent.wse_nread = 0;
        nest_read_wse(parent);
    }
}

BENCHMARK(mesh_file)->Arg(500)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(lonlat_database)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(mesh_database)->Args({500, 37})->Args({1000, 10})->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(snapshots)->Arg(500)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
