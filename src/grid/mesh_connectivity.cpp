// Connects the cells of a mesh. Face k of a cell joins its nodes k and k+1, the last face leads back to node
// 1. A dummy cell has one face, whose two nodes are those of the face that it closes.
#include <string>

#include "base/messages.h"
#include "grid/mesh.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// Nodes of a cell; every dummy cell has two.
int node_count(int i) { return i > grid.ncells ? 2 : grid.ncface(i); }

int next_node(int k, int i) { return grid.cell2node(k < node_count(i) ? k + 1 : 1, i); }

bool has_node(int i, int node) {
    for (int k = 1; k <= node_count(i); ++k)
        if (grid.cell2node(k, i) == node) return true;
    return false;
}

// Mostly a nodestring that leaves the outline. The file knows no dummy cells, so the nodes tell where.
[[noreturn]] void no_way_back_error(int k, int i) {
    diag_print_error("Problem calculating backwards cell to cell connectivity",
                     "  Cell: " + std::to_string(i), "  Neighbor: " + std::to_string(grid.cell2cell(k, i)),
                     "  Between the nodes " + std::to_string(grid.cell2node(k, i)) + " and " +
                         std::to_string(next_node(k, i)));
}

template <class T>
void grow_cells(array1<T>& values, int n) {
    array1<T> grown(n);
    std::copy(values.begin(), values.end(), grown.begin());
    values.swap(grown);
}
template <class T>
void grow_cells(array2<T>& values, int n) {
    array2<T> grown(values.extent(1), n);
    std::copy(values.begin(), values.end(), grown.begin());
    values.swap(grown);
}

}  // namespace

void mesh_nodestring_cells() {
    int dummy = grid.ncells;
    for (const auto& string : grid.nodestrings)
        for (std::size_t n = 1; n < string.nodes.size(); ++n) {
            grid.ncface(++dummy) = 1;
            grid.cell2node(1, dummy) = string.nodes[n - 1];
            grid.cell2node(2, dummy) = string.nodes[n];
        }
}

void mesh_node2cell() {
    grid.node2cell.alloc(grid.nnodecells_max, grid.nnodes);
    grid.nncell.alloc(grid.nnodes);
    for (int i = 1; i <= grid.ncells_total; ++i)
        for (int k = 1; k <= node_count(i); ++k) {
            const int node = grid.cell2node(k, i);
            const int n = ++grid.nncell(node);
            if (n > grid.nnodecells_max)
                diag_print_error("Problem calculating node to cell connectivity",
                                 "  Node:                           " + std::to_string(node),
                                 "  Neighboring cells:              " + std::to_string(n),
                                 "  Maximum # of neighboring cells: " + std::to_string(grid.nnodecells_max));
            grid.node2cell(n, node) = i;
        }
}

void mesh_cell2cell() {
    grid.cell2cell.alloc(grid.ncfacemax, grid.ncells_total);
    for (int i = 1; i <= grid.ncells_total; ++i)
        for (int k = 1; k <= node_count(i); ++k) {
            const int a = grid.cell2node(k, i), b = next_node(k, i);
            // Of several cells the last counts, so that a nodestring's dummy cells come first.
            for (int n = 1; n <= grid.nncell(a); ++n)
                if (const int c = grid.node2cell(n, a); c != i && has_node(c, b)) grid.cell2cell(k, i) = c;
        }
}

void mesh_boundary_cells() {
    int open_faces = 0;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) open_faces += grid.cell2cell(k, i) == 0;

    int dummy = grid.ncells_total;
    grid.ncells_total += open_faces;
    grow_cells(grid.ncface, grid.ncells_total);
    grow_cells(grid.cell2node, grid.ncells_total);
    grow_cells(grid.cell2cell, grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) {
            if (grid.cell2cell(k, i) != 0) continue;
            grid.cell2cell(k, i) = ++dummy;
            grid.cell2cell(1, dummy) = i;
            grid.ncface(dummy) = 1;
            grid.cell2node(1, dummy) = grid.cell2node(k, i);
            grid.cell2node(2, dummy) = next_node(k, i);
        }
}

void mesh_cell_from_cell() {
    grid.cell_from_cell.alloc(grid.ncfacemax, grid.ncells_total);
    for (int i = 1; i <= grid.ncells_total; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int c = grid.cell2cell(k, i);
            int back = 0;
            for (int l = 1; c > 0 && l <= grid.ncface(c); ++l)
                if (grid.cell2cell(l, c) == i) back = l;
            if (back == 0) no_way_back_error(k, i);
            grid.cell_from_cell(k, i) = back;
        }
}

}  // namespace kor
