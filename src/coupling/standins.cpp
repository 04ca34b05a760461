// Stands in for the exchange between the flow and wave models and for the surface roller until they are
// built: a run that needs waves stops at its set-up.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "coupling/steering.h"
#include "coupling/wave_forcing.h"

namespace kor {

wave_forcing_state wave_forcing;

void steer_first_wave_run() {
    if (steer.steer_run_mode == run_steered || steer.steer_run_mode == run_wave_datasets)
        diag_print_error("Run mode not available: ", "  This program cannot couple waves to the flow yet");
}

void wave_eval() {}
void wave_wetdry() {}

roller_state roller;

void roller_default() { roller = roller_state{}; }

bool roller_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_switch("surface roller", {"CALC_ROLLER", "SURFACE_ROLLER", "ROLLER"}),
    };
    return table.read(cards, card);
}

void roller_print() {}

}  // namespace kor
