// The telescoping grid: cells refined locally by halving, so that a side touches one cell or two of half its
// length. Its text file lists every cell with up to two neighbours a side.
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/text_stream.h"
#include "grid/grid.h"
#include "grid/structured.h"

namespace kor {

namespace {

constexpr int open_side = -99;  // in a neighbour slot: closed by a dummy cell

constexpr int slot_half[8] = {-1, 1, 1, -1, 1, -1, -1, 1};  // which half of the side, along x or y

[[noreturn]] void tel_error(const text_stream& in, int line, const std::string& reason) {
    diag_print_error("Problem reading telescoping file", "  " + in.name() + ", line " + std::to_string(line),
                     "  " + reason);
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

    std::vector<tel_cell> cells(n);
    for (int c = 1; c <= n; ++c) {
        tel_cell& cell = cells[c - 1];
        const int line = in.line_number() + 1;
        const std::string number = std::to_string(c);
        free_reader reader(in);
        int id = 0;
        reader.read(id, cell.x, cell.y, cell.dx, cell.dy, cell.neighbours, cell.depth);
        if (reader.status() == read_status::end_of_data)
            tel_error(in, in.line_count(), "the file ends at cell " + number + " of " + std::to_string(n));
        if (reader.status() != read_status::ok || reader.ended_by_slash() ||
            !std::isfinite(cell.x + cell.y + cell.dx + cell.dy + cell.depth))
            tel_error(in, line, "cell " + number + " does not read as 14 numbers");
        for (int neighbour : cell.neighbours)
            if (cell.active() && (neighbour < 0 || neighbour > n))
                tel_error(in, line, "cell " + number + " has the neighbour " + std::to_string(neighbour));
    }
    return cells;
}

void read_grid_tel() {
    std::vector<tel_cell> cells = read_tel_cells(grid.tel_file);
    const auto is_active = [&](int c) { return c > 0 && cells[c - 1].active(); };

    // Number the active cells and mark what is open: a whole side in its first slot, or one half.
    grid.ncells_file = int(cells.size());
    grid.full2active.alloc_range(0, grid.ncells_file);
    grid.ncells = 0;
    grid.ncfacemax = 6;
    grid.nfacedirmax = 4;
    int ndummy = 0;
    for (int c = 1; c <= grid.ncells_file; ++c) {
        if (!is_active(c)) continue;
        grid.full2active(c) = ++grid.ncells;
        int nfaces = 0;
        for (int slot = 0; slot < 8; slot += 2) {
            int &a = cells[c - 1].neighbours[slot], &b = cells[c - 1].neighbours[slot + 1];
            const bool a_active = is_active(a), b_active = is_active(b);
            if (!a_active && !b_active)
                a = open_side, b = 0;
            else if (!a_active && a != 0)
                a = open_side;
            else if (!b_active && b != 0)
                b = open_side;
            ndummy += (a == open_side) + (b == open_side);
            nfaces += (a != 0) + (b != 0);
        }
        grid.ncfacemax = std::max(grid.ncfacemax, nfaces);
    }
    grid.ncells_total = grid.ncells + ndummy;
    alloc_structured_cells();

    int dummy = grid.ncells;
    for (int c = 1; c <= grid.ncells_file; ++c) {
        const int i = grid.full2active(c);
        if (i == 0) continue;
        const tel_cell& cell = cells[c - 1];
        grid.cell_id(i) = c;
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
                grid.cell2cell(k, i) = ++dummy;
                set_dummy_cell(dummy, i, slot_side(slot), half ? slot_half[slot] : 0);
            } else {
                grid.cell2cell(k, i) = grid.full2active(neighbour);
            }
        }
    }

    if (const int i = isolated_cell(); i > 0) {
        const double angle = double(grid.grid_angle) * std::numbers::pi / 180.0;
        const double x = grid.x(i), y = grid.y(i);
        diag_print_error(
            "Invalid ocean cell ", "  id=" + integer(grid.cell_id(i), 6),
            "   Coordinates: " + free_form(grid.grid_x0 + x * std::cos(angle) - y * std::sin(angle)) + " " +
                free_form(grid.grid_y0 + x * std::sin(angle) + y * std::cos(angle)));
    }
}

}  // namespace kor
