// The series that drive boundaries, read from the files that their records name: times in hours of the run,
// values in the unit of the file.
#pragma once

#include "state/boundary_state.h"

namespace kor {

// Each stops the run when the series is missing or does not fit the boundary.
// One curve for the whole boundary; `name` is that of its values in a data file.
void bound_read_curve(bnd_curve& series, const std::string& name, array1<float>& values);
void bound_read_flux(bnd_flux_rec& boundary);
void bound_read_wse(bnd_wse_rec& boundary);
void bound_read_multi_wse(bnd_mwse_rec& boundary);  // for each boundary cell
void bound_read_multi_vel(bnd_mwsevel_rec& boundary);

// The same from a data file, whatever its extension.
void bound_read_multi_wse_zelb(bnd_mwse_rec& boundary);
void bound_read_multi_vel_zelb(bnd_mwsevel_rec& boundary);
// Both from the group of the levels. No run calls it.
void bound_read_multi_wsevel_zelb(bnd_mwsevel_rec& boundary);

}  // namespace kor
