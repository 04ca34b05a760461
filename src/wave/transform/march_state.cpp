// Operations on the spectrum of one row of the column in hand.
#include "wave/transform/march_state.h"

#include "base/angles.h"

namespace kor {

void column_bins::copy_row(int from, int to) {
    for (int k = 1; k <= values_.extent(3); ++k)
        std::copy_n((*this)(from, k), values_.extent(1), (*this)(to, k));
}

int direction_bin(float theta) {
    const float place = (wave_pi / 2 + theta - wave.dtheta) / wave.dtheta + 1.5f;
    return int(smaller(larger(float(wave.dir_first), place), float(wave.nd_calc))) - wave.dir_first;
}

int mirror_shift(float wall_degrees) {
    constexpr float rounding = 1.00001f;  // twice 30 degrees are twelve bins of 5, not just under twelve
    return int(2 * wall_degrees * radians_per_degree / wave.dtheta * rounding);
}

void scale_spectrum(int row, float factor) {
    for (int k = 1; k <= wave.nf_calc; ++k) {
        float* energy = march.spec(row, k);
        for (int m = 0; m < march.bins; ++m) energy[m] *= factor;
    }
}

void scale_row_to(int row, float energy) {
    if (march.e_col(row) > 0) scale_spectrum(row, energy / march.e_col(row));
    march.e_col(row) = energy;
}

void copy_row(int from, int to) {
    march.spec.copy_row(from, to);
    march.e_col(to) = march.e_col(from);
}

float mean_direction(int row, int first, int last) {
    bin_values by_direction{};
    for (int k = first; k <= last; ++k) {
        const float* energy = march.spec(row, k);
        for (int m = 0; m < march.lanes; ++m) by_direction[m] += energy[m];
    }
    float along = 0, across = 0;
    for (int m = 0; m < march.bins; ++m) {
        along += by_direction[m] * march.centres.cos[m];
        across += by_direction[m] * march.centres.sin[m];
    }
    return std::atan2(across, along);
}

}  // namespace kor
