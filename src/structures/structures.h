// What the hydraulic structures offer to the set-up and the flow step.
#pragma once

#include <string>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

void struct_default();
bool struct_cards(text_stream& cards, const std::string& card);
void struct_init();
void struct_print();

void struct_eddyvis();  // no eddy viscosity on the faces of rubble mounds

// Gates and weirs open and close their cells, and keep the water beside them from counting as a pond: the
// second copies the flags from one array to the other at all cells of structures and their neighbours.
void struct_gate_state();
void struct_keep_state(const cell_array<int>& from, cell_array<int>& to);

void struct_bound_uv();  // terms of the momentum equations, after all boundary terms
void struct_bound_pp();  // and of the pressure correction
void struct_flux();      // fluxes through the faces of structures
void struct_velface();   // velocities beside gates and weirs at the end of a step
void struct_report();

}  // namespace kor
