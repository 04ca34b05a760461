// From the spectrum of a column to the fields of its cells: height with its breaking cap, period, direction,
// swell and sea, and the running values that later columns need.
#include <numbers>

#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

constexpr float swell_limit = 0.09f;  // Hz

void report(int c, const std::string& line) {
    console_line(line);
    if (c % 10 == 0) log_lines({line});
}

void save_point_spectra(int c) {
    for (const auto [j, entry] : march.points(c))
        for (int k = 1; k <= wave.nf_calc; ++k)
            for (int m = 0; m < march.bins; ++m)
                wave.spec_save(entry + 1, k, wave.dir_first + m) =
                    march.spec(j, k)[m] / wave.dfreq_calc(k) / wave.dtheta;
}

void save_reflected_spectra(int c) {
    for (const auto [j, entry] : march.bwd_reflections(c))
        for (int k = 1; k <= wave.nf_calc; ++k)
            std::copy_n(march.spec(j, k), march.lanes, march.back_refl_src(entry + 1, k));
}

// Land that adjoins the cell or, up to three cells ahead and aside, lies within some three wave heights.
bool near_land(int c, int j, float hs) {
    for (int jj = std::max(j - 3, 1); jj <= std::min(j + 3, wave.nj_c); ++jj)
        for (int cc = c; cc <= std::min(c + 3, wave.ni_c); ++cc) {
            if (wave.tot_depth(cc, jj) >= wave_dry_depth || wave.wet_mask(cc, jj) == cell_blocked) continue;
            const float ahead = float(cc - c), aside = float(jj - j);
            const float distance2 = squared(ahead * wave.dx_c(c)) + squared(aside * wave.dy_c(j));
            if (ahead * ahead + aside * aside <= 2 || std::trunc(distance2) <= 10 * hs * hs) return true;
        }
    return false;
}

// The energy of a row by frequency.
struct frequency_spectrum {
    std::array<float, wave_max_bins + 1> energy;  // from 1
    int peak = wave.nf_calc;                      // of equal ones the highest; never below 0.04 Hz

    explicit frequency_spectrum(int j) {
        float largest = 0;
        for (int k = wave.nf_calc; k >= 1; --k) {
            energy[k] = sum_of_bins(march.spec(j, k), march.lanes);
            if (wave.freq_calc(k) < 0.04f || !(energy[k] > largest)) continue;
            largest = energy[k];
            peak = k;
        }
    }

    int last_swell_bin() const {
        if (wave.freq_calc(peak) <= swell_limit)
            return peak + 1 < wave.nf_calc && wave.freq_calc(peak + 1) <= 0.11f ? peak + 1 : peak;
        int k = 1;
        while (wave.freq_calc(k) <= swell_limit) ++k;
        return k == 1 ? 0 : k;
    }
};

// That of the incident peak, or of the longer one that the wind has raised in the row: a short sea that
// enters would cap a storm's 2 m too low.
float wavenumber_for_cap(int j) {
    const int bin = direction_bin(march.row_wave_dir(j));
    const int peak = march.under_wind ? std::min(wave.fp_bin, frequency_spectrum(j).peak) : wave.fp_bin;
    return std::abs(march.kwave(j, peak)[bin]);
}

void set_height(int c, int j) {
    float hs = height_of(std::max(march.e_col(j), wave_no_energy));
    const float highest = wave_highest(c, j);
    if (hs >= 1.01f * highest) {
        scale_spectrum(j, squared(highest / hs));
        hs = highest;
        wave.brk_flag(c, j) = 1;
    } else if (wave.brk_flag(c, j) != 1 && near_land(c, j, hs)) {
        wave.brk_flag(c, j) = 1;
    }
    wave.wv_height_calc(c, j) = march.row_hs(j) = hs;
    if (wave.wave_pass == first_pass) wave.wv_height2(c, j) = hs;
}

// Height, mean period and direction of the frequencies first to last. A second pass adds them to the first.
void set_part(int j, const frequency_spectrum& spectrum, int first, int last, float period_without_waves,
              float& height, float& period, float& degrees) {
    float m0 = 0, m1 = 0;
    for (int k = first; k <= last; ++k) {
        m0 += spectrum.energy[k];
        m1 += wave.freq_calc(k) * spectrum.energy[k];
    }
    float height2 = 16 * std::max(m0, 0.0f), mean_period = m0 > 1e-4f ? m0 / m1 : period_without_waves;
    float theta = mean_direction(j, first, last);
    if (wave.wave_pass == second_pass) {
        const float earlier2 = height * height, earlier_theta = degrees * radians_per_degree;
        if (height2 + earlier2 > 0)
            mean_period = (period * earlier2 + mean_period * height2) / (height2 + earlier2);
        theta = std::atan2(height2 * std::sin(theta) + earlier2 * std::sin(earlier_theta),
                           height2 * std::cos(theta) + earlier2 * std::cos(earlier_theta));
        height2 += earlier2;
    }
    height = std::sqrt(height2);
    period = mean_period;
    degrees = theta / radians_per_degree;
}

void set_swell_and_sea(int c, int j, const frequency_spectrum& spectrum) {
    const int split = spectrum.last_swell_bin();
    set_part(j, spectrum, 1, split, 10.0f, wave.swell_height(c, j), wave.swell_period(c, j),
             wave.swell_dir(c, j));
    set_part(j, spectrum, split + 1, wave.nf_calc, 1.0f, wave.sea_height(c, j), wave.sea_period(c, j),
             wave.sea_dir(c, j));
}

// A low sea that the wind has raised cannot have a long period.
float peak_period(float hs, const frequency_spectrum& spectrum) {
    const float period = 1 / wave.freq_calc(spectrum.peak);
    if (march.struct_seen || wave.hs_in >= 0.3f || march.wind_speed <= wave_light_air) return period;
    return std::min(period, std::max(1.0f, (std::sqrt(hs / 0.04f) + 1 / wave.freq_calc(wave.nf_calc)) / 2));
}

void set_cell(int c, int j) {
    const bool wet = wave.tot_depth(c, j) >= wave_dry_depth;
    if (wet)
        set_height(c, j);
    else
        march.row_hs(j) = 0;  // behind land these waves no longer break
    const float hs = wave.wv_height_calc(c, j);
    const frequency_spectrum spectrum(j);
    if (wave.splits_swell_and_sea()) set_swell_and_sea(c, j, spectrum);
    if (wave.computes_setup() && wave.brk_flag(c, j) == 0 && hs > 0.001f)
        march.unbroken_hs(j) = std::lerp(march.unbroken_hs(j), hs, 0.6667f);

    const float period = peak_period(hs, spectrum), theta = mean_direction(j, 1, wave.nf_calc);
    march.row_fpeak(j) = 1 / period;
    march.row_wave_dir(j) = theta;
    march.row_wind_dir(j) =
        wave.wind_found ? std::atan2(wave.wind_v(c, j), wave.wind_u(c, j)) : wave.wind_dir;
    wave.wv_period(c, j) = period;
    wave.wv_dir(c, j) = theta / radians_per_degree;
    wave.wv_wavenum(c, j) = wet ? march.kwave(j, spectrum.peak)[direction_bin(theta)] : 0.0f;
    if (wave.wave_pass == first_pass) {
        wave.wv_period2(c, j) = period;
        wave.wv_dir2(c, j) = wave.wv_dir(c, j);
    }
}

// What shallows in column c leave of a row's incident height.
float cap_behind_shallows(int c, int j) {
    constexpr float shallow = 2.5f, very_shallow = 0.5f;  // m
    const auto& cap = march.row_hs_cap;
    if (wave.tot_depth(c, j) > shallow) return cap(j);
    const float passing = (std::max(wave_dry_depth, wave.tot_depth(c, j)) + shallow) / (2 * shallow);
    if (j == 1) return cap(2) * passing;
    if (j == wave.nj_c) return cap(j - 1) * passing;
    const float below = wave.tot_depth(c, j - 1), above = wave.tot_depth(c, j + 1);
    if (below < very_shallow && above < very_shallow) return 0;
    if (below < shallow && above < shallow) return (cap(j - 1) + cap(j) + cap(j + 1)) / 3 * passing;
    if (below < shallow) return (cap(j - 1) + cap(j)) / 2 * passing;
    if (above < shallow) return (cap(j) + cap(j + 1)) / 2 * passing;
    return cap(j);
}

void update_height_caps(int c) {
    const int rows = wave.nj_c;
    array1<float> w(rows);
    for (int j = 1; j <= rows; ++j) w(j) = cap_behind_shallows(c, j);
    for (int j = 2; j < rows; ++j) march.row_hs_cap(j) = (w(j - 1) + w(j) + w(j + 1)) / 3;
    march.row_hs_cap(1) = (w(1) + w(2)) / 2;
    march.row_hs_cap(rows) = (w(rows) + w(rows - 1)) / 2;
}

}  // namespace

float wave_highest(int c, int j) {
    return std::numbers::sqrt2_v<float> * wave_hmax(wave.tot_depth(c, j), wavenumber_for_cap(j));
}

bool wave_column_fields(int c) {
    report(c, "Column " + free_form(c));
    for_march_rows(1, wave.nj_c, [c](int j) { set_cell(c, j); });
    save_point_spectra(c);
    if (wave.bwd_refl_on) save_reflected_spectra(c);
    if (march.wind_speed >= wave_light_air && wave.nj_c >= 2) update_height_caps(c);

    double sum = 0;
    int counted = 0;
    bool any_water = false;
    for (int j = 1; j <= wave.nj_c; ++j) {
        const float hs = wave.wv_height_calc(c, j);
        any_water |= hs > 0;
        if (hs <= 0.005f) continue;
        sum += hs;
        ++counted;
    }
    const char* label = wave.wave_pass == second_pass ? "Seaward wave height = " : "Average wave height = ";
    report(c, label + fixed(sum / std::max(counted, 1), 10, 4));
    return any_water;
}

}  // namespace kor
