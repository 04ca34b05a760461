// Reading the description and the grid of a parent simulation.
#pragma once

#include <string>

#include "boundary/boundary_state.h"

namespace kor {

// From the parent's card file: its grid, projection and solution files (those of the currents when the parent
// needs them). Returns the day number of its start.
double nest_read_control(bnd_parent_rec& parent);

// The parent's cells, in its own frame: from a telescoping grid file, or a Cartesian grid in a data file.
void nest_read_grid(bnd_parent_rec& parent);
void nest_read_grid_zelb(bnd_parent_rec& parent);

// A mesh in an ADCIRC-format grid file: its nodes and the three nodes (1..3, element) of each element.
void adcirc_read_grid(const std::string& file, array1<float>& x, array1<float>& y, array1<float>& z,
                      array2<int>& elem);

}  // namespace kor
