// The two tables that interpolate between the flow grid and the wave grid, and the files that keep them from
// run to run. A file is used only when its header fits this run and every entry names cells that exist;
// otherwise the table is built and saved afresh.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "coupling/exchange.h"
#include "io/framed_records.h"
#include "state/steer_state.h"

namespace kor {

namespace {

// ---- What both files begin with

struct cache_header {
    int kind;
    float distance, tolerance;  // of extrapolation, and by how much a file's may differ, m
    int grid_mod_number = grid.grid_mod_number;
    std::array<int, 4> counts = {grid.ncells, grid.ncells_total, exchange.WNI, exchange.WNJ};

    void write(framed_record_writer& file) const {
        file.write(&kind);
        file.write(&grid_mod_number);
        file.write(counts.data(), 4);
        file.write(&distance);
    }
    bool begins(framed_record_reader& file) const {
        cache_header found = *this;
        return file.read(&found.kind) && file.read(&found.grid_mod_number) &&
               file.read(found.counts.data(), 4) && file.read(&found.distance) && found.kind == kind &&
               found.grid_mod_number == grid_mod_number && found.counts == counts &&
               std::abs(found.distance - distance) < tolerance;
    }
};

cache_header flow2wave_header() { return {7, steer.flow_to_wave_extrap, 0.001f}; }
cache_header wave2flow_header() { return {6, steer.wave_to_flow_extrap, 0.0001f}; }

bool all_finite(std::span<const float> weights) {
    return std::all_of(weights.begin(), weights.end(), [](float w) { return std::isfinite(w); });
}

std::string distance_line(float distance) {
    return "   Extrapolation distance: " + free_form(distance) + " m";
}

// ---- Flow to wave

bool read_sources(framed_record_reader& file, int i, int j) {
    int& count = exchange.f2w_idx(0, i, j);
    if (!file.read(&count) || count < -1 || count > grid.nnodecells_max) return false;
    const int stored = std::max(count, 1), lowest = count == -1 ? 0 : 1;
    int* cells = &exchange.f2w_idx(1, i, j);
    return file.read(cells, stored) && file.read(&exchange.f2w_wts(1, i, j), stored) &&
           std::all_of(cells, cells + stored, [&](int c) { return c >= lowest && c <= grid.ncells_total; });
}

bool read_flow2wave_cache() {
    exchange_state& x = exchange;
    framed_record_reader file(x.coef_file_flwav);
    int width = 0;
    if (!flow2wave_header().begins(file) || !file.read(&width) || width != grid.nnodecells_max) return false;
    diag_print_message(" ", "Reading flow-to-wave interpolation coefficients", " ");
    x.f2w_idx.alloc_range(0, width, 1, x.WNI, 1, x.WNJ);
    x.f2w_wts.alloc(width, x.WNI, x.WNJ);
    for (int i = 1; i <= x.WNI; ++i)
        for (int j = 1; j <= x.WNJ; ++j)
            if (!read_sources(file, i, j)) return false;
    return all_finite(x.f2w_wts);
}

void build_flow2wave() {
    exchange_state& x = exchange;
    const float distance = steer.flow_to_wave_extrap;
    diag_print_message(" ", "Calculating flow-to-wave interpolation coefficients", distance_line(distance));
    if (grid.ncells_mesh > 0)
        interp_coef_poly2cart(grid, x, distance, x.f2w_idx, x.f2w_wts);
    else
        interp_coef_tel2cart(grid, bnd.cellstrings, x, distance, x.f2w_idx, x.f2w_wts);
}

void save_flow2wave() {
    const exchange_state& x = exchange;
    diag_print_message(" ", "Saving flow-to-wave interpolation coefficients", " ");
    framed_record_writer file(x.coef_file_flwav);
    flow2wave_header().write(file);
    file.write(&grid.nnodecells_max);
    for (int i = 1; i <= x.WNI; ++i) {
        for (int j = 1; j <= x.WNJ; ++j) {
            const int stored = std::max(x.f2w_idx(0, i, j), 1);
            file.write(&x.f2w_idx(0, i, j));
            file.write(&x.f2w_idx(1, i, j), stored);
            file.write(&x.f2w_wts(1, i, j), stored);
        }
    }
    file.close();
}

// The table of a mesh gives a wave cell far beyond it one source without weight, which reads as a dry one:
// the sea around the mesh would become land. Such a cell is one outside the flow grid.
void mark_cells_beyond_mesh() {
    for_each_wave_cell([](int i, int j) {
        int& count = exchange.f2w_idx(0, i, j);
        if (count == 1 && exchange.f2w_wts(1, i, j) <= 1e-6f) count = 0;
    });
}

// ---- Wave to flow

// Both numbers are negated for a flow cell outside the wave grid.
bool is_wave_cell(int i, int j) {
    const int ni = exchange.WNI, nj = exchange.WNJ;
    return (i >= 1 && i <= ni && j >= 1 && j <= nj) || (i <= -1 && i >= -ni && j <= -1 && j >= -nj);
}

bool read_wave2flow_cache() {
    exchange_state& x = exchange;
    framed_record_reader file(x.coef_file_wavfl);
    if (!wave2flow_header().begins(file)) return false;
    diag_print_message(" ", "Reading wave-to-flow interpolation coefficients", " ");
    for (int c = 1; c <= grid.ncells_total; ++c) {
        if (!file.read(&x.w2f_idx(1, c), 2) || !file.read(&x.w2f_wts(1, c), 4)) return false;
        if (!is_wave_cell(x.w2f_idx(1, c), x.w2f_idx(2, c))) return false;
    }
    return all_finite(x.w2f_wts);
}

void build_wave2flow() {
    exchange_state& x = exchange;
    const float distance = steer.wave_to_flow_extrap;
    diag_print_message("Calculating wave-to-flow interpolation coefficients", distance_line(distance));
    const auto build = grid.ncells_mesh > 0 ? interp_coef_cart2poly : interp_coef_cart2tel;
    build(x, grid, distance, x.w2f_idx, x.w2f_wts);
}

void save_wave2flow() {
    diag_print_message(" ", "Saving wave-to-flow interpolation coefficients", " ");
    framed_record_writer file(exchange.coef_file_wavfl);
    wave2flow_header().write(file);
    for (int c = 1; c <= grid.ncells_total; ++c) {
        file.write(&exchange.w2f_idx(1, c), 2);
        file.write(&exchange.w2f_wts(1, c), 4);
    }
    file.close();
}

float largest(const array1<float>& widths) { return *std::max_element(widths.begin(), widths.end()); }

}  // namespace

void intpcoef_flow2wave() {
    if (steer.flow_to_wave_extrap_mode == distance_computed)
        steer.flow_to_wave_extrap = 2.0f * std::sqrt(grid.areap_mean);
    if (!read_flow2wave_cache()) {
        file_delete(exchange.coef_file_flwav);
        build_flow2wave();
        save_flow2wave();
    }
    if (grid.ncells_mesh > 0) mark_cells_beyond_mesh();
}

void intpcoef_wave2flow() {
    if (steer.wave_to_flow_extrap_mode == distance_computed)
        steer.wave_to_flow_extrap = 2.0f * std::max(largest(exchange.wdx), largest(exchange.wdy));
    if (read_wave2flow_cache()) return;
    file_delete(exchange.coef_file_wavfl);
    build_wave2flow();
    save_wave2flow();
}

}  // namespace kor
