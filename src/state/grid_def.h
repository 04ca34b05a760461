// The one record of the computational grid.
//
// Active cells are numbered 1..ncells, in the order of the input grid unless that scatters neighbours
// (grid_order_cells); every face of an active cell without an active neighbour is closed by a dummy cell of
// its own, numbered ncells+1..ncells_total. Cell arrays hold ncells_total values, loops over computational
// cells run to ncells, and faces of a cell run to ncface(i).
#pragma once

#include <string>
#include <vector>

#include "base/array.h"
#include "geo/projection.h"

namespace kor {

enum grid_kind { grid_cartesian = 0, grid_telescoping = 1, grid_mesh = 2 };
enum face_side { side_north = 1, side_east = 2, side_south = 3, side_west = 4 };

struct grid_def {
    // Counts
    int ncells_file = 0;  // cells of the input grid (mesh: its nodes): the length of a dataset in a data file
    int ncells = 0;       // active cells
    int ncells_total = 0;                     // active and dummy cells
    int nnodes = 0;                           // mesh nodes
    int nsimple_cells = 0, njoint_cells = 0;  // regular cells, and cells at a change of cell size
    int ncells_mesh = 0;                      // above 0 on a mesh only: its active cells
    int ncfacemax = 4;                        // most faces of a cell: 4 Cartesian and mesh, 6 telescoping
    int nfacedirmax = 2;                      // most faces of a cell on the two sides of one direction
    int nnodecells_max = 4;                   // most cells around a node
    int nstencil_max = 0;                     // most cells of an extended gradient stencil
    int grid_type = grid_cartesian;
    int grid_ni = 0, grid_nj = 0;  // columns and rows of a Cartesian grid

    // Settings
    std::string grid_file;           // ZELB grid file or 2dm mesh
    std::string grid_depth_path;     // bathymetry inside it
    std::string tel_file;            // telescoping grid file
    std::string second_tel_file;     // the one on GRID_FILE, which counts where there is no other
    std::string lat_file, lat_path;  // latitudes of the cells
    std::string lon_file, lon_path;
    std::string grid_celltype_path;
    float grid_latitude = 0.0f;  // average latitude, degrees
    int grid_mod_number = 0;     // modification number; only noted in the files of the steering's tables
    float grid_angle = 0.0f;     // 360 minus the orientation on the card, degrees
    float grid_x0 = 0.0f, grid_y0 = 0.0f;  // origin, m
    proj_record grid_proj;
    // Tables of a mesh's connections and geometry, as text files
    bool cell_to_node_output = false, cell_to_cell_output = false, node_to_cell_output = false;
    bool geometry_output = false;

    // Derived values
    float areap_mean = 0.0f, areap_min = 0.0f, areap_max = 0.0f;  // over the active cells, m2
    double xrel0 = 0.0, yrel0 = 0.0;                              // the point from which xrel and yrel count
    std::string hproj_text, vproj_text;  // one line each on the projection, for file headers

    // Cells (i)
    cell_array<float> x, y;              // centre in the grid's own frame (mesh: map coordinates), m
    cell_array<float> xrel, yrel;        // the same from a point near the cells: form distances between
                                         // cells from these, map coordinates are too coarse in 4 bytes, m
    cell_array<float> zb;                // bed elevation, m
    cell_array<float> areap;             // area, m2
    cell_array<int> ncface;              // faces of the cell
    cell_array<float> cell_dx, cell_dy;  // widths (not on a mesh), m
    cell_array<float> xglobal, yglobal;  // centre in projected coordinates (not on a mesh), m
    cell_array<int> cell_i, cell_j;      // column and row (Cartesian); 0 for dummy cells
    // The number of an active cell in the input grid, on a mesh that of its element; 0 for dummy cells, but
    // on a mesh their own
    cell_array<int> cell_id;
    array1<int> full2active;  // active number of each cell or element of the input grid; from 0, 0 for none
    cell_array<float> dzbx, dzby;    // bed slopes
    cell_array<float> cell_lat;      // latitudes, only while the mean is formed, degrees
    cell_array<int> nfaceown;        // entries of kfaceown
    cell_array<int> nfacex, nfacey;  // entries of kfacex and kfacey (not on a mesh)
    cell_array<int> next_stencil;    // entries of ext_stencil (mesh)

    // Faces (k, i): face k of cell i
    face_array<int> cell2cell;       // the cell across the face
    face_array<int> face_dir;        // its side, face_side (not on a mesh)
    face_array<int> cell_from_cell;  // the number of this face among those of the cell across it
    face_array<float> zbk;           // bed elevation on the face, m
    face_array<float> fnx, fny;      // outward unit normal
    face_array<float> ds;            // length, m
    face_array<float> dsx, dsy;      // length times normal, m
    face_array<float> rx, ry;        // from the cell's centre to the face's reference point, m
    face_array<float> rnx, rny;      // its part along the normal, m
    face_array<float> rpx, rpy;      // its part along the face, m
    face_array<float> dn;            // distance of the two centres along the normal, m
    face_array<float> dnx, dny;      // that distance times normal, m
    face_array<float> dsxy;          // ds / dn
    face_array<float> dcc;           // distance of the two centres, m
    face_array<int> kfaceown;        // the faces that cell i owns; each face has one owner
    // Its own faces on the east or west, and on the north or south sides (not on a mesh)
    face_array<int> kfacex, kfacey;

    // Mesh
    face_array<int> cell2node;    // (k, i): nodes of cell i in element order
    array2<int> node2cell;        // (k, n): cells around node n
    array1<int> nncell;           // (n): their number
    array1<double> xnode, ynode;  // (n): map coordinates, m
    array1<float> zbnode;         // (n): bed elevation, m
    array2<int> ext_stencil;      // (k, i): cells of the extended gradient stencil
    struct nodestring {
        int id = 0;  // its position in the list, by which boundary cards name it
        std::vector<int> nodes;
    };
    std::vector<nodestring> nodestrings;

    // The cells of each class in increasing order (not on a mesh)
    std::vector<int> simple_cells, joint_cells;

    // The centres in projected coordinates, on any kind of grid
    const cell_array<float>& map_x() const { return grid_type == grid_mesh ? x : xglobal; }
    const cell_array<float>& map_y() const { return grid_type == grid_mesh ? y : yglobal; }
};
inline grid_def grid;

// The file that the grid is read from.
const std::string& grid_input_file();

// The number by which the input grid, and so the user, knows an active cell.
inline int grid_input_number(int i) { return grid.cell_id(i); }

inline constexpr int opposite_face[5] = {0, 3, 4, 1, 2};  // on a Cartesian grid, by face 1..4

}  // namespace kor
