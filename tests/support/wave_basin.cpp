#include "support/wave_basin.h"

#include <cmath>
#include <iostream>
#include <sstream>

#include "base/angles.h"
#include "state/steer_state.h"
#include "state/wave_state.h"
#include "wave/pass/pass_storage.h"
#include "wave/pass/wave_pass.h"
#include "wave/transform/transform.h"

namespace kor {
namespace {

void lay_grid(const wave_basin& basin) {
    wave.ni = basin.ni;
    wave.nj = basin.nj;
    wave.dx = basin.cell;
    wave.dx_in.alloc(basin.ni, basin.cell);
    wave.dy_in.alloc(basin.nj, basin.cell);
    wave.level_base.alloc(basin.ni, basin.nj);
    wave.depth_in.alloc(basin.ni, basin.nj);
    wave_alloc_boundary_rows();
    wave_alloc_pass(lower_left);
    for (int j = 1; j <= basin.nj; ++j)
        for (int i = 1; i <= basin.ni; ++i) {
            const float depth = basin.depth(i, j);
            wave.depth_in(i, j) = depth;
            wave.tot_depth(i, j) = depth > 0 ? depth : wave_land_depth;
            wave.depth_max = std::max(wave.depth_max, depth);
            wave.curr_u(i, j) = basin.u(i, j);
            wave.curr_v(i, j) = basin.v(i, j);
        }
}

void lay_spectrum(const wave_basin& basin) {
    wave.nd_in = wave.nd_calc = 35;
    wave.nf_in = wave.nf_calc = int(basin.frequencies.size());
    wave.dtheta = wave_pi / 36;
    wave.principal_dir = basin.degrees * radians_per_degree;
    for (int k = 1; k <= wave.nf_calc; ++k) {
        wave.freq_calc(k) = basin.frequencies[k - 1];
        wave.dfreq_calc(k) = 0.02f;
    }
    double sum = 0;
    for (int m = 1; m <= wave.nd_calc; ++m) {
        const float theta = wave.dir_angle(m) = float(m) * wave.dtheta - wave_pi / 2;
        wave.dir_cos(m) = std::cos(theta);
        wave.dir_sin(m) = std::sin(theta);
        const float off = theta - wave.principal_dir;
        const float share = basin.spreading == 0
                                ? float(std::abs(off) < wave.dtheta / 2)
                                : std::pow(std::max(std::cos(off), 0.0f), float(basin.spreading));
        for (int k = 1; k <= wave.nf_calc; ++k)
            sum += wave.spec2d(k, m) = std::ldexp(share, -std::abs(k - basin.peak));
    }
    for (float& energy : wave.spec2d) energy *= float(basin.hs * basin.hs / 16 / sum);
    wave.hs_in = basin.hs;
    wave.bnd_height.fill(basin.hs);
    wave.fp_bin = basin.peak;
    wave.wave_tp = 1 / wave.freq_calc(basin.peak);
    wave.wave_l0 = 1.56f * std::pow(wave.wave_tp / 1.05f, 2.0f);
}

}  // namespace

void lay_wave_basin(const wave_basin& basin) {
    wave = {};
    steer.steer_run_mode = run_wave;
    wave.akap = 0;
    wave.iwvbk_run = 2;
    lay_grid(basin);
    lay_spectrum(basin);
}

void set_basin_wind(float speed, float degrees) {
    wave.wind_speed = speed;
    wave.wind_dir = degrees * radians_per_degree;
    wave.wind_omega = std::min(2 * wave_pi, 0.9f * g_wave / speed);
    for (int m = 1; m <= wave.nd_calc; ++m)
        wave.wind_dir_weight(m) =
            2.666e-4f * g_wave / wave_pi * std::pow(std::cos((wave.dir_angle(m) - wave.wind_dir) / 2), 4.0f);
}

void start_basin_march() {
    wave.mound_level.alloc(int(wave.mound_cells.size()));
    wave.mound_upslope.alloc(int(wave.mound_cells.size()));
    wave.spec_save.alloc(int(wave.kout_cells.size() + wave.nest_cells.size()), wave_max_bins, wave_max_bins);
    wave_place_mounds();
    wave_flag_varying_columns();
    wave_corner_depths();
    wave_classify_cells();
    console_of(wave_list_reflections);
    wave_corner_currents();
    wave_spec_init();
}

std::string march_basin() {
    start_basin_march();
    return console_of([] { wave_transform(wave_march_start()); });
}

std::string console_of(const std::function<void()>& action) {
    struct diversion {
        std::ostringstream text;
        std::streambuf* console = std::cout.rdbuf(text.rdbuf());
        ~diversion() { std::cout.rdbuf(console); }
    } diverted;
    action();
    return diverted.text.str();
}

}  // namespace kor
