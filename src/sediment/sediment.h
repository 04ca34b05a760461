// What sediment transport offers to the set-up and the time loop.
#pragma once

#include <string>

#include "base/text_stream.h"
#include "state/sed_state.h"

namespace kor {

void sed_default();
bool sed_cards(text_stream& cards, const std::string& card);
void sed_init();
void hardbottom_lower_to_bed();  // that of a saved state, which may have been dredged into the rock
void sed_print();
void sed_imp();  // one time step

}  // namespace kor
