// The bed's loops take the cells in short blocks. Within a block each class is one loop over neighbouring
// values, which runs as vector code, and sums over the classes stay in small arrays on the stack.
#pragma once

#include <algorithm>
#include <array>

#include "solvers/shared_loops.h"
#include "state/grid_def.h"

namespace kor {

struct cell_block {
    static constexpr int most_cells = 256;
    int first, count;

    // Calls body(i, j) for every cell i; j is its place in the block, from 0. No call may depend on another.
    template <class Body>
    void each(Body body) const {
        const int offset = first, n = count;
#pragma omp simd
        for (int j = 0; j < n; ++j) body(offset + j, j);
    }
};
using block_values = std::array<float, cell_block::most_cells>;

// Calls body(block) for the blocks of the active cells; threads share them.
template <class Body>
void for_cell_blocks(const Body& body) {
    constexpr int size = cell_block::most_cells;
    const int n = grid.ncells;
    for_parts((n + size - 1) / size, n, [&](int b) {
        body(cell_block{b * size + 1, std::min(size, n - b * size)});
    });
}

// Calls body(i) for every active cell; threads share them.
template <class Body>
void for_cells_in_blocks(const Body& body) {
    for_cell_blocks([&](cell_block block) {
        for (int i = block.first; i < block.first + block.count; ++i) body(i);
    });
}

}  // namespace kor
