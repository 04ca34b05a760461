// How the flow model and the wave model meet: the run's mode, the steering settings and the surface roller.
#pragma once

#include <string>

#include "base/files.h"
#include "base/text_stream.h"
#include "state/steer_state.h"

namespace kor {

void steer_default();
void take_wave_sim(const path_parts& parts);  // the flow steers the .sim of this name
bool steering_cards(text_stream& cards, const std::string& card);
bool is_steering_card(const std::string& card);

// Stops a run whose waves cannot be had, before it removes the results of an earlier one.
void check_wave_input();
// Begins the coupling: an empty exchange, and every flow-grid array of wave_forcing with calm water, periods
// and lengths of 1.
void steer_alloc();
void steer_first_wave_run();  // the waves of the start time
void wave_eval();             // wave forcing at the current time
void wave_wetdry();           // waves only where there is water; after every change of the wet cells
void wave_limit_heights();    // by the present depth; after a step, for its results

// A field of the wave grid on all cells of the flow grid, whose arrays must exist; -999 where no wave cell
// reaches, and everywhere in a run without a wave grid. Vectors keep their components along the wave grid's
// axes until turn_to_flow_axes has turned them.
void steer_scal_wave2flow(const array2<float>& wave_field, cell_array<float>& flow_field);
void steer_vec_wave2flow(const array2<float>& wave_u, const array2<float>& wave_v, cell_array<float>& flow_u,
                         cell_array<float>& flow_v);
void turn_to_flow_axes(cell_array<float>& u, cell_array<float>& v);

void roller_default();
bool roller_cards(text_stream& cards, const std::string& card);
void roller_print();

}  // namespace kor
