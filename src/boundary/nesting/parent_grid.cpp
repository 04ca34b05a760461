// The cells of a parent simulation, in the frame of its own grid: inactive ones too, for its solution has a
// value for each.
#include "base/files.h"
#include "base/messages.h"
#include "boundary/nesting/nesting.h"
#include "grid/structured.h"

namespace kor {

namespace {

// The bed of an inactive cell, whose depth in the file tells nothing; a telescoping grid gives it this one.
constexpr float high_land = 999.0f;  // m

void alloc_cells(bnd_parent_rec& parent, std::size_t ncells, int nfacemax) {
    parent.npar = int(ncells);
    parent.nactive = 0;
    parent.nfacemax = nfacemax;
    for (auto* values : {&parent.par_x, &parent.par_y, &parent.dx, &parent.dy}) values->alloc(parent.npar);
    for (auto* values : {&parent.nface, &parent.active}) values->alloc(parent.npar);
    for (auto* values : {&parent.nbr, &parent.nbr_side}) values->alloc(nfacemax, parent.npar);
}

void set_active(bnd_parent_rec& parent, int c, bool active) {
    parent.active(c) = active;
    parent.nactive += active;
}

}  // namespace

void nest_read_grid(bnd_parent_rec& parent) {
    if (!file_exists(parent.grid_file))
        diag_print_error("Could not find parent grid: ", parent.grid_file,
                         "   Make sure path is assigned to parent grid.");
    const std::vector<tel_cell> cells = read_tel_cells(parent.grid_file);
    alloc_cells(parent, cells.size(), 8);
    parent.par_zb.alloc(parent.npar);
    for (int c = 1; c <= parent.npar; ++c) {
        const tel_cell& cell = cells[c - 1];
        parent.par_x(c) = cell.x;
        parent.par_y(c) = cell.y;
        parent.dx(c) = cell.dx;
        parent.dy(c) = cell.dy;
        for (int slot = 0; slot < 8; ++slot) {
            if (cell.neighbours[slot] < 1 || cell.neighbours[slot] > parent.npar) continue;
            const int k = ++parent.nface(c);
            parent.nbr(k, c) = cell.neighbours[slot];
            parent.nbr_side(k, c) = slot_side(slot);
        }
        set_active(parent, c, cell.active());
        parent.par_zb(c) = -cell.depth;
    }
}

void nest_read_grid_zelb(bnd_parent_rec& parent) {
    const cartesian_cells cells =
        read_cartesian_cells(parent.grid_file, parent.celltypes_path, parent.celltypes_path);
    const int ni = int(cells.coords_i.size()), nj = int(cells.coords_j.size());
    alloc_cells(parent, cells.cell_types.size(), 4);
    for (int j = 1, c = 1; j <= nj; ++j)
        for (int i = 1; i <= ni; ++i, ++c) {
            parent.dx(c) = cell_width(cells.coords_i, i);
            parent.dy(c) = cell_width(cells.coords_j, j);
            parent.par_x(c) = cells.coords_i[i - 1] - 0.5f * parent.dx(c);
            parent.par_y(c) = cells.coords_j[j - 1] - 0.5f * parent.dy(c);
            parent.nface(c) = 4;
            for (int k = 1; k <= 4; ++k) {
                const int in = i + side_x[k], jn = j + side_y[k];
                parent.nbr(k, c) = in >= 1 && in <= ni && jn >= 1 && jn <= nj ? in + (jn - 1) * ni : 0;
                parent.nbr_side(k, c) = k;
            }
            set_active(parent, c, cells.cell_types[c - 1] > 0);
        }
    if (parent.depth_path.empty()) return;
    const std::vector<float> depths = read_cartesian_depths(parent.grid_file, parent.depth_path, parent.npar);
    parent.par_zb.alloc(parent.npar);
    for (int c = 1; c <= parent.npar; ++c) parent.par_zb(c) = parent.active(c) ? -depths[c - 1] : high_land;
}

}  // namespace kor
