// Connects the cells of a mesh. Face k of a cell joins its nodes k and k+1, the last face leads back to node
// 1. A dummy cell has one face, whose two nodes are those of the face that it closes.
#include <algorithm>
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

// The nodestring that joins two nodes; 0 for none.
int string_between(int a, int b) {
    for (const auto& string : grid.nodestrings)
        for (std::size_t n = 1; n < string.nodes.size(); ++n)
            if (std::minmax(string.nodes[n - 1], string.nodes[n]) == std::minmax(a, b)) return string.id;
    return 0;
}

// Mostly a nodestring that leaves the outline, such as other programs keep to measure a discharge. The file
// knows no dummy cells, so the nodes tell where.
[[noreturn]] void no_way_back_error(int k, int i) {
    const int a = grid.cell2node(k, i), b = next_node(k, i);
    message_lines lines = {"Problem calculating backwards cell to cell connectivity",
                           "  Cell: " + std::to_string(i),
                           "  Neighbor: " + std::to_string(grid.cell2cell(k, i)),
                           "  Between the nodes " + std::to_string(a) + " and " + std::to_string(b)};
    if (const int string = string_between(a, b))
        lines.push_back("  Nodestring " + std::to_string(string) +
                        " leaves the outline there: leave it out of the file");
    diag_print_error(lines);
}

// No generator makes so many. They come from a damaged file, and the tables for them would take all memory.
constexpr int most_cells_of_a_node = 1000;

[[noreturn]] void too_many_cells_error(int node) {
    diag_print_error("Problem calculating node to cell connectivity", "  Node: " + std::to_string(node),
                     "  Neighboring cells: " + std::to_string(grid.nncell(node)));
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
    array1<int>& count = grid.nncell;
    count.alloc(grid.nnodes);
    for (int i = 1; i <= grid.ncells_total; ++i)
        for (int k = 1; k <= node_count(i); ++k) ++count(grid.cell2node(k, i));
    grid.nnodecells_max = 8;  // at least, so that the interpolation tables of most meshes are equally wide
    for (int n = 1; n <= grid.nnodes; ++n) {
        if (count(n) > most_cells_of_a_node) too_many_cells_error(n);
        grid.nnodecells_max = std::max(grid.nnodecells_max, count(n));
    }

    grid.node2cell.alloc(grid.nnodecells_max, grid.nnodes);
    count.fill(0);
    for (int i = 1; i <= grid.ncells_total; ++i)
        for (int k = 1; k <= node_count(i); ++k) {
            const int node = grid.cell2node(k, i);
            grid.node2cell(++count(node), node) = i;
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
