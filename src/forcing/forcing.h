// What wind, atmospheric pressure and rain offer to the set-up and to the flow step.
#pragma once

#include <string>

#include "base/text_stream.h"
#include "state/wind_state.h"

namespace kor {

void wind_default();
bool wind_cards(text_stream& cards, const std::string& card);
// Reads every input that is given and evaluates it once; after the boundaries and the gradient stencils.
void wind_init();
void wind_print();

// Its parts, each only when its input is given
void wind_curve_read();
void pres_curve_read();
void metsta_read();
void windpresfield_init();

// Every input that is given at the current time, at the start of every flow step; and its parts
void wind_eval();
void wind_curve_eval();
void pres_curve_eval();                 // adds to the levels that bound_eval has just set
float pres_curve_rise(float hours);     // what it adds at any time, under the current ramp, m
bool follows_pressure_curve(int kind);  // whether it adds to boundaries of this boundary_kind
void windpresfield_eval();
void metsta_eval();
void wind_lagrangian_update();  // wind.windcoef for the present current, in every outer iteration

void windpresfield_close();  // the gridded files, which stay open during the run

}  // namespace kor
