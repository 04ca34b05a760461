// The last changes to a spectrum before it is transformed. Without wind its weak tails go into the peak; a
// long one is regrouped to a third of its frequencies; wind makes a sea where there is none and may raise the
// incident height. Each step tells the console what it did.
#include <array>
#include <cmath>

#include "wave/pass/spectrum_bins.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

constexpr int fewest_to_regroup = 18;  // frequencies
constexpr float weak_tail = 0.05f;     // of the peak
constexpr float low_sea = 0.05f;       // m

// One frequency of the spectrum.
struct frequency_bin {
    float frequency = 0.0f, width = 0.0f;
    float energy = 0.0f;  // sum of the densities as they came; it only guides the steps and their reports
    std::array<float, wave_max_bins + 1> density{}, wind_sea{};  // by direction bin

    void add(float weight, const frequency_bin& other) {
        energy += weight * other.energy;
        for (int d = wave.dir_first; d <= wave.nd_calc; ++d) {
            density[d] += weight * other.density[d];
            wind_sea[d] += weight * other.wind_sea[d];
        }
    }
};

// The spectrum as a list of frequencies, counted from 1, while their number changes.
class frequency_list {
  public:
    frequency_list() {
        for (int f = 1; f <= wave.nf_calc; ++f) {
            frequency_bin bin{wave.freq_calc(f), wave.dfreq_calc(f)};
            for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
                bin.energy += bin.density[d] = wave.spec2d(f, d);
            bins.push_back(bin);
        }
        const auto largest = std::ranges::max_element(bins, {}, &frequency_bin::energy);
        peak_energy = largest->energy;
        peak = peak_energy > 0.0f ? int(largest - bins.begin()) + 1 : size();
    }

    void store() const {
        wave.nf_calc = size();
        wave.spec2d.fill(0.0f);
        for (int f = 1; f <= size(); ++f) {
            wave.freq_calc(f) = bins[f - 1].frequency;
            wave.dfreq_calc(f) = bins[f - 1].width;
        }
        for_each_bin([&](int f, int d) { wave.spec2d(f, d) = bins[f - 1].density[d]; });
    }

    int size() const { return int(bins.size()); }
    frequency_bin& operator()(int f) { return bins[f - 1]; }
    float frequency(int f) const { return bins[f - 1].frequency; }
    float last_step() const {
        return size() >= 2 ? frequency(size()) - frequency(size() - 1) : bins[0].width;
    }

    // The three records that describe the list.
    message_lines description(const char* count_label, const char* list_label) const {
        std::vector<float> frequencies, shape;
        for (const frequency_bin& bin : bins) {
            frequencies.push_back(bin.frequency);
            shape.push_back(bin.energy / peak_energy);
        }
        return {free_record(count_label, size()), free_record(list_label, frequencies),
                free_record("Normalized 1-D spec =", shape)};
    }

    // Nested spectra take their peak frequency from the changed list.
    void announce_change(const char* count_label, const char* list_label) const {
        wave_say(" ");
        for (const std::string& line : description(count_label, list_label)) console_line(line);
        wave_say("New Peak Index=", peak, frequency(peak));
        if (wave.joins_nest_points()) wave.spec_fp = frequency(peak);
    }

    std::vector<frequency_bin> bins;
    int peak = 1;
    float peak_energy = 0.0f;
};

void seed_from_wind() {
    const int d = wave.wind_speed >= least_wind
                      ? whole_bins((wave.wind_dir + wave_pi / 2) / wave.dtheta, wave.dir_first, wave.nd_calc)
                      : std::max(middle_bin(), wave.dir_first);
    wave.spec2d(wave.nf_calc, d) = seed_energy;
    wave.spec_fp = wave.freq_calc(wave.nf_calc);
}

void report_input(const frequency_list& list) {
    message_lines lines = list.description("Total frequency bin =", "exist frequency bin =");
    lines.push_back(free_record("Peak Index=", list.peak, wave.spec_fp, list.frequency(list.peak)));
    for (const std::string& line : lines) console_line(line);
    if (wave_is_steered() && steer.wave_run_count == 1) log_lines(lines);
}

// Moves the weak bins from one end on into the peak, but not its neighbour. Returns the first bin that stays.
int merge_tail(frequency_list& list, int end, int inward) {
    frequency_bin& peak = list(list.peak);
    int f = end;
    for (; (list.peak - f) * inward >= 2 && list(f).energy <= weak_tail * list.peak_energy; f += inward)
        peak.add(list(f).width / peak.width, list(f));
    list.peak_energy = peak.energy;
    return f;
}

void truncate_tails(frequency_list& list) {
    const int low = merge_tail(list, 1, 1), high = merge_tail(list, list.size(), -1);
    if (high - low + 1 == list.size()) return wave_say("NO CHANGE OF INPUT SPECTRUM");
    list.bins = std::vector(list.bins.begin() + low - 1, list.bins.begin() + high);
    list.peak -= low - 1;
    list.announce_change("Renew frequency bin =", "Write frequency bin =");
    list.store();
    wave_say("Truncated 4*sqrt(E) =", spectrum_height());
    wave_say(" ");
}

// The bin for centre c and its two neighbours. The last group also takes a bin that would be left over.
frequency_bin group_of_three(frequency_list& list, int c) {
    const int n = list.size();
    frequency_bin group{list.frequency(c), list(c).width};
    if (c == 1 || c == n) {
        group.add(1.0f / 3, list(c));
        group.add(1.0f / 3, list(c == 1 ? 2 : n - 1));
        return group;
    }
    const float centre = (list.frequency(c + 1) - list.frequency(c - 1)) / 2;
    const float left = c == 2 ? centre : (list.frequency(c) - list.frequency(c - 2)) / 2;
    const float right = c + 1 < n ? (list.frequency(c + 2) - list.frequency(c)) / 2 : centre;
    const float width = left + centre + right;
    group.add(left / width, list(c - 1));
    group.add(centre / width, list(c));
    group.add(right / width, list(c + 1));
    if (c == list.peak) list.peak_energy = group.energy;
    if (c == n - 2) group.add(right / width, list(n));
    return group;
}

// The peak is the centre of a group.
void regroup(frequency_list& list) {
    if (list.size() < fewest_to_regroup || list(2).width > 2.0f) return;
    const int first_centre = (list.peak - 1) % 3 + 1;
    if (first_centre == 3) list(2).add(1.0f, list(1));
    std::vector<frequency_bin> groups;
    for (int c = first_centre; c <= list.size(); c += 3) groups.push_back(group_of_three(list, c));
    list.bins = groups;
    list.peak = (list.peak - first_centre) / 3 + 1;
    list.announce_change("New group total frequency bin =", "New group fixed frequency bin =");
}

void set_wind_weights() {
    wave.wind_omega = std::min(2 * wave_pi, 0.9f * g_wave / wave.wind_speed);
    for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
        wave.wind_dir_weight(d) =
            2.666e-4f * g_wave / wave_pi * std::pow(std::cos((wave.dir_angle(d) - wave.wind_dir) / 2), 4.0f);
}

// A young sea with the shape of Pierson and Moskowitz (1964), as high with any number of directions.
void make_wind_sea(frequency_list& list) {
    constexpr float usual_bin_width = wave_pi / 36;  // of 35 directions
    const float cutoff = std::min(0.33f, 3 * wave.wind_omega / (2 * wave_pi));
    const float step = list.last_step();
    for (frequency_bin& bin : list.bins) {
        const float omega = 2 * wave_pi * bin.frequency;
        const float divisor = std::pow(omega, 5.0f) *
                              std::exp(0.74f * std::min(std::pow(cutoff / bin.frequency, 4.0f), 10.0f)) /
                              usual_bin_width / step;
        for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
            if (std::abs(float(d) * wave.dtheta - wave_pi / 2 - (wave.dtheta + wave.wind_dir) / 2) <
                wave_pi / 2)
                bin.wind_sea[d] = 2000 * g_wave * wave.wind_dir_weight(d) / divisor;
    }
}

void begin_with_wind_sea(frequency_list& list) {
    for (frequency_bin& bin : list.bins)
        for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
            if (bin.wind_sea[d] > 0.0f) bin.density[d] = bin.wind_sea[d];
}

// Room for the wind to act: a bin above the last and, in a storm, an empty one below the first.
void extend_tails(frequency_list& list) {
    if (list.size() == wave_max_bins) return;
    frequency_bin& last = list.bins.back();
    frequency_bin above{last.frequency + list.last_step(), last.width};
    if (wave.reads_nested_form()) {  // their last bin has all the energy from there on
        above.add(1.0f / 3, last);
        last.add(-1.0f / 3, last);
    } else {
        above.add(0.5f, last);
    }
    list.bins.push_back(above);

    const float below = 2 * list.frequency(1) - list.frequency(2);
    if (wave.wind_speed >= 25.0f && below > 0.001f && list.frequency(1) > 0.1f &&
        list.size() < wave_max_bins) {
        list.bins.insert(list.bins.begin(), {below, list(1).width});
        ++list.peak;
    }
}

// Returns the mean direction.
float densities_to_energies() {
    set_frequency_widths();
    wave.hs_in = spectrum_height();
    float along = 0.0f, across = 0.0f;
    for_each_bin([&](int f, int d) {
        const float energy = wave.spec2d(f, d) *= wave.dtheta * wave.dfreq_calc(f);
        along += energy * wave.dir_cos(d);
        across += energy * wave.dir_sin(d);
    });
    wave_say(" ");
    wave_say("Check 4*sqrt(E) =", wave.hs_in, "m");
    return std::atan2(across, along);
}

void warn_of_raised_waves(float height) {
    constexpr float notable = 1.25f;
    if (wave.raised_waves_told || wave.hs_in <= low_sea || height < notable * wave.hs_in) return;
    wave.raised_waves_told = true;
    diag_print_warning("The wind raises the waves that enter, for it blows across the first axis: ",
                       "  Spectrum" + wave_stamp_text(1) + ", from" + fixed(wave.hs_in, 6, 2) + " m to" +
                           fixed(height, 6, 2) + " m",
                       "  To keep a measured height, give it as nested spectra: ibnd -1");
}

// A strong wind along the boundary would have made higher waves than those given; less so in shallow rows.
void inflate_incident_waves(float mean_direction) {
    const float wind = wave.wind_speed;
    const float height = std::cos(wave.wind_dir - mean_direction) * std::abs(std::sin(wave.wind_dir)) * wind *
                         std::sqrt(wind) / std::sqrt(g_wave * wave.spec_fp) / 17.8f;
    if (wave.hs_in >= height) return;
    warn_of_raised_waves(height);
    wave_say("Max Windwave(m) =", height, "m, wind speed =", wave.record_wind_speed);
    wave_say("*** Inflat incident wave ***");
    scale_spectrum(std::pow(height / wave.hs_in, 2.0f));
    wave.hs_in = height;
    float deepest = 0.0f;
    for (int j = 1; j <= wave.nj_c; ++j) deepest = std::max(deepest, wave.tot_depth(1, j));
    if (deepest <= 0.0f) return;
    for (int j = 1; j <= wave.nj_c; ++j)
        wave.bnd_height_factor(j) *= std::pow(std::abs(wave.tot_depth(1, j)) / deepest, 0.25f);
}

// In a low sea the wind begins with as much as in none. The higher the given sea, the less it adds to it:
// in full it would raise short waves by a sixth more.
void fill_up_with_wind_sea(frequency_list& list, float given_height) {
    const float share = std::min(1.0f, std::pow(low_sea / given_height, 2.0f));
    float sum = 0.0f;
    for_each_bin([&](int f, int d) {
        float& energy = wave.spec2d(f, d);
        energy = std::max(energy, share * list(f).wind_sea[d] * wave.dtheta * wave.dfreq_calc(f));
        sum += energy;
    });
    wave.hs_in = 4.0f * std::sqrt(sum);
}

// Those before it, as a storm adds one, are no part of the incident sea.
int first_bin_with_energy() {
    const auto is_empty = [](int f) {
        for (int d = wave.dir_first; d <= wave.nd_calc; ++d)
            if (wave.spec2d(f, d) > 0.0f) return false;
        return true;
    };
    int f = 1;
    while (f < wave.nf_calc && is_empty(f)) ++f;
    return f;
}

// The first of the nearest bins, when one is within 1 Hz.
int bin_of_peak_frequency(int first) {
    int nearest = first;
    float distance = 1.0f;
    for (int f = first; f <= wave.nf_calc; ++f)
        if (std::abs(wave.freq_calc(f) - wave.spec_fp) < distance) {
            distance = std::abs(wave.freq_calc(f) - wave.spec_fp);
            nearest = f;
        }
    return nearest;
}

}  // namespace

void wave_prepare_spectrum(bool from_file) {
    wave.fix_wind_dir();
    const float given_height = wave.hs_in;
    const bool has_wind = wave.wind_speed >= least_wind, has_waves = given_height >= least_given_sea;
    if (given_height < 1.0e-4f) seed_from_wind();
    frequency_list list;
    report_input(list);
    if (wave.spec_fp == 0.0f) wave.spec_fp = list.frequency(list.peak);
    wave.iwvbk_run = wave.wind_speed > 10.0f || wave.wind_found ? battjes_janssen : wave.iwvbk;

    if (!has_wind) {
        truncate_tails(list);
        regroup(list);
    } else {
        set_wind_weights();
        make_wind_sea(list);
        if (!has_waves) begin_with_wind_sea(list);
        regroup(list);
        extend_tails(list);
        list.announce_change("Final total frequency bin =", "Final fixed frequency bin =");
    }
    list.store();
    const float mean_direction = densities_to_energies();
    if (has_waves && !wave.reads_nested_form() && wave.wind_speed >= 5.0f)
        inflate_incident_waves(mean_direction);
    if (has_waves && has_wind) fill_up_with_wind_sea(list, given_height);

    wave.bnd_height.fill(wave.hs_in);
    wave.bnd_dir.fill(wave.principal_dir);
    wave_say(" ");
    if (from_file) wave_say_lines({"*** Completion of Reading Spectrum ***", " "});

    // A sea that the wind makes has no incident peak by which its steepness could be capped.
    const int first = first_bin_with_energy();
    wave.fp_bin = has_wind && !has_waves ? first : bin_of_peak_frequency(first);
    wave.wave_tp = 1.0f / wave.spec_fp;
    const float significant_period = wave.wave_tp / 1.05f;
    wave_say("TS(=TP/1.05)", significant_period);
    wave_say(" ");
    wave.wave_l0 = 1.56f * significant_period * significant_period;
}

}  // namespace kor
