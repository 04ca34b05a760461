// Which cells a dataset of the results holds; the others are -999 in a data file.
#pragma once

#include "state/flow_state.h"

namespace kor {

enum written_cells {
    all_cells = 1,
    wet_cells = 2,     // that have water
    solved_cells = 3,  // that take part in the equations
};

// Levels spread ahead of the water: land below the level of wet neighbours takes part in the equations, but
// has no more than the film that every dry cell keeps.
inline bool has_water(int i) {
    constexpr float more_than_film = 1.02f;
    return flow.iwet(i) == 1 && flow.h(i) > more_than_film * flow.min_depth;
}

inline bool is_written(int i, int cells) {
    return cells == all_cells || (cells == wet_cells ? has_water(i) : flow.iwet(i) == 1);
}

}  // namespace kor
