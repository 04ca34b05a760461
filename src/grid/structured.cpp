#include "grid/structured.h"

namespace kor {

void alloc_structured_cells() {
    const int n = grid.ncells_total;
    for (auto* values : {&grid.x, &grid.y, &grid.cell_dx, &grid.cell_dy, &grid.zb}) values->alloc(n);
    grid.zbk.alloc(grid.ncfacemax, n);
    grid.cell_id.alloc(n);
    grid.ncface.alloc(n);
    grid.cell2cell.alloc(grid.ncfacemax, n);
    grid.face_dir.alloc(grid.ncfacemax, n);
}

void set_dummy_cell(int dummy, int cell, int side, int half) {
    const float size = half == 0 ? 1.0f : 0.5f;
    const float across = 0.5f + 0.5f * size;  // from centre to centre, in cell widths
    const float along = 0.25f * float(half);
    const bool x_face = side_x[side] != 0;
    const float dx = grid.cell_dx(cell), dy = grid.cell_dy(cell);
    grid.x(dummy) = grid.x(cell) + (x_face ? across * float(side_x[side]) : along) * dx;
    grid.y(dummy) = grid.y(cell) + (x_face ? along : across * float(side_y[side])) * dy;
    grid.cell_dx(dummy) = size * dx;
    grid.cell_dy(dummy) = size * dy;
    grid.zb(dummy) = grid.zb(cell);
    grid.ncface(dummy) = 4;
    grid.cell2cell(opposite_face[side], dummy) = cell;
}

int isolated_cell() {
    for (int i = 1; i <= grid.ncells; ++i) {
        bool connected = false;
        for (int k = 1; k <= grid.ncface(i); ++k) connected |= grid.cell2cell(k, i) <= grid.ncells;
        if (!connected) return i;
    }
    return 0;
}

}  // namespace kor
