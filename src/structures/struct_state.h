// The record of the hydraulic structures: tide gates, weirs, culverts and rubble mounds. Lengths and
// elevations are in m, elevations count upwards, times are hours of the run.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "state/boundary_state.h"
#include "state/grid_def.h"
#include "structures/structures.h"

namespace kor {

struct structure {
    std::string block;  // its opening card, with file and line, for messages
    bnd_string string;  // that names its cells; a culvert has none
    std::vector<int>
        cells;  // active cells, once struct_init has run; before, a culvert's as its card has them
};

// A face that leads out of a structure.
struct outer_face {
    int i, k;  // the structure's cell and its number of the face
    int n, b;  // the cell outside and its number of the face
};

// ---- Tide gates and weirs

inline constexpr int pier = -1;  // among the numbers of the barriers

inline constexpr std::array<card_choice, 4> orientations = {{
    {"NORTH", side_north, "NORTH"},
    {"EAST", side_east, "EAST"},
    {"SOUTH", side_south, "SOUTH"},
    {"WEST", side_west, "WEST"},
}};
enum barrier_type { barrier_wall = 1, barrier_passable };
enum barrier_method { method_doubled_velocity = 1, method_plain };
enum gate_schedule { schedule_none, schedule_regular, schedule_between, schedule_by_level };

struct crest_face : outer_face {
    float length;  // its share of the structure's width
};

// A velocity component beyond the crest that method 1 writes doubled while a cell before it is wet.
struct doubled_velocity {
    int cell;
    bool along_x;
    std::vector<int> cells_before;
};

// A weir is a gate without a schedule.
struct barrier : structure {
    std::vector<int> sides;  // face_side of its crest faces
    float crest = 0.0f;      // of a gate: its bottom
    std::optional<float> width;
    float discharge_coef = 1.0f;
    int type = barrier_passable, method = method_plain;

    gate_schedule schedule = schedule_none;
    float first_opening = 0.0f, open_duration = 0.0f, period = 0.0f;
    std::vector<std::array<float, 2>> openings;  // from, to

    std::vector<crest_face> crest_faces;
    std::vector<int> inner_cells;  // the neighbours on the side away from the crest
    std::vector<doubled_velocity> doubled;
    bool open = true;

    bool is_gate() const { return schedule != schedule_none; }
    bool lets_water_through() const { return open && type == barrier_passable; }
};

// ---- Culverts: a box from the first of two cells to the second

struct culvert : structure {
    float bottom = 0.0f, width = 0.0f, height = 0.0f, length = 0.0f;
    float entrance_loss = 0.5f, exit_loss = 1.0f;
    float manning = 0.013f;    // s/m^(1/3)
    float discharge = 0.0f;    // from the first end to the second, m3/s
    float conductance = 0.0f;  // discharge over difference of the levels, m2/s
};

// ---- Rubble mounds

enum forchheimer_method { forchheimer_power = 1, forchheimer_viscous, forchheimer_given };

// The slope of the water inside a mound is a U + b U^2.
struct forchheimer_coefs {
    float a = 0.0f, b = 0.0f;  // s/m, s2/m2
};

struct rubble_mound : structure {
    float stone_diameter = 0.0f, porosity = 0.4f;
    int method = forchheimer_power;
    forchheimer_coefs given;
    std::vector<outer_face> edge_faces;  // towards active cells of no mound

    forchheimer_coefs coefs() const;  // needs the water's viscosity
};

struct struct_state {
    std::vector<barrier> barriers;
    std::vector<culvert> culverts;
    std::vector<rubble_mound> mounds;

    std::vector<culvert_flow> culvert_flows;  // by culvert
    cell_array<bool> is_structure;            // of a gate, weir or mound; empty without any structure
    cell_array<bool> is_mound;                // no dummy cell is; empty without mounds
    cell_array<bool> leads_on;                // struct_leads_on; empty without any structure
    face_array<int> barrier_of_crest;  // from 1, or `pier`, on both sides of a face; empty without barriers
    std::vector<outer_face> piers;     // between cells of two barriers that belong to different waters
};
inline struct_state structures;

}  // namespace kor
