// The stages of the march, in the order in which a column passes through them. All work on the records `wave`
// and `march`.
#pragma once

#include "base/array.h"

namespace kor {

// Advances march.spec from the upstream column to column i and sums it into march.e_col (column.cpp).
void wave_column(int i, int march_start);
void wave_column_alloc();  // its storage for the grid and bins of the pass

// Empirical limits on a solved column that the march has reached in a step of so many columns, and the
// energy that breakwaters take (corrections.cpp).
void correct_column(int i, int step);
void transmit_through_barriers(int c);

// Heights, periods, directions and the progress lines; false when the column is all dry (column_fields.cpp).
bool wave_column_fields(int c);
float wave_highest(int c, int j);  // the height that the depth lets the solved waves of a cell keep, m

// Integrals of the spectrum in physical column c (stresses.cpp).
void wave_rad_stress(int c);
void wave_energy_flux(int c);

// Set-up of column c, and the depths that run-up and mounds give the columns ahead (setup.cpp, runup.cpp).
void wave_setup_column(int c);
void wave_runup(int c);
void raise_water_on_mounds(int c);

// Carries the reflected waves back; forward_codes is wet_mask before the forward march (backward_march.cpp).
void backward_march(const array2<int>& forward_codes, int march_start);

}  // namespace kor
