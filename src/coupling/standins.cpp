// Stands in for the exchange between the flow and wave models and for the surface roller until they are
// built: a run that needs waves stops at its set-up.
// Whoever builds one of these routines removes it here.
#include "base/card_values.h"
#include "coupling/steering.h"
#include "state/wave_forcing.h"

namespace kor {

void refuse_wave_runs() {
    if (!steer.have_wave_sim) return;
    diag_print_error("Run mode not available: ",
                     steer.steer_run_mode == run_wave_datasets
                         ? "  Waves from datasets (the cards WAVE_HEIGHT_DATASET and its like)"
                         : "  Waves from " + steer.wave_dir + steer.wave_sim_file,
                     "  This program cannot couple waves to the flow yet");
}

void steer_first_wave_run() {}
void wave_eval() {}
void wave_wetdry() {}

void roller_default() { roller = roller_state{}; }

bool roller_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        unavailable_switch("surface roller", {"CALC_ROLLER", "SURFACE_ROLLER", "ROLLER"}),
    };
    return table.read(cards, card);
}

void roller_print() {}

}  // namespace kor
