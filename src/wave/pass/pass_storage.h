// Storage of the wave record for the grid in use.
#pragma once

namespace kor {

// The values of the offshore rows, for either length of the grid: factors 1, the rest 0.
void wave_alloc_boundary_rows();

// Takes the corner `imod` for the pass: sets ni_c, nj_c and the cell widths from ni, nj, dx_in and dy_in, and
// makes the computational fields and results afresh, all cells wet. A second pass keeps what the first one
// left for it: secondary results, swell and sea, forcing.
void wave_alloc_pass(int imod);

}  // namespace kor
