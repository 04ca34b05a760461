// The Cartesian grid: rows and columns of any width, some cells of which are active.
#include "grid/cartesian.h"

#include "base/fixed_text.h"
#include "base/messages.h"
#include "grid/grid.h"
#include "grid/structured.h"

namespace kor {

void build_cartesian_grid(const cartesian_input& input) {
    const auto& [coords_i, coords_j, cell_types, depths] = input;
    if (cell_types.empty() || cell_types.size() != coords_i.size() * coords_j.size() ||
        depths.size() != cell_types.size())
        diag_print_error("Grid structure is not understood by this code", "  File: " + grid.grid_file,
                         "  Cells: " + std::to_string(cell_types.size()) + ", columns: " +
                             std::to_string(coords_i.size()) + ", rows: " + std::to_string(coords_j.size()) +
                             ", depths: " + std::to_string(depths.size()));
    const int ni = int(coords_i.size()), nj = int(coords_j.size());
    grid.ncfacemax = 4;
    grid.nfacedirmax = 2;
    grid.grid_ni = ni;
    grid.grid_nj = nj;
    grid.ncells_file = ni * nj;

    // The input cell across side k of input cell (i, j) when it is active; otherwise 0.
    const auto active = [&](int c) { return cell_types[std::size_t(c) - 1] > 0; };
    const auto neighbour = [&](int k, int i, int j) {
        const int in = i + side_x[k], jn = j + side_y[k];
        if (in < 1 || in > ni || jn < 1 || jn > nj) return 0;
        const int c = in + (jn - 1) * ni;
        return active(c) ? c : 0;
    };

    int ndummy = 0;
    grid.ncells = 0;
    grid.full2active.alloc_range(0, grid.ncells_file);
    for (int j = 1, c = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i, ++c) {
            if (!active(c)) continue;
            grid.full2active(c) = ++grid.ncells;
            for (int k = 1; k <= 4; ++k) ndummy += neighbour(k, i, j) == 0;
        }
    grid.ncells_total = grid.ncells + ndummy;
    alloc_structured_cells();
    grid.cell_i.alloc(grid.ncells_total);
    grid.cell_j.alloc(grid.ncells_total);

    const auto width = [](const std::vector<float>& coords, int i) {
        return i == 1 ? coords[0] : coords[std::size_t(i) - 1] - coords[std::size_t(i) - 2];
    };
    int dummy = grid.ncells;
    for (int j = 1, c = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i, ++c) {
            const int a = grid.full2active(c);
            if (a == 0) continue;
            grid.cell_id(a) = c;
            grid.cell_i(a) = i;
            grid.cell_j(a) = j;
            grid.zb(a) = -depths[std::size_t(c) - 1];
            grid.cell_dx(a) = width(coords_i, i);
            grid.cell_dy(a) = width(coords_j, j);
            grid.x(a) = coords_i[std::size_t(i) - 1] - 0.5f * grid.cell_dx(a);
            grid.y(a) = coords_j[std::size_t(j) - 1] - 0.5f * grid.cell_dy(a);
            grid.ncface(a) = 4;
            for (int k = 1; k <= 4; ++k) {
                grid.face_dir(k, a) = k;
                const int n = grid.full2active(neighbour(k, i, j));
                grid.cell2cell(k, a) = n > 0 ? n : ++dummy;
                if (n == 0) set_dummy_cell(dummy, a, k);
            }
        }

    if (const int a = isolated_cell(); a > 0)
        diag_print_error("Invalid ocean cell at:",
                         "i=" + integer(grid.cell_i(a), 6) + " j=" + integer(grid.cell_j(a), 6));
}

}  // namespace kor
