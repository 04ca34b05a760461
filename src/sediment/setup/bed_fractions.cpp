// The class fractions of a bed layer from what is known of its grains: a log-normal distribution, a table of
// percentiles in every cell, or datasets of the fractions themselves.
#include "sediment/setup/bed_fractions.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/special_functions.h"
#include "sediment/bed/bed.h"
#include "sediment/setup/sed_setup.h"
#include "state/sed_state.h"

namespace kor {

namespace {

float fraction_sum(int i, int layer) {
    float sum = 0.0f;
    for (int k = 1; k <= sed.nsed; ++k) sum += sed.pbk(i, k, layer);
    return sum;
}

void normalise(int i, int layer) {
    const float sum = fraction_sum(i, layer);
    for (int k = 1; k <= sed.nsed; ++k) sed.pbk(i, k, layer) /= sum;
}

// The density at each class's diameter times its width. A class without a positive one keeps a trace.
template <class Sigma>
void lognormal_fractions(const cell_array<float>& d50, Sigma sigma, int layer) {
    constexpr float trace = 1e-20f;
    for (int i = 1; i <= grid.ncells; ++i) {
        const float mu = std::log(d50(i)), spread = std::log(sigma(i));
        for (int k = 1; k <= sed.nsed; ++k) {
            const float f =
                lognormal_pdf(sed.sed_diam(k), mu, spread) * (sed.sed_bounds(k + 1) - sed.sed_bounds(k));
            sed.pbk(i, k, layer) = std::isfinite(f) ? std::max(f, trace) : trace;
        }
        normalise(i, layer);
    }
}

struct percentile_field {
    float percent;
    cell_array<float> diameter;
};

// The percentage finer than d in cell i: linear in the diameter between the percentiles, 0 up to the first
// and 100 beyond the last. The search begins at the interval `from`, and leaves there the one that it found.
float percent_finer(const std::vector<percentile_field>& table, int i, float d, std::size_t& from) {
    if (d < table.front().diameter(i)) return 0.0f;
    if (d > table.back().diameter(i)) return 100.0f;
    for (std::size_t m = from; m + 1 < table.size(); ++m) {
        const float lower = table[m].diameter(i), upper = table[m + 1].diameter(i);
        if (!(lower < d && d <= upper)) continue;
        from = m;
        const float t = (d - lower) / (upper - lower);
        return (1.0f - t) * table[m].percent + t * table[m + 1].percent;
    }
    return 0.0f;
}

[[noreturn]] void percentiles_beyond_classes(int i, int layer) {
    console_line(" WARNING: Sum of fractions is less than 0.8");
    console_line(" Cell i=" + free_form(grid_input_number(i)) + ", Bed Layer j=" + free_form(layer));
    message_lines lines = {"The size classes do not cover the percentile datasets of bed layer " +
                           free_form(layer)};
    for (const sed_percentile_dataset& dataset : sed.bed_layer(layer).pct)
        if (dataset.given) lines.push_back("  " + dataset.file + ": " + dataset.path);
    diag_print_error(lines);
}

}  // namespace

void warn_if_finer_than_sand(std::span<const float> diameters, const message_lines& source) {
    constexpr float finest_sand = 0.0625e-3f;
    const float coarsest = *std::ranges::max_element(diameters);
    if (coarsest >= finest_sand) return;
    message_lines lines = {
        "The coarsest grain is finer than any sand: " + free_form(mm_per_m * coarsest) + " mm",
        "  Give diameters in mm"};
    lines.insert(lines.end(), source.begin(), source.end());
    diag_print_warning(lines);
}

float sigma_from_d16_d84(float d16, float d84) { return std::sqrt(d84 / d16); }
float sigma_from_d35_d90(float d35, float d90) { return std::pow(d90 / d35, 0.61f); }

void bed_fractions_d50sigma(const cell_array<float>& d50, float sigma, int layer) {
    lognormal_fractions(
        d50, [=](int) { return sigma; }, layer);
}

void bed_fractions_d16d84(const cell_array<float>& d16, const cell_array<float>& d50,
                          const cell_array<float>& d84, int layer) {
    lognormal_fractions(
        d50, [&](int i) { return sigma_from_d16_d84(d16(i), d84(i)); }, layer);
}

void bed_fractions_d35d90(const cell_array<float>& d35, const cell_array<float>& d50,
                          const cell_array<float>& d90, int layer) {
    lognormal_fractions(
        d50, [&](int i) { return sigma_from_d35_d90(d35(i), d90(i)); }, layer);
}

// The middles of the classes lie evenly in ln d, from the 0.1 % diameter of the finest cell to the 98 %
// diameter of the coarsest.
array1<float> sed_grain_range(int n, const cell_array<float>& d50, float sigma) {
    constexpr float finest_class = 0.05f / mm_per_m;
    const auto [finest, coarsest] = std::minmax_element(d50.begin(), d50.begin() + grid.ncells);
    const float first =
        std::log(std::max(lognormal_inv(0.001f, std::log(*finest), std::log(sigma)), finest_class));
    const float last = std::log(lognormal_inv(0.98f, std::log(*coarsest), std::log(sigma)));
    const float step = (last - first) / float(n - 1);
    array1<float> bounds(n + 1);
    for (int k = 1; k <= n + 1; ++k) bounds(k) = std::exp(first + (float(k) - 1.5f) * step);
    return bounds;
}

void percentile_dataset_read(int layer) {
    constexpr float trace = 1e-10f, least_sum = 0.8f;
    std::vector<percentile_field> table;
    for (int percent : sed_percentiles)
        if (sed.bed_layer(layer).pct[pct_slot(percent)].given)
            table.push_back({float(percent), read_percentile(layer, percent)});
    if (table.empty()) unknown_composition_mode(layer);

    for (int i = 1; i <= grid.ncells; ++i) {
        std::size_t interval = 0;
        float below = percent_finer(table, i, sed.sed_bounds(1), interval);
        for (int k = 1; k <= sed.nsed; ++k) {
            const float up_to = percent_finer(table, i, sed.sed_bounds(k + 1), interval);
            sed.pbk(i, k, layer) = std::max((up_to - below) / 100.0f, trace);
            below = up_to;
        }
        if (fraction_sum(i, layer) < least_sum) percentiles_beyond_classes(i, layer);
        normalise(i, layer);
    }
}

void bed_fractions_dataset(int layer) {
    const std::string card = "BED_FRACTIONAL_COMPOSITION_DATASET";
    for (int k = 1; k <= sed.nsed; ++k) {
        const std::string path = sed.bed_frac_path + " " + free_form(k) + " (" + free_form(layer) + ")";
        const cell_array<float> fraction =
            read_bed_dataset(card, sed.bed_frac_file, path, value_range::not_negative);
        std::copy(fraction.begin(), fraction.end(), &sed.pbk(1, k, layer));
    }
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!std::isnormal(fraction_sum(i, layer)))
            diag_print_error("The size class fractions have no positive sum in the datasets of card " + card,
                             "  File: " + sed.bed_frac_file, "  Path: " + sed.bed_frac_path,
                             "  Cell: " + free_form(grid_input_number(i)),
                             "  Bed Layer: " + free_form(layer));
        normalise(i, layer);
    }
}

void bed_fractions_copy(int from_layer, int to_layer) {
    std::copy_n(&sed.pbk(1, 1, from_layer), sed.pbk1.size(), &sed.pbk(1, 1, to_layer));
}

void bed_composition_settle() {
    for (int layer = 1; layer <= sed.nlay; ++layer)
        for (int k = 1; k <= sed.nsed; ++k)
            extend_to_ghosts([=](int i) -> float& { return sed.pbk(i, k, layer); });
    std::copy_n(sed.pbk.begin(), sed.pbk1.size(), sed.pbk1.begin());
    sedpercentile(50, sed.d50);
    sedpercentile(90, sed.d90);
    extend_to_ghosts(sed.d50);
    extend_to_ghosts(sed.d90);
}

}  // namespace kor
