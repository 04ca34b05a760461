#include "wave/pass/spectrum_bins.h"

#include <cmath>

namespace kor {

float direction_bin_width(int directions) {
    return wave_pi / float(wave.has_two_passes() ? directions : directions + 1);
}

float direction_of_bin(int d) {
    return float(d) * wave.dtheta - (wave_pi / 2 + (wave.has_two_passes() ? wave.dtheta / 2 : 0.0f));
}

void set_frequency_widths(const array1<float>& frequency, int n, array1<float>& width) {
    if (n < 3) return;
    for (int f = 2; f < n; ++f) width(f) = (frequency(f + 1) - frequency(f - 1)) / 2;
    width(1) = width(2);
    width(n) = width(n - 1);
}

void set_frequency_widths() { set_frequency_widths(wave.freq_calc, wave.nf_calc, wave.dfreq_calc); }

float spectrum_height(int first_frequency, int last_frequency) {
    double energy = 0.0;
    for_each_bin([&](int f, int d) {
        if (f >= first_frequency && f <= last_frequency) energy += wave.spec2d(f, d) * wave.dfreq_calc(f);
    });
    return float(4.0 * std::sqrt(wave.dtheta * energy));
}

float direction_sum(const array2<float>& spectrum, int d) {
    float sum = 0.0f;
    for (int f = 1; f <= wave.nf_calc; ++f) sum += spectrum(f, d);
    return sum;
}

bool seed_if_empty() {
    float energy = 0.0f;
    for_each_bin([&](int f, int d) { energy += wave.spec2d(f, d); });
    if (energy >= seed_energy) return false;
    // The same in every wind: regrouping begins from it, and other groups would make other waves.
    constexpr float young_sea = 0.36f;  // Hz
    int f = 1;
    while (f < wave.nf_calc && wave.freq_calc(f) <= young_sea) ++f;
    wave.spec2d(f, (wave.dir_first + wave.nd_calc) / 2) = seed_energy;
    return true;
}

void scale_spectrum(float factor) {
    for_each_bin([&](int f, int d) { wave.spec2d(f, d) *= factor; });
}

}  // namespace kor
