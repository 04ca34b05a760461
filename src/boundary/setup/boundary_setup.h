// The steps of the boundary initialisation, one for each kind of boundary, and what they share.
#pragma once

#include "boundary/boundary_faces.h"

namespace kor {

// Each completes a record whose cells and faces are known.
void bound_setup(bnd_flux_rec& boundary);
void bound_setup(bnd_tidal_rec& boundary);
void bound_setup(bnd_wse_rec& boundary);
void bound_setup(bnd_mwse_rec& boundary);
void bound_setup(bnd_mwsevel_rec& boundary);
void bound_setup(bnd_xshore_rec& boundary);
void bound_setup(bnd_nest_wse_rec& boundary);
void bound_setup(bnd_nest_wsevel_rec& boundary);
void bound_setup(bnd_tdb_wse_rec& boundary);
void bound_setup(bnd_tdb_wsevel_rec& boundary);
void bound_setup(bnd_parent_rec& parent);  // before the boundaries that lie in it
void release_parent_grids();               // after them: only their stencils needed these

// The levels of a boundary, all zero; the correction along the boundary needs a few cells.
void alloc_levels(bnd_level& boundary, int fewest_cells_for_correction = 3);
void alloc_velocities(bnd_velocity& boundary, int ncells);
void alloc_sloped_levels(bnd_sloped_level& boundary);
void locate_cells(bnd_mapped_level& boundary);
void join_levels();  // into bnd.lines, once all boundaries have their faces

// From the unit of a flux boundary's cards to m3/s through the whole boundary.
float flux_factor(const bnd_flux_rec& boundary);

}  // namespace kor
