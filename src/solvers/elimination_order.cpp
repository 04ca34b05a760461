#include "solvers/elimination_order.h"

#include <algorithm>

#include "solvers/compressed_rows.h"
#include "solvers/shared_loops.h"
#include "state/grid_def.h"

namespace kor {

namespace {

struct cell_blocks {
    int cells, count;

    int first(int b) const { return int((long long)cells * b / count) + 1; }
    // A cell of block b that touches an earlier block.
    bool lies_on_cut(int i, int b) const {
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) < first(b)) return true;
        return false;
    }
    int cells_on_cuts() const {
        int found = 0;
        for (int b = 1; b < count; ++b)
            for (int i = first(b); i < first(b + 1); ++i) found += lies_on_cut(i, b);
        return found;
    }
};

// A power of two, for threads to share evenly, and no more than they need: every cut makes the factors worse.
cell_blocks choose_blocks() {
    constexpr double most_cut_cells = 0.12;  // beyond it the numbering is too scattered for so many blocks
    const int n = grid.ncells;
    cell_blocks blocks = {n, n < fewest_shared_rows ? 1 : n < 15000 ? 4 : n < 128000 ? 8 : 16};
    while (blocks.cells_on_cuts() > most_cut_cells * n) blocks.count /= 2;
    return blocks;
}

}  // namespace

void elimination_order::build() {
    const cell_blocks blocks = choose_blocks();
    std::vector<std::vector<int>> on_cut(blocks.count);
    for (int b = 1; b < blocks.count; ++b)
        for (int i = blocks.first(b); i < blocks.first(b + 1); ++i)
            if (blocks.lies_on_cut(i, b)) on_cut[b].push_back(i);

    pattern = matrix.pattern;
    cell_at.alloc(grid.ncells);
    place_of.alloc(grid.ncells);
    insides.clear();
    cuts.clear();
    int place = 0;
    const auto take = [&](int cell) {
        cell_at(++place) = cell;
        place_of(cell) = place;
    };
    for (int b = 0; b < blocks.count; ++b) {
        const int before = place;
        auto next_on_cut = on_cut[b].begin();
        for (int i = blocks.first(b); i < blocks.first(b + 1); ++i) {
            if (next_on_cut != on_cut[b].end() && *next_on_cut == i)
                ++next_on_cut;
            else
                take(i);
        }
        insides.push_back({before + 1, place});
    }
    for (const std::vector<int>& cells : on_cut) {
        const int before = place;
        for (int i : cells) take(i);
        cuts.push_back({before + 1, place});
    }
}

}  // namespace kor
