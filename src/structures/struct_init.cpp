// Places the structures on the grid: their cells, and the faces through which their laws give the flow.
#include <algorithm>
#include <map>

#include "boundary/boundary_faces.h"
#include "boundary/setup/boundary_strings.h"
#include "grid/grid.h"
#include "numerics/gradients/mesh_surface.h"
#include "structures/struct_state.h"

namespace kor {

namespace {

using cell_owners = cell_array<const structure*>;

std::string cell_text(int i) { return "Cell " + std::to_string(grid_input_number(i)); }

void find_active_cells(structure& s) {
    const input_place place([&] { return s.block; });
    if (!s.string.bid_file.empty()) s.cells = bound_string_read(s.string);
    grid_full2active_ids(s.cells);
}

void check_unclaimed(const structure& s, int i, const cell_owners& owner) {
    if (owner(i)) block_error(s.block, cell_text(i) + " lies in another structure too: " + owner(i)->block);
}

// A string may name a cell twice.
void claim_cells(structure& s, cell_owners& owner) {
    find_active_cells(s);
    std::ranges::sort(s.cells);
    s.cells.erase(std::unique(s.cells.begin(), s.cells.end()), s.cells.end());
    for (const int i : s.cells) {
        check_unclaimed(s, i, owner);
        owner(i) = &s;
        structures.is_structure(i) = true;
    }
}

// The faces from a structure's cells to active cells.
template <class F>
void for_faces_to_active_cells(const structure& s, F f) {
    for (const int i : s.cells)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (const int n = grid.cell2cell(k, i); n <= grid.ncells)
                f(outer_face{i, k, n, grid.cell_from_cell(k, i)});
}

// ---- Tide gates and weirs

void check_open_boundaries(const barrier& s, const cell_owners& owner) {
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [&](int, int i, int, int) {
            if (owner(i) == &s) block_error(s.block, cell_text(i) + " lies on an open boundary");
        });
}

bool faces(const barrier& s, int side) { return std::ranges::count(s.sides, side) > 0; }

void find_crest(barrier& s, const cell_owners& owner) {
    float length = 0.0f;
    for_faces_to_active_cells(s, [&](const outer_face& f) {
        if (owner(f.n) == &s) return;
        const int side = grid.face_dir(f.k, f.i);
        if (faces(s, side)) {
            s.crest_faces.push_back({f, grid.ds(f.k, f.i)});
            length += grid.ds(f.k, f.i);
        } else if (faces(s, opposite_face[side])) {
            s.inner_cells.push_back(f.n);
        }
    });
    if (s.crest_faces.empty())
        block_error(s.block, "It has no crest face: no active cell lies on the side of its ORIENTATION");
    if (s.inner_cells.empty()) s.inner_cells = s.cells;
    s.width = s.width.value_or(length);
    for (crest_face& f : s.crest_faces) f.length *= *s.width / length;
}

void list_doubled_velocities(barrier& s) {
    std::map<std::pair<int, bool>, std::vector<int>> cells_before;
    for (const crest_face& f : s.crest_faces) {
        const int side = grid.face_dir(f.k, f.i);
        cells_before[{f.n, side == side_east || side == side_west}].push_back(f.i);
    }
    for (const auto& [velocity, cells] : cells_before)
        s.doubled.push_back({velocity.first, velocity.second, cells});
}

bool has_active_neighbour(int i, int side) {
    for (int k = 1; k <= grid.ncface(i); ++k)
        if (grid.face_dir(k, i) == side && grid.cell2cell(k, i) <= grid.ncells) return true;
    return false;
}

// Of two barriers side by side that face opposite ways, the cells belong to the waters on opposite sides of
// the line. Without a pier between them the water would pass round both crests.
bool needs_pier(const outer_face& f, const barrier& s, const barrier& other) {
    const int side = grid.face_dir(f.k, f.i);
    return std::ranges::any_of(s.sides, [&](int out) {
        const int back = opposite_face[out];
        return side != out && side != back && faces(other, back) && !faces(s, back) && !faces(other, out) &&
               has_active_neighbour(f.i, back) && has_active_neighbour(f.n, out);
    });
}

void place_piers(const cell_owners& owner) {
    for (std::size_t a = 0; a < structures.barriers.size(); ++a)
        for_faces_to_active_cells(structures.barriers[a], [&](const outer_face& f) {
            for (std::size_t b = a + 1; b < structures.barriers.size(); ++b) {
                if (owner(f.n) != &structures.barriers[b] || struct_is_crest(f.k, f.i)) continue;
                if (!needs_pier(f, structures.barriers[a], structures.barriers[b])) continue;
                structures.piers.push_back(f);
                structures.barrier_of_crest(f.k, f.i) = structures.barrier_of_crest(f.b, f.n) = pier;
            }
        });
}

void place_barriers(const cell_owners& owner) {
    if (!structures.barriers.empty()) structures.barrier_of_crest.alloc(grid.ncfacemax, grid.ncells);
    int number = 0;
    for (barrier& s : structures.barriers) {
        ++number;
        check_open_boundaries(s, owner);
        find_crest(s, owner);
        if (s.method == method_doubled_velocity) list_doubled_velocities(s);
        for (const crest_face& f : s.crest_faces)
            structures.barrier_of_crest(f.k, f.i) = structures.barrier_of_crest(f.b, f.n) = number;
    }
    place_piers(owner);
}

// ---- Rubble mounds

void find_mound_edges() {
    cell_array<bool>& is_mound = structures.is_mound;
    if (!structures.mounds.empty()) is_mound.alloc(grid.ncells_total);
    for (const rubble_mound& s : structures.mounds)
        for (const int i : s.cells) is_mound(i) = true;
    for (rubble_mound& s : structures.mounds)
        for_faces_to_active_cells(s, [&](const outer_face& f) {
            if (!is_mound(f.n) && !struct_is_crest(f.k, f.i)) s.edge_faces.push_back(f);
        });
}

void find_ways_on() {
    structures.leads_on = structures.is_structure;
    for (const barrier& s : structures.barriers)
        for_faces_to_active_cells(s, [](const outer_face& f) { structures.leads_on(f.n) = true; });
    for (const culvert& s : structures.culverts)
        for (const int end : s.cells) structures.leads_on(end) = true;
}

}  // namespace

bool struct_any() {
    return !(structures.barriers.empty() && structures.culverts.empty() && structures.mounds.empty());
}

bool struct_leads_on(int i) { return i <= structures.leads_on.extent() && structures.leads_on(i); }

bool struct_has_cell(int i) { return i <= structures.is_structure.extent() && structures.is_structure(i); }

void struct_init() {
    if (!struct_any()) return;
    if (grid.grid_type == grid_mesh && !structures.barriers.empty())
        block_error(structures.barriers.front().block,
                    "Gates and weirs need a Cartesian or telescoping grid");

    cell_owners owner(grid.ncells);
    structures.is_structure.alloc(grid.ncells);
    for (barrier& s : structures.barriers) claim_cells(s, owner);
    for (rubble_mound& s : structures.mounds) claim_cells(s, owner);
    for (culvert& s : structures.culverts) {
        find_active_cells(s);
        for (const int end : s.cells) check_unclaimed(s, end, owner);
        structures.culvert_flows.push_back({s.cells[0], s.cells[1], 0.0f, 0.0f});
    }
    place_barriers(owner);
    find_mound_edges();
    find_ways_on();
    mesh_planes_end_at(structures.is_structure);
}

}  // namespace kor
