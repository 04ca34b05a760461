// The forcing of every open boundary at the current time: discharges, water levels and currents, from series,
// tidal constituents and parent simulations.
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/table_interpolation.h"
#include "base/vector_field.h"
#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "boundary/nesting/nested_solution.h"
#include "forcing/forcing.h"
#include "state/boundary_state.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// ---- Series

series_at curve_at(bnd_curve& curve, int torder, float hours) {
    return series_at(curve.times, hours, torder, curve.itime);
}

// ---- Tides

// The argument of a constituent without its phase: kept within one turn, so that single precision does for
// the sum over many cells. Harmonics know no calendar.
float harmonic_argument(const bnd_constituents& tide, int c, float hours) {
    return float(std::remainder(double(tide.speed(c)) * hours, 2.0 * M_PI));
}
float tidal_argument(const bnd_constituents& tide, int c, float hours) {
    const double year_hours = double(hours) + timing.start_yhours;
    return float(std::remainder(tide.speed(c) * year_hours + tide.eq_arg(c), 2.0 * M_PI));
}

// Adds every constituent with its amplitudes and phases (j, constituent).
void add_tide(const bnd_constituents& tide, const array2<float>& amp, const array2<float>& phase, float hours,
              array1<float>& now) {
    for (int c = 1; c <= tide.ncons; ++c) {
        const float argument = tidal_argument(tide, c, hours);
        for (int j = 1; j <= now.extent(); ++j)
            now(j) += tide.nodal_f(c) * amp(j, c) * std::cos(argument - phase(j, c));
    }
}

// ---- Each kind of boundary at a time in hours, as if the ramp were over. A parent's solution is at hand for
// the current time only: see nest_look_ahead.

void evaluate(bnd_flux_rec& boundary, float hours) {
    const float discharge = boundary.flux_kind == flux_series
                                ? curve_at(boundary, boundary.torder, hours).value(boundary.values)
                                : boundary.q_const;
    boundary.q_now = timing.ramp * discharge;
}

void evaluate(bnd_tidal_rec& boundary, float hours) {
    auto& wse = boundary.wse_now;
    for (int j = 1; j <= boundary.ncells; ++j) wse(j) = boundary.offset + boundary.wse_base(j);
    for (int c = 1; c <= boundary.ncons; ++c) {
        const float factor = boundary.tidal ? boundary.nodal_f(c) : 1.0f;
        const float argument =
            (boundary.tidal ? tidal_argument(boundary, c, hours) : harmonic_argument(boundary, c, hours)) -
            boundary.phase(c);
        for (int j = 1; j <= boundary.ncells; ++j)
            wse(j) += factor * boundary.amp(c) * std::cos(argument + boundary.cell_phase(j, c));
    }
}

void evaluate(bnd_wse_rec& boundary, float hours) {
    const float level = boundary.npts < 1 ? boundary.wse_const
                                          : curve_at(boundary, boundary.torder, hours).value(boundary.values);
    for (int j = 1; j <= boundary.ncells; ++j)
        boundary.wse_now(j) = level + boundary.offset + boundary.wse_base(j);
}

void evaluate(bnd_mwse_rec& boundary, float hours) {
    curve_at(boundary, boundary.torder, hours).values(boundary.values, boundary.wse_now);
    for (float& level : boundary.wse_now) level += boundary.offset;
}

void evaluate(bnd_mwsevel_rec& boundary, float hours) {
    evaluate(static_cast<bnd_mwse_rec&>(boundary), hours);
    const series_at series = curve_at(boundary.vel, boundary.torder, hours);
    series.values(boundary.u_values, boundary.u_now);
    series.values(boundary.v_values, boundary.v_now);
}

void evaluate(bnd_xshore_rec& boundary, float) { choose_xshore_directions(boundary); }

void evaluate(bnd_nest_wse_rec& boundary, float hours) {
    nest_interp_wse(bnd.parents[boundary.parent - 1], boundary, hours);
}

void evaluate(bnd_nest_wsevel_rec& boundary, float hours) {
    const bnd_parent_rec& parent = bnd.parents[boundary.parent - 1];
    nest_interp_wse(parent, boundary, hours);
    nest_interp_vel(parent, boundary, hours);
}

void evaluate(bnd_tdb_wse_rec& boundary, float hours) {
    boundary.wse_now.fill(boundary.offset);
    add_tide(boundary, boundary.amp, boundary.phase, hours, boundary.wse_now);
}

void evaluate(bnd_tdb_wsevel_rec& boundary, float hours) {
    evaluate(static_cast<bnd_tdb_wse_rec&>(boundary), hours);
    boundary.u_now.fill(0.0f);
    boundary.v_now.fill(0.0f);
    add_tide(boundary, boundary.u_amp, boundary.u_phase, hours, boundary.u_now);
    add_tide(boundary, boundary.v_amp, boundary.v_phase, hours, boundary.v_now);
    rotate_vector(boundary.ncells, boundary.vel_angle, boundary.u_now, boundary.v_now);
}

// ---- The ramp from the initial state

float ramped(float now, float init) { return now * timing.ramp + init * (1.0f - timing.ramp); }

// A cell for which a parent has no level keeps its own.
void ramp_levels(bnd_level& boundary) {
    for (int j = 1; j <= boundary.ncells; ++j) {
        float& level = boundary.wse_now(j);
        level = level == no_level ? flow.p(boundary.cells(j)) * gravinv : ramped(level, boundary.wse_init(j));
    }
}

void ramp_velocities(bnd_velocity& boundary) {
    for (int j = 1; j <= boundary.u_now.extent(); ++j) {
        boundary.u_now(j) = ramped(boundary.u_now(j), boundary.u_init(j));
        boundary.v_now(j) = ramped(boundary.v_now(j), boundary.v_init(j));
    }
}

}  // namespace

void bound_eval() {
    for (bnd_parent_rec& parent : bnd.parents) {
        nest_read_wse(parent);
        if (parent.need_vel) nest_read_vel(parent);
    }
    for_each_boundary([]<class Record>(int, Record& boundary) {
        evaluate(boundary, timing.time_hrs);
        if constexpr (std::is_base_of_v<bnd_level, Record>) ramp_levels(boundary);
        if constexpr (std::is_base_of_v<bnd_velocity, Record>) ramp_velocities(boundary);
    });
}

std::vector<float> bound_levels_at_time(double seconds) {
    const float hours = float(seconds) / 3600.0f, pressure_rise = pres_curve_rise(hours);
    std::vector<float> levels;
    for_each_boundary([&]<class Record>(int kind, const Record& boundary) {
        if constexpr (std::is_base_of_v<bnd_level, Record>) {
            if (boundary.ncells < 1) return levels.push_back(no_level);
            Record then = boundary;  // the record itself keeps its levels and its place in the series
            if constexpr (std::is_base_of_v<bnd_nest_wse_rec, Record>)
                nest_look_ahead(then, hours);
            else
                evaluate(then, hours);
            ramp_levels(then);
            levels.push_back(then.wse_now(middle_cell(boundary)) +
                             (follows_pressure_curve(kind) ? pressure_rise : 0.0f));
        }
    });
    return levels;
}

float mean_bound_level(const std::vector<float>& levels) {
    float sum = 0.0f;
    int count = 0;
    for (const float level : levels) {
        if (level == no_level) continue;
        sum += level;
        ++count;
    }
    return sum / float(std::max(count, 1));
}

float bound_wse_at_time(double seconds) { return mean_bound_level(bound_levels_at_time(seconds)); }

}  // namespace kor
