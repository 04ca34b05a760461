// The steady balance of wave action N for one frequency in a segment of a column, in upwind finite volumes:
//
//   d(Cx N)/dx + d(Cy N)/dy + d(Ctheta N)/dtheta = diffraction + (wind - losses + nonlinear transfer) N
//
// The upstream column gives the right side; rows are coupled by transport across the march and diffraction,
// bins by refraction and directional diffusion. Sources enter the diagonal, but for a gain that is too
// strong.
#pragma once

#include "wave/transform/column_geometry.h"
#include "wave/transform/column_system.h"

namespace kor {

// What is the same for one frequency all along a column.
struct frequency_terms {
    frequency_terms(int i, int frequency, int march_start);

    int k;
    float f, omega;
    float diffraction;
    float wind_growth, whitecapping;
    float fetch_factor;      // share of the wind speed that acts so far from the offshore edge
    float wind_sea_scale;    // divides the floor of the wind sea
    float bin_count_factor;  // makes up for merged direction bins
    float directional_transfer, frequency_transfer;
};

// Writes the equations of the rows first to last of a segment, and raises their action to the floor of the
// wind sea. Row r of act and of the system is row js + r; calls for different rows may run side by side.
void wave_dissipation(const column_geometry& column, const column_segment& segment,
                      const frequency_terms& terms, int first, int last, bin_table& act,
                      column_system& system);

}  // namespace kor
