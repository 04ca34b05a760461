// The start of a march: its storage for the pass, and the input spectrum in every row of the offshore column.
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"
#include "wave/transform/transform.h"
#include "wave/turn_bins.h"

namespace kor {
namespace {

void set_direction_bins() {
    march.bins = wave.nd_calc - wave.dir_first + 1;
    march.lanes = whole_vectors(march.bins);
    const float first = wave.dir_angle(wave.dir_first);
    march.centres = direction_fan(first, wave.dtheta, march.bins);
    march.edges = direction_fan(first - wave.dtheta / 2, wave.dtheta, march.bins + 1);
    march.wind_weight = {};
    std::copy_n(&wave.wind_dir_weight(wave.dir_first), march.bins, march.wind_weight.begin());
}

void spread_over_row(int j) {
    const bool turned =
        wave.ibnd == nested_direction_varies_too && std::abs(wave.bnd_shift(j)) >= smallest_turn;
    for (int k = 1; k <= wave.nf_calc; ++k) {
        float* energy = march.spec(j, k);
        for (int m = 0; m < march.bins; ++m)
            energy[m] = wave.bnd_height_factor(j) * wave.spec2d(k, wave.dir_first + m);
        if (turned) turn_bins({energy, std::size_t(march.bins)}, wave.bnd_shift(j));
    }
}

bool reaches_anywhere(const array2<float>& u, const array2<float>& v, float speed) {
    for (int j = 1; j <= wave.nj_c; ++j)
        for (int i = 1; i <= wave.ni_c; ++i)
            if (squared(u(i, j)) + squared(v(i, j)) >= squared(speed)) return true;
    return false;
}

}  // namespace

void wave_spec_init() {
    const int rows = wave.nj_c;
    set_direction_bins();
    march.spec.alloc(march.bins, rows, wave.nf_calc);
    march.kwave.alloc(march.bins, rows, wave.nf_calc);
    wave_column_alloc();

    for (int j = 1; j <= rows; ++j) spread_over_row(j);
    march.e_col.alloc(rows, energy_of(wave.hs_in));
    march.march_len = wave.dx_c(1);
    march.step = 1;
    for (auto* heights : {&march.row_hs, &march.unbroken_hs}) heights->alloc(rows, wave.hs_in);
    for (auto* ground : {&march.runup_top, &march.runup_ground}) ground->alloc(rows);
    march.runup_foot.alloc(rows);
    march.row_wave_dir.alloc(rows, wave.principal_dir);
    march.row_wind_dir.alloc(rows);
    march.row_fpeak.alloc(rows);
    march.row_hs_cap = wave.bnd_height;
    march.wind_speed = wave.wind_speed;
    march.under_wind = wave.wind_found ? reaches_anywhere(wave.wind_u, wave.wind_v, wave_light_air)
                                       : wave.wind_speed >= wave_light_air;
    march.struct_seen = march.in_back_pass = false;
}

}  // namespace kor
