// The set-up of a run with waves: what it needs before it starts, and the coupling's arrays on the flow grid
// and on the wave grid.
#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "coupling/exchange.h"
#include "coupling/steering.h"
#include "numerics/interpolation/source_search.h"
#include "state/flow_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "state/wave_state.h"

namespace kor {

namespace {

void set_axis(const array1<float>& given_widths, int count, array1<float>& widths, array1<float>& centres) {
    widths.alloc(count);
    centres.alloc(count);
    double edge = 0.0;
    for (int i = 1; i <= count; ++i) {
        widths(i) = given_widths(i);
        centres(i) = float(edge + 0.5 * widths(i));
        edge += widths(i);
    }
}

// The wave grid's axes, and the fields that come from the wave model.
void steer_alloc_wave1() {
    exchange_state& x = exchange;
    set_axis(wave.dx_in, x.WNI, x.wdx, x.wx);
    set_axis(wave.dy_in, x.WNJ, x.wdy, x.wy);
    for (auto* field :
         {&x.wg_hgt, &x.wg_per, &x.wg_break, &x.wg_diss, &x.wg_strx, &x.wg_stry, &x.wg_unitx, &x.wg_unity})
        field->alloc(x.WNI, x.WNJ);
}

// The fields that go to it. Their table is made when it is read or built.
void steer_alloc_wave2() {
    exchange_state& x = exchange;
    for (auto* field : {&x.wg_depth_start, &x.wg_wse, &x.wg_u, &x.wg_v}) field->alloc(x.WNI, x.WNJ);
    x.handed.u.alloc(x.WNI, x.WNJ, no_value);
    for (auto* field : {&x.handed.v, &x.handed.du, &x.handed.dv}) field->alloc(x.WNI, x.WNJ);
    x.handed.has_turned.alloc(x.WNI, x.WNJ);
    x.flow_work1.alloc(grid.ncells_total);
    x.flow_work2.alloc(grid.ncells_total);
}

void keep_reference_bed() {
    exchange_state& x = exchange;
    x.wg_depth_bedref = x.wg_depth_start;
    x.wg_bed_cells.alloc_range(0, grid.nnodecells_max, 1, x.WNI, 1, x.WNJ);
    const cell_outlines flow_cells(grid);
    const std::vector<bool> is_open = cells_on_strings(grid, bnd.cellstrings);
    const local_frame frame(x.wave_x0, x.wave_y0, x.wave_angle);
    for_each_wave_cell([&](int i, int j) {
        const auto [cells, outside] = flow_cells.nearest_cells(frame.to_map({x.wx(i), x.wy(j)}));
        if (outside && std::none_of(cells.begin(), cells.end(), [&](int c) { return is_open[c]; })) return;
        const int count = std::min(int(cells.size()), grid.nnodecells_max);
        x.wg_bed_cells(0, i, j) = outside ? -count : count;
        std::copy_n(cells.begin(), count, &x.wg_bed_cells(1, i, j));
    });
}

// Against the mean of the wave cells in it.
void compare_beds() {
    exchange_state& x = exchange;
    cell_array<float> sum(grid.ncells_total), weight(grid.ncells_total);
    for (int j = 1; j <= x.WNJ; ++j) {
        for (int i = 1; i <= x.WNI; ++i) {
            const int count = x.wg_bed_cells(0, i, j);
            for (int k = 1; k <= count; ++k) {
                sum(x.wg_bed_cells(k, i, j)) += x.wg_depth_bedref(i, j) / float(count);
                weight(x.wg_bed_cells(k, i, j)) += 1.0f / float(count);
            }
        }
    }
    x.bed_offset.alloc(grid.ncells_total);
    for (int c = 1; c <= grid.ncells; ++c)
        if (weight(c) > 0.0f) x.bed_offset(c) = -sed.zb0(c) - sum(c) / weight(c);
}

void set_spacings(const array1<float>& centres, const array1<float>& widths, array1<float>& span,
                  array1<float>& to_next) {
    const int n = centres.extent();
    span = widths;  // stays for a single column or row
    to_next = widths;
    for (int i = 1; n > 1 && i <= n; ++i) {
        const int next = std::min(i + 1, n);
        span(i) = centres(next) - centres(std::max(i - 1, 1));
        to_next(i) = centres(next) - centres(next - 1);
    }
}

float median(std::vector<float> values) {
    const auto middle = values.begin() + std::ptrdiff_t(values.size() / 2);
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

// By how much the wet flow cells on the wave grid lie deeper than the depth file there, m
struct two_beds {
    struct range {
        float least = std::numeric_limits<float>::infinity(), most = -least;
    };
    std::vector<float> depths;  // of the flow cells' water
    std::vector<float> differences;
    std::map<std::pair<int, int>, range> squares;  // the same, between the centres of four wave cells each

    // What remains after a shift of the level. One wave cell may hold a marsh and its creeks, so a square
    // counts only if the shift lies beyond all its differences.
    float misfit(float shift) const {
        std::vector<float> rest;
        for (const auto& [corner, found] : squares)
            rest.push_back(std::abs(shift - std::clamp(shift, found.least, found.most)));
        return median(std::move(rest));
    }
};
two_beds beds_of_both_grids() {
    const exchange_state& x = exchange;
    cell_array<float> depth(grid.ncells_total);
    steer_scal_wave2flow(x.wg_depth_start, depth);
    two_beds beds;
    for (int c = 1; c <= grid.ncells; ++c) {
        if (x.w2f_idx(1, c) <= 0 || flow.iwet(c) != 1) continue;
        const float difference = -grid.zb(c) - depth(c);
        beds.depths.push_back(flow.h(c));
        beds.differences.push_back(difference);
        two_beds::range& square = beds.squares[{x.w2f_idx(1, c), x.w2f_idx(2, c)}];
        square = {std::min(square.least, difference), std::max(square.most, difference)};
    }
    return beds;
}

void warn_of_place(const std::string& consequence) {
    const exchange_state& x = exchange;
    diag_print_warning(consequence,
                       "  Origin: " + fixed(x.wave_x0, 12, 2) + " " + fixed(x.wave_y0, 12, 2) + " m",
                       "  Angle:  " + fixed(x.wave_angle, 12, 2) + " deg",
                       "  Check the first line of " + steer.wave_dir + steer.wave_sim_file);
}

}  // namespace

void check_wave_input() {
    const std::string sim_file = steer.wave_dir + steer.wave_sim_file;
    if (steer.steer_run_mode == run_steered && !file_exists(sim_file))
        diag_print_error("Could not find wave simulation file: ", "  " + sim_file);
    if (steer.steer_run_mode == run_wave_datasets && grid.grid_type == grid_mesh)
        diag_print_error("Wave datasets cannot be used on a mesh: ", "  " + grid.grid_file,
                         "  They are read from the grid's data file, and a mesh file holds none",
                         "  Steer the wave model instead (card KOR-WAVE_SIM_FILE)");
    if (roller.calc_roller && steer.steer_run_mode != run_steered) {
        diag_print_warning("CALC_ROLLER has no effect: ",
                           "  The roller needs a run that steers the wave model (card KOR-WAVE_SIM_FILE)");
        roller.calc_roller = false;
    }
}

void steer_alloc() {
    const int n = grid.ncells_total;
    exchange = {};
    exchange.w2f_idx.alloc(2, n);  // no cell has waves from a wave grid yet
    exchange.w2f_wts.alloc(4, n);
    wave_forcing_state& w = wave_forcing;
    for (interpolated_waves* waves : {static_cast<interpolated_waves*>(&w), &w.prev, &w.next}) {
        for (auto field : interpolated_fields) (waves->*field).alloc(n);
        waves->Wper.fill(1.0f);
    }
    for (auto* field : {&w.Wang, &w.Worb, &w.Worbrep, &w.rol_energy}) field->alloc(n);
    w.Wlen.alloc(n, 1.0f);
    w.wave_wet_hist.alloc(n, 1.0f);  // before the first step the flow's wet flags alone decide
}

void steer_init() {
    exchange_state& x = exchange;
    x.coef_file_wavfl = steer.wave_dir + "Intpcoef_wavfl.bin";
    x.coef_file_flwav = run.card_dir + "Intpcoef_flwav.bin";
    x.WNI = wave.ni;
    x.WNJ = wave.nj;
    x.wave_x0 = wave.wave_origin_x;
    x.wave_y0 = wave.wave_origin_y;
    x.wave_angle = wave.wave_grid_angle;
    steer_alloc_wave1();
    steer_alloc_wave2();
    for_each_wave_cell([&](int i, int j) { x.wg_depth_start(i, j) = wave.depth_base(i, j); });
    x.wg_depth = x.wg_depth_start;

    if (steer.flow_to_wave_depth < 0) steer.flow_to_wave_depth = bed_of_flow;
    if (!sed.bed_may_differ_from_grid()) steer.flow_to_wave_depth = bed_of_wave_grid;
    if (steer.flow_to_wave_depth == bed_of_wave_grid) return;
    keep_reference_bed();
    compare_beds();
}

// A wrong origin or angle may leave a corner of the two grids together.
void check_wave_grid_place() {
    constexpr double too_little = 0.1;  // of the flow grid; on estuaries and rivers the rest may well be calm
    const exchange_state& x = exchange;
    double area = 0.0, covered = 0.0;
    for (int c = 1; c <= grid.ncells; ++c) {
        area += grid.areap(c);
        if (x.w2f_idx(1, c) > 0) covered += grid.areap(c);
    }
    if (covered >= too_little * area) return;
    const std::string share = "only " + free_form(float(std::round(1000.0 * covered / area) / 10.0)) + " %";
    warn_of_place(covered > 0.0 ? "The wave grid covers " + share + " of the flow grid: the rest has no waves"
                                : "The wave grid covers no cell of the flow grid");
}

// Two datums shift all cells alike; the beds of two places differ more than that.
void check_wave_grid_bed() {
    constexpr float negligible = 0.1f, of_two_surveys = 0.5f;  // m
    constexpr float of_other_place = 0.25f;                    // of the depth
    const two_beds beds = beds_of_both_grids();
    if (beds.differences.empty()) return;
    const float shift = median(beds.differences), misfit = beds.misfit(shift);
    if (misfit > std::max(of_two_surveys, of_other_place * median(beds.depths)))
        return warn_of_place(
            "The depth file and the flow grid have different beds: is the wave grid in place?");
    if (std::min(std::abs(shift), beds.misfit(0.0f)) < std::max(negligible, misfit)) return;
    diag_print_warning("The flow grid and the wave model's depth file do not agree: ",
                       "  The flow grid lies " + fixed(std::abs(shift), 5, 2) + " m " +
                           (shift > 0.0f ? "deeper" : "higher") + " (median of its wet cells)",
                       "  Both must count their depths from the same level");
}

void roller_grid_init() {
    exchange_state& x = exchange;
    set_spacings(x.wx, x.wdx, x.wdxc, x.wdxp);
    set_spacings(x.wy, x.wdy, x.wdyc, x.wdyp);
    if (!roller.calc_roller) {
        roller.roller_mass_flux = false;
        return;
    }
    for (auto* field : {&roller.roller_energy, &roller.roller_diss, &roller.roller_strx, &roller.roller_stry})
        field->alloc(x.WNI, x.WNJ);
}

void steer_dealloc() {
    for (auto* axis : {&exchange.wx, &exchange.wy, &exchange.wdx, &exchange.wdy}) axis->release();
}

}  // namespace kor
