// The closed boundaries: every face of an active cell towards a dummy cell that no open boundary uses.
#include <vector>

#include "boundary/boundary.h"
#include "boundary/setup/boundary_strings.h"
#include "state/grid_def.h"

namespace kor {

void find_walls() {
    std::vector<bool> is_open(std::size_t(grid.ncells_total) + 1);
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for (int j = 1; j <= string.ncells; ++j)
            is_open[grid.cell2cell(string.faces(j), string.cells(j))] = true;

    std::vector<boundary_face> walls;
    for (int i = 1; i <= grid.ncells; ++i) {
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int n = grid.cell2cell(k, i);
            if (n > grid.ncells && !is_open[n]) walls.push_back({i, k});
        }
    }
    set_faces(bnd.wall_bnd, walls);
}

}  // namespace kor
