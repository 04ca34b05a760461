// The numbers that cells get when the order of their file scatters neighbours.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "grid/grid.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

int largest_distance_of_neighbours() {
    int largest = 0;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (const int n = grid.cell2cell(k, i); n <= grid.ncells)
                largest = std::max(largest, std::abs(n - i));
    return largest;
}

bool is_in_order_of_file() {
    return std::ranges::is_sorted(grid.cell_id.begin(), grid.cell_id.begin() + grid.ncells);
}

TEST(CellOrder, BringsScatteredNeighboursTogetherAndKeepsTheirNumbersInTheFile) {
    test_grid_options in_rows{.depth = [](double x, double y) { return 3.0 + x / 400.0 + y / 200.0; }};
    test_grid_options scattered = in_rows;
    scattered.scattered = true;
    for (const auto make : {make_telescoping_grid, make_mesh_grid}) {
        make(36, 27, in_rows);
        EXPECT_TRUE(is_in_order_of_file());
        const grid_def rows = grid;
        const std::vector<int> numbers = numbers_in_file(rows.full2active.last(), true);

        make(36, 27, scattered);
        ASSERT_EQ(grid.ncells, rows.ncells);
        EXPECT_LT(largest_distance_of_neighbours(), 120);
        for (int i = 1; i <= rows.ncells; ++i) {
            const int same = grid.full2active(numbers[rows.cell_id(i)]);
            ASSERT_EQ(grid.cell_id(same), numbers[rows.cell_id(i)]);
            ASSERT_EQ(grid.x(same), rows.x(i));
            ASSERT_EQ(grid.zb(same), rows.zb(i));
        }

        make(12, 9, scattered);  // too few cells to gain anything
        EXPECT_TRUE(is_in_order_of_file());
    }
}

// Two rivers side by side, whose rows run along them.
TEST(CellOrder, TakesPartsWithoutConnectionOneAfterTheOther) {
    constexpr int columns = 150, rows = 11, bank = 6;
    std::vector<float> x, y;
    for (int i = 1; i <= columns; ++i) x.push_back(10.0f * float(i));
    for (int j = 1; j <= rows; ++j) y.push_back(10.0f * float(j));
    std::vector<int> types(columns * rows, 1);
    std::fill_n(types.begin() + (bank - 1) * columns, columns, 0);
    const temp_folder folder;
    write_cartesian_grid(folder.file("rivers.h5"), x, y, types, std::vector<float>(types.size(), 2.0f));
    grid_default();
    read_cartesian_grid(folder.file("rivers.h5"));

    EXPECT_EQ(grid.ncells, columns * (rows - 1));
    EXPECT_LE(largest_distance_of_neighbours(), bank);
    for (int i = 1; i <= grid.ncells; ++i) {
        ASSERT_EQ(grid.cell_id(i), grid.cell_i(i) + (grid.cell_j(i) - 1) * columns);
        ASSERT_EQ(grid.x(i), 10.0f * float(grid.cell_i(i)) - 5.0f);
        ASSERT_EQ(grid.cell_j(i) < bank, i <= grid.ncells / 2);
    }
}

}  // namespace
}  // namespace kor
