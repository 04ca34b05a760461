// Radiation stresses (Longuet-Higgins and Stewart, 1964) and energy flux of a column, per unit density, as
// sums over its spectrum.
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

constexpr float smallest_k = 1e-10f;  // 1/m: the row has never been solved

// Sums over the frequencies of a row for each direction, with n = Cg / C.
struct directional_sums {
    bin_values energy{}, n_energy{}, cg_energy{};
};

KOR_WIDE_VECTORS
directional_sums sum_frequencies(int j, float depth) {
    directional_sums sums;
    const int lanes = whole_vectors(march.bins);
    for (int k = 1; k <= wave.nf_calc; ++k) {
        const float *spec = march.spec(j, k), *kwave = march.kwave(j, k);
        const float omega = wave_two_pi * wave.freq_calc(k);
#pragma omp simd
        for (int m = 0; m < lanes; ++m) {
            const float in_bin = spec[m], energy = kwave[m] > smallest_k ? in_bin : 0.0f;
            const float wavenumber = larger(kwave[m], smallest_k), n = group_ratio(wavenumber * depth);
            sums.energy[m] += energy;
            sums.n_energy[m] += n * energy;
            sums.cg_energy[m] += n * omega / wavenumber * energy;
        }
    }
    return sums;
}

struct stress_tensor {
    float xx = 0, yy = 0, xy = 0;
};

// The mean of three rows, where land stands aside.
float mean_depth(int c, int j) {
    const float own = wave.tot_depth(c, j), below = wave.tot_depth(c, j - 1),
                above = wave.tot_depth(c, j + 1);
    const float mean =
        (own + (below > wave_no_water ? below : own) + (above > wave_no_water ? above : own)) / 3;
    return mean > wave_dry_depth ? mean : own;
}

stress_tensor stress_of_cell(int c, int j) {
    if (wave.tot_depth(c, j) <= wave_no_water) return {};
    const directional_sums sums = sum_frequencies(j, mean_depth(c, j));
    stress_tensor s;
    for (int m = 0; m < march.bins; ++m) {
        const float cos = march.centres.cos[m], sin = march.centres.sin[m];
        s.xx += (cos * cos + 1) * sums.n_energy[m] - 0.5f * sums.energy[m];
        s.yy += (sin * sin + 1) * sums.n_energy[m] - 0.5f * sums.energy[m];
        s.xy += sin * cos * sums.n_energy[m];
    }
    return {g_wave * s.xx, g_wave * s.yy, g_wave * s.xy};
}

wave_vector flux_of_cell(int c, int j) {
    wave_vector flux;
    if (wave.tot_depth(c, j) <= wave_no_water) return flux;
    const directional_sums sums = sum_frequencies(j, wave.tot_depth(c, j));
    for (int m = 0; m < march.bins; ++m) {
        flux.x += g_wave * march.centres.cos[m] * sums.cg_energy[m];
        flux.y += g_wave * march.centres.sin[m] * sums.cg_energy[m];
    }
    return flux;
}

}  // namespace

void wave_rad_stress(int c) {
    const int rows = wave.nj_c;
    for_march_rows(2, rows - 1, [c](int j) {
        stress_tensor s = stress_of_cell(c, j);
        if (march.in_back_pass)  // reflected waves add to the incident ones, and their x is reversed
            s = {wave.rs_xx(c, j) + s.xx, wave.rs_yy(c, j) + s.yy, wave.rs_xy(c, j) - s.xy};
        wave.rs_xx(c, j) = s.xx;
        wave.rs_yy(c, j) = s.yy;
        wave.rs_xy(c, j) = s.xy;
    });
    if (rows < 2) return;
    for (array2<float>* stress : {&wave.rs_xx, &wave.rs_yy, &wave.rs_xy}) {
        (*stress)(c, 1) = (*stress)(c, 2);
        (*stress)(c, rows) = (*stress)(c, rows - 1);
    }
}

// The fields are cleared before a first pass, so that a second one adds to it.
void wave_energy_flux(int c) {
    for_march_rows(2, wave.nj_c - 1, [c](int j) {
        const wave_vector flux = flux_of_cell(c, j);
        march.flux_x(c, j) += flux.x;
        march.flux_y(c, j) += flux.y;
    });
}

}  // namespace kor
