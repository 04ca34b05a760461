// The forcing of every open boundary at the current time: discharges, water levels and currents, from series,
// tidal constituents and parent simulations.
#include <cmath>

#include "base/table_interpolation.h"
#include "base/vector_field.h"
#include "boundary/boundary.h"
#include "boundary/nesting/nested_solution.h"
#include "state/boundary_state.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// ---- Series

// The interpolation of a series at the current time; one serves all columns with the same times.
class series_now {
  public:
    series_now(bnd_curve& series, int torder) : npts_(series.npts) {
        plagr_fit(npts_, series.times.data(), timing.time_hrs, most_, weights_, torder, order_used_,
                  series.itime);
        start_ = series.itime;
    }
    float value(const float* values) const {
        return plagr_eval(npts_, values, most_, weights_, order_used_, start_);
    }
    // Of each column of a table (time, j)
    void values(const array2<float>& table, array1<float>& now) const {
        for (int j = 1; j <= now.extent(); ++j) now(j) = value(&table(1, j));
    }

  private:
    static constexpr int most_ = 4;
    float weights_[most_];
    int npts_, order_used_, start_;
};

// ---- Tides

// The argument of a constituent without its phase: kept within one turn, so that single precision does for
// the sum over many cells. Harmonics know no calendar.
float harmonic_argument(const bnd_constituents& tide, int c) {
    return float(std::remainder(double(tide.speed(c)) * timing.time_hrs, 2.0 * M_PI));
}
float tidal_argument(const bnd_constituents& tide, int c) {
    const double hours = double(timing.time_hrs) + timing.start_yhours;
    return float(std::remainder(tide.speed(c) * hours + tide.eq_arg(c), 2.0 * M_PI));
}

// Adds every constituent with its amplitudes and phases (j, constituent).
void add_tide(const bnd_constituents& tide, const array2<float>& amp, const array2<float>& phase,
              array1<float>& now) {
    for (int c = 1; c <= tide.ncons; ++c) {
        const float argument = tidal_argument(tide, c);
        for (int j = 1; j <= now.extent(); ++j)
            now(j) += tide.nodal_f(c) * amp(j, c) * std::cos(argument - phase(j, c));
    }
}

// ---- Each kind of boundary, as if the ramp were over

void evaluate(bnd_flux_rec& boundary) {
    const float discharge = boundary.flux_kind == 2
                                ? series_now(boundary, boundary.torder).value(boundary.values.data())
                                : boundary.q_const;
    boundary.q_now = timing.ramp * discharge;
}

void evaluate(bnd_tidal_rec& boundary) {
    auto& wse = boundary.wse_now;
    for (int j = 1; j <= boundary.ncells; ++j) wse(j) = boundary.offset + boundary.wse_base(j);
    for (int c = 1; c <= boundary.ncons; ++c) {
        const float factor = boundary.tidal ? boundary.nodal_f(c) : 1.0f;
        const float argument =
            (boundary.tidal ? tidal_argument(boundary, c) : harmonic_argument(boundary, c)) -
            boundary.phase(c);
        for (int j = 1; j <= boundary.ncells; ++j)
            wse(j) += factor * boundary.amp(c) * std::cos(argument + boundary.cell_phase(j, c));
    }
}

void evaluate(bnd_wse_rec& boundary) {
    const float level = boundary.npts < 1
                            ? boundary.wse_const
                            : series_now(boundary, boundary.torder).value(boundary.values.data());
    for (int j = 1; j <= boundary.ncells; ++j)
        boundary.wse_now(j) = level + boundary.offset + boundary.wse_base(j);
}

void evaluate(bnd_mwse_rec& boundary) {
    series_now(boundary, boundary.torder).values(boundary.values, boundary.wse_now);
    for (float& level : boundary.wse_now) level += boundary.offset;
}

void evaluate(bnd_mwsevel_rec& boundary) {
    evaluate(static_cast<bnd_mwse_rec&>(boundary));
    const series_now series(boundary.vel, boundary.torder);
    series.values(boundary.u_values, boundary.u_now);
    series.values(boundary.v_values, boundary.v_now);
}

void evaluate(bnd_xshore_rec&) {}  // follows from the flow itself

void evaluate(bnd_nest_wse_rec& boundary) { nest_interp_wse(bnd.parents[boundary.parent - 1], boundary); }

void evaluate(bnd_nest_wsevel_rec& boundary) {
    const bnd_parent_rec& parent = bnd.parents[boundary.parent - 1];
    nest_interp_wse(parent, boundary);
    nest_interp_vel(parent, boundary);
    rotate_vector(boundary.ncells, nest_rotation(parent), boundary.u_now, boundary.v_now);
}

void evaluate(bnd_tdb_wse_rec& boundary) {
    boundary.wse_now.fill(boundary.offset);
    add_tide(boundary, boundary.amp, boundary.phase, boundary.wse_now);
}

void evaluate(bnd_tdb_wsevel_rec& boundary) {
    evaluate(static_cast<bnd_tdb_wse_rec&>(boundary));
    boundary.u_now.fill(0.0f);
    boundary.v_now.fill(0.0f);
    add_tide(boundary, boundary.u_amp, boundary.u_phase, boundary.u_now);
    add_tide(boundary, boundary.v_amp, boundary.v_phase, boundary.v_now);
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
        evaluate(boundary);
        if constexpr (std::is_base_of_v<bnd_level, Record>) ramp_levels(boundary);
        if constexpr (std::is_base_of_v<bnd_velocity, Record>) ramp_velocities(boundary);
    });
}

}  // namespace kor
