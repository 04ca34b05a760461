// The cards that describe the initial bed: those for all layers that exist when the card is read, and the
// block of one layer.
#include <algorithm>
#include <cctype>

#include "base/card_choices.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "sediment/setup/sed_card_reading.h"
#include "sediment/setup/sed_setup.h"
#include "state/grid_def.h"

namespace kor {

namespace {

constexpr int layer_block_lines = 30;
constexpr int no_percentile = -1;

// The list, which then has at least one layer.
std::vector<sed_bed_layer>& every_layer() {
    bed_layer_grow();
    return sed.bed_layers;
}

void need_layers(int n) {
    sed.nlay = std::max(sed.nlay, n);
    bed_layer_grow();
}

// Of grain sizes in phi units a standard deviation may be below 1; the geometric one is 2 to that power.
float read_sigma(text_stream& cards) {
    constexpr float least = 1.1f, most = 10.0f;
    const float sigma = card_read_real(cards, "mm", "mm");
    if (sigma < 1.0f)
        diag_print_warning("A geometric standard deviation cannot be below 1: " + free_form(sigma),
                           "  Using " + free_form(least) + "; of one in phi units, s, give 2^s",
                           "  " + card_at_place(cards));
    return std::clamp(sigma, least, most);
}

// ---- Percentile datasets

// Two digits, or a blank and one.
int percentile_from(std::string_view two) {
    const auto digit = [](unsigned char c) { return std::isdigit(c) != 0; };
    if (two.size() != 2 || !(digit(two[0]) || two[0] == ' ') || !digit(two[1])) return no_percentile;
    return std::stoi(std::string(two));
}

// 50 for D50_DATASET
int percentile_of_card(std::string_view card) {
    return card.size() > 3 && card.substr(3).starts_with("_DATASET") ? percentile_from(card.substr(1, 2))
                                                                     : no_percentile;
}

int slot_or_error(const text_stream& cards, int percentile) {
    if (pct_slot(percentile) != no_pct_slot) return pct_slot(percentile);
    std::string known = "The percentile must be one of";
    for (int p : sed_percentiles) known += " " + free_form(p);
    card_error(cards, known);
}

sed_percentile_dataset read_percentile_dataset(text_stream& cards) {
    sed_percentile_dataset dataset;
    card_read_dataset(cards, {"mm"}, grid.grid_file, run.card_dir, dataset.file, dataset.path);
    dataset.given = true;
    return dataset;
}

void give_every_layer(const sed_percentile_dataset& dataset, int slot) {
    for (sed_bed_layer& layer : every_layer()) layer.pct[slot] = dataset;
}

// The path ends with the percentile.
void read_custom_dataset(text_stream& cards) {
    const sed_percentile_dataset dataset = read_percentile_dataset(cards);
    const std::string path = "  " + trimmed(dataset.path);
    give_every_layer(dataset, slot_or_error(cards, percentile_from(path.substr(path.size() - 2))));
}

// ---- All layers

void specify_every_layer(int comp_kind) {
    for (sed_bed_layer& layer : every_layer()) {
        layer.comp_kind = comp_kind;
        layer.specified = true;
    }
}

void read_class_fractions(text_stream& cards) {
    sed.nsed = card_class_count(cards);
    every_layer().front().fractions = card_list(cards, sed.nsed, {"%"});
    specify_every_layer(comp_class_fractions);
}

void read_composition_input(text_stream& cards) {
    specify_every_layer(card_keyword(cards, comp_kind_names, every_layer().front().comp_kind));
    sed.single_grain_size = false;
}

void read_fractions_dataset(text_stream& cards) {
    card_read_input(cards, sed.bed_frac_file, sed.bed_frac_path);
    specify_every_layer(comp_fractions_dataset);
    sed.single_grain_size = false;
}

void read_standard_deviation(text_stream& cards) {
    const float sigma = read_sigma(cards);
    for (sed_bed_layer& layer : every_layer()) layer.sigma = sigma;
    specify_every_layer(comp_d50_sigma);
}

void read_thickness_input(text_stream& cards) {
    const std::string word = card_word(cards);
    if (const int kind = thick_kind_names.code(word, thick_none); kind != thick_none)
        for (sed_bed_layer& layer : sed.bed_layers) layer.thick_kind = kind;
    else
        warn_unknown_choice(cards, word, "what the cards of thickness say");
    sed.single_grain_size = false;
}

void give_thickness(sed_bed_layer& layer, float thickness) {
    layer.thickness = thickness;
    layer.thick_kind = thick_constant;
}

void take_thickness_dataset(text_stream& cards, sed_bed_layer& layer) {
    card_read_input(cards, layer.thick_file, layer.thick_path);
    layer.thick_kind = thick_dataset;
}

void read_thickness_dataset(text_stream& cards) {
    for (sed_bed_layer& layer : every_layer()) take_thickness_dataset(cards, layer);
    sed.single_grain_size = false;
}

void read_constant_thickness(text_stream& cards) {
    const float thickness = card_value<float>(cards, {"m"});
    for (sed_bed_layer& layer : every_layer()) give_thickness(layer, thickness);
}

// The last value holds for all deeper layers.
void read_thickness_list(text_stream& cards) {
    const int n = sed.nlay_read = card_count(cards, 1, most_bed_layers);
    need_layers(n);
    const std::vector<float> list = card_list(cards, n, {"m"});
    for (int l = 1; l <= sed.nlay; ++l) give_thickness(sed.bed_layer(l), list[std::min(l, n) - 1]);
}

void read_max_number(text_stream& cards) {
    sed.nlay = card_count(cards, 0, most_bed_layers);
    bed_layer_grow();
}

// ---- The block

void read_layer_fractions(text_stream& cards, int number) {
    const std::string place = "  " + cards.place();
    if (card_count(cards, 1, most_size_classes) != sed.nsed)
        diag_print_error("Number of sediment classes is defined incorrectly",
                         "Check card: SEDIMENT_SIZE_CLASS_DIAMETER", place);
    sed_bed_layer& layer = sed.bed_layer(number);
    layer.fractions = card_list_or_none(cards, sed.nsed, {"%"});
    if (layer.fractions.empty())
        diag_print_error("Could not read sediment size class fractions ",
                         "  for bed layer " + free_form(number), place);
    normalise_layer_fractions(number);
    layer.comp_kind = comp_class_fractions;
}

// number: of the layer that the cards fill; one of them changes it.
card_table layer_block_cards(int& number) {
    const auto layer = [&number]() -> sed_bed_layer& { return sed.bed_layer(number); };
    return {
        {{"BED_LAYER_NUMBER", "LAYER_NUMBER", "BED_LAYER_ID", "LAYER", "LAYER_ID"},
         [&number](text_stream& cards) { need_layers(number = card_count(cards, 1, most_bed_layers)); }},
        {{"INITIAL_THICKNESS_VALUE", "INITIAL_THICKNESS", "THICKNESS_VALUE", "THICKNESS",
          "THICKNESS_CONSTANT"},
         [=](text_stream& cards) { give_thickness(layer(), card_read_real(cards, "m", "m")); }},
        {{"INITIAL_THICKNESS_DATASET", "THICKNESS_DATASET"},
         [=](text_stream& cards) { take_thickness_dataset(cards, layer()); }},
        {{"BED_COMPOSITION_INPUT", "COMPOSITION_INPUT", "COMPOSITION"},
         [=](text_stream& cards) {
             layer().comp_kind = card_keyword(cards, comp_kind_names, layer().comp_kind);
         }},
        {{"SEDIMENT_STANDARD_DEVIATION", "GEOMETRIC_STANDARD_DEVIATION", "GEO_STD_DEV", "STANDARD_DEVIATION",
          "SIGMA"},
         [=](text_stream& cards) { layer().sigma = read_sigma(cards); }},
        {{"SEDIMENT_SIZE_CLASS_FRACTIONS", "SIZE_CLASS_FRACTIONS", "FRACTIONS"},
         [&number](text_stream& cards) { read_layer_fractions(cards, number); }},
    };
}

void read_other_card_in_layer_block(text_stream& cards, const std::string& card, sed_bed_layer& layer) {
    const int percentile = percentile_of_card(card);
    if (percentile == no_percentile)
        return diag_print_warning("Invalid Card: ", "   " + card, " Found in block:", "   BED_LAYER_BEGIN");
    const sed_percentile_dataset dataset = read_percentile_dataset(cards);
    if (!trimmed(dataset.file).empty() && !trimmed(dataset.path).empty())
        layer.pct[slot_or_error(cards, percentile)] = dataset;
}

void bed_layer_block(text_stream& cards) {
    if (sed.nlay_read >= most_bed_layers)
        card_error(cards, "More than " + free_form(most_bed_layers) + " bed layers");
    const std::string place = "  " + cards.place();
    int number = ++sed.nlay_read;
    need_layers(number);
    read_card_block(
        cards, layer_block_cards(number), {"BED_LAYER_END"}, layer_block_lines,
        [&](const std::string& card) { read_other_card_in_layer_block(cards, card, sed.bed_layer(number)); });
    if (sed.bed_layer(number).specified)
        diag_print_error("Problem specify sediment bed layers",
                         " Bed layer " + free_form(number) + " already specified", place);
    sed.bed_layer(number).specified = true;
}

}  // namespace

void bed_layer_grow() {
    sed.nlay = std::max(sed.nlay, 1);
    sed.bed_layers.resize(sed.nlay);
}

bool bed_layer_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"BED_LAYERS_MAX_NUMBER", "BED_LAYER_MAX_NUMBER"}, read_max_number},
        {{"BED_LAYERS_NUMBER"}, [](text_stream& in) { sed.nlay_read = card_count(in, 0, most_bed_layers); }},
        {{"SEDIMENT_SIZE_CLASS_FRACTIONS"}, read_class_fractions},
        {{"BED_COMPOSITION_INPUT"}, read_composition_input},
        {{"BED_FRACTIONAL_COMPOSITION_DATASET"}, read_fractions_dataset},
        {{"SEDIMENT_STANDARD_DEVIATION"}, read_standard_deviation},
        {{"CUSTOM_DATASET"}, read_custom_dataset},
        {{"BED_LAYER_THICKNESS_INPUT"}, read_thickness_input},
        {{"BED_LAYER_THICKNESS_DATASET"}, read_thickness_dataset},
        {{"BED_LAYERS_CONSTANT_THICKNESS", "BED_LAYER_CONSTANT_THICKNESS", "BED_LAYERS_THICKNESS_CONSTANT",
          "BED_LAYER_THICKNESS_CONSTANT"},
         read_constant_thickness},
        {{"BED_LAYERS_THICKNESS", "BED_LAYER_THICKNESSES", "BED_LAYER_THICKNESS", "BED_LAYER_THICKNESS_LIST"},
         read_thickness_list},
        {{"BED_LAYER_BEGIN"}, bed_layer_block},
    };
    if (table.read(cards, card)) return true;

    const int percentile = percentile_of_card(card);
    if (percentile == no_percentile) return false;
    const int slot = slot_or_error(cards, percentile);
    give_every_layer(read_percentile_dataset(cards), slot);
    if (percentile == 50) sed.variable_d50 = true;
    return true;
}

}  // namespace kor
