// What the grid offers to the other folders besides its record.
#pragma once

#include <span>
#include <string>

#include "base/text_stream.h"
#include "state/grid_def.h"

namespace kor {

void grid_default();
bool grid_cards(text_stream& cards, const std::string& card);
void grid_print();

// The readers of the three grid kinds, and the geometry that follows them: grid_metrics for Cartesian and
// telescoping grids, grid_geometry for a mesh.
void read_grid_cart();
void read_grid_tel();
void read_grid_2dm();
void grid_metrics();
void grid_geometry();
// Between a reader and the geometry: gives the active cells numbers that bring neighbours together, where the
// order of the file does not.
void grid_order_cells();
void grid_read_lats();        // the cells' latitudes into grid.cell_lat, which the caller has made
void grid_settle_latitude();  // where the cells have latitudes, their mean becomes that of the grid
double mean_over_active_cells(const cell_array<float>& values);
// The projection as the grid file describes it. No run calls it: the set-up takes that of the cards.
void proj_from_wkt();

// Projection blocks of any card file; the stream stands behind the block's opening card.
void hproj_cards(text_stream& cards, proj_record& proj);
void vproj_cards(text_stream& cards, proj_record& proj);

// Between the order of the input grid (as in data files) and that of the active cells. Inactive input cells,
// and those that the mode (written_cells) leaves out, get -999. Vectors stand side by side in the input
// grid's order: (2, cell).
void grid_active2full_scal(const cell_array<float>& src, std::span<float> dst, int mode);
void grid_active2full_vec(const cell_array<float>& u, const cell_array<float>& v, std::span<float> dst,
                          int mode);
void grid_full2active_scal(std::span<const float> src, cell_array<float>& dst);
void grid_full2active_vec(std::span<const float> src, cell_array<float>& u, cell_array<float>& v);
void grid_full2active_ids(std::span<int> ids);
int grid_active_cell(int input_number);  // 0 when there is none

// Files list the active cells in the order of the input grid, and the dummy cells behind them.
cell_array<int> grid_listed_cells();  // by their place in that list
cell_array<int> grid_list_places();   // the place of each cell

// Gives every dummy cell the value of the active cell that it adjoins; values(i) is a reference.
template <class Values>
void extend_to_ghosts(Values&& values) {
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (const int g = grid.cell2cell(k, i); g > grid.ncells) values(g) = values(i);
}

}  // namespace kor
