// Gives the active cells of a grid whose file scatters them other numbers. Cells are computed in the order of
// their numbers: where neighbours stand far apart in it, the solvers need more iterations and threads wait
// for each other.
#include <cstdlib>
#include <functional>
#include <vector>

#include "grid/grid.h"

namespace kor {

namespace {

// Below it nothing is gained.
constexpr int fewest_cells = 1000;

// Adds the cells that are connected with the first one, ring after ring around it.
void add_rings(int first, std::vector<int>& cells, cell_array<bool>& added) {
    const auto add = [&](int i) {
        if (i > grid.ncells || added(i)) return;
        added(i) = true;
        cells.push_back(i);
    };
    std::size_t next = cells.size();
    for (add(first); next < cells.size(); ++next)
        for (int k = 1, i = cells[next]; k <= grid.ncface(i); ++k) add(grid.cell2cell(k, i));
}

// Each connected part of the grid in rings around the cell that is farthest from its first: from one end to
// the other they are shorter than around any place between.
std::vector<int> cells_in_rings() {
    std::vector<int> around_first, cells;
    cell_array<bool> reached(grid.ncells), added(grid.ncells);
    for (int i = 1; i <= grid.ncells; ++i) {
        if (added(i)) continue;
        add_rings(i, around_first, reached);
        add_rings(around_first.back(), cells, added);
    }
    return cells;
}

// How far apart the numbers of neighbours are, summed over their faces.
template <class Number>
double scatter(const Number& number_of) {
    double sum = 0.0;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (const int n = grid.cell2cell(k, i); n <= grid.ncells)
                sum += std::abs(number_of(n) - number_of(i));
    return sum;
}

template <class T>
void move_cells(array1<T>& values, const std::vector<int>& cells) {
    if (values.empty()) return;
    const array1<T> before = values;
    for (int i = 1; i <= grid.ncells; ++i) values(i) = before(cells[i - 1]);
}
template <class T>
void move_cells(array2<T>& values, const std::vector<int>& cells) {
    if (values.empty()) return;
    const array2<T> before = values;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= values.extent(1); ++k) values(k, i) = before(k, cells[i - 1]);
}

}  // namespace

void grid_order_cells() {
    if (grid.ncells < fewest_cells) return;
    const std::vector<int> cells = cells_in_rings();
    cell_array<int> new_number(grid.ncells);
    for (int i = 1; i <= grid.ncells; ++i) new_number(cells[i - 1]) = i;
    // Squares in rows are fastest as they are.
    if (2.0 * scatter(new_number) >= scatter(std::identity())) return;

    for (auto* values : {&grid.x, &grid.y, &grid.zb, &grid.cell_dx, &grid.cell_dy})
        move_cells(*values, cells);
    for (auto* values : {&grid.ncface, &grid.cell_i, &grid.cell_j, &grid.cell_id}) move_cells(*values, cells);
    for (auto* values : {&grid.cell2cell, &grid.face_dir, &grid.cell_from_cell, &grid.cell2node})
        move_cells(*values, cells);
    const auto renumber = [&](auto& numbers) {
        for (int& number : numbers)
            if (number > 0 && number <= grid.ncells) number = new_number(number);
    };
    renumber(grid.cell2cell);
    renumber(grid.node2cell);
    renumber(grid.full2active);
}

}  // namespace kor
