#pragma once

#include <vector>

namespace kor {

// A Cartesian grid as its file holds it: cells with the column fastest.
struct cartesian_input {
    std::vector<float> coords_i, coords_j;  // far edge of each column and row from the grid's origin, m
    std::vector<int> cell_types;            // above 0: active
    std::vector<float> depths;              // m, positive downwards
};

// Numbers and connects the active cells and closes their open faces.
void build_cartesian_grid(const cartesian_input& input);

}  // namespace kor
