// From the buffered records of a parent simulation to the boundaries that lie in it: in space once for every
// new record, in time in every step.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/table_interpolation.h"
#include "base/vector_field.h"
#include "boundary/nesting/nested_solution.h"
#include "boundary/setup/boundary_strings.h"
#include "io/series.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// The records that a boundary keeps beside those of its parent; both grow later from column to column.
struct nested_series {
    const array1<float>& parent_times;
    array1<float>& times;
    struct component {
        const array2<float>& parent;  // (parent cell, record)
        array2<float>& values;        // (j, record)
    };
    std::vector<component> components;
    float missing;              // where the parent has no value
    const array1<float>& beds;  // of the parent's cells, for levels
};

bool is_filled(const nested_series& series) { return series.times(1) != series.times(series.times.extent()); }

void take_record(const bnd_nest_wse_rec& boundary, const nested_series& series, int from, int to) {
    series.times(to) = series.parent_times(from);
    for (const auto& component : series.components) {
        nest_interp_stencil(boundary, series.missing, &component.parent(1, from), &component.values(1, to),
                            series.beds);
        if (!series.beds.empty())
            nest_drain_flats(boundary, &component.parent(1, from), &component.values(1, to), series.beds);
    }
}

// Brings the records up to a time and calls taken(column) for every new one.
template <class Taken>
void keep_up(const bnd_nest_wse_rec& boundary, const nested_series& series, float hours, Taken taken) {
    const int last = series.times.extent();
    if (!is_filled(series))
        for (int column = 1; column <= last; ++column) {
            take_record(boundary, series, column, column);
            taken(column);
        }
    while (hours > series.times(std::max(last - 1, 2))) {
        const auto& parent_times = series.parent_times;
        const auto next = std::find_if(parent_times.begin(), parent_times.end(),
                                       [&](float time) { return time > series.times(last); });
        if (next == parent_times.end()) break;
        drop_oldest_record(series.times);
        for (const auto& component : series.components) drop_oldest_record(component.values);
        take_record(boundary, series, int(next - parent_times.begin()) + 1, last);
        taken(last);
    }
}

// The weights of the records at a time. Outside their times the first or the last record holds.
series_at time_weights(const array1<float>& times, float hours) {
    constexpr int parabola = 2;
    int start = 1;
    return series_at(times, hours, parabola, start);
}

// Between the nearest records that have a level, before and after a time.
float level_around_gap(const array1<float>& times, const array2<float>& levels, int j, float hours) {
    int before = 0, after = 0;
    for (int k = 1; k <= times.extent(); ++k) {
        if (levels(j, k) == no_level) continue;
        if (times(k) <= hours) before = k;
        if (times(k) > hours && after == 0) after = k;
    }
    if (before == 0 && after == 0) return no_level;
    if (before == 0 || after == 0) return levels(j, before + after);
    const float w = (hours - times(before)) / (times(after) - times(before));
    return (1.0f - w) * levels(j, before) + w * levels(j, after);
}

void write_record(const std::string& file, float time, const array1<float>& values) {
    tsd_write_row(file, values.extent(), 3600.0f * time, values);
}

// Of a string whose gaps are filled
bool has_levels(const array1<float>& levels) { return !levels.empty() && levels(1) != no_level; }

// Once for each boundary. A parent may well be dry where its child is.
void report_lack_of_levels(bnd_nest_wse_rec& boundary, float hours) {
    if (std::ranges::none_of(boundary.cells, [](int cell) { return flow.iwet(cell) == 1; })) return;
    boundary.lack_reported = true;
    warn_about(boundary,
               {"Could not fill-in gap",
                "  At hour " + free_form(hours) + " the parent has no level anywhere along the string",
                "  Its cells keep their own levels"});
}

void report_large_velocities(const bnd_nest_wsevel_rec& boundary, const char* heading) {
    constexpr float large = 3.0f;  // m/s
    for (int j = 1; j <= boundary.ncells; ++j) {
        const float u = boundary.u_now(j), v = boundary.v_now(j);
        if (std::abs(u) <= large && std::abs(v) <= large) continue;
        std::string idx = " " + free_form(boundary.interp_idx(0, j)), coef;
        for (int k = 1; k <= boundary.npts; ++k) {
            idx += " " + free_form(boundary.interp_idx(k, j));
            coef += " " + free_form(boundary.interp_coef(k, j));
        }
        diag_print_warning(heading, "   Cell: " + free_form(j),
                           "   Velocities: " + free_form(u) + " " + free_form(v),
                           "   Interpolation Index:" + idx, "   Interpolation Coeff:" + coef);
    }
}

bool is_value(float value) { return value > least_parent_value; }

// The mean over the cells of a stencil that have a value and lie in the same water.
template <class InSameWater>
std::optional<float> value_at(const array2<int>& idx, const array2<float>& coef, int j,
                              const float* parent_values, InSameWater in_same_water) {
    float sum = 0.0f, weights = 0.0f;
    for (int k = 1; k <= idx(0, j); ++k) {
        const float value = parent_values[idx(k, j) - 1];
        if (!is_value(value) || !in_same_water(idx(k, j))) continue;
        sum += coef(k, j) * value;
        weights += coef(k, j);
    }
    if (weights < 1e-4f) return std::nullopt;
    return sum / weights;
}

// The parent's cell in which boundary cell j lies; 0 outside the parent
int cell_around(const bnd_nest_wse_rec& boundary, int j) {
    const auto& coef = boundary.coef_at_cell;
    const int n = boundary.idx_at_cell.empty() ? 0 : boundary.idx_at_cell(0, j);
    int nearest = 1;
    for (int k = 2; k <= n; ++k)
        if (coef(k, j) > coef(nearest, j)) nearest = k;
    return n > 0 ? boundary.idx_at_cell(nearest, j) : 0;
}

}  // namespace

float nest_rotation(const bnd_parent_rec& parent) {
    return grid.grid_angle - (parent.parent_kind == flow_parent ? parent.par_angle : 0.0f);
}

// What drains from a flat above the water at the cell is none of it, however high it stands. Beds that lie
// above their own water, as in a mesh without true depths, tell nothing.
void nest_interp_stencil(const bnd_nest_wse_rec& boundary, float missing, const float* parent_values,
                         float* values, const array1<float>& beds) {
    for (int j = 1; j <= boundary.ncells; ++j) {
        const int own = beds.empty() ? 0 : cell_around(boundary, j);
        const float level = own > 0 ? parent_values[own - 1] : no_level;
        const bool beds_tell = own > 0 && beds(own) < level;
        const auto in_same_water = [&](int cell) { return !beds_tell || beds(cell) < level; };
        std::optional<float> value =
            value_at(boundary.interp_idx, boundary.interp_coef, j, parent_values, in_same_water);
        if (!value && !boundary.idx_at_cell.empty())
            value = value_at(boundary.idx_at_cell, boundary.coef_at_cell, j, parent_values, in_same_water);
        values[j - 1] = value.value_or(missing);
    }
}

void nest_drain_flats(const bnd_nest_wse_rec& boundary, const float* parent_levels, float* levels,
                      const array1<float>& beds) {
    array1<float> sea(boundary.ncells);
    const auto is_dry = [&](int j) {
        const int own = cell_around(boundary, j);
        return own > 0 && !is_value(parent_levels[own - 1]);
    };
    for (int j = 1; j <= boundary.ncells; ++j) sea(j) = is_dry(j) ? no_level : levels[j - 1];
    nest_fill_gaps(sea);
    if (!has_levels(sea)) return;
    for (int j = 1; j <= boundary.ncells; ++j) {
        if (!is_dry(j)) continue;
        const float parent_bed = beds(cell_around(boundary, j)), own_bed = grid.zb(boundary.cells(j));
        levels[j - 1] = std::max(std::min(sea(j), parent_bed), own_bed);
    }
}

void nest_fill_gaps(array1<float>& levels) {
    if (std::find(levels.begin(), levels.end(), no_level) == levels.end()) return;
    const array1<float> given = levels;
    const int n = levels.extent();
    for (int j = 1; j <= n; ++j) {
        if (given(j) != no_level) continue;
        int below = j - 1, above = j + 1;
        while (below > 0 && given(below) == no_level) --below;
        while (above <= n && given(above) == no_level) ++above;
        if (below > 0 && above <= n) {
            const float f = float(j - below) / float(above - below);
            levels(j) = (1.0f - f) * given(below) + f * given(above);
        } else if (below > 0 || above <= n) {
            levels(j) = given(below > 0 ? below : above);
        }
    }
}

void nest_interp_wse(const bnd_parent_rec& parent, bnd_nest_wse_rec& boundary, float hours) {
    const nested_series series = {
        parent.wse_times, boundary.wse_times, {{parent.wse_buf, boundary.wse_buf}}, no_level, parent.par_zb};
    if (!is_filled(series) && boundary.wse_out)
        tsd_write_header(boundary.wse_out_file, "Boundary WSE", "Unassigned", boundary.ncells, 0,
                         timing.start_daynum);
    array1<float> row(boundary.wse_out ? boundary.ncells : 0);
    keep_up(boundary, series, hours, [&](int column) {
        if (!boundary.wse_out) return;
        std::copy_n(&boundary.wse_buf(1, column), boundary.ncells, row.begin());
        nest_fill_gaps(row);
        if (has_levels(row)) write_record(boundary.wse_out_file, boundary.wse_times(column), row);
    });

    const series_at now = time_weights(boundary.wse_times, hours);
    for (int j = 1; j <= boundary.ncells; ++j) {
        float level = 0.0f;
        bool complete = true;
        now.for_each([&](int record, float weight) {
            level += weight * boundary.wse_buf(j, record);
            complete = complete && boundary.wse_buf(j, record) != no_level;
        });
        boundary.wse_now(j) =
            complete ? level : level_around_gap(boundary.wse_times, boundary.wse_buf, j, hours);
    }
    nest_fill_gaps(boundary.wse_now);
    if (!has_levels(boundary.wse_now) && !boundary.lack_reported) report_lack_of_levels(boundary, hours);
}

void nest_interp_vel(const bnd_parent_rec& parent, bnd_nest_wsevel_rec& boundary, float hours) {
    const array1<float> none;
    const nested_series series = {parent.vel_times,
                                  boundary.vel_times,
                                  {{parent.u_buf, boundary.u_buf}, {parent.v_buf, boundary.v_buf}},
                                  0.0f,
                                  none};
    if (!is_filled(series) && boundary.vel_out)
        tsd_write_header(boundary.vel_out_file, "Boundary Vel", "Unassigned", 2 * boundary.ncells, 0,
                         timing.start_daynum);
    array1<float> row(boundary.vel_out ? 2 * boundary.ncells : 0);
    const auto cells = std::size_t(boundary.ncells);
    keep_up(boundary, series, hours, [&](int column) {
        rotate_vector(boundary.ncells, nest_rotation(parent), {&boundary.u_buf(1, column), cells},
                      {&boundary.v_buf(1, column), cells});
        if (!boundary.vel_out) return;
        for (int j = 1; j <= boundary.ncells; ++j) {
            row(2 * j - 1) = boundary.u_buf(j, column);
            row(2 * j) = boundary.v_buf(j, column);
        }
        write_record(boundary.vel_out_file, boundary.vel_times(column), row);
    });

    const series_at now = time_weights(boundary.vel_times, hours);
    for (int j = 1; j <= boundary.ncells; ++j) {
        boundary.u_now(j) = boundary.v_now(j) = 0.0f;
        now.for_each([&](int record, float weight) {
            boundary.u_now(j) += weight * boundary.u_buf(j, record);
            boundary.v_now(j) += weight * boundary.v_buf(j, record);
        });
    }
    const bool before_first = hours <= boundary.vel_times(1);
    report_large_velocities(boundary,
                            before_first ? "Large forcing velocities" : "Large forcing velocities found");
    report_large_velocities(boundary, "Large forcing velocities found");
}

}  // namespace kor
