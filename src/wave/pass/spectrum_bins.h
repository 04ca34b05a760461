// The bins of the spectrum in the wave record, and sums over those in use.
#pragma once

#include <algorithm>

#include "state/wave_state.h"

namespace kor {

inline constexpr float least_wind = 0.1f;          // m/s; less is no wind
inline constexpr float least_wind_for_sea = 4.0f;  // m/s: a weaker one counts as this where it makes the sea
inline constexpr float seed_energy = 1.0e-4f;      // put into one bin of an empty spectrum
inline constexpr float least_given_sea = 0.02f;    // m: under wind, lower waves count as none
inline constexpr float lowest_of_wind_sea = 0.1f;  // Hz, where the wind makes it by itself

// Calls visit(f, d) for every bin in use.
template <class Visit>
void for_each_bin(Visit visit) {
    for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
        for (int f = 1; f <= wave.nf_calc; ++f) visit(f, d);
}

inline int middle_bin() { return (wave.nd_calc + 1) / 2; }

// Truncates towards zero, within limits.
inline int whole_bins(float bins, int first, int last) {
    return int(std::clamp(bins, float(first), float(last)));
}

// The directions of the half plane: a run with two passes divides it without a gap at its ends.
float direction_bin_width(int directions);
float direction_of_bin(int d);  // radians from the march

void set_frequency_widths(const array1<float>& frequency, int n, array1<float>& width);
void set_frequency_widths();  // of the spectrum in use; fewer than three bins keep theirs
float spectrum_height(int first_frequency, int last_frequency);  // 4 sqrt(E) of the densities
inline float spectrum_height() { return spectrum_height(1, wave.nf_calc); }
float direction_sum(const array2<float>& spectrum, int d);  // over the frequencies
bool seed_if_empty();  // at the frequency from which a wind sea grows; false when there are waves
void scale_spectrum(float factor);

}  // namespace kor
