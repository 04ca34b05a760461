// The grid of the weather files, and the way from its records to the flow cells and to the current time.
#pragma once

#include <string_view>

#include "base/array.h"
#include "geo/projection.h"

namespace kor {

// The unit in which the conversions take a projection's points, as cards write it.
std::string_view coordinate_unit(const proj_record& proj);

// Settles the grid's size and fills wind.met_x and wind.met_y; wind.wind_file must have its folder.
void wind_grid_init();
// Computes wind.met_idx and wind.met_wgt, and brings wind.wind_coef_file up to date. That file is never
// trusted: it cannot tell whether a grid has moved.
void wind_interp_coef();

// The field at a time between those of two records, times the ramp. Outside them the nearer one holds.
void interp_met2hr(float time, float t1, float t2, float ramp, cell_array<float>& x,
                   const cell_array<float>& x1, const cell_array<float>& x2);

}  // namespace kor
