// The two tables that interpolate between the flow grid and the wave grid, and their files. Every run builds
// the tables itself, since a file cannot tell whether a grid has moved since it was written.
#include <algorithm>
#include <array>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "coupling/exchange.h"
#include "grid/grid.h"
#include "io/framed_records.h"
#include "numerics/interpolation/source_search.h"
#include "state/steer_state.h"
#include "state/wave_state.h"

namespace kor {

namespace {

constexpr int flow2wave_file_kind = 7, wave2flow_file_kind = 6;

// What both files begin with; distance: of extrapolation, m.
framed_records file_header(int kind, float distance) {
    const std::array<int, 4> counts = {grid.ncells, grid.ncells_total, exchange.WNI, exchange.WNJ};
    framed_records records;
    records.add(&kind);
    records.add(&grid.grid_mod_number);
    records.add(counts.data(), 4);
    records.add(&distance);
    return records;
}

std::string distance_line(float distance) {
    return "   Extrapolation distance: " + free_form(distance) + " m";
}

// ---- Flow to wave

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
    framed_records records = file_header(flow2wave_file_kind, steer.flow_to_wave_extrap);
    records.add(&grid.nnodecells_max);
    const cell_array<int> places = grid_list_places();
    std::vector<int> sources;
    for (int i = 1; i <= x.WNI; ++i) {
        for (int j = 1; j <= x.WNJ; ++j) {
            sources.resize(std::max(x.f2w_idx(0, i, j), 1));
            for (int m = 0; m < int(sources.size()); ++m) sources[m] = places(x.f2w_idx(m + 1, i, j));
            records.add(&x.f2w_idx(0, i, j));
            records.add(sources.data(), int(sources.size()));
            records.add(&x.f2w_wts(1, i, j), int(sources.size()));
        }
    }
    records.update_file(x.coef_file_flwav, "Saving flow-to-wave interpolation coefficients");
}

// The table of a mesh gives a wave cell far beyond it one source without weight, which reads as a dry one:
// the sea around the mesh would become land. Such a cell is one outside the flow grid.
void mark_cells_beyond_mesh() {
    for_each_wave_cell([](int i, int j) {
        int& count = exchange.f2w_idx(0, i, j);
        if (count == 1 && exchange.f2w_wts(1, i, j) <= 1e-6f) count = 0;
    });
}

// The dummy cell that the table names there does not tell the two sides of a thin jetty apart.
void list_cells_at_walls() {
    exchange_state& x = exchange;
    const cell_outlines outlines(grid);
    const point_search centres(grid.x, grid.y, 1, grid.ncells);
    const local_frame wave_axes(x.wave_x0, x.wave_y0, x.wave_angle);
    const local_frame flow_axes(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    x.at_walls.clear();
    for (int j = 1; j <= x.WNJ; ++j) {
        for (int i = 1; i <= x.WNI; ++i) {
            if (x.f2w_idx(0, i, j) >= 0) continue;
            const plane_point on_map = wave_axes.to_map({x.wx(i), x.wy(j)});
            const int own = outlines.cell_at(on_map);
            double distance = 1e20;
            x.at_walls.push_back(
                {i, j, own > 0 ? own : centres.nearest(flow_axes.from_map(on_map), distance), own > 0});
        }
    }
}

// Beyond open boundaries the current along the march begins within the extrapolation distance, which counts
// along the march too. Beyond walls it stays: its end there would be a shear along the wall.
void find_current_shares() {
    constexpr double rounding = 0.001;  // m
    const exchange_state& x = exchange;
    const cell_outlines flow_cells(grid), open_cells(grid, cells_on_strings(grid, bnd.cellstrings));
    const local_frame frame(x.wave_x0, x.wave_y0, x.wave_angle), axes(0, 0, x.wave_angle);
    for_each_wave_cell([&](int i, int j) {
        const plane_point place = frame.to_map({x.wx(i), x.wy(j)});
        const plane_point way = open_cells.way_out_to(place);
        if (length(way) > length(flow_cells.way_out_to(place)) + rounding) return;
        const plane_point along = axes.from_map(way);
        wave.curr_u_share(i, j) = float(cos_taper(std::abs(along.x), steer.flow_to_wave_extrap));
        wave.curr_v_share(i, j) = float(cos_taper(std::abs(along.y), steer.flow_to_wave_extrap));
    });
}

// ---- Wave to flow

void build_wave2flow() {
    exchange_state& x = exchange;
    const float distance = steer.wave_to_flow_extrap;
    diag_print_message("Calculating wave-to-flow interpolation coefficients", distance_line(distance));
    const auto build = grid.ncells_mesh > 0 ? interp_coef_cart2poly : interp_coef_cart2tel;
    build(x, grid, distance, x.w2f_idx, x.w2f_wts);
}

void save_wave2flow() {
    framed_records records = file_header(wave2flow_file_kind, steer.wave_to_flow_extrap);
    for (const int c : grid_listed_cells()) {
        records.add(&exchange.w2f_idx(1, c), 2);
        records.add(&exchange.w2f_wts(1, c), 4);
    }
    records.update_file(exchange.coef_file_wavfl, "Saving wave-to-flow interpolation coefficients");
}

float largest(const array1<float>& widths) { return *std::max_element(widths.begin(), widths.end()); }

}  // namespace

void intpcoef_flow2wave() {
    if (steer.flow_to_wave_extrap_mode == distance_computed)
        steer.flow_to_wave_extrap = 2.0f * std::sqrt(grid.areap_mean);
    build_flow2wave();
    save_flow2wave();
    if (grid.ncells_mesh > 0)
        mark_cells_beyond_mesh();
    else
        list_cells_at_walls();
    find_current_shares();
}

void intpcoef_wave2flow() {
    if (steer.wave_to_flow_extrap_mode == distance_computed)
        steer.wave_to_flow_extrap = 2.0f * std::max(largest(exchange.wdx), largest(exchange.wdy));
    build_wave2flow();
    save_wave2flow();
}

}  // namespace kor
