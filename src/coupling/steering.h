// How the flow model and the wave model meet: the run's mode, the steering settings and the surface roller.
#pragma once

#include <string>

#include "base/text_stream.h"
#include "state/steer_state.h"

namespace kor {

void steer_default();
bool steering_cards(text_stream& cards, const std::string& card);
bool is_steering_card(const std::string& card);
void refuse_wave_runs();  // stops a run that needs waves, before it removes the results of an earlier one
void steer_first_wave_run();
void wave_eval();    // wave forcing at the current time
void wave_wetdry();  // waves only where there is water; after every change of the wet cells

void roller_default();
bool roller_cards(text_stream& cards, const std::string& card);
void roller_print();

}  // namespace kor
