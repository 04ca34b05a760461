// The closed boundaries: every face of an active cell towards a dummy cell that no open boundary uses.
#include <utility>
#include <vector>

#include "boundary/boundary.h"
#include "boundary/boundary_state.h"
#include "grid/grid_def.h"

namespace kor {

void find_walls() {
    std::vector<bool> is_open(std::size_t(grid.ncells_total) + 1);
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for (int j = 1; j <= string.ncells; ++j)
            is_open[grid.cell2cell(string.faces(j), string.cells(j))] = true;

    std::vector<std::pair<int, int>> walls;  // cell, face
    for (int i = 1; i <= grid.ncells; ++i) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int n = grid.cell2cell(k, i);
            if (n > grid.ncells && !is_open[n]) walls.emplace_back(i, k);
        }
    }

    auto& list = bnd.wall_bnd;
    list.ncells = int(walls.size());
    list.cells.alloc(list.ncells);
    list.faces.alloc(list.ncells);
    for (int j = 1; j <= list.ncells; ++j) {
        list.cells(j) = walls[j - 1].first;
        list.faces(j) = walls[j - 1].second;
    }
}

}  // namespace kor
