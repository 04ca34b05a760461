// The initial layers of a sorted bed: which input gives each layer its composition and its thickness, and
// what fills the layers that have none.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text.h"
#include "sediment/setup/bed_fractions.h"
#include "sediment/setup/sed_setup.h"
#include "state/output_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

std::string layer_line(int number) { return "  Bed Layer: " + free_form(number); }

[[noreturn]] void first_layer_without_composition() {
    diag_print_error("Bed composition for first layer must be specified");
}

void settle_thickness_limits() {
    const float least = sed.bed_layer_min_thickness;
    sed.bed_layer_max_thickness = std::max(sed.bed_layer_max_thickness, 2.0f * least);
    sed.layer_ref_thickness =
        std::max(std::min(sed.layer_ref_thickness, sed.bed_layer_max_thickness), 2.5f * least);
    if (sed.mixing_const) sed.mixing_layer_thickness = std::max(sed.mixing_layer_thickness, least);
}

// ---- Composition

int inferred_composition_kind(int number) {
    const sed_bed_layer& layer = sed.bed_layer(number);
    const auto given = [&](int percentile) { return layer.pct[pct_slot(percentile)].given; };
    switch (std::count_if(sed_percentiles.begin(), sed_percentiles.end(), given)) {
        case 0:
            return layer.fractions.empty() ? comp_none : comp_class_fractions;
        case 1:
            if (!given(50)) unknown_composition_mode(number);
            return comp_d50_sigma;
        case 2:
            diag_print_error("Invalid number of input percentile diameter datasets for ", layer_line(number));
        case 3:
            if (given(16) && given(84)) return comp_d16_d50_d84;
            return given(35) && given(90) ? comp_d35_d50_d90 : comp_percentiles;
        default:
            return comp_percentiles;
    }
}

// The datasets of fractions give every layer that has no input of its own, but for the last one, which
// repeats the layer above it.
void share_out_fraction_datasets() {
    const auto from_datasets = [](const sed_bed_layer& layer) {
        return layer.comp_kind == comp_fractions_dataset;
    };
    if (std::none_of(sed.bed_layers.begin(), sed.bed_layers.end(), from_datasets)) return;
    for (sed_bed_layer& layer : sed.bed_layers)
        if (!layer.specified && layer.comp_kind == comp_none) layer.comp_kind = comp_fractions_dataset;
    if (from_datasets(sed.bed_layers.back())) sed.bed_layers.back().comp_kind = comp_none;
}

void fill_class(int k, int number, float fraction) {
    std::fill_n(&sed.pbk(1, k, number), grid.ncells_total, fraction);
}

// A layer without a list of its own takes that of the nearest layer above.
void compose_from_list(int number) {
    std::vector<float>& fractions = sed.bed_layer(number).fractions;
    for (int above = number - 1; above >= 1 && fractions.empty(); --above)
        fractions = sed.bed_layer(above).fractions;
    if (fractions.empty()) first_layer_without_composition();
    normalise_layer_fractions(number);
    for (int k = 1; k <= sed.nsed; ++k) fill_class(k, number, fractions[k - 1]);
}

void compose_like_layer_above(int number) {
    sed_bed_layer& layer = sed.bed_layer(number);
    const sed_bed_layer& above = sed.bed_layer(number - 1);
    layer.comp_kind = above.comp_kind;
    layer.pct = above.pct;
    layer.fractions = above.fractions;
    layer.sigma = above.sigma;
    bed_fractions_copy(number - 1, number);
}

// The file of a hot start will bring the composition.
void compose_first_layer_without_input() {
    if (hotstart.cold_start) first_layer_without_composition();
    for (int k = 1; k <= sed.nsed; ++k) fill_class(k, 1, 1.0f / float(sed.nsed));
}

void compose_layer(int number) {
    const sed_bed_layer& layer = sed.bed_layer(number);
    const auto percentile = [number](int percent) { return read_percentile(number, percent); };
    switch (layer.comp_kind) {
        case comp_none:
            return number == 1 ? compose_first_layer_without_input() : compose_like_layer_above(number);
        case comp_d50_sigma:
            return bed_fractions_d50sigma(percentile(50), layer.sigma, number);
        case comp_d16_d50_d84: {
            const cell_array<float> d16 = percentile(16), d50 = percentile(50), d84 = percentile(84);
            return bed_fractions_d16d84(d16, d50, d84, number);
        }
        case comp_d35_d50_d90: {
            const cell_array<float> d35 = percentile(35), d50 = percentile(50), d90 = percentile(90);
            return bed_fractions_d35d90(d35, d50, d90, number);
        }
        case comp_class_fractions:
            return compose_from_list(number);
        case comp_fractions_dataset:
            return bed_fractions_dataset(number);
        case comp_percentiles:
            return percentile_dataset_read(number);
    }
}

// The output shows the percentiles by which the bed was described, otherwise D35, D50 and D90.
void mark_percentiles(const sed_bed_layer& layer) {
    const auto mark = [](std::initializer_list<int> percentiles) {
        for (int percentile : percentiles) sed.pct_used[pct_slot(percentile)] = true;
    };
    if (layer.comp_kind == comp_d16_d50_d84) return mark({16, 50, 84});
    if (layer.comp_kind != comp_percentiles) return mark({35, 50, 90});
    for (int slot = 0; slot < npercentiles; ++slot) sed.pct_used[slot] |= layer.pct[slot].given;
}

// ---- Thickness

// Without an input of its own a layer is as thick as the first, and that as thick as a layer may be.
void settle_thickness_input(int number) {
    sed_bed_layer& layer = sed.bed_layer(number);
    if (layer.thick_kind != thick_dataset && layer.thickness < 0.0f) layer.thick_kind = thick_none;
    if (layer.thick_kind != thick_none) return;
    if (number == 1) {
        layer.thickness = sed.bed_layer_max_thickness;
        return;
    }
    const sed_bed_layer& first = sed.bed_layer(1);
    layer.thick_kind = first.thick_kind == thick_none ? thick_constant : first.thick_kind;
    layer.thickness = first.thickness;
    layer.thick_file = first.thick_file;
    layer.thick_path = first.thick_path;
}

void set_thickness(int number) {
    const sed_bed_layer& layer = sed.bed_layer(number);
    if (layer.thick_kind != thick_dataset) {
        std::fill_n(&sed.db(1, number), grid.ncells_total, layer.thickness);
        return;
    }
    const std::string card = "BED_LAYER_THICKNESS_DATASET";
    if (trimmed(layer.thick_file).empty())
        diag_print_error("Problem reading bed layer thickness dataset", layer_line(number),
                         "  It needs the card " + card);
    const cell_array<float> thickness =
        read_bed_dataset(card, layer.thick_file, layer.thick_path, value_range::not_negative);
    std::copy(thickness.begin(), thickness.end(), &sed.db(1, number));
}

}  // namespace

void unknown_composition_mode(int layer) {
    diag_print_error("Could not determine bed layer composition mode for ", layer_line(layer));
}

int settle_composition_kind(int number) {
    sed_bed_layer& layer = sed.bed_layer(number);
    // The cards of percentile datasets give them to all layers; the deeper ones then repeat the first.
    if (layer.comp_kind == comp_none && (layer.specified || number == 1))
        layer.comp_kind = inferred_composition_kind(number);
    if (layer.comp_kind == comp_d50_sigma && layer.sigma < 1.0f) unknown_composition_mode(number);
    return layer.comp_kind;
}

void normalise_layer_fractions(int number) {
    std::vector<float>& fractions = sed.bed_layer(number).fractions;
    const auto invalid = [&](const std::string& reason) {
        diag_print_error("Invalid sediment size class fractions", layer_line(number), "  " + reason,
                         "  Check card: SEDIMENT_SIZE_CLASS_FRACTIONS");
    };
    if (int(fractions.size()) != sed.nsed)
        invalid("There must be one for each of the " + free_form(sed.nsed) + " classes");
    const float sum = std::accumulate(fractions.begin(), fractions.end(), 0.0f);
    if (*std::min_element(fractions.begin(), fractions.end()) < 0.0f || !std::isnormal(sum))
        invalid("None may be negative, and their sum must be above 0");
    for (float& fraction : fractions) fraction /= sum;
}

void bed_layers_init() {
    const int n = grid.ncells_total;
    settle_thickness_limits();
    sed.pbk.alloc(n, sed.nsed, sed.nlay);
    for (array2<float>* by_class : {&sed.pbk1, &sed.pbkx, &sed.dzbk}) by_class->alloc(n, sed.nsed);
    sed.db.alloc(n, sed.nlay);

    for (int number = 1; number <= sed.nlay; ++number) settle_composition_kind(number);
    share_out_fraction_datasets();
    for (int number = 1; number <= sed.nlay; ++number) {
        compose_layer(number);
        mark_percentiles(sed.bed_layer(number));
        settle_thickness_input(number);
        set_thickness(number);
    }
    bed_composition_settle();
    sed.db1 = sed.db;
}

}  // namespace kor
