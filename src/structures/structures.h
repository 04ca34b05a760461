// What the hydraulic structures offer to the set-up and the flow step.
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

void struct_default();
bool struct_cards(text_stream& cards, const std::string& card);
void struct_init();
void struct_print();
bool struct_any();  // whether the run has a structure

void struct_eddyvis();  // no eddy viscosity on the faces of rubble mounds

// Gates and weirs open and close their cells, and keep the water beside them from counting as a pond: the
// second copies the flags from one array to the other at all cells of structures and their neighbours.
void struct_gate_state();
void struct_keep_state(const cell_array<int>& from, cell_array<int>& to);
struct gate_times {
    std::string block;    // its opening card, with file and line
    float first_opening;  // hours of the run
    float shortest;       // opening, or closure between two, hours
};
std::vector<gate_times> struct_gate_times();  // of the gates that open at given times
// Whether a structure takes the water of active cell i on, so that the cell is no dead end: one of a
// structure, the end of a culvert, or one beside a gate or weir, closed or not.
bool struct_leads_on(int i);
// Whether a culvert joins active cell i to other water, so that it is not cut off even among dry cells.
bool struct_joins(int i);
// The ends of culverts that water reaches through them, wet or dry.
std::vector<int> struct_fed_ends();
// Whether the water on the two sides of face k of active cell i may stand at different levels: at a crest and
// at every cell of a mound.
bool struct_parts_water(int k, int i);
// Whether face k of cell i is a crest that keeps the water of the cell across it from flooding i.
bool struct_holds_back(int k, int i);

void struct_bound_uv();  // terms of the momentum equations, after all boundary terms
void struct_bound_pp();  // and of the pressure correction
void struct_flux();      // fluxes through the faces of structures
void struct_report();
// Where the level jumps: the one that cell i feels at its face k. Its pressure gradient follows.
void set_face_pressure(int k, int i, float p);

// Around the output: method 1 doubles the velocities beyond a crest for the results alone, so that they move
// neither water nor sand.
void struct_velface();
void struct_velface_undo();

// For what the water carries
bool struct_is_crest(int k,
                     int i);  // face k of active cell i, of a gate or weir: nothing diffuses through it
struct culvert_flow {
    int from, to;       // active cells
    float discharge;    // m3/s, not negative; 0 while an end is dry
    float conductance;  // its answer to the difference of the levels, m2/s
};
const std::vector<culvert_flow>& struct_culvert_flows();  // of the last flow step, one for each culvert

// For the bed
bool struct_has_cell(int i);  // whether an active cell belongs to a gate, weir or mound
void struct_hardbottom();     // marks sed.fixed_bed; the bottom of a gate is hard in sed.hardbottom_elev too
void struct_bed_fix();        // no bed change at gates and weirs; that of a mound fills its pores

}  // namespace kor
