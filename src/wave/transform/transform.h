// What the spectral transformation offers to the wave model's driver: two calls for each input spectrum and
// pass. Both work on the wave record, which the driver has sized and filled for the computational grid.
#pragma once

namespace kor {

// Spreads the prepared spectrum over the rows of the offshore column.
void wave_spec_init();

// Carries that spectrum across the grid and, where cells reflect, back again, and leaves the results in the
// record. Up to column march_start the diffraction factor is at most 1. Run-up and mounds change depths and
// cell codes; currents, wind and reflection lists stay as they were. Each column takes the threads in force;
// the results are the same with any number.
void wave_transform(int march_start);

}  // namespace kor
