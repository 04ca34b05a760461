// What the flow model offers to the other folders besides its records.
#pragma once

#include <string>

#include "base/text_stream.h"
#include "flow/flow_state.h"

namespace kor {

void flow_default();
bool flow_cards(text_stream& cards, const std::string& card);
void flow_init();
void flow_print();

void fric_default();
bool fric_cards(text_stream& cards, const std::string& card);
void fric_init();
void fric_print();
void fric_eval();

void flow_imp();             // one time step
void flow_recalculate();     // undoes a failed step and prepares it with half the time step
void flow_wetdry(int mode);  // wet and dry cells from the depths; mode 0 at set-up
void flow_grad_interp();     // gradients and face values of the flow fields
void flow_convflux();        // face fluxes from the face velocities
void flow_eddyvis();         // eddy viscosity of cells and faces, right after fric_eval

// From every active cell to the nearest dry cell, m; flow_wetdry calls it for the mixing-length model.
void distance2wall(cell_array<float>& dwall);

}  // namespace kor
