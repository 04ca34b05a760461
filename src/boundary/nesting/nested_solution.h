// The solution of a parent simulation at the current time, on its way to the boundaries that lie in it.
#pragma once

#include <algorithm>

#include "state/boundary_state.h"

namespace kor {

// Bring the buffered records of the parent up to the current time. Once per step, before the boundaries.
void nest_read_wse(bnd_parent_rec& parent);
void nest_read_vel(bnd_parent_rec& parent);

// Give a boundary the parent's levels and velocities at its cells: wse_now, and u_now and v_now along the
// grid's axes. A boundary that the parent cannot serve at all gets no_level.
inline constexpr float no_level = -999.0f;
void nest_interp_wse(const bnd_parent_rec& parent, bnd_nest_wse_rec& boundary, float hours);
void nest_interp_vel(const bnd_parent_rec& parent, bnd_nest_wsevel_rec& boundary, float hours);

// Gives a copy of a boundary the parent's levels at any time. The solution is read a second time for that, so
// that the run's own reading stays where it is, and its last record holds beyond its end.
void nest_look_ahead(bnd_nest_wse_rec& copy, float hours);

// By how many degrees the grid's axes are turned from those of the parent's velocities. ADCIRC solutions
// point east and north.
float nest_rotation(const bnd_parent_rec& parent);

// What lies below is no value: a parent's dry cell has -999, a dry node of ADCIRC -99999.
inline constexpr float least_parent_value = -90.0f;

// Their steps: the parent's values at the boundary cells, and the levels of cells without one, from their
// neighbours along the string. For levels the beds of the parent's cells count, if they are known.
void nest_interp_stencil(const bnd_nest_wse_rec& boundary, float missing, const float* parent_values,
                         float* values, const array1<float>& beds = {});
void nest_fill_gaps(array1<float>& levels);

// Where the parent's own cell around a boundary cell has fallen dry, its neighbours may still drain, high
// above the sea. Such places follow the rest of the string, at most up to the parent's bed, and stay dry if
// their own is higher. Of a string that lies dry as a whole the neighbours know best.
void nest_drain_flats(const bnd_nest_wse_rec& boundary, const float* parent_levels, float* levels,
                      const array1<float>& beds);

// Makes room for a later record in a buffer whose last index counts the records.
template <int Rank>
void drop_oldest_record(array<float, Rank>& buffer) {
    std::shift_left(buffer.begin(), buffer.end(), buffer.size() / buffer.extent(Rank));
}

}  // namespace kor
