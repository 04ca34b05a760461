#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kor {

// Small grids for the tests of all numerics, and large ones for benchmarks. Each call fills the global `grid`
// completely, through the readers and geometry builders of the program.

struct test_grid_options {
    // Depth below the reference level at a point of the grid's own frame, m.
    std::function<double(double x, double y)> depth = [](double, double) { return 5.0; };
    double cell_size = 10.0;  // m
    bool uniform = false;     // equal widths and no land; a mesh of rectangles and halves of them
    double stretch = 1.0;     // of a mesh along y
    bool scattered = false;   // a telescoping grid or a mesh with its cells in random order
    // Where the grid lies on the map: turned counter-clockwise by an angle in degrees, then shifted.
    double angle = 0.0, x0 = 0.0, y0 = 0.0;
};
// As real grids lie: turned, and far from the origin of the map coordinates.
test_grid_options on_the_map(test_grid_options options = {});

// The numbers in the file of such a grid, by those that its cells have in rows; 0 stays 0.
std::vector<int> numbers_in_file(int cells, bool scattered);

// ni columns and nj rows of uneven width, with land in the middle and in the last corner.
void make_cartesian_grid(int ni, int nj, const test_grid_options& options = {});

// ni x nj cells, of which the middle third in each direction is split into four; land as above.
void make_telescoping_grid(int ni, int nj, const test_grid_options& options = {});

// ni x nj skewed quadrilaterals, the right half of them split into triangles. The lower edge is nodestring 1,
// the upper edge nodestring 2. The outline is a rectangle of ni x nj cell sizes.
void make_mesh_grid(int ni, int nj, const test_grid_options& options = {});

// Triangles as uneven at the walls as those of a mesh generator, with the same outline and nodestrings:
// squares cut along alternating diagonals, their nodes moved at random by up to a quarter of a cell, and
// twice as many nodes along the upper half of the left wall. Each seed gives another mesh.
void make_irregular_mesh(int ni, int nj, unsigned seed, const test_grid_options& options = {});

// The files behind them, for tests of the readers themselves and for whole runs. A Cartesian grid lies below
// these paths of its data file.
inline constexpr const char* test_depth_path = "TestGrid/Datasets/Depth";
inline constexpr const char* test_celltype_path = "TestGrid/PROPERTIES/CellTypes";
void write_cartesian_grid(const std::string& file, int ni, int nj, const test_grid_options& options = {});
void write_cartesian_grid(const std::string& file, const std::vector<float>& coords_i,
                          const std::vector<float>& coords_j, const std::vector<int>& cell_types,
                          const std::vector<float>& depths);
// Reads and measures such a file.
void read_cartesian_grid(const std::string& file);
std::string telescoping_grid_text(int ni, int nj, const test_grid_options& options = {});
std::string mesh_grid_text(int ni, int nj, const test_grid_options& options = {});

}  // namespace kor
