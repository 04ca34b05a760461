// The linear solvers on square Cartesian grids of 250,000 and 1,000,000 cells.
//
// "copy" moves one vector to another and is what the kernels are measured against; "copy_matrix" moves about
// as many bytes as the product with the matrix. The other cases stand for the work of one implicit equation:
// the factorisation, one application of the factors, and a whole pressure correction: by GMRES with its
// factors at hand, and by the two solvers whose sweeps keep the order of the cells.
#include <benchmark/benchmark.h>
#include <omp.h>

#include <cmath>
#include <vector>

#include "solvers/compressed_rows.h"
#include "solvers/incomplete_lu.h"
#include "solvers/linear_solvers.h"
#include "solvers/matrix_product.h"
#include "solvers/solver_def.h"
#include "solvers/vector_kernels.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/test_grids.h"

namespace {

using namespace kor;

face_array<float> acoef;
cell_array<float> su, sp, res, phi, ap;

void prepare(int side) {
    static int prepared = 0;
    if (prepared != side) {
        omp_set_num_threads(8);
        make_cartesian_grid(side, side, {.uniform = true});
        prepared = side;
    }
    const int total = grid.ncells_total;
    flow.iwet.alloc(total, 1);
    acoef.alloc(4, total);
    for (auto* field : {&su, &sp, &res, &phi, &ap}) field->alloc(total);
    for (int i = 1; i <= grid.ncells; ++i) {
        su(i) = std::sin(0.001f * grid.x(i)) * std::cos(0.0007f * grid.y(i));
        ap(i) = 0.05f;
        for (int k = 1; k <= 4; ++k) {
            const int neighbour = grid.cell2cell(k, i);
            acoef(k, i) =
                neighbour > grid.ncells ? 0.0f : 1.0f + 0.3f * std::sin(1e-5f * float(i + neighbour));
            ap(i) += acoef(k, i);
        }
        sp(i) = -0.05f;
    }
}

void prepare(const benchmark::State& state, int solver_index = solver_gmres) {
    prepare(int(state.range(0)));
    omp_set_num_threads(int(state.range(1)));
    solver_names();
    solver.solver_index = solver_index;
    solver_init();
    solver_alloc();
}

void count_bytes(benchmark::State& state, int vectors) {
    state.SetBytesProcessed(state.iterations() * 4 * vectors * grid.ncells);
}

void copy_vectors(benchmark::State& state, int vectors) {
    prepare(state);
    const int n = vectors * grid.ncells;
    const std::vector<float> from(n, 1.0f);
    std::vector<float> to(n);
    for (auto _ : state) {
#pragma omp parallel for simd schedule(static)
        for (int i = 0; i < n; ++i) to[i] = from[i];
        benchmark::ClobberMemory();
    }
    count_bytes(state, 2 * vectors);
}
void copy(benchmark::State& state) { copy_vectors(state, 1); }
void copy_matrix(benchmark::State& state) { copy_vectors(state, 4); }

void dot_product(benchmark::State& state) {
    prepare(state);
    for (auto _ : state) benchmark::DoNotOptimize(adbk(grid.ncells, su.data(), phi.data()));
    count_bytes(state, 2);
}

void squares(benchmark::State& state) {
    prepare(state);
    for (auto _ : state) benchmark::DoNotOptimize(adak(grid.ncells, su.data()));
    count_bytes(state, 1);
}

void scaled_update(benchmark::State& state) {
    prepare(state);
    for (auto _ : state) aesmbpak(grid.ncells, 0.5f, su.data(), phi.data());
    count_bytes(state, 3);
}

void product_by_element(benchmark::State& state) {
    prepare(state);
    for (auto _ : state) ceambk(grid.ncells, su.data(), ap.data(), phi.data());
    count_bytes(state, 3);
}

void product(benchmark::State& state) {
    prepare(state);
    for (auto _ : state) matrix_product(acoef, ap, su, phi.data());
    count_bytes(state, 7);
}

void factorisation(benchmark::State& state) {
    prepare(state);
    coef2csr(acoef, ap);
    for (int warm = 0; warm < 3; ++warm) ilutp(grid.ncells);
    for (auto _ : state) ilutp(grid.ncells);
}

void triangular_solves(benchmark::State& state) {
    prepare(state);
    coef2csr(acoef, ap);
    ilutp(grid.ncells);
    for (int warm = 0; warm < 3; ++warm) ilu_solve(grid.ncells, su.data(), phi.data());
    for (auto _ : state) ilu_solve(grid.ncells, su.data(), phi.data());
}

void pressure_correction(benchmark::State& state, int solver_index) {
    prepare(state, solver_index);
    for (int warm = 0; warm < 3; ++warm) {
        phi.fill(0.0f);
        solve(acoef, su, sp, res, phi, eq_pressure);
    }
    for (auto _ : state) {
        state.PauseTiming();
        phi.fill(0.0f);
        state.ResumeTiming();
        solve(acoef, su, sp, res, phi, eq_pressure);
    }
}

void sizes(benchmark::internal::Benchmark* bench) {
    bench->ArgNames({"side", "threads"})->Unit(benchmark::kMillisecond)->UseRealTime();
    for (const int side : {500, 1000})
        for (const int threads : {1, 8}) bench->Args({side, threads});
}

BENCHMARK(copy)->Apply(sizes);
BENCHMARK(dot_product)->Apply(sizes);
BENCHMARK(squares)->Apply(sizes);
BENCHMARK(scaled_update)->Apply(sizes);
BENCHMARK(product_by_element)->Apply(sizes);
BENCHMARK(copy_matrix)->Apply(sizes);
BENCHMARK(product)->Apply(sizes);
BENCHMARK(factorisation)->Apply(sizes);
BENCHMARK(triangular_solves)->Apply(sizes);
BENCHMARK_CAPTURE(pressure_correction, gmres, solver_gmres)->Apply(sizes);
BENCHMARK_CAPTURE(pressure_correction, sip, solver_sip)->Apply(sizes);
BENCHMARK_CAPTURE(pressure_correction, iccg, solver_iccg)->Apply(sizes);

}  // namespace

BENCHMARK_MAIN();
