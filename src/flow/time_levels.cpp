// The time levels. At the end of a step the new level becomes the previous one, and that the one before it; a
// step that failed goes back to the previous level.
#include <omp.h>

#include <algorithm>
#include <cmath>

#include "flow/flow.h"
#include "flow/flow_step.h"
#include "state/grid_def.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// A thread's share of the cells, the same in every copy.
struct cell_share {
    int first, last;

    explicit cell_share(int ncells) {
        const long long threads = omp_get_num_threads(), thread = omp_get_thread_num();
        first = int(ncells * thread / threads) + 1;
        last = int(ncells * (thread + 1) / threads);
    }

    template <class T>
    void copy(const cell_array<T>& from, cell_array<T>& to) const {
        if (first <= last) std::copy_n(&from(first), last - first + 1, &to(first));
    }
    void clear(cell_array<float>& field) const {
        if (first <= last) std::fill_n(&field(first), last - first + 1, 0.0f);
    }
    void copy_faces(const face_array<float>& from, face_array<float>& to) const {
        if (first <= last) std::copy_n(&from(1, first), (last - first + 1) * from.extent(), &to(1, first));
    }
    // (i, class) or (i, layer)
    void copy_columns(const array2<float>& from, array2<float>& to) const {
        if (first > last) return;
        for (int c = 1; c <= from.extent(2); ++c)
            std::copy_n(&from(first, c), last - first + 1, &to(first, c));
    }
};

// The previous level moves on by changing places; the copies then overwrite what was the oldest level.
void move_previous_levels() {
    flow.u2.swap(flow.u1);
    flow.v2.swap(flow.v1);
    flow.h2.swap(flow.h1);
    flow.p2.swap(flow.p1);
    if (sed.calc_sedtrans) {
        sed.Ctk2.swap(sed.Ctk1);
        sed.btk2.swap(sed.btk1);
    }
    if (salinity.calc_salinity) salinity.sal2.swap(salinity.sal1);
}

}  // namespace

void flow_update() {
    timing.dt_prev = timing.dt;
    if (three_level()) move_previous_levels();

#pragma omp parallel
    {
        const cell_share cells(grid.ncells_total);
        cells.copy(flow.iwet, flow.iwet1);
        cells.copy_faces(flow.flux, flow.flux1);
        cells.copy(flow.u, flow.u1);
        cells.copy(flow.v, flow.v1);
        cells.copy(flow.p, flow.p1);
        cells.copy(flow.h, flow.h1);
        // The pressure correction starts every step from zero.
        if (timing.solution_scheme == scheme_implicit) {
            cells.clear(flow.pp);
            cells.clear(flow.dppx);
            cells.clear(flow.dppy);
        }
        if (sed.calc_sedtrans) {
            cells.copy(grid.zb, sed.zb1);
            cells.copy_columns(sed.Ctk, sed.Ctk1);
            cells.copy_columns(sed.btk, sed.btk1);
            if (!sed.single_grain_size) {
                for (int k = 1; k <= sed.pbk1.extent(2); ++k)
                    for (int i = cells.first; i <= cells.last; ++i) sed.pbk1(i, k) = sed.pbk(i, k, 1);
                cells.copy_columns(sed.db, sed.db1);
            }
        }
        if (salinity.calc_salinity) cells.copy(salinity.sal, salinity.sal1);
    }
}

void restore_previous_level() {
#pragma omp parallel
    {
        const cell_share cells(grid.ncells_total);
        cells.copy(flow.iwet1, flow.iwet);
        cells.copy_faces(flow.flux1, flow.flux);
        cells.copy(flow.u1, flow.u);
        cells.copy(flow.v1, flow.v);
        cells.copy(flow.p1, flow.p);
        cells.copy(flow.h1, flow.h);
        for (cell_array<float>* correction : {&flow.pp, &flow.dppx, &flow.dppy}) cells.clear(*correction);
        if (sed.calc_sedtrans) {
            cells.copy(sed.zb1, grid.zb);
            cells.copy_columns(sed.Ctk1, sed.Ctk);
            cells.copy_columns(sed.btk1, sed.btk);
            if (!sed.single_grain_size) {
                for (int k = 1; k <= sed.pbk1.extent(2); ++k)
                    for (int i = cells.first; i <= cells.last; ++i) sed.pbk(i, k, 1) = sed.pbk1(i, k);
                cells.copy_columns(sed.db1, sed.db);
            }
        }
        if (salinity.calc_salinity) cells.copy(salinity.sal1, salinity.sal);
    }
}

void flow_make_1d() {
    if (timing.make_flow_1d != 1) return;
    for (int i = 1; i <= grid.grid_ni; ++i) {
        // The active cells with column number i; positions without one do not count.
        const auto each_cell = [i](auto&& visit) {
            for (int j = 1; j <= grid.grid_nj; ++j)
                if (const int cell = grid.full2active(i + (j - 1) * grid.grid_ni); cell > 0) visit(cell);
        };
        int n = 0;
        float u = 0, v = 0, p = 0;
        each_cell([&](int cell) {
            ++n;
            u += flow.u(cell);
            v += flow.v(cell);
            p += flow.p(cell);
        });
        if (n == 0) continue;
        u /= float(n), v /= float(n), p /= float(n);
        each_cell([&](int cell) {
            flow.u(cell) = u;
            flow.v(cell) = v;
            flow.p(cell) = p;
            flow.uv(cell) = std::sqrt(u * u + v * v);
        });
    }
}

}  // namespace kor
