// The settings of the surface roller: defaults, cards and summary.
#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/fixed_text.h"
#include "coupling/steering.h"

namespace kor {

namespace {

// The word's beginning decides; any other word is the first-order scheme.
void read_scheme(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    roller.roller_advection = word.starts_with("LAX")                                  ? roller_lax
                              : word.starts_with("UPWIND2") || word.starts_with("SOU") ? roller_upwind2
                                                                                       : roller_upwind1;
    if (roller.roller_advection == roller_upwind1 && !word.starts_with("UPWIND1"))
        warn_unknown_choice(cards, word, "UPWIND1");
}

std::string scheme_name(int scheme) {
    return scheme == roller_upwind1 ? "UPWIND1" : scheme == roller_lax ? "LAX" : "UPWIND2";
}

}  // namespace

void roller_default() { roller = roller_state{}; }

bool roller_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        switch_card({"CALC_ROLLER", "SURFACE_ROLLER", "ROLLER"}, roller.calc_roller),
        value_card({"ROLLER_DISSIPATION_COEFFICIENT", "ROLLER_DISSIPATION_COEF"}, roller.roller_diss_coef),
        value_card({"ROLLER_EFFICIENCY_COEFFICIENT", "ROLLER_EFFICIENCY_COEF"}, roller.roller_eff_coef),
        value_card({"ROLLER_NORM_TOLERANCE"}, roller.roller_norm_tol),
        {{"ROLLER_SCHEME", "ROLLER_TRANSPORT_SCHEME", "ROLLER_ADVECTION_SCHEME"}, read_scheme},
    };
    return table.read(cards, card);
}

void roller_print() {
    if (!roller.calc_roller) return diag_print_report({"", "Roller Model:                   OFF"});
    diag_print_report(
        {"", "Roller Model:                   ON",
         std::string("  Mass Flux:                    ") + (roller.roller_mass_flux ? "ON" : "OFF"),
         "  Dissipation Coefficient:     " + fixed(roller.roller_diss_coef, 6, 2),
         "  Wave Breaking Efficiency:    " + fixed(roller.roller_eff_coef, 6, 2),
         "  Transport Scheme:             " + scheme_name(roller.roller_advection)});
}

}  // namespace kor
