// The reported wave fields of a spectrum: reflected waves and the two passes merged, columns without
// variation evened out, directions in the frame of the file's grid. The text files are written between these
// steps.
#include <cmath>

#include "base/angles.h"
#include "wave/results/wave_results.h"
#include "wave/wave_cells.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

// The direction of the weighted sum of two unit vectors; degrees.
float mean_direction(float weight1, float degrees1, float weight2, float degrees2) {
    const float a = degrees1 * radians_per_degree, b = degrees2 * radians_per_degree;
    return std::atan2(weight1 * std::sin(a) + weight2 * std::sin(b),
                      weight1 * std::cos(a) + weight2 * std::cos(b)) /
           radians_per_degree;
}

void spread_uniform_columns(array2<float>& height, array2<float>& period, array2<float>& direction) {
    for (int i = 1, last = wave_uniform_columns(); i <= last; ++i) {
        for (auto* field : {&height, &period, &direction}) spread_middle_row(*field, i);
        if (wave.ibk == breaking_marks) spread_middle_row(wave.brk_flag, i);
        if (wave.writes_dissipation()) spread_middle_row(wave.brk_diss, i);
    }
}

// Reflected heights add to the incident ones; the seas of two passes add their energies.
void merge_secondary_waves() {
    for_each_wave_cell([](int i, int j) {
        float &height = wave.wv_height(i, j), &period = wave.wv_period(i, j), &direction = wave.wv_dir(i, j);
        height = wave.wv_height_calc(i, j);
        if (wave.bwd_refl_on && wave.wave_pass == only_pass)
            direction = mean_direction(height, direction, wave.wv_height2(i, j), wave.wv_dir2(i, j));
        if (wave.wave_pass == only_pass) height += wave.wv_height2(i, j);
        if (wave.wave_pass != second_pass) return;
        const float own = height * height, other = std::pow(opposite(wave.wv_height2, i, j), 2.0f);
        height = std::sqrt(own + other);
        direction = mean_direction(own, direction, other, opposite(wave.wv_dir2, i, j) + 180.0f);
        period = (own * period + other * opposite(wave.wv_period2, i, j)) / (own + 1.0e-10f + other);
    });
    for (int j = 1; j <= wave.nj_c; ++j)
        if (wave.wet_mask(1, j) == cell_blocked) wave.wv_height(1, j) = 0.0f;
}

void keep_first_pass() {
    const bool by_cycle = wave.is_in_series() && stamp_has_short_time();
    wave.first = {by_cycle ? wave.iidate : wave.spec_time, wave.wv_setup, wave.setup_level, wave.brk_diss,
                  wave.brk_flag};
    if (wave.computes_setup()) write_setup_exchange();
    if (!wave.splits_swell_and_sea()) return;
    for (auto* field : {&wave.swell_height, &wave.swell_period, &wave.swell_dir, &wave.sea_height,
                        &wave.sea_period, &wave.sea_dir})
        turn_by_half(*field);
    for (auto* field : {&wave.swell_dir, &wave.sea_dir})
        for (float& direction : *field) direction -= std::copysign(180.0f, direction);
}

void merge_first_breaking() {
    for_each_wave_cell([](int i, int j) {
        wave.brk_flag(i, j) = std::max(wave.brk_flag(i, j), opposite(wave.first.brk_flag, i, j));
        wave.brk_diss(i, j) += opposite(wave.first.brk_diss, i, j);
    });
}

// Of two water levels. Dry ground has 0, which may be above them.
float higher_level(float a, float b) { return a == 0.0f ? b : b == 0.0f ? a : std::max(a, b); }

// From here on the results carry the stamp of the first pass, which has no date.
void merge_first_setup() {
    wave.spec_date = wave.first.stamp / stamp_time_range;
    wave.spec_time = wave.first.stamp % stamp_time_range;
    for_each_wave_cell([](int i, int j) {
        wave.wv_setup(i, j) = higher_level(wave.wv_setup(i, j), opposite(wave.first.wv_setup, i, j));
        wave.setup_level(i, j) = higher_level(wave.setup_level(i, j), opposite(wave.first.setup_level, i, j));
    });
}

void turn_directions_to_file() {
    static constexpr float no_data = -99.9f;
    const auto turn = [](array2<float>& field) {
        for (float& direction : field) {
            direction += wave.orientation().degrees();
            if (wave.wave_pass == only_pass) direction = std::max(direction, no_data);
        }
    };
    turn(wave.wv_dir);
    if (!wave.splits_swell_and_sea()) return;
    turn(wave.swell_dir);
    turn(wave.sea_dir);
}

bool varies_across(const array2<float>& field, int i) {
    for (int j = 2; j <= wave.nj_c; ++j)
        if (std::abs(field(i, j) - field(i, 1)) > 0.001f * std::abs(field(i, 1))) return true;
    return false;
}

bool boundary_varies() {
    for (int j = 1; j <= wave.nj_c; ++j)
        if (std::abs(wave.bnd_height_factor(j) - wave.bnd_height_factor(1)) > 0.001f ||
            (wave.ibnd == nested_direction_varies_too && std::abs(wave.bnd_shift(j)) >= 0.01f))
            return true;
    return false;
}

}  // namespace

int wave_uniform_columns() {
    if (wave.asks_for_currents() || wave.wind_dir != 0.0f || wave.bwd_refl_on || wave.block_on ||
        !wave.feature_cells.empty() || boundary_varies())
        return 0;
    const auto varies = [](int i) {
        const auto inputs = {&wave.bfric,  &wave.mud_visc, &wave.curr_u,
                             &wave.curr_v, &wave.wind_u,   &wave.wind_v};
        return wave.col_varies2(i) ||
               std::ranges::any_of(inputs, [&](auto* field) { return varies_across(*field, i); });
    };
    int columns = 0;
    while (columns + 1 < wave.ni_c && !varies(columns + 1)) ++columns;
    return columns;
}

void wave_postproc(wave_text_files& files) {
    write_nest_spectra(files);
    // Each of two passes is evened out by itself: the other one's sea may have met an island by then.
    if (wave.wave_pass == first_pass) spread_uniform_columns(wave.wv_height2, wave.wv_period2, wave.wv_dir2);
    if (wave.wave_pass == second_pass)
        spread_uniform_columns(wave.wv_height_calc, wave.wv_period, wave.wv_dir);
    merge_secondary_waves();
    if (wave.wave_pass == only_pass && wave.imod == lower_left) write_point_table();
    if (wave.wave_pass != second_pass) spread_uniform_columns(wave.wv_height, wave.wv_period, wave.wv_dir);
    write_observed_spectra(files);
    wave_setup_levels();
    if (wave.wave_pass == first_pass) {
        keep_first_pass();
        files.flush();
        return;
    }

    if (wave.wave_pass == second_pass) merge_first_breaking();
    write_dissipation_and_forcing(files);
    write_setup_stamp(files);
    if (wave.wave_pass == second_pass && wave.computes_setup()) merge_first_setup();
    turn_directions_to_file();
    write_wave_fields(files);
    write_observation_table(files);
    files.flush();
}

}  // namespace kor
