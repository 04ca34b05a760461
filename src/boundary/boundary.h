// What the boundaries, open and closed, offer to the set-up and the flow step.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "base/text_stream.h"
#include "state/boundary_state.h"

namespace kor {

void bound_default();
bool bound_cards(text_stream& cards, const std::string& card);
void bound_init();
void bound_print();

void find_walls();              // fills bnd.wall_bnd; the last step of bound_init
void warn_of_dry_boundaries();  // once the wet cells of the start are known

// In every flow step
void bound_eval();        // forcing of every boundary at the new time; the step begins with it
void flux_bnd_distrib();  // velocities in the dummy cells behind flux boundaries, from their discharge
void flux_bnd_update();   // flow.flux through the faces whose flux is given: flux and cross-shore boundaries
void bound_uv();          // boundary terms of the momentum equations; splits flow.sp into spu and spv
void bound_pp();          // boundary terms of the pressure correction

// The water level that each boundary with one imposes on its middle cell at any time, m, under the ramp of
// the current time and the pressure curve; in the order of for_each_level_boundary, no_level for one without
// cells. And the mean of such levels, 0 without any.
std::vector<float> bound_levels_at_time(double seconds);
float mean_bound_level(const std::vector<float>& levels);
float bound_wse_at_time(double seconds);  // the mean at that time

void bound_xshore_reset();  // for a repeated step: cross-shore boundaries forget the currents of the failed
                            // one

// Warns when the faces of a flux boundary do not carry its discharge; at the end of a step.
void check_discharge(const bnd_flux_rec& boundary);

// Gives the dummy cell behind every open boundary face the value of the boundary cell.
void bound_copy_ghost(cell_array<float>& values);

}  // namespace kor
