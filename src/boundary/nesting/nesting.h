// Reading the description and the grid of a parent simulation.
#pragma once

#include <optional>

#include "state/boundary_state.h"

namespace kor {

// From the parent's card file: its grid, projection and solution files (those of the currents when the parent
// needs them). Returns the day number of its start, if the file tells.
std::optional<double> nest_read_control(bnd_parent_rec& parent);

// The parent's cells, in its own frame: from a telescoping grid file, or a Cartesian grid in a data file.
void nest_read_grid(bnd_parent_rec& parent);
void nest_read_grid_zelb(bnd_parent_rec& parent);

// Before the first step: warns of a parent's solution that begins only after the run, and stops a run whose
// end it does not reach. The text files of ADCIRC would have to be read whole for that: there the run stops
// when it comes to their end.
void nest_check_span(float end_hours);

// Both records of a nested boundary in one call, for programs that do without the boundary initialisation:
// the boundary must know where its cells lie, the parent its files. Returns the angle of nest_rotation in
// radians. No run calls these.
float nest_setup_kor(bnd_parent_rec& parent, bnd_nest_wse_rec& boundary);
float nest_setup_adcirc(bnd_parent_rec& parent, bnd_nest_wse_rec& boundary);

}  // namespace kor
