// How much water passes a structure at given levels. Each law is brought to the form
//     Q = K (difference of the levels),
// whose conductance K also tells the pressure correction how Q answers a change of the levels.
#pragma once

#include "structures/struct_state.h"

namespace kor {

struct passage {
    double discharge = 0.0;    // Q, from the first level to the second, m3/s
    double conductance = 0.0;  // K, m2/s
};

// The level over which water passes from one cell to another: no structure takes the last of it from a cell.
double sill_between(float crest, int a, int b);

// From the heights of the water above the sill on both sides, m; a negative one counts as 0.
passage weir_passage(double coefficient, double crest_length, double head_a, double head_b);
passage culvert_passage(const culvert& box, double head_a, double head_b);

// Through an area of stones, m2, over a length, m, along which the level falls by `drop`.
passage mound_passage(const forchheimer_coefs& coefs, double area, double length, double drop);

}  // namespace kor
