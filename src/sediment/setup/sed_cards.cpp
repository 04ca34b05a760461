// The defaults of sediment transport and its card reader. This file has the settings; the cards that describe
// the grains and the bed are in size_class_cards.cpp and bed_layer_cards.cpp.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/card_choices.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "sediment/sediment.h"
#include "sediment/setup/sed_card_reading.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

constexpr int fewest_iterations = 5;
constexpr float unlimited = std::numeric_limits<float>::infinity();

card_entry limited_card(std::vector<std::string_view> names, float& value, float least, float most) {
    return {std::move(names), [&value, least, most](text_stream& cards) {
                value = std::clamp(card_value<float>(cards), least, most);
            }};
}

// A value that also sets a switch.
card_entry flagging_card(std::vector<std::string_view> names, float& value, bool& flag, bool on,
                         counted_in card = {}) {
    return {std::move(names), [&value, &flag, on, card](text_stream& cards) {
                card_read(cards, card, value);
                flag = on;
            }};
}

card_entry start_time_card(std::vector<std::string_view> names, float& hours) {
    return {std::move(names),
            [&hours](text_stream& cards) { hours = std::max(card_read_real(cards, "days", "hours"), 0.0f); }};
}

// The last card's file holds for all strings.
card_entry cellstring_card(std::string_view name, std::string& file, std::vector<std::string>& paths) {
    return {{name}, [&](text_stream& cards) { card_read_input(cards, file, paths.emplace_back()); }};
}

void read_formulation(text_stream& cards) {
    constexpr int exner_watanabe = sed_exner + 1, exner_lund = sed_exner + 2;
    const int choice = card_keyword(cards, sed_formulation_names, sed.sed_formulation);
    if (choice == exner_watanabe) sed.sed_formula = formula_watanabe;
    if (choice == exner_lund) sed.sed_formula = formula_lund;
    sed.sed_formulation = std::min<int>(choice, sed_exner);
    if (sed.sed_formulation == sed_advection_diffusion)
        diag_print_error("A-D model is currently not supported in the inline model");
}

void read_hardbottom(text_stream& cards) {
    card_read_dataset(cards, {"m"}, grid.grid_file, run.card_dir, sed.hardbottom_file, sed.hardbottom_path);
    sed.hardbottom = !sed.hardbottom_path.starts_with("NONE");
}

void read_morph_factor(text_stream& cards) {
    const float factor = sed.morph_accel_factor = card_value<float>(cards);
    if (factor < 0.0f || (factor > 1.0e-6f && factor < 0.999999f))
        diag_print_error("Invalid value for morphologic acceleration factor",
                         "  Must be larger than 1.0 or equal to 0.0");
    if (factor > 30.0f)
        diag_print_warning("Morphologic acceleration factor set above",
                           "   the recommended upper limit of 30");
}

void read_morph_during_ramp(text_stream& cards) {
    card_read_onoff(cards, sed.morph_during_ramp);
    if (!sed.morph_during_ramp) sed.morph_start_time = timing.duration_ramp;
}

void read_porosity(text_stream& cards) {
    const float porosity = sed.sed_porosity = card_value<float>(cards);
    if (!(porosity >= 0.0f && porosity < 1.0f))
        card_error(cards, "The porosity must be at least 0 and below 1");
    const std::string value = "  Porosity: " + free_form(porosity);
    const char* note = "  Note: The sediment porosity is not a calibration parameter";
    if (porosity < 0.3f)
        diag_print_warning("Extremely low sediment porosity specified", value,
                           "  Consider using a larger value", note);
    if (porosity > 0.46f) diag_print_warning("Extremely high sediment porosity specified", value, note);
}

void read_shape_factor(text_stream& cards) {
    const float factor = card_value<float>(cards);
    if (factor < 0.3f)
        diag_print_warning("Relatively small Corey shape factor specified",
                           "  Corey Shape Factor: " + free_form(factor));
    if (factor > 1.0f)
        diag_print_warning("Corey shape factor cannot be greater than 1.0", "  Setting to 1.0");
    sed.corey_shape_factor = std::clamp(factor, 0.1f, 1.0f);
}

void read_correction_factor(text_stream& cards) {
    const float factor = card_value<float>(cards);
    if (factor > 1.0f)
        diag_print_warning("Total-load correction factor set larger than 1.0", "  Limiting to 1.0");
    if (factor < 0.01f)
        diag_print_warning("Total-load correction factor set to unrealistically ",
                           "  small value lower than 0.01", "  Limiting to 0.01");
    sed.tlc_factor = std::clamp(factor, 0.01f, 1.0f);
    sed.tlc_method = tlc_constant;
}

void read_profile(text_stream& cards) {
    const int profile = sed.conc_profile = card_keyword(cards, conc_profile_names, profile_exponential);
    sed.tlc_method = profile == profile_exponential || profile == profile_lund ? tlc_exponential : tlc_rouse;
}

void read_repose_angle(text_stream& cards) {
    const float angle = sed.repose_angle = card_read_real(cards, "deg", "deg");
    if (angle + 1.0e-5f >= 90.0f)
        sed.use_avalanching = false;
    else if (angle <= 15.0f)
        diag_print_warning("Extremely small input avalanching bed-slope angle:",
                           "Repose angle: " + free_form(angle));
    else
        sed.use_avalanching = true;
}

void read_slope_coefficient(text_stream& cards) {
    card_read(cards, sed.bedslope_coef);
    if (sed.bedslope_coef < 0.0001f) sed.bedslope_diffusion = false;
}

// Two letters decide, but DEY needs its three.
void read_slope_formulation(text_stream& cards) {
    const std::string word = card_word(cards);
    keyword_table names = bedslope_names;
    if (word.starts_with("DE")) names.compared = 3;
    sed.bedslope_formulation = card_keyword(cards, names, sed.bedslope_formulation);
}

std::string_view inflow_condition_name() {
    if (sed.sed_inflow_bc == inflow_given_rate) return "INFLOW_RATE";
    return sed.sed_inflow_loading_factor == 0.0f ? "CLEAR_WATER" : "CAPACITY";
}

void read_inflow_condition(text_stream& cards) {
    const std::string word = card_word(cards);
    if (word == "CAPACITY" || word == "CLEAR_WATER")
        sed.sed_inflow_bc = inflow_capacity;
    else if (word == "INFLOW_RATE")
        sed.sed_inflow_bc = inflow_given_rate;
    else
        warn_unknown_choice(cards, word, inflow_condition_name());
    if (word == "CLEAR_WATER") sed.sed_inflow_loading_factor = 0.0f;
}

void read_hiding_formula(text_stream& cards) {
    const std::string word = card_word(cards);
    sed.hidexp_formula = hidexp_names.code(word, hidexp_none);
    if (sed.hidexp_formula == hidexp_none)
        warn_unknown_choice(
            cards, word, "NONE",
            {"Invalid Sediment Hiding and Exposure Formula: ", word, "  Card: " + last_card_name(cards)});
}

void read_mixing_layer_formulation(text_stream& cards) {
    constexpr std::array<std::string_view, 2> names = {"AUTOMATIC", "CONSTANT"};
    int is_constant = 0;
    card_read_choice(cards, names, is_constant);
    sed.mixing_const = is_constant == 1;
}

void read_mixing_layer_thickness(text_stream& cards) {
    sed.mixing_layer_thickness = card_read_real(cards, "m", "m");
    sed.mixing_const = true;
}

// The lengths -1 and -2 choose the methods that combine the lengths of bed load and suspended load.
void read_total_length(text_stream& cards) {
    const float length = sed.adapt_length_total = card_read_real(cards, "m", "m");
    if (std::abs(length + 1.0f) < 0.1f) {
        sed.adapt_method_total = adapt_total_max;
    } else if (length < -1.9f) {
        sed.adapt_method_total = adapt_total_weighted;
    } else {
        sed.adapt_method_total = adapt_total_length;
        sed.adapt_length_total = std::max(length, 0.1f);
    }
}

void read_total_time(text_stream& cards) {
    sed.adapt_time_total = card_read_real(cards, "s", "s");
    sed.adapt_method_total = adapt_total_time;
}

void read_suspended_method_number(text_stream& cards) {
    const int number = card_value<int>(cards);
    if (number == 1)
        sed.adapt_method_susp = adapt_susp_lin;
    else if (number == 2)
        sed.adapt_method_susp = adapt_susp_armanini;
    else
        warn_unknown_choice(cards, free_form(number), adapt_susp_names.name(sed.adapt_method_susp));
}

void set_depth_factor(float factor) {
    sed.adapt_depth_factor_bed = std::max(std::abs(factor), 0.1f);
    sed.adapt_method_bed = adapt_bed_depth;
}

// A negative length counts in water depths.
void read_bed_length(text_stream& cards) {
    const float length = card_read_real(cards, "m", "m");
    sed.adapt_length_bed = std::abs(length);
    if (length < 0.0f || sed.adapt_method_bed == adapt_bed_depth)
        set_depth_factor(length);
    else
        sed.adapt_method_bed = adapt_bed_length;
}

card_table model_cards() {
    return {
        switch_card({"CALC_SEDIMENT_TRANSPORT"}, sed.calc_sedtrans),
        {{"SED_TRAN_FORMULATION", "SED_TRANS_FORMULATION"}, read_formulation},
        known_without_effect({"SED_TRAN_CALC_INTERVAL", "MORPH_UPDATE_INTERVAL"}),
        keyword_card({"NET_TRANSPORT_CAPACITY", "TRANSPORT_FORMULA"}, sed.sed_formula, sed_formula_names),
        value_card({"CONCENTRATION_CAPACITY_MAX", "CONCENTRATION_CAPACITY_MAX_TOTAL", "CAPACITY_MAX_TOTAL"},
                   sed.conc_capacity_max, "kg/m^3"),
        value_card({"BED_LOAD_SCALE_FACTOR"}, sed.bedload_scale),
        value_card({"SUSP_LOAD_SCALE_FACTOR"}, sed.suspload_scale),
        value_card({"A_COEFFICIENT_WATANABE"}, sed.watanabe_a),
        quantity_card({"SEDIMENT_DENSITY"}, sed.sed_density, "kg/m^3"),
        {{"SEDIMENT_POROSITY"}, read_porosity},
        {{"SEDIMENT_COREY_SHAPE_FACTOR"}, read_shape_factor},
        {{"TOTAL_LOAD_CORR_FACTOR_CONSTANT", "TOTAL_LOAD_CORRECTION_FACTOR_CONSTANT"},
         read_correction_factor},
        {{"CONCENTRATION_PROFILE"}, read_profile},
        flagging_card({"SCHMIDT_NUMBER"}, sed.schmidt_number, sed.const_mixing, false),
        flagging_card({"SEDIMENT_CONSTANT_MIX_COEFF"}, sed.const_mix_coef, sed.const_mixing, true),

        {{"HIDING_EXPOSURE_FORMULA", "HIDING_EXPOSURE_FORMULATION"}, read_hiding_formula},
        limited_card({"HIDING_EXPOSURE_COEFFICIENT", "HIDING_EXPOSURE_COEFF", "HIDING_EXPOSURE_COEF"},
                     sed.hidexp_coef, 0.0f, 10.0f),
        value_card({"HIDING_EXPOSURE_MINIMUM", "HIDING_EXPOSURE_CORRECTION_MINIMUM", "HID_EXP_COR_MIN"},
                   sed.hidexp_min),
        quantity_card({"HIDING_EXPOSURE_MAXIMUM", "HIDING_EXPOSURE_CORRECTION_MAXIMUM", "HID_EXP_COR_MAX"},
                      sed.hidexp_max, ""),

        {{"SEDIMENT_INFLOW_BC"}, read_inflow_condition},
        value_card({"SEDIMENT_INFLOW_TRANSPORT_RATE"}, sed.sed_inflow_transport_rate),
        value_card({"SEDIMENT_INFLOW_LOADING_FACTOR"}, sed.sed_inflow_loading_factor),
        cellstring_card("SEDIMENT_FLUX_CELLSTRING", sed.sedflux_file, sed.sedflux_path),
        cellstring_card("SEDIMENT_SOURCE_CELLSTRING", sed.sedsrc_file, sed.sedsrc_path),

        {{"SEDIMENT_MAX_ITERATIONS", "SEDIMENT_MAX_ITER"},
         [](text_stream& cards) { sed.sed_max_iter = std::max(card_value<int>(cards), fewest_iterations); }},
        switch_card({"SEDIMENT_COUPLING"}, sed.sed_coupling),
        switch_card({"GLOBAL_SEDIMENT_BUDGET", "GLOBAL_SEDIMENT_BALANCE"}, sed.calc_sed_budget),
    };
}

card_table bed_change_cards() {
    return {
        {{"MORPH_ACCEL_FACTOR"}, read_morph_factor},
        {{"CALC_MORPH_DURING_RAMP", "MORPH_DURING_RAMP_CALC"}, read_morph_during_ramp},
        start_time_card({"MORPH_START_TIME", "BED_CHANGE_START_TIME"}, sed.morph_start_time),
        switch_card({"CALC_BED_COMPOSITION", "BED_COMPOSITION_CALC"}, sed.calc_bed_composition),
        start_time_card({"BED_COMPOSITION_START_TIME", "BED_COMP_START_TIME"}, sed.bed_comp_start_time),
        {{"HARDBOTTOM_DATASET"}, read_hardbottom},

        switch_card({"USE_AVALANCHING"}, sed.use_avalanching),
        {{"REPOSE_ANGLE", "AVALANCHE_CRITICAL_BEDSLOPE"}, read_repose_angle},
        value_card({"AVALANCHE_MAXIMUM_ITERATIONS", "AVALANCHE_MAX_ITERATIONS"}, sed.aval_max_iter),
        value_card({"AVALANCHE_RELAX", "AVALANCHE_RELAX_COEF", "AVALANCHE_RELAX_COEFFICIENT",
                    "AVALANCHE_RELAXATION_COEFFICIENT"},
                   sed.aval_relax),
        {{"SLOPE_COEFFICIENT", "BEDSLOPE_COEFFICIENT", "BEDSLOPE_DIFFUSION_COEF",
          "BEDSLOPE_DIFFUSION_COEFFICIENT"},
         read_slope_coefficient},
        {{"BEDSLOPE_TRANSPORT_FORMULATION", "BEDSLOPE_CAPACITY_FORMULATION"}, read_slope_formulation},
        limited_card({"BEDSLOPE_BEDLOAD_COEFFICIENT"}, sed.bedslope_bedload_coef, 0.0f, 4.0f),
        limited_card({"BEDSLOPE_SUSPENDED_COEFFICIENT"}, sed.bedslope_susp_coef, 0.0f, 0.06f),

        {{"MIXING_LAYER_FORMULATION"}, read_mixing_layer_formulation},
        {{"MIXING_LAYER_CONSTANT_THICKNESS", "MIXING_LAYER_THICKNESS", "MIXING_LAYER_THICKNESS_CONSTANT"},
         read_mixing_layer_thickness},
        quantity_card({"BED_LAYERS_MIN_THICKNESS", "BED_LAYER_MIN_THICKNESS"}, sed.bed_layer_min_thickness,
                      "m"),
        quantity_card({"BED_LAYERS_MAX_THICKNESS", "BED_LAYER_MAX_THICKNESS"}, sed.bed_layer_max_thickness,
                      "m"),
    };
}

card_table adaptation_cards() {
    return {
        keyword_card({"ADAPTATION_METHOD_TOTAL"}, sed.adapt_method_total, adapt_total_names),
        {{"ADAPTATION_LENGTH_TOTAL"}, read_total_length},
        {{"ADAPTATION_TIME_TOTAL"}, read_total_time},
        quantity_card({"ADAPTATION_EROS_LENGTH_TOTAL"}, sed.adapt_eros_length_total, "m"),
        quantity_card({"ADAPTATION_DEPO_LENGTH_TOTAL", "ADAPTATION_DEPOS_LENGTH_TOTAL"},
                      sed.adapt_depo_length_total, "m"),
        file_and_path_card({"ADAPTATION_LENGTH_DATASET"}, sed.adapt_length_file, sed.adapt_length_path),

        keyword_card({"ADAPTATION_METHOD_SUSPENDED"}, sed.adapt_method_susp, adapt_susp_names),
        {{"ADAPTATION_COEFF_SUSPENDED", "ADAPTATION_COEFF_METHOD_SUSP"}, read_suspended_method_number},
        quantity_card({"ADAPTATION_LENGTH_SUSPENDED"}, sed.adapt_length_susp, "m"),
        quantity_card({"ADAPTATION_TIME_SUSPENDED"}, sed.adapt_time_susp, "s"),
        limited_card({"ADAPTATION_COEFFICIENT_SUSPENDED"}, sed.adapt_coef_susp, 0.0f, unlimited),
        quantity_card({"ADAPTATION_EROS_LENGTH_SUSPENDED"}, sed.adapt_eros_length_susp, "m"),
        quantity_card({"ADAPTATION_DEPO_LENGTH_SUSPENDED", "ADAPTATION_DEPOS_LENGTH_SUSPENDED"},
                      sed.adapt_depo_length_susp, "m"),

        keyword_card({"ADAPTATION_METHOD_BED"}, sed.adapt_method_bed, adapt_bed_names),
        {{"ADAPTATION_LENGTH_BED"}, read_bed_length},
        quantity_card({"ADAPTATION_TIME_BED"}, sed.adapt_time_bed, "s"),
        {{"ADAPTATION_DEPTH_FACTOR_BED"},
         [](text_stream& cards) { set_depth_factor(card_value<float>(cards)); }},
        quantity_card({"ADAPTATION_EROS_LENGTH_BED"}, sed.adapt_eros_length_bed, "m"),
        quantity_card({"ADAPTATION_DEPO_LENGTH_BED"}, sed.adapt_depo_length_bed, "m"),
    };
}

card_table wave_cards() {
    return {
        switch_card({"WAVE_INDUCED_SED_TRANS", "WAVE-INDUCED_SED_TRANS"}, sed.wave_sed_trans),
        value_card({"ONSHORE_SED_TRANS_SCALE_FACTOR"}, sed.onshore_scale),
        value_card({"OFFSHORE_SED_TRANS_SCALE_FACTOR"}, sed.offshore_scale),
        value_card({"ROLLER_SED_TRANS_SCALE_FACTOR"}, sed.roller_scale),
        value_card({"UNDERTOW_SED_TRANS_SCALE_FACTOR"}, sed.undertow_scale),
        value_card({"WAVE_ASYM_SED_TRANS_SCALE_FACTOR"}, sed.wave_asym_scale),
        flagging_card({"CONSTANT_WAVE_HEIGHT"}, sed.const_wave_height, sed.const_waves, true, {"m"}),
        flagging_card({"CONSTANT_WAVE_PERIOD"}, sed.const_wave_period, sed.const_waves, true, {"s"}),
        flagging_card({"CONSTANT_WAVE_DIRECTION"}, sed.const_wave_dir, sed.const_waves, true, {"deg"}),
    };
}

}  // namespace

void sed_default() {
    sed = sed_state{};
    morph_active = false;
}

bool sed_cards(text_stream& cards, const std::string& card) {
    static const card_table settings[] = {model_cards(), bed_change_cards(), adaptation_cards(),
                                          wave_cards()};
    for (const card_table& table : settings)
        if (table.read(cards, card)) return true;
    return size_class_cards(cards, card) || bed_layer_cards(cards, card);
}

}  // namespace kor
