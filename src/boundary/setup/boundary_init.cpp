// Turns the boundaries that the cards describe into boundaries that every step can use, and lists their cells
// for the other models.
#include <algorithm>

#include "base/messages.h"
#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "boundary/boundary_terms.h"
#include "boundary/setup/boundary_setup.h"
#include "boundary/setup/boundary_strings.h"
#include "grid/grid.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

void bound_default() { bnd = {}; }

namespace {

// A boundary with levels and currents on the string of one with levels alone takes its place.
void drop_repeated_levels() {
    std::erase_if(bnd.mwse, [](const bnd_mwse_rec& level) {
        return std::any_of(bnd.mwsevel.begin(), bnd.mwsevel.end(), [&](const bnd_mwsevel_rec& both) {
            return both.bid_path == level.bid_path && both.bid_file == level.bid_file;
        });
    });
}

// A tidal string and its table of constituents come on two cards: one may be missing.
void check_tidal_pairs() {
    if (bnd.tidal_string_pending > 0)
        diag_print_error("Missing tidal constituents for cell string", "Tread= T  Tide_read= F",
                         "  " + bnd.tidal[bnd.tidal_string_pending - 1].card);
    const auto has_no_string = [](const bnd_tidal_rec& tide) { return tide.bid_file.empty(); };
    for (const bnd_tidal_rec& tide : bnd.tidal)
        if (has_no_string(tide))
            diag_print_warning("Missing cell string for tidal constituents",
                               "  Tidal constituents will be ignored", "  " + tide.card);
    std::erase_if(bnd.tidal, has_no_string);
}

// Directions on the cards were turned into the grid's frame as they were read.
void check_card_angle() {
    if (bnd.card_angle.value_or(grid.grid_angle) != grid.grid_angle)
        diag_print_warning("The card GRID_ANGLE stands behind boundary cards that give directions",
                           "  These directions and gradients do not take the grid's angle into account");
}

// A face can follow one condition only.
void check_shared_faces() {
    std::vector<const bnd_string*> owner(std::size_t(grid.ncells_total) + 1);  // by dummy cell
    for_each_boundary([&](int, const bnd_string& boundary) {
        const bnd_string* other = nullptr;
        for_each_face(boundary, [&](int, int, int, int g) {
            if (owner[g] == nullptr) owner[g] = &boundary;
            if (owner[g] != &boundary) other = owner[g];
        });
        if (other != nullptr)
            warn_about(boundary,
                       {"Two boundaries lie on the same cell faces",
                        "  A string lists its cells in their order along the edge", "  " + other->card});
    });
}

// The side on which the given levels go on past a corner cell, though that side of the cell itself is closed.
// A wall there throws the current about the corner.
bool is_gap(int i, int k, const std::vector<boundary_face>& open) {
    const face_ends wall = ends_of_face(i, k);
    const auto touches = [&](const boundary_face& face, const grid_vector& place) {
        const face_ends ends = ends_of_face(face.cell, face.face);
        const float near = 0.01f * grid.ds(k, i);
        return distance(ends.a, place) < near || distance(ends.b, place) < near;
    };
    const auto is_reached = [&](const grid_vector& place) {
        return std::ranges::any_of(open, [&](const boundary_face& face) { return touches(face, place); });
    };
    return is_reached(wall.a) && is_reached(wall.b);
}

void check_corners() {
    if (grid.grid_type == grid_mesh) return;  // nodes reach to the ends of both sides
    std::vector<boundary_face> open;
    std::vector<bool> has_level(std::size_t(grid.ncells) + 1);
    for_each_level_boundary([&](int, const bnd_level& boundary) {
        for_each_face(boundary, [&](int, int i, int k, int) {
            open.push_back({i, k});
            has_level[i] = true;
        });
    });
    int first = 0, count = 0;
    for_each_face(bnd.wall_bnd, [&](int, int i, int k, int) {
        if (!has_level[i] || !is_gap(i, k, open)) return;
        if (count++ == 0) first = i;
    });
    if (count > 0)
        diag_print_warning(
            "Open boundaries leave a side of a corner cell closed",
            "  Cells: " + std::to_string(count) + ", the first is " +
                std::to_string(grid_input_number(first)),
            "  Name such a cell in the strings of both sides, and at both ends of one all round");
}

void list_cellstrings() {
    bnd.cellstrings.clear();
    for_each_boundary([](int kind, const bnd_string& boundary) {
        bnd.cellstrings.push_back({kind, boundary.ncells, boundary.cells, boundary.faces});
    });
}

}  // namespace

void bound_init() {
    drop_repeated_levels();
    check_tidal_pairs();
    check_card_angle();
    if (grid.grid_type == grid_mesh && !bnd.xshore.empty())
        diag_print_error("Cross-shore boundary condition not supported", "  " + bnd.xshore.front().card);
    for (bnd_parent_rec& parent : bnd.parents) bound_setup(parent);
    for_each_boundary([](int, auto& boundary) {
        const input_place place([&] { return boundary.card; });
        bound_cells_from_id(boundary);
        bound_setup(boundary);
    });
    for (bnd_xshore_rec& boundary : bnd.xshore) start_at_sea(boundary);
    join_levels();
    release_parent_grids();
    check_shared_faces();
    list_cellstrings();
    find_walls();
    check_corners();
}

void warn_of_dry_boundaries() {
    for_each_boundary([](int, const bnd_string& boundary) {
        bool has_water = false;
        for_each_face(boundary, [&](int, int i, int, int) { has_water |= flow.iwet(i) == 1; });
        if (!has_water)
            warn_about(boundary, {"No wet cell is connected to an open boundary at the start",
                                  "  Depths count downwards: check their sign and the initial water level"});
    });
}

}  // namespace kor
