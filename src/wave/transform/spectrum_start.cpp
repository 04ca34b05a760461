// The start of a march: its storage for the pass, and the input spectrum in every row of the offshore column.
#include <omp.h>

#include "state/steer_state.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"
#include "wave/transform/transform.h"

namespace kor {
namespace {

constexpr int directions_vary = 2;       // of ibnd
constexpr float smallest_shift = 0.01f;  // bins

int march_threads() {
    const int offered = steer.steer_run_mode == run_steered ? omp_get_max_threads() : std::max(wave.iproc, 1);
    return wave.nonln == 1 ? offered : std::min(offered, wave.nf_calc);  // they share rows, or frequencies
}

void set_direction_bins() {
    march.bins = wave.nd_calc - wave.dir_first + 1;
    march.lanes = whole_vectors(march.bins);
    const float first = wave.dir_angle(wave.dir_first);
    march.centres = direction_fan(first, wave.dtheta, march.bins);
    march.edges = direction_fan(first - wave.dtheta / 2, wave.dtheta, march.bins + 1);
    march.wind_weight = {};
    std::copy_n(&wave.wind_dir_weight(wave.dir_first), march.bins, march.wind_weight.begin());
}

// Whole bins pile up in the end bin; what the remaining fraction moves past it is lost.
void turn_bins(float* energy, int bins, float shift) {
    const float whole = std::trunc(shift), fraction = shift - whole;
    const int steps = int(std::clamp(whole, -float(bins), float(bins)));
    bin_values moved{};
    for (int m = 0; m < bins; ++m) moved[std::clamp(m + steps, 0, bins - 1)] += energy[m];

    const float share = std::abs(fraction) >= smallest_shift ? std::abs(fraction) : 0.0f;
    for (int m = 0; m < bins; ++m) {
        const int giver = fraction > 0 ? m - 1 : m + 1;
        energy[m] = (1 - share) * moved[m] + (giver >= 0 ? share * moved[giver] : 0.0f);
    }
}

void spread_over_row(int j) {
    const bool turned = wave.ibnd == directions_vary && std::abs(wave.bnd_shift(j)) >= smallest_shift;
    for (int k = 1; k <= wave.nf_calc; ++k) {
        float* energy = march.spec(j, k);
        for (int m = 0; m < march.bins; ++m)
            energy[m] = wave.bnd_height_factor(j) * wave.spec2d(k, wave.dir_first + m);
        if (turned) turn_bins(energy, march.bins, wave.bnd_shift(j));
    }
}

}  // namespace

void wave_spec_init() {
    const int rows = wave.nj_c;
    march.threads = march_threads();
    set_direction_bins();
    march.spec.alloc(march.bins, rows, wave.nf_calc);
    march.kwave.alloc(march.bins, rows, wave.nf_calc);
    wave_column_alloc();

    for (int j = 1; j <= rows; ++j) spread_over_row(j);
    march.e_col.alloc(rows, energy_of(wave.hs_in));
    march.march_len = wave.dx_c(1);
    for (auto* heights : {&march.row_hs, &march.runup_hq, &march.runup_hs_steady, &march.runup_hs_mean})
        heights->alloc(rows, wave.hs_in);
    march.row_wave_dir.alloc(rows, wave.principal_dir);
    march.row_wind_dir.alloc(rows);
    march.row_fpeak.alloc(rows);
    march.row_hs_cap = wave.bnd_height;
    march.wind_speed = wave.wind_speed;
    march.wind_dir = wave.wind_dir;
    march.struct_seen = march.in_back_pass = false;
}

}  // namespace kor
