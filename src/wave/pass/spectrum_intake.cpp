// From the records of a spectrum file to the spectrum of a pass: its bins, the rules for a nearly empty
// spectrum, the fast mode with few directions, and the mean of several input points.
#include <cmath>

#include "wave/pass/pass_storage.h"
#include "wave/pass/spectrum_bins.h"
#include "wave/pass/wave_pass.h"
#include "wave/turn_bins.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

constexpr int fast_mode_directions = 35;  // only spectra with so many are reduced

float bins_to_turn() {
    if (!wave.reads_nested_form()) return 0.0f;
    const int half_circle = wave.has_two_passes() ? wave.nd_in : wave.nd_in + 1;
    return wave_turn_of_parent() * float(half_circle) / 180.0f;
}

array2<float> densities(const spectrum_record& record) {
    array2<float> spectrum(wave_max_bins, wave_max_bins);
    std::vector<float> row(std::size_t(wave.nd_in));
    auto value = record.energy.begin();
    for (int f = 1; f <= wave.nf_in; ++f, value += wave.nd_in) {
        std::copy_n(value, wave.nd_in, row.begin());
        turn_bins(row, bins_to_turn());
        for (int d = 1; d <= wave.nd_in; ++d) spectrum(f, d) = row[d - 1];
    }
    return spectrum;
}

// A wind sea needs no frequencies below 0.1 Hz. Only the list changes: the energies are made later.
void begin_frequencies_at_tenth_hertz() {
    std::vector<float> kept;
    for (int f = 1; f <= wave.nf_calc; ++f)
        if (wave.freq_calc(f) >= lowest_of_wind_sea) kept.push_back(wave.freq_calc(f));
    if (kept.empty()) return;
    if (kept[0] != lowest_of_wind_sea && kept.size() < wave_max_bins)
        kept.insert(kept.begin(), lowest_of_wind_sea);
    std::ranges::copy(kept, wave.freq_calc.begin());
    wave.nf_calc = int(kept.size());
    set_frequency_widths();
}

void apply_intake_rules() {
    const bool is_empty = wave.hs_in < 0.01f;
    if (is_empty) wave.spec_fp = 0.0f;  // that of the sea which the wind makes
    if (!wave.joins_nest_points() && wave.hs_in < least_given_sea && wave.wind_speed >= least_wind)
        begin_frequencies_at_tenth_hertz();
    const bool wind_is_weak = std::abs(wave.wind_speed - 2.0f) < 1.99f;
    if (wind_is_weak && (is_empty || wave.has_two_passes())) wave.wind_speed = least_wind_for_sea;
}

// Seven bins carry the height of the whole spectrum: those about the mean direction or, of an oblique sea,
// those from there to the march, into which its waves refract.
void keep_seven_directions(float mean_direction) {
    constexpr int ahead = (fast_mode_directions + 1) / 2, oblique = 7;
    const float bin = std::round((mean_direction - direction_of_bin(0)) / wave.dtheta);
    const int centre = whole_bins(bin, 1, fast_mode_directions);
    wave.dir_first = std::abs(centre - ahead) < oblique ? centre - 3 : centre < ahead ? centre : centre - 6;
    wave.nd_calc = wave.dir_first + 6;
    wave.dir_regrid = seven_directions_kept;
    wave_say("New Bin Indices =", wave.dir_first, wave.nd_calc);
    if (const float kept = spectrum_height(); kept > 0.01f) scale_spectrum(std::pow(wave.hs_in / kept, 2.0f));
}

// The directions of the file into nd_calc equal groups.
void merge_directions(array2<float>& spectrum) {
    const int group = wave.nd_in / wave.nd_calc;
    const float width_ratio = float(wave.nd_calc + 1) / float(wave.nd_in + 1);
    const array2<float> fine = spectrum;
    spectrum.fill(0.0f);
    for (int d = 1; d <= wave.nd_in; ++d)
        for (int f = 1; f <= wave.nf_calc; ++f) spectrum(f, (d - 1) / group + 1) += width_ratio * fine(f, d);
}

void reduce_directions() {
    wave_say_lines({"********************** ", "* FAST MODE SELECTED * ", "********************** "});
    float total = 1.0e-6f, first_moment = 0.0f, second_moment = 0.0f;
    for (int d = 1; d <= wave.nd_calc; ++d) {
        const float energy = direction_sum(wave.spec2d, d), angle = direction_of_bin(d);
        total += energy;
        first_moment += energy * angle;
        second_moment += energy * angle * angle;
    }
    const float mean = first_moment / total,
                spread = std::sqrt(std::abs(second_moment / total - mean * mean));
    const bool no_wind = wave.wind_speed < least_wind;
    if (spread < 0.2f && no_wind) return keep_seven_directions(mean);

    wave.nd_calc = no_wind ? 5 : 7;
    wave.dtheta = direction_bin_width(wave.nd_calc);
    wave.dir_regrid = directions_merged;
    merge_directions(wave.spec2d);
    wave_say("New Total Direction Bins =", wave.nd_calc);
}

void set_direction_tables() {
    for (int d = 1; d <= wave.nd_calc; ++d) {
        wave.dir_angle(d) = direction_of_bin(d);
        wave.dir_cos(d) = std::cos(wave.dir_angle(d));
        wave.dir_sin(d) = std::sin(wave.dir_angle(d));
    }
}

// The plain sum of a spectrum and its mean direction.
boundary_point moments(const array2<float>& spectrum) {
    float energy = 0.0f, along = 0.0f, across = 0.0f;
    for_each_bin([&](int f, int d) {
        energy += spectrum(f, d);
        along += spectrum(f, d) * wave.dir_cos(d);
        across += spectrum(f, d) * wave.dir_sin(d);
    });
    return {.energy = energy, .direction = std::atan2(across, along)};
}

// The points after the first have a say in stamp, wind, peak frequency and water level.
void take_further_header(const spectrum_record& record) {
    if (record.complete) wave_set_stamp(record.stamp);
    if (wave.iprp_run != waves_alone) wave.wind_speed = std::max(wave.wind_speed, record.wind_speed);
    wave.spec_fp =
        wave.wave_pass == second_pass ? record.peak_frequency : std::min(wave.spec_fp, record.peak_frequency);
    wave.water_level = std::max(wave.water_level, record.water_level);
}

void average_points(const std::vector<spectrum_record>& records) {
    std::vector<boundary_point> points;
    for (const spectrum_record& record : records) {
        const bool is_first = points.empty();
        array2<float> spectrum = is_first ? wave.spec2d : densities(record);
        if (!is_first) {
            take_further_header(record);
            if (wave.dir_regrid == directions_merged) merge_directions(spectrum);
            for_each_bin([&](int f, int d) { wave.spec2d(f, d) += spectrum(f, d); });
        }
        const boundary_point sums = moments(spectrum);
        points.push_back({record.x, record.y, record.height, sums.energy, sums.direction});
    }
    scale_spectrum(1.0f / float(records.size()));
    wave_boundary_variation(std::move(points), moments(wave.spec2d).direction);
}

}  // namespace

float wave_turn_of_parent() {
    return float(std::remainder(double(wave.spec_angle) - wave.wave_grid_angle, 360.0));
}

void wave_take_spectrum(const std::vector<spectrum_record>& records) {
    wave_alloc_boundary_rows();
    wave.nf_calc = wave.nf_in;
    wave.freq_calc = wave.freq_in;
    set_frequency_widths();
    wave.dir_first = 1;
    wave.nd_calc = wave.nd_in;
    wave.dir_regrid = all_directions;
    wave.dtheta = direction_bin_width(wave.nd_in);
    wave.spec2d = records.empty() ? array2<float>(wave_max_bins, wave_max_bins) : densities(records[0]);
    wave.hs_in = spectrum_height();
    if (!records.empty() && std::abs(bins_to_turn()) >= smallest_turn) {
        wave_say(" ");
        wave_say("Child Grid total rotation bin(s) =", int(std::lround(bins_to_turn())));
        wave_say(" ");
    }

    apply_intake_rules();
    if (wave.iprp_run == fast_mode && wave.nd_in == fast_mode_directions) reduce_directions();
    set_direction_tables();
    seed_if_empty();
    if (wave.joins_nest_points() && !records.empty()) average_points(records);
    wave.record_wind_speed = wave.wind_speed;
    wave.has_had_wind = wave.has_had_wind || wave.wind_found || wave.wind_speed > 0.0f;
}

}  // namespace kor
