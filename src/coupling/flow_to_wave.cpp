// Before a wave run: the flow's bed, water level and current go onto the wave grid, each by its steering
// method, and from there into the wave model. Cells that the flow has left dry are land for that run.
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/vector_field.h"
#include "boundary/boundary_faces.h"
#include "coupling/exchange.h"
#include "state/flow_state.h"
#include "state/overfalls.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wave_state.h"
#include "state/written_cells.h"
#include "structures/structures.h"

namespace kor {

namespace {

constexpr float dry_cell_depth = 1e-5f;  // m
constexpr float never_wet = 0.001f;      // a cell whose wet fraction is lower is dry
constexpr float wholly_wet = 0.95f;      // only one whose wet fraction is higher takes the flow's bed

template <class Value>
void fill_flow_field(cell_array<float>& field, Value value) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells_total; ++i) field(i) = value(i);
}

bool is_beyond_flow_grid(int i, int j) { return exchange.wg_bed_cells(0, i, j) <= 0; }

// Of the flow cells at a wave cell that count; no_value without any.
template <class Counts>
float mean_at(int i, int j, const cell_array<float>& flow_field, Counts counts) {
    const array3<int>& cells = exchange.wg_bed_cells;
    float sum = 0.0f;
    int n = 0;
    for (int k = 1; k <= std::abs(cells(0, i, j)); ++k) {
        if (!counts(cells(k, i, j))) continue;
        sum += flow_field(cells(k, i, j));
        ++n;
    }
    return n > 0 ? sum / float(n) : no_value;
}

bool is_any(int) { return true; }
bool is_wet(int c) { return flow.iwet(c) == 1; }

// It stands above the still water, so that a dike is land under a surge too. The still water lies at the
// datum, unless the flow's level is too far from it for any tide or surge, as on a lake.
bool is_own_land(int i, int j) {
    constexpr float highest_surge = 20.0f;  // m
    const float pressure = mean_at(i, j, flow.p, is_wet);
    const float level = pressure == no_value ? 0.0f : pressure * gravinv;
    const float still_water = std::abs(level) > highest_surge ? level : 0.0f;
    return exchange.wg_depth_bedref(i, j) + still_water < flow.drying_depth;
}

// Beyond the flow grid and beside its edges nothing is interpolated: the flow cells there give their change
// as it is. So do dry ones.
float find_rise(int i, int j, const cell_array<float>& rise, float interpolated) {
    if (exchange.wg_bed_cells(0, i, j) == 0) return 0.0f;
    const float of_wet = mean_at(i, j, rise, is_wet);
    if (is_beyond_flow_grid(i, j) || of_wet == no_value) return mean_at(i, j, rise, is_any);
    return interpolated == no_value ? of_wet : interpolated;
}

void add_bed_change() {
    exchange_state& x = exchange;
    array2<float> rise(x.WNI, x.WNJ, no_value);
    fill_flow_field(x.flow_work1, [](int i) { return grid.zb(i) - sed.zb0(i); });
    steer_scal_flow2wave(x.flow_work1, rise, beyond_unchanged);
    for_each_wave_cell([&](int i, int j) {
        x.wg_depth_start(i, j) = x.wg_depth_bedref(i, j) - find_rise(i, j, x.flow_work1, rise(i, j));
    });
}

bool lies_among_wet_cells(int i, int j) {
    const exchange_state& x = exchange;
    float share = 0.0f;
    for (int k = 1; k <= x.f2w_idx(0, i, j); ++k)
        if (is_wet(x.f2w_idx(k, i, j))) share += x.f2w_wts(k, i, j);
    return share > 0.999f;
}

// On the wave grid, from the depth that choose(own, other) prefers among each flow cell and its neighbours.
// On a mesh these are all that share a node: beside a raised one, all across the faces may be half land.
template <class Choose>
array2<float> flow_depth(Choose choose) {
    exchange_state& x = exchange;
    fill_flow_field(x.flow_work1, [=](int c) {
        float depth = -grid.zb(c);
        for (int k = 1; k <= grid.ncface(c); ++k)
            if (const int n = grid.cell2cell(k, c); n > 0) depth = choose(depth, -grid.zb(n));
        if (grid.grid_type != grid_mesh) return depth;
        for (int k = 1; k <= grid.next_stencil(c); ++k)
            depth = choose(depth, -grid.zb(grid.ext_stencil(k, c)));
        return depth;
    });
    array2<float> depth(x.WNI, x.WNJ);
    steer_scal_flow2wave(x.flow_work1, depth, beyond_unchanged);
    return depth;
}

// Between wet cells the flow tells how deep it is, but not what lies between their centres: the edge of a
// reef, or that of a groyne in an element of a mesh that is half land. The depth file's bed, moved with the
// flow's, counts there within the range of the flow cells around; the further it leaves that, the more does
// the flow's. At the water's edge, beside walls and beyond the flow grid the depth file's always counts. But
// a dry cell keeps its own height, lest a breakwater of one cell sink into the water beside it: the depth
// file only gives the slope within the cell. Land of the depth file is never touched: weirs, mounds and what
// the flow grid leaves out have no top in the flow's bed.
void take_flow_bed() {
    exchange_state& x = exchange;
    const array2<float> own = flow_depth([](float a, float) { return a; }),
                        least = flow_depth([](float a, float b) { return std::min(a, b); }),
                        greatest = flow_depth([](float a, float b) { return std::max(a, b); });
    for_each_wave_cell([&](int i, int j) {
        if (is_own_land(i, j) || is_beyond_flow_grid(i, j)) return;
        float& depth = x.wg_depth_start(i, j);
        if (mean_at(i, j, x.bed_offset, is_wet) == no_value)
            depth += mean_at(i, j, x.bed_offset, is_any);
        else if (!lies_among_wet_cells(i, j))
            return;
        else if (depth > greatest(i, j))
            depth = std::max(2 * greatest(i, j) - depth, own(i, j));
        else if (depth < least(i, j))
            depth = std::min(2 * least(i, j) - depth, own(i, j));
    });
}

void find_still_water_depth() {
    if (steer.flow_to_wave_depth == bed_of_wave_grid) return;
    add_bed_change();
    if (steer.flow_to_wave_depth == bed_of_flow) take_flow_bed();
}

// Calls f(i) for the wet cells whose water follows the level of a boundary. That behind a gate or weir has
// one of its own, and so has a lagoon behind a reef that has only a film left, or over which it falls free.
// The film itself follows: the next flood runs over it.
template <class F>
void for_each_cell_under_tide(const bnd_level& boundary, F f) {
    cell_array<char> reached(grid.ncells_total);
    std::vector<int> front;
    const auto reach = [&](int i, bool from_water) {
        if (flow.iwet(i) == 0 || reached(i) || (has_water(i) && !from_water)) return;
        reached(i) = true;
        f(i);
        if (i <= grid.ncells) front.push_back(i);
    };
    for_each_face(boundary, [&](int, int i, int, int) { reach(i, true); });
    while (!front.empty()) {
        const int i = front.back();
        front.pop_back();
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (!struct_is_crest(k, i)) reach(grid.cell2cell(k, i), has_water(i) && !is_crest_overfall(k, i));
    }
}

// Until the waves' time. An island or barrier may part waters whose boundaries rise and fall differently:
// each takes the mean of those that reach it.
cell_array<float> rise_with_tide() {
    cell_array<float> rise(grid.ncells_total);
    cell_array<int> boundaries(grid.ncells_total);
    int n = 0;
    for_each_level_boundary([&](int, const bnd_level& boundary) {
        const float of_boundary = wave_forcing.tide_rise.at(n++);
        for_each_cell_under_tide(boundary,
                                 [&](int i) { rise(i) += (of_boundary - rise(i)) / float(++boundaries(i)); });
    });
    return rise;
}

// The flow's level, risen as given. Behind a wall with a dry cell before it that of the boundaries stands in
// for the flow's.
void interpolate_level(const cell_array<float>& rise, float boundary_level) {
    exchange_state& x = exchange;
    fill_flow_field(x.flow_work1, [&](int i) { return flow.p(i) * gravinv + rise(i); });
    x.wg_wse.fill(boundary_level);
    steer_scal_flow2wave(x.flow_work1, x.wg_wse, beyond_nearest);
}

void find_water_level() {
    const float tide_prev = wave_forcing.tide_prev, tide_next = wave_forcing.tide_next;
    const char* of_flow = "   wse(wave_time,wave_grid) = wse(flow_time,flow_grid)";
    switch (steer.flow_to_wave_wse) {
        case level_zero:
            diag_print_message("   wse(wave_time,wave_grid) = 0.0 m");
            return exchange.wg_wse.fill(0.0f);
        case level_of_flow:
            diag_print_message(of_flow);
            return interpolate_level(cell_array<float>(grid.ncells_total), tide_prev);
        case level_of_tide:
            return exchange.wg_wse.fill(tide_next);
        default:
            diag_print_message(of_flow, "            + tide(wave_time) - tide(flow_time)",
                               "   tide(flow_time) = " + fixed(tide_prev, 8, 4) +
                                   "  tide(wave_time) = " + fixed(tide_next, 8, 4) + " m");
            return interpolate_level(rise_with_tide(), tide_next);
    }
}

// The waves feel the current without their own mass transport. Beyond the flow grid it goes on: the shear of
// a current that faded there would turn them. Of the part along its march the wave model takes its share.
void find_current() {
    exchange_state& x = exchange;
    x.wg_u.fill(0.0f);
    x.wg_v.fill(0.0f);
    if (steer.flow_to_wave_vel == current_zero) diag_print_message("   vel(wave_time,wave_grid)=0.0");
    if (steer.flow_to_wave_vel != current_of_flow) return;

    diag_print_message("   vel(wave_time,wave_grid)=vel(flow_time,flow_grid)");
    fill_flow_field(x.flow_work1, [](int i) { return flow.u(i) - flow.us(i); });
    fill_flow_field(x.flow_work2, [](int i) { return flow.v(i) - flow.vs(i); });
    steer_vec_flow2wave(x.flow_work1, x.flow_work2, x.wg_u, x.wg_v, beyond_nearest);
    for_each_wave_cell([&](int i, int j) {
        if (x.wg_u(i, j) == no_value) x.wg_u(i, j) = x.wg_v(i, j) = 0.0f;
    });
    rotate_vector(x.WNI * x.WNJ, x.wave_angle - grid.grid_angle, x.wg_u, x.wg_v);
}

// Cells without a level take that of the nearest water, counted in steps along the rows and columns: a
// structure or beach that the flow has left dry still stands in the sea around it.
array2<float> level_everywhere() {
    const exchange_state& x = exchange;
    array2<float> level = x.wg_wse;
    constexpr int far = 1 << 20;
    array2<int> steps(x.WNI, x.WNJ);
    for_each_wave_cell([&](int i, int j) { steps(i, j) = level(i, j) == no_value ? far : 0; });
    const auto take = [&](int i, int j, int from_i, int from_j) {
        if (from_i < 1 || from_i > x.WNI || from_j < 1 || from_j > x.WNJ) return;
        if (steps(from_i, from_j) + 1 >= steps(i, j)) return;
        steps(i, j) = steps(from_i, from_j) + 1;
        level(i, j) = level(from_i, from_j);
    };
    for (const int ahead : {1, -1})
        for (int n = 1; n <= x.WNJ; ++n)
            for (int m = 1; m <= x.WNI; ++m) {
                const int i = ahead > 0 ? m : x.WNI + 1 - m, j = ahead > 0 ? n : x.WNJ + 1 - n;
                take(i, j, i - ahead, j);
                take(i, j, i, j - ahead);
            }
    return level;
}

// A rip current raises the waves that meet it, and where these break they push it back; but only in the next
// interval, after which the waves are lower again. In long intervals the two would swing each other up
// without end. So where the last waves broke, and a second change on end takes back the one before it, the
// waves get half of it. Elsewhere a current that turns is the tide's, and passes as it is.
void damp_swing(int i, int j, bool has_current) {
    float &u = exchange.wg_u(i, j), &v = exchange.wg_v(i, j);
    handed_current& last = exchange.handed;
    float &last_u = last.u(i, j), &last_v = last.v(i, j), &last_du = last.du(i, j), &last_dv = last.dv(i, j);
    const bool follows = has_current && last_u != no_value;
    float du = follows ? u - last_u : 0.0f, dv = follows ? v - last_v : 0.0f;
    const float taken_back = -(du * last_du + dv * last_dv);
    const bool swings = taken_back > 0.0f && last.has_turned(i, j) && exchange.wg_break(i, j) > 0.0f;
    last.has_turned(i, j) = taken_back > 0.0f;
    if (swings) {
        const float left_out = 0.5f * std::min(taken_back / (du * du + dv * dv), 1.0f);
        u -= left_out * du;
        v -= left_out * dv;
        du *= 1.0f - left_out;
        dv *= 1.0f - left_out;
    }
    last_u = has_current ? u : no_value;
    last_v = v;
    last_du = du;
    last_dv = dv;
}

void hand_over(const array2<float>& wet_fraction) {
    exchange_state& x = exchange;
    wave.level_base = level_everywhere();
    const bool bed_moves = steer.flow_to_wave_depth > bed_of_wave_grid;
    for_each_wave_cell([&](int i, int j) {
        const float depth = x.wg_depth_start(i, j) + x.wg_wse(i, j);
        const bool dry =
            x.wg_wse(i, j) == no_value || depth < flow.drying_depth || wet_fraction(i, j) < never_wet;
        if (dry) x.wg_wse(i, j) = x.wg_u(i, j) = x.wg_v(i, j) = 0.0f;
        damp_swing(i, j, !dry && steer.flow_to_wave_vel == current_of_flow);
        x.wg_depth(i, j) = dry ? dry_cell_depth : depth;

        wave.dry_base(i, j) = dry;
        wave.curr_u_base(i, j) = x.wg_u(i, j);
        wave.curr_v_base(i, j) = x.wg_v(i, j);
        if (bed_moves && !dry && wet_fraction(i, j) > wholly_wet)
            wave.depth_base(i, j) = x.wg_depth_start(i, j);
    });
}

}  // namespace

void setwave() {
    console_line("");
    console_line(" Starting flow-to-wave interpolation");
    array2<float> wet_fraction(exchange.WNI, exchange.WNJ, 1.0f);
    steer_scal_flow2wave(wave_forcing.wave_wet_hist, wet_fraction, beyond_unchanged);
    find_still_water_depth();
    find_water_level();
    find_current();
    hand_over(wet_fraction);
    console_line(" Flow-to-wave interpolation complete");
    console_line("");
}

}  // namespace kor
