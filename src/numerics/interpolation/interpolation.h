// Interpolation on the flow grid (cells to faces, cells to nodes and back) and between the flow grid and
// other grids. Transfers between grids work in two steps: a search, once during set-up, that finds for every
// target its sources and their weights, and the cheap application of those weights to each new field.
#pragma once

#include <span>
#include <vector>

#include "base/array.h"
#include "state/boundary_state.h"
#include "state/grid_def.h"

namespace kor {

// Weights on the flow grid, built once by node_weights_init after the grid's geometry.
extern face_array<float> face_interp_weight;  // (k, i): w in the face value (1 - w) phi(i) + w phi(neighbour)
extern array2<float> node_weight;             // (k, n): share of cell node2cell(k, n) in node n (mesh only)

void node_weights_init();
void interp_face_weights();
void interp_node_weights();

// Half a cosine from 1 at the source to 0 at the distance L; 0 everywhere when L is not positive.
double cos_taper(double d, double L);

// ---- Cells to faces ----

// No run calls for face_reconstructed or face_linear_active.
enum cell2face_option {
    face_reconstructed = -1,  // from the gradients, which it needs; one-sided next to dry cells
    face_linear = 0,          // regardless of wet and dry
    face_from_wet = 1,        // next to a dry cell the value of the wet one
    face_linear_active = 2,   // linear, but the cell's own value next to a dry dummy cell
    face_wet_only = 3         // 0 next to a dry cell
};

// Writes every face's value into the slots of both its cells. With the gradients of phi and the skewness
// correction switched on, the value is carried to the middle of skewed faces.
void interp_scal_cell2face(const cell_array<float>& phi, int option, face_array<float>& phik);
void interp_scal_cell2face(const cell_array<float>& phi, int option, face_array<float>& phik,
                           const cell_array<float>& dphidx, const cell_array<float>& dphidy);

// ---- Cells and nodes of a mesh ----

// From the cells around a node that the mode (written_cells) takes. A node without any gets -999.
// Vectors stand side by side at the nodes: (2, node).
void interp_cell2node_scal(const cell_array<float>& phi, std::span<float> phinode, int mode);
void interp_cell2node_vec(const cell_array<float>& u, const cell_array<float>& v, std::span<float> uvnode,
                          int mode);
// The mean of a cell's nodes that have a value; -999 when none has.
void interp_node2cell_scal(std::span<const float> phinode, cell_array<float>& phi);
void interp_node2cell_vec(std::span<const float> uvnode, cell_array<float>& u, cell_array<float>& v);
void interp_node2face_scal(std::span<const float> phinode, face_array<float>& phik);  // No run calls it.

// Other weights for node_weight: by a power of the distance, and from the moments of the centres around a
// node. No run calls these.
void interp_idw_node_dist(float power, array2<float>& weight);
void interp_moment_node(array2<float>& weight);

// ---- Flow grid and wave grid ----

// The wave grid as the flow model sees it.
struct wave_frame {
    int WNI = 0, WNJ = 0;                  // columns and rows
    float wave_x0 = 0.0f, wave_y0 = 0.0f;  // origin, m
    float wave_angle = 0.0f;               // of its first axis, counter-clockwise, degrees
    array1<float> wx, wy;                  // distance of each column's and row's centre from the origin, m
    array1<float> wdx, wdy;                // their widths, m
};

// Flow to wave: f2w_idx(0, i, j) is the number n of flow cells that wave cell (i, j) takes its value from,
// f2w_idx(1..n, i, j) those cells and f2w_wts(1..n, i, j) their weights. Number 0: extrapolated from the one
// cell named, on an open boundary; -1: no value. Both tables are made afresh, nnodecells_max cells wide.
// tel2cart serves Cartesian and telescoping flow grids, poly2cart meshes.
void interp_coef_tel2cart(const grid_def& grid, const std::vector<bnd_cellstring_rec>& strings,
                          const wave_frame& wave, float extrap_dist, array3<int>& f2w_idx,
                          array3<float>& f2w_wts);
void interp_coef_poly2cart(const grid_def& grid, const wave_frame& wave, float extrap_dist,
                           array3<int>& f2w_idx, array3<float>& f2w_wts);

// Wave to flow: w2f_idx(1..2, c) is the wave cell (i, j) at the lower left corner of the four whose centres
// surround flow cell c, w2f_wts(1..4, c) the weights of (i, j), (i+1, j), (i+1, j+1), (i, j+1). Both negated:
// extrapolated from the wave cell named. Both tables are made afresh, for dummy cells too.
void interp_coef_cart2tel(const wave_frame& wave, const grid_def& grid, float extrap_dist,
                          array2<int>& w2f_idx, array2<float>& w2f_wts);
void interp_coef_cart2poly(const wave_frame& wave, const grid_def& grid, float extrap_dist,
                           array2<int>& w2f_idx, array2<float>& w2f_wts);

// The transfers: tel2cart takes a field or vectors from any flow grid to the wave grid, cart2tel takes them
// back. Of flow cells only those whose flag is 1 contribute; a target without any gets fill_value. Wave cells
// with another flag than 1 contribute only where a target has no others.
// extrap_mode settles extrapolated targets: 0 unchanged, 1 tapered to zero, 2 tapered to the old value, 3 the
// source's value. Vectors are not rotated.
void interp_scal_tel2cart(const cell_array<float>& phi, const cell_array<int>& wet,
                          const array3<int>& f2w_idx, const array3<float>& f2w_wts, array2<float>& out,
                          float fill_value, int extrap_mode);
void interp_vec_tel2cart(const cell_array<float>& u, const cell_array<float>& v, const cell_array<int>& wet,
                         const array3<int>& f2w_idx, const array3<float>& f2w_wts, array2<float>& uout,
                         array2<float>& vout, float fill_value, int extrap_mode);
void interp_scal_cart2tel(const array2<float>& wave_phi, const array2<int>& wet, const array2<int>& w2f_idx,
                          const array2<float>& w2f_wts, cell_array<float>& out, float fill_value,
                          int extrap_mode);
void interp_vec_cart2tel(const array2<float>& wave_u, const array2<float>& wave_v, const array2<int>& wet,
                         const array2<int>& w2f_idx, const array2<float>& w2f_wts, cell_array<float>& uout,
                         cell_array<float>& vout, float fill_value, int extrap_mode);

// Cells of a grid with a frame of its own, as targets: list(n) is the n-th.
struct cell_list {
    float x0, y0, angle;            // origin, m, and direction, degrees
    const cell_array<float>&x, &y;  // centres in that frame, m
    const array1<int>& list;
};

// ---- Weather grid to flow grid ----

// For each point p the cell (i, j) of the curvilinear grid with nodes xg, yg that holds it, in idx(1..2, p),
// and the weight of node (i + a - 1, j + b - 1) in w(a, b, p). A point in no cell takes the nearest node;
// one warning gives their number. Both tables are made afresh.
// `turn` is the full turn of longitudes, 0 on a plane. Where j goes once round the earth, the first nodes
// follow the last ones.
void interp_coef_wind2tel(const array2<float>& xg, const array2<float>& yg, const cell_array<float>& xp,
                          const cell_array<float>& yp, array2<int>& idx, array3<float>& w, double turn = 0);
// The same for listed cells; a cell outside keeps idx 0. No run calls it.
void interp_coef_wind2loc(const array2<float>& xg, const array2<float>& yg, const cell_list& targets,
                          array2<int>& idx, array3<float>& w);

// Which values of a gridded field count: not the undefined one, and strictly between lower and upper.
struct valid_values {
    float undef, lower, upper;
    float fill;  // where no corner counts
};
void interp_scal_curv2tel(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
                          const array2<float>& f, cell_array<float>& out);
void interp_vec_curv2tel(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
                         const array2<float>& fu, cell_array<float>& outu, const array2<float>& fv,
                         cell_array<float>& outv);
// Either of the two for any set of points, by whether a second component is given. No run calls it.
void interp_curv2pts(const array2<int>& idx, const array3<float>& w, const valid_values& valid,
                     const array2<float>& f1, array1<float>& out1, const array2<float>* f2 = nullptr,
                     array1<float>* out2 = nullptr);

// ---- Other grids to points ----

// A grid of rectangular cells. The neighbours nb(1..nnb(i), i) of a cell run round it from the north; side
// tells the side of each, as face_side. Numbers above ncells and 0 are no cells.
struct rectangular_cells {
    int ncells;
    float x0, y0, angle;          // the frame of its coordinates: origin, m, and direction, degrees
    const array1<float>&x, &y;    // centres in that frame, m
    const array1<float>&dx, &dy;  // widths, m
    const array2<int>&nb, &side;  // (k, i)
    const array1<int>& nnb;
};

// For each point p, idx(0, p) is the number n of sources, idx(1..n, p) are the cells (or nodes) and w(1..n,
// p) their weights. n = 0: the point lies outside; the nearest source stands in idx(1, p), with a weight that
// falls to 0 over the distance taper. Both tables are made afresh: four sources wide for cells, three for a
// mesh, whose x may be a longitude with a full turn.
void interp_coef_grid2pts(const rectangular_cells& source, const array1<float>& xp, const array1<float>& yp,
                          float taper, array2<int>& idx, array2<float>& w);
void interp_coef_tri2pts(const array1<float>& xn, const array1<float>& yn, const array2<int>& elem,
                         const array1<float>& xp, const array1<float>& yp, float taper, array2<int>& idx,
                         array2<float>& w, double turn = 0);

// The same for listed cells. No run calls these.
void interp_coef_grid2cells(const rectangular_cells& source, const cell_list& targets, float taper,
                            array2<int>& idx, array2<float>& w);
void interp_coef_tri2cells(const array1<float>& xn, const array1<float>& yn, const array2<int>& elem,
                           const cell_list& targets, float taper, array2<int>& idx, array2<float>& w);

}  // namespace kor
