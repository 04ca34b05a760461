// The cards that describe the grains: a single size, lists of classes, and the block of one class.
#include <algorithm>

#include "base/card_choices.h"
#include "base/fixed_text.h"
#include "sediment/setup/sed_card_reading.h"

namespace kor {

namespace {

constexpr int class_block_lines = 10;

void set_class_count(int n) {
    sed.nsed = n;
    size_class_grow();
}

// ---- One size

void read_single_size(text_stream& cards) {
    sed.nlay = 1;
    bed_layer_grow();
    set_class_count(1);
    sed.size_class(1).diameter = card_read_real(cards, "mm", "mm");
    sed.size_class(1).size_card = card_at_place(cards);
    sed.single_grain_size = true;
    sed.variable_d50 = false;
}

void read_constant_size(text_stream& cards) {
    read_single_size(cards);
    sed.const_grain_given = true;
}

void read_transport_size(text_stream& cards) {
    read_single_size(cards);
    sed.variable_d50 = sed.transport_grain_given = true;
}

void give_fall_velocity(sed_size_class& grains, float velocity) {
    grains.fall_velocity = velocity;
    grains.fall_kind = fall_given;
}

void read_single_fall_velocity(text_stream& cards) {
    if (sed.nsed > 1) diag_print_error("Use SEDIMENT_FALL_VELOCITIES for multiple sediment sizes");
    sed.nlay = 1;
    set_class_count(1);
    give_fall_velocity(sed.size_class(1), card_read_real(cards, "m/s", "m/s"));
}

// ---- Lists

void read_class_number(text_stream& cards) {
    sed.nsed = card_value<int>(cards) < 1 ? 1 : card_count(cards, 1, most_size_classes);
}

void read_fall_velocities(text_stream& cards) {
    set_class_count(card_count(cards, 1, most_size_classes));
    const std::vector<float> velocities = card_list(cards, sed.nsed, {"m/s"});
    for (int k = 1; k <= sed.nsed; ++k) give_fall_velocity(sed.size_class(k), velocities[k - 1]);
}

std::string fall_kind_in_force() {
    const int kind = sed.size_classes.empty() ? fall_not_given : sed.size_classes.front().fall_kind;
    return kind == fall_given ? "the given fall velocity"
                              : fall_formula_names.name(std::max<int>(kind, fall_soulsby));
}

void read_fall_formula_of_all(text_stream& cards) {
    const std::string word = card_word(cards);
    const int formula = fall_formula_names.code(word, fall_not_given);
    if (formula == fall_not_given) return warn_unknown_choice(cards, word, fall_kind_in_force());
    for (sed_size_class& grains : sed.size_classes) grains.fall_kind = formula;
}

// The sizes on a card in ascending order; it has so many more of them than classes.
std::vector<float> read_sizes(text_stream& cards, int more) {
    set_class_count(card_count(cards, 1 + more, most_size_classes + more) - more);
    for (sed_size_class& grains : sed.size_classes) grains.size_card = card_at_place(cards);
    sed.single_grain_size = false;
    std::vector<float> sizes = card_list(cards, sed.nsed + more, {"mm"});
    std::sort(sizes.begin(), sizes.end());
    return sizes;
}

void read_multiple_sizes(text_stream& cards) {
    const std::vector<float> diameters = read_sizes(cards, 0);
    for (int k = 1; k <= sed.nsed; ++k) sed.size_class(k).diameter = diameters[k - 1];
}

void read_class_diameters(text_stream& cards) {
    card_class_count(cards);
    read_multiple_sizes(cards);
    for (sed_size_class& grains : sed.size_classes) grains.diam_kind = diam_characteristic;
}

void read_class_limits(text_stream& cards) {
    const std::vector<float> limits = read_sizes(cards, 1);
    for (int k = 1; k <= sed.nsed; ++k) {
        sed.size_class(k).diam_lower = limits[k - 1];
        sed.size_class(k).diam_upper = limits[k];
    }
}

// ---- The block

// A formula's word; SOULSBY, the first of them, for any other.
int formula_or_warning(text_stream& cards, const keyword_table& formulas, const char* warning) {
    constexpr int no_formula = 0;
    const std::string word = card_word(cards);
    const int code = formulas.code(word, no_formula);
    if (code != no_formula) return code;
    warn_unknown_choice(cards, word, "SOULSBY",
                        {warning, "  Using SOULSBY", "  Card: " + last_card_name(cards)});
    return formulas.first_code;
}

card_table class_block_cards(sed_size_class& grains) {
    return {
        value_card({"NAME"}, grains.name),
        {{"DIAMETER", "CHARACTERISTIC_DIAMETER"},
         [&](text_stream& cards) {
             grains.diameter = card_read_real(cards, "mm", "mm");
             grains.diam_kind = diam_characteristic;
             grains.size_card = card_at_place(cards);
         }},
        {{"DIAMETER_LIMITS", "DIAMETER_BOUNDS"},
         [&](text_stream& cards) {
             grains.size_card = card_at_place(cards);
             card_read(cards, counted_in{"mm"}, grains.diam_lower, grains.diam_upper);
             grains.diam_kind = diam_limits;
         }},
        value_card({"COREY_SHAPE_FACTOR", "SHAPE_FACTOR", "SHAPE"}, grains.corey),
        {{"FALL_VELOCITY"},
         [&](text_stream& cards) {
             grains.fall_kind = fall_formula_names.code(card_word(cards), fall_given);
             if (grains.fall_kind == fall_given) grains.fall_velocity = card_read_real(cards, "m/s", "m/s");
         }},
        {{"FALL_VELOCITY_FORMULA"},
         [&](text_stream& cards) {
             grains.fall_kind =
                 formula_or_warning(cards, fall_formula_names, "Invalid Sediment Fall Velocity Formula");
         }},
        {{"SHIELDS_PARAMETER", "SHIELDS", "CRITICAL_SHIELDS", "CRITICAL_SHIELDS_PARAMETER"},
         [&](text_stream& cards) {
             card_read(cards, grains.crit_shields);
             grains.crit_kind = crit_shields_given;
         }},
        {{"CRITICAL_SHEAR_FORMULA", "CRITICAL_STRESS_FORMULA"},
         [&](text_stream& cards) {
             grains.crit_kind = formula_or_warning(cards, crit_formula_names,
                                                   "Invalid Sediment Critical Shear Stress Formula");
         }},
        {{"CRITICAL_SHEAR_STRESS", "CRITICAL_STRESS", "CRITICAL_SHEAR"},
         [&](text_stream& cards) {
             grains.crit_kind = crit_formula_names.code(card_word(cards), crit_stress_given);
             if (grains.crit_kind == crit_stress_given)
                 grains.crit_stress = card_read_real(cards, "Pa", "Pa");
         }},
    };
}

void warn_of_card_in_class_block(const std::string& name) {
    diag_print_warning("Invalid Card: ", name, "  Found in block: ", "    SEDIMENT_SIZE_CLASS_BEGIN");
}

// By selection: that settles the order of classes with equal diameters, to which lists of fractions refer.
void sort_classes() {
    const auto finer = [](const sed_size_class& a, const sed_size_class& b) {
        return a.diameter < b.diameter;
    };
    const auto end = sed.size_classes.end();
    for (auto place = sed.size_classes.begin(); place != end; ++place)
        if (const auto finest = std::min_element(place, end, finer); finest != place)
            std::swap(*place, *finest);
}

void size_class_block(text_stream& cards) {
    if (sed.nsed >= most_size_classes)
        card_error(cards, "More than " + free_form(most_size_classes) + " size classes");
    const std::string block = card_at_place(cards);
    set_class_count(sed.nsed + 1);
    sed_size_class& grains = sed.size_classes.back();
    read_card_block(cards, class_block_cards(grains), {"SEDIMENT_SIZE_CLASS_END"}, class_block_lines,
                    warn_of_card_in_class_block);
    if (grains.diameter < 0.0f)
        diag_print_error("No characteristic grain size specified for sediment size class", "  " + block);
    sort_classes();
}

}  // namespace

void size_class_grow() {
    if (int(sed.size_classes.size()) > sed.nsed)
        diag_print_warning("A later card asks for fewer sediment size classes",
                           "  Classes kept: " + free_form(sed.nsed));
    sed.size_classes.resize(sed.nsed);
}

int card_class_count(text_stream& cards) {
    const int n = card_count(cards, 1, most_size_classes);
    if (n < sed.nsed)
        diag_print_error("Number of sediment classes is defined incorrectly",
                         "  Check card: SEDIMENT_SIZE_CLASS_DIAMETER", "  " + cards.place());
    return n;
}

bool size_class_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"SEDIMENT_GRAIN_SIZE"}, read_single_size},
        {{"CONSTANT_GRAIN_SIZE"}, read_constant_size},
        {{"TRANSPORT_GRAIN_SIZE"}, read_transport_size},
        {{"SEDIMENT_FALL_VELOCITY"}, read_single_fall_velocity},
        {{"SEDIMENT_SIZE_CLASS_NUMBER"}, read_class_number},
        {{"MULTIPLE_GRAIN_SIZES"}, read_multiple_sizes},
        {{"SEDIMENT_SIZE_CLASS_DIAMETERS"}, read_class_diameters},
        {{"SEDIMENT_SIZE_CLASS_LIMITS"}, read_class_limits},
        {{"SEDIMENT_FALL_VELOCITIES"}, read_fall_velocities},
        {{"SEDIMENT_FALL_VELOCITY_FORMULA", "SEDIMENT_FALL_VEL_FORM", "FALL_VELOCITY_FORMULA"},
         read_fall_formula_of_all},
        {{"SEDIMENT_SIZE_CLASS_BEGIN"}, size_class_block},
    };
    return table.read(cards, card);
}

}  // namespace kor
