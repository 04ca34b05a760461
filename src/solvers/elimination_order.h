// The order in which the incomplete factorisation takes the cells.
//
// In the order of their numbers every cell would wait for the ones before it. So large grids are cut into
// blocks: first come the insides of all blocks, which do not touch each other, then the cells along the cuts.
// Threads share the blocks, and the order does not depend on them.
#pragma once

#include <vector>

#include "base/array.h"

namespace kor {

struct elimination_order {
    struct places {
        int first, last;
        bool holds(int place) const { return place >= first && place <= last; }
    };
    std::vector<places> insides;  // by block
    std::vector<places> cuts;     // of the block towards the blocks before it
    array1<int> cell_at, place_of;
    int pattern = 0;  // of the matrix that it was made for

    void build();  // for the cells of the grid and the matrix at hand
};

}  // namespace kor
