// The telescoping grid: cells refined locally by halving, so that a side touches one cell or two of half its
// length. Its text file lists every cell with up to two neighbours a side.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "base/card_values.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text_stream.h"
#include "grid/grid.h"
#include "grid/local_frame.h"
#include "grid/structured.h"

namespace kor {

namespace {

constexpr int open_side = -99;  // in a neighbour slot: closed by a dummy cell

constexpr int slot_half[8] = {-1, 1, 1, -1, 1, -1, -1, 1};  // which half of the side, along x or y

[[noreturn]] void tel_error(const text_stream& in, int line, const std::string& reason) {
    diag_print_error("Problem reading telescoping file", "  " + in.name() + ", line " + std::to_string(line),
                     "  " + reason);
}

// The record of cell c of n, which begins on the next line. A decimal comma is told once.
tel_cell read_tel_cell(text_stream& in, int c, int n, bool& has_comma) {
    const int line = in.line_number() + 1;
    const auto name = [c] { return "cell " + std::to_string(c); };
    tel_cell cell;
    // An empty field leaves its value as it is.
    cell.x = cell.y = cell.dx = cell.dy = cell.depth = std::numeric_limits<float>::quiet_NaN();
    free_reader reader(in);
    int id = 0;
    const bool complete = reader.read(id, cell.x, cell.y, cell.dx, cell.dy, cell.neighbours, cell.depth);
    if (reader.status() == read_status::end_of_data)
        tel_error(in, in.line_count(), "the file ends at " + name() + " of " + std::to_string(n));
    if (!complete || !std::isfinite(cell.x + cell.y + cell.dx + cell.dy + cell.depth))
        tel_error(in, line, name() + " does not read as 14 numbers");
    for (int neighbour : cell.neighbours)
        if (cell.active() && (neighbour < 0 || neighbour > n))
            tel_error(in, line, name() + " has the neighbour " + std::to_string(neighbour));
    has_comma = has_comma || warn_of_decimal_comma(in, reader.rest_of_line());
    return cell;
}

// Leaves one slot for each face: an active neighbour, or the mark of what is open. A whole open side is
// marked in its first slot.
void mark_open_sides(std::array<int, 8>& neighbours) {
    const auto is_active = [](int c) { return grid.full2active(c) > 0; };
    for (int slot = 0; slot < 8; slot += 2) {
        int &a = neighbours[slot], &b = neighbours[slot + 1];
        if (a == b) b = 0;  // one cell along the whole side is one face
        if (!is_active(a) && !is_active(b))
            a = open_side, b = 0;
        else if (a != 0 && !is_active(a))
            a = open_side;
        else if (b != 0 && !is_active(b))
            b = open_side;
    }
}

void number_active_cells(const std::vector<tel_cell>& cells) {
    grid.ncells_file = int(cells.size());
    grid.full2active.alloc_range(0, grid.ncells_file);
    grid.ncells = 0;
    for (int c = 1; c <= grid.ncells_file; ++c)
        if (cells[c - 1].active()) grid.full2active(c) = ++grid.ncells;
}

// Marks the open sides of all active cells, which gives the number of dummy cells and the most faces.
void count_faces(std::vector<tel_cell>& cells) {
    grid.ncfacemax = 6;
    grid.nfacedirmax = 4;
    grid.ncells_total = grid.ncells;
    for (tel_cell& cell : cells) {
        if (!cell.active()) continue;
        mark_open_sides(cell.neighbours);
        grid.ncells_total += int(std::ranges::count(cell.neighbours, open_side));
        grid.ncfacemax = std::max(grid.ncfacemax, 8 - int(std::ranges::count(cell.neighbours, 0)));
    }
}

// Fills active cell i and the dummy cells that close it.
void connect_cell(int i, const tel_cell& cell, int& last_dummy) {
    grid.x(i) = cell.x;
    grid.y(i) = cell.y;
    grid.cell_dx(i) = cell.dx;
    grid.cell_dy(i) = cell.dy;
    grid.zb(i) = -cell.depth;
    for (int slot = 0; slot < 8; ++slot) {
        const int neighbour = cell.neighbours[slot];
        if (neighbour == 0) continue;
        const int k = ++grid.ncface(i);
        grid.face_dir(k, i) = slot_side(slot);
        if (neighbour == open_side) {
            const bool half = cell.neighbours[slot ^ 1] > 0;
            grid.cell2cell(k, i) = ++last_dummy;
            set_dummy_cell(last_dummy, i, slot_side(slot), half ? slot_half[slot] : 0);
        } else {
            grid.cell2cell(k, i) = grid.full2active(neighbour);
        }
    }
}

[[noreturn]] void isolated_cell_error(int i) {
    const plane_point centre =
        local_frame(grid.grid_x0, grid.grid_y0, grid.grid_angle).to_map({grid.x(i), grid.y(i)});
    diag_print_error("Invalid ocean cell ", "  id=" + integer(grid.cell_id(i), 6),
                     "   Coordinates: " + free_form(float(centre.x)) + " " + free_form(float(centre.y)));
}

}  // namespace

std::vector<tel_cell> read_tel_cells(const std::string& file) {
    text_stream in(file);
    std::string_view title;
    in.next_line(title);
    std::array<double, 3> ignored{};
    int n = 0;
    if (read_free(in, ignored, n) != read_status::ok || n < 1)
        tel_error(in, 2, "expected three numbers and the number of cells");
    if (n > in.line_count()) tel_error(in, in.line_count(), "the file ends before its last cell");

    std::vector<tel_cell> cells;
    cells.reserve(std::size_t(n));
    bool has_comma = false;
    for (int c = 1; c <= n; ++c) cells.push_back(read_tel_cell(in, c, n, has_comma));
    return cells;
}

void read_grid_tel() {
    std::vector<tel_cell> cells = read_tel_cells(grid.tel_file);
    number_active_cells(cells);
    count_faces(cells);
    alloc_structured_cells();
    int last_dummy = grid.ncells;
    for (int c = 1; c <= grid.ncells_file; ++c)
        if (const int i = grid.full2active(c); i > 0) {
            grid.cell_id(i) = c;
            connect_cell(i, cells[c - 1], last_dummy);
        }
    if (const int i = isolated_cell(); i > 0) isolated_cell_error(i);
}

}  // namespace kor
