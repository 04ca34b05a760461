// What the readers of Cartesian and telescoping grids share.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "state/grid_def.h"

namespace kor {

inline constexpr int side_x[5] = {0, 0, 1, 0, -1};  // outward normal of a side, by face_side
inline constexpr int side_y[5] = {0, 1, 0, -1, 0};

// The cells of a Cartesian grid file, the column fastest.
struct cartesian_cells {
    std::vector<float> coords_i, coords_j;  // far edge of each column and row from the grid's origin, m
    std::vector<int> cell_types;            // above 0: active
};
inline float cell_width(const std::vector<float>& coords, int i) {
    return i == 1 ? coords[0] : coords[std::size_t(i) - 1] - coords[std::size_t(i) - 2];
}
// The groups of cell types and coordinates are what stands before the last "/" of one path and the first "/"
// of the other. Whatever is missing stops the run.
cartesian_cells read_cartesian_cells(const std::string& file, const std::string& celltype_path,
                                     const std::string& coordinate_path);
std::vector<float> read_cartesian_depths(const std::string& file, const std::string& path, int ncells);

// A cell of a telescoping grid file.
struct tel_cell {
    float x = 0, y = 0, dx = 0, dy = 0;
    // Two a side, clockwise from the north-west: north, east, south, west.
    std::array<int, 8> neighbours{};
    float depth = 0;
    bool active() const { return depth != -999.0f; }
};
inline int slot_side(int slot) { return slot / 2 + 1; }  // of a neighbour
std::vector<tel_cell> read_tel_cells(const std::string& file);

// Makes the cell and face arrays that the readers fill, all zero.
void alloc_structured_cells();

// Fills a dummy cell behind one side of an active cell. A whole one is as large as the cell; a half one
// closes half of the side, `half` (-1 or 1) telling which one along x or y.
void set_dummy_cell(int dummy, int cell, int side, int half = 0);

// The first active cell without an active neighbour; 0 when there is none.
int isolated_cell();

}  // namespace kor
