// How spectrum and grid are turned for a pass: the turn of nested spectra, the check of the height, the calm,
// the choice of the corner from which the waves are marched, and the depth on the computational grid.
#include <cmath>
#include <utility>

#include "base/angles.h"
#include "wave/pass/pass_storage.h"
#include "wave/pass/spectrum_bins.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave_cells.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

constexpr float least_depth = 0.01f;  // m, of a wet cell

bool wind_makes_the_sea() { return wave.hs_in < 0.005f; }

bool has_wind() { return wave.wind_found || wave.wind_speed >= least_wind; }

// The present water, with all that adds to its level; land where the flow has fallen dry.
float water_depth(wave_cell at) {
    return wave.dry_base(at.i, at.j) ? wave_land_depth : wave.depth_in(at.i, at.j) + wave.water_level;
}

float deepest_water() {
    float deepest = wave_land_depth;
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i) deepest = std::max(deepest, water_depth({i, j}));
    return deepest;
}

// The mean of the positive depths along the offshore edge of a corner; 10 m when there are none.
float mean_offshore_depth(int corner) {
    const wave_orientation turn{corner, wave.ni, wave.nj};
    float sum = 0.0f;
    int count = 0;
    for (int j = 1; j <= turn.nj_c(); ++j) {
        const float depth = water_depth(turn.to_file({1, j}));
        if (depth <= 0.0f) continue;
        sum += depth;
        ++count;
    }
    return count > 0 ? sum / float(count) : 10.0f;
}

// The half of the spectrum that enters through a side becomes the other half of the turned spectrum, and is
// lowered where that side is shallower than the offshore edge.
void turn_spectrum_by_quarter(int corner) {
    const float factor =
        std::min(1.0f, std::sqrt(mean_offshore_depth(corner) / mean_offshore_depth(lower_left)));
    const int shift = corner == lower_right ? -middle_bin() : middle_bin();
    const array2<float> before = wave.spec2d;
    for_each_bin([&](int f, int d) {
        const int from = d - shift;
        if (from >= wave.dir_first && from <= wave.nd_calc)
            wave.spec2d(f, d) = factor * before(f, from);
        else if (corner == lower_right || d <= middle_bin())
            wave.spec2d(f, d) = 0.0f;
    });
}

int corner_facing_the_wind() {
    float& direction = wave.wind_degrees;
    if (std::abs(direction) > 180.0f) direction -= std::copysign(360.0f, direction);
    if (std::abs(direction) <= 45.0f) return lower_left;

    int corner = upper_right;
    if (std::abs(std::abs(direction) - 90.0f) < 45.0f) {
        corner = direction > 0.0f ? lower_right : upper_left;
        direction -= std::copysign(90.0f, direction);
        turn_spectrum_by_quarter(corner);
    } else {
        direction -= std::copysign(180.0f, direction);
        wave.spec2d.fill(0.0f);
    }
    wave.hs_in = spectrum_height();
    wave_say("Original 4*sqrt(E) =", wave.hs_in, "m");
    if (seed_if_empty()) wave.hs_in = spectrum_height();  // so that the wind's sea begins alike at every side
    return corner;
}

void scale_to_height(float height) {
    if (wave.hs_in <= 0.0f || height == wave.hs_in) return;
    scale_spectrum(std::pow(height / wave.hs_in, 2.0f));
    wave.hs_in = height;
}

void fill_total_depth() {
    wave.depth_max = deepest_water();
    for_each_wave_cell([](int i, int j, wave_cell from) { wave.tot_depth(i, j) = water_depth(from); });
}

// Single dry cells of the last column are filled, and wet cells that the march cannot pass are dried.
void close_gaps_and_channels() {
    auto& d = wave.tot_depth;
    const int ni = wave.ni_c, nj = wave.nj_c;
    if (nj < 2) return;
    for (int j = 2; j < nj; ++j)
        if (d(ni, j) < least_depth && d(ni, j - 1) >= 0.0f && d(ni, j + 1) >= 0.0f)
            d(ni, j) = std::max(least_depth, (d(ni, j - 1) + d(ni, j + 1)) / 2);
    if (d(ni, nj) > 0.0f && d(ni, nj - 1) <= 0.0f) d(ni, nj) = 0.0f;
    if (d(ni, 1) > 0.0f && d(ni, 2) <= 0.0f) d(ni, 1) = 0.0f;
    for (int i = 2; i <= ni; ++i) {
        if (d(i, 1) >= least_depth && d(i, 2) < least_depth) d(i, 1) = 0.0f;
        if (d(i, nj) >= least_depth && d(i, nj - 1) < least_depth) d(i, nj) = 0.0f;
    }
    for (int j = 2; j < nj; ++j)
        for (int i = 2; i <= ni; ++i)
            if (d(i, j) >= 0.0f && d(i, j) < least_depth) d(i, j) = 0.0f;
    for (int j = 2; j < nj; ++j)
        for (int i = 2; i <= ni; ++i)
            if (d(i, j) >= least_depth && d(i, j - 1) <= 0.0f && d(i, j + 1) <= 0.0f) d(i, j) = 0.0f;
}

}  // namespace

void wave_check_height(bool nested) {
    int principal = 1;
    float largest = 0.0f;
    for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
        if (const float sum = direction_sum(wave.spec2d, d); sum > largest) {
            largest = sum;
            principal = d;
        }
    wave.principal_dir = wave.dir_angle(principal);

    wave.hs_in = spectrum_height();
    if (nested && wave.href >= 1.0e-4f) scale_to_height(wave.href);
}

void wave_limit_height() {
    constexpr float most_of_depth = 0.78f;
    float deepest = 0.0f;
    for (int j = 1; j <= wave.nj_c; ++j) deepest = std::max(deepest, wave.tot_depth(1, j));
    if (deepest > 0.0f && !wave.joins_nest_points())
        scale_to_height(std::min(wave.hs_in, most_of_depth * deepest));

    const bool no_water = wind_makes_the_sea() ? wave.depth_max <= 0.0f : deepest == 0.0f;
    if (no_water && !std::exchange(wave.lack_of_water_told, true))
        diag_print_warning("The waves find no water where they begin: ", "  File: " + wave.dep_file,
                           "  Its depths count downwards from the datum");
}

bool wave_is_calm() {
    const float calm_height = deepest_water() > 3.0f ? 0.05f : 0.001f;
    wave_report("Original 4*sqrt(E) :", wave.hs_in, "m");
    wave_say("isteer,iidate =", wave.isteer, wave.iidate);
    return !has_wind() && !wave.is_in_series() && wave.hs_in < calm_height;
}

void wave_set_calm_results() {
    constexpr float calm_height = 0.01f;
    wave_alloc_pass(lower_left);
    fill_total_depth();
    wave.wv_height_calc.fill(calm_height);
    wave.wv_period.fill(1.0f);
    wave.wv_period2.fill(1.0f);
    wave.fix_wind_dir();
    for (int i = 1; i <= wave.ni; ++i) {
        console_line("Column " + free_form(i));
        console_line("Average wave height = " + fixed(calm_height, 10, 4));
    }
}

int wave_choose_corner() {
    if (wave.wave_pass != only_pass) return wave.wave_pass == first_pass ? lower_left : upper_right;
    if (wave.joins_nest_points() && wave.hs_in < 0.01f) wave.hs_in = 0.02f;
    if (!has_wind()) return lower_left;
    if (wave.hs_in < 0.01f) wave.iprp_run = wind_chooses_corner;
    return wave.iprp_run == wind_chooses_corner ? corner_facing_the_wind() : lower_left;
}

void wave_orient_grid(int corner) {
    const std::string names[] = {"Lower-Left", "Lower-Right", "Upper-Right", "Upper-Left"};
    if (wave.wave_pass != first_pass)
        wave_say_lines({" ", "*** Set Local " + names[corner] + " Corner as Origin"});
    wave_alloc_pass(corner);
    fill_total_depth();
    for (float& depth : wave.tot_depth)
        if (depth <= -least_depth) depth = wave_land_depth;
}

void wave_warn_of_opposing_wind() {
    constexpr float strong_wind = 10.0f, least_share = 0.1f;  // m/s, and of the water
    if (wave.wave_pass != only_pass || wave.opposing_wind_told) return;
    const float uniform = wave.wind_speed * std::cos(wave.wind_degrees * radians_per_degree);
    int water = 0, opposed = 0;
    for_each_wave_cell([&](int i, int j, wave_cell) {
        if (wave.tot_depth(i, j) <= 0.0f) return;
        ++water;
        if ((wave.wind_found ? wave.wind_u(i, j) : uniform) <= -strong_wind) ++opposed;
    });
    if (float(opposed) <= least_share * float(water)) return;
    wave.opposing_wind_told = true;
    const int percent = int(std::lround(100.0f * float(opposed) / float(water)));
    diag_print_warning("Strong wind blows against the march of the waves, and raises none there: ",
                       "  Spectrum" + wave_stamp_text(1) + ", " + free_form(percent) + " % of the water",
                       "  A second pass makes these waves: iview 1, with iprp 0");
}

void wave_clean_depths() {
    if (wind_makes_the_sea()) {  // from the first column on
        if (wave.wind_speed >= least_wind) wave.principal_dir = wave.wind_degrees * radians_per_degree;
        for (int j = 1; j <= wave.nj_c; ++j)
            wave.tot_depth(1, j) = std::max(wave.tot_depth(1, j), least_depth);
    }
    close_gaps_and_channels();
}

void wave_restore_first_column() {
    const wave_orientation turn = wave.orientation();
    for (int j = 1; j <= wave.nj_c; ++j) {
        float& depth = wave.tot_depth(1, j);
        if (depth != least_depth || water_depth(turn.to_file({1, j})) >= least_depth) continue;
        depth = wave_land_depth;
        wave.wv_height_calc(1, j) = 0.0f;
        if (wave.wave_pass == first_pass) wave.wv_height2(1, j) = 0.0f;
    }
}

}  // namespace kor
