// What wind, atmospheric pressure and rain offer to the set-up.
#pragma once

#include <string>

#include "base/text_stream.h"
#include "state/wind_state.h"

namespace kor {

void wind_default();
bool wind_cards(text_stream& cards, const std::string& card);
void wind_init();
void wind_print();

// At the current time, at the start of every flow step; each only when its input is given
void wind_curve_eval();
void pres_curve_eval();
void windpresfield_eval();
void metsta_eval();
void wind_lagrangian_update();  // wind.windcoef for the present current, in every outer iteration

}  // namespace kor
