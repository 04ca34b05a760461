// Moves values between the order of the input grid and that of the active cells.
#include "base/messages.h"
#include "grid/grid.h"
#include "state/written_cells.h"

namespace kor {

namespace {

constexpr float no_value = -999.0f;

// Calls copy(input cell, active cell) for each active one that is to be written.
template <class Copy>
void for_active_cells(Copy copy, int mode = all_cells) {
    for (int c = 1; c <= grid.ncells_file; ++c)
        if (const int i = grid.full2active(c); i > 0 && is_written(i, mode)) copy(c - 1, i);
}

}  // namespace

void grid_active2full_scal(const cell_array<float>& src, std::span<float> dst, int mode) {
    std::fill(dst.begin(), dst.end(), no_value);
    for_active_cells([&](int c, int i) { dst[c] = src(i); }, mode);
}

void grid_active2full_vec(const cell_array<float>& u, const cell_array<float>& v, std::span<float> dst,
                          int mode) {
    std::fill(dst.begin(), dst.end(), no_value);
    for_active_cells(
        [&](int c, int i) {
            dst[2 * std::size_t(c)] = u(i);
            dst[2 * std::size_t(c) + 1] = v(i);
        },
        mode);
}

void grid_full2active_scal(std::span<const float> src, cell_array<float>& dst) {
    for_active_cells([&](int c, int i) { dst(i) = src[c]; });
}

void grid_full2active_vec(std::span<const float> src, cell_array<float>& u, cell_array<float>& v) {
    for_active_cells([&](int c, int i) {
        u(i) = src[2 * std::size_t(c)];
        v(i) = src[2 * std::size_t(c) + 1];
    });
}

void grid_full2active_ids(std::span<int> ids) {
    for (int& id : ids) {
        const int i = grid_active_cell(id);
        if (i == 0)
            diag_print_error("Problem mapping cell from full grid to active", "  Cell: " + std::to_string(id),
                             "  Check all cell references including cell strings and structures.");
        id = i;
    }
}

int grid_active_cell(int input_number) {
    return input_number >= 1 && input_number <= grid.full2active.last() ? grid.full2active(input_number) : 0;
}

cell_array<int> grid_listed_cells() {
    cell_array<int> listed(grid.ncells_total);
    int place = 0;
    for (const int i : grid.full2active)
        if (i > 0) listed(++place) = i;
    for (int dummy = grid.ncells + 1; dummy <= grid.ncells_total; ++dummy) listed(dummy) = dummy;
    return listed;
}

cell_array<int> grid_list_places() {
    const cell_array<int> listed = grid_listed_cells();
    cell_array<int> places(grid.ncells_total);
    for (int place = 1; place <= grid.ncells_total; ++place) places(listed(place)) = place;
    return places;
}

}  // namespace kor
