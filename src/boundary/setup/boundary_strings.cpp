// Boundary ID files and the walk along their strings. A string is a row of cells, in a data file or a text
// file of numbered strings, or a row of mesh nodes, in such a text file or with the mesh itself.
#include "boundary/setup/boundary_strings.h"

#include <set>

#include "base/files.h"
#include "base/text.h"
#include "base/text_stream.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "io/free_values.h"

namespace kor {

namespace {

// Of a text file, which gives the length of each string and then, from a new line, its numbers
struct counted_string {
    bool readable = false;
    bool has_more = false;  // numbers on its last line than its length says
    std::vector<int> numbers;
};

counted_string next_string(text_stream& in) {
    counted_string string;
    int length = 0;
    if (read_free(in, length) != read_status::ok || length < 0) return string;
    string.readable = true;
    if (length == 0) return string;
    free_reader reader(in);
    for (int number = 0; int(string.numbers.size()) < length; string.numbers.push_back(number))
        if (!reader.read(number)) return {};
    const int last_line = in.line_number();
    string.has_more = has_surplus(reader) && in.line_number() == last_line;
    while (in.line_number() > last_line) in.step_back();
    return string;
}

// A wrong length shows on the string's own line or in what follows it.
bool length_fits(const counted_string& string, bool is_last, text_stream& in) {
    if (string.has_more) return false;
    if (!is_last) {
        const counted_string next = next_string(in);
        return next.readable && !next.has_more;
    }
    free_reader rest(in);
    return !has_surplus(rest);
}

}  // namespace

std::vector<int> bound_bid_read(const std::string& file, int number) {
    if (!file_exists(file)) diag_print_error("Could not find the Boundary ID file: ", file);
    const auto unreadable = [&] { diag_print_error("Could not read Boundary ID File: ", file); };
    text_stream in(file);
    int nstrings = 0;
    if (read_free(in, nstrings) != read_status::ok) unreadable();
    if (number > nstrings)
        diag_print_error("Boundary ID number is larger than the number of ",
                         "  strings in the Boundary ID File: ", file);
    if (number < 1) unreadable();
    counted_string string;
    for (int n = 1; n <= number; ++n) {
        string = next_string(in);
        if (!string.readable) unreadable();
    }
    if (string.numbers.empty())
        diag_print_error("A boundary string has no cells: ", "  " + in.place(),
                         "  String " + std::to_string(number));
    const std::string place = in.place();
    if (!length_fits(string, number == nstrings, in))
        diag_print_warning("The counts in a Boundary ID file do not fit its numbers: ", "  " + place,
                           "  String " + std::to_string(number) + " takes the " +
                               std::to_string(string.numbers.size()) + " numbers that end there");
    return string.numbers;
}

std::vector<int> bound_zelb_cells_read(const std::string& file, const std::string& path) {
    zl_file data;
    zl_id status = 0;
    zelb_open_file(file, zelb_read_only, data, status);
    if (status < 0)
        diag_print_error("Could not open ZELB Boundary ID File: ", file, "  Check the input and rerun",
                         "  " + zlOpenFailureCause(file, status));
    const auto wrong_path = [&] {
        diag_print_error("Incorrect Boundary ID Path", "  File " + file, "  Path " + path,
                         "  Check the input and rerun");
    };
    zl_group group;
    int n = 0;
    zelb_open_group(data, path, group, status);
    if (status >= 0) zelb_get_property_number(group, "Cells", n, status);
    if (status < 0 || n < 1 || n > grid.ncells) wrong_path();
    std::vector<int> cells(n);
    zelb_read_int_property(group, "Cells", n, cells, status);
    if (status < 0) wrong_path();
    return cells;
}

std::vector<int> bound_nodestring_get(int number) {
    if (number < 1 || number > int(grid.nodestrings.size())) diag_print_error("Boundary ID does not exist");
    return grid.nodestrings[number - 1].nodes;
}

std::vector<int> bound_string_read(const bnd_string& boundary) {
    const std::string extension = lowercase(fileext(boundary.bid_file));
    if (extension == "h5") {
        if (boundary.bid_kind == node_string) diag_print_error("Only cellstrings allowed in *.h5 files");
        return bound_zelb_cells_read(boundary.bid_file, boundary.bid_path);
    }
    if (extension == "2dm") {
        if (boundary.bid_kind == cell_string) diag_print_error("Only nodestrings allowed in *.2dm files");
        return bound_nodestring_get(boundary.bid);
    }
    return bound_bid_read(boundary.bid_file, boundary.bid);
}

namespace {

message_lines with_string(const bnd_string& boundary, message_lines lines) {
    lines.push_back("  Boundary ID file: " + boundary.bid_file);
    lines.push_back("  Boundary ID:      " + boundary.bid_path);
    return lines;
}

[[noreturn]] void string_error(const bnd_string& boundary, const std::string& reason) {
    diag_print_error(with_string(boundary, {"Invalid boundary string", "  " + reason}));
}

bool is_outer_face(int k, int i) { return grid.cell2cell(k, i) > grid.ncells; }

// The boundary faces of a row of active cells. A cell inside the row has all its outer faces there. A cell at
// an end may also face out across the row, at a corner or a step of the coast: it takes only the sides on
// which its neighbour in the row faces out.
template <class Side>
std::vector<boundary_face> faces_along(const std::vector<int>& cells, Side side_of) {
    std::vector<boundary_face> found;
    const auto add_outer_faces = [&](int i) {
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (is_outer_face(k, i)) found.push_back({i, k});
    };
    const auto add_outer_face = [&](int i, int side) {
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (is_outer_face(k, i) && side_of(k, i) == side) return found.push_back({i, k});
    };
    const auto add_end = [&](int end, int inner) {
        for (int k = 1; k <= grid.ncface(inner); ++k)
            if (is_outer_face(k, inner)) add_outer_face(end, side_of(k, inner));
    };
    const std::size_t n = cells.size();
    if (n == 1) {
        add_outer_faces(cells[0]);
        return found;
    }
    add_end(cells[0], cells[1]);
    for (std::size_t j = 1; j + 1 < n; ++j) add_outer_faces(cells[j]);
    add_end(cells[n - 1], cells[n - 2]);
    return found;
}

// The outer face that joins two mesh nodes; cell 0 when there is none.
boundary_face face_between(int a, int b) {
    for (int j = 1; j <= grid.nncell(a); ++j) {
        const int i = grid.node2cell(j, a);
        if (i > grid.ncells) continue;
        for (int k = 1; k <= grid.ncface(i); ++k) {
            const int start = grid.cell2node(k, i);
            const int end = grid.cell2node(k < grid.ncface(i) ? k + 1 : 1, i);
            if (((start == a && end == b) || (start == b && end == a)) && is_outer_face(k, i)) return {i, k};
        }
    }
    return {0, 0};
}

std::vector<boundary_face> bound_nodes_to_faces(const bnd_string& boundary, const std::vector<int>& nodes) {
    if (grid.grid_type != grid_mesh) string_error(boundary, "A node string needs a grid with nodes");
    for (int node : nodes)
        if (node < 1 || node > grid.nnodes)
            string_error(boundary, "The mesh has no node " + std::to_string(node));
    std::vector<boundary_face> found;
    for (std::size_t j = 1; j < nodes.size(); ++j) {
        found.push_back(face_between(nodes[j - 1], nodes[j]));
        if (found.back().cell == 0)
            string_error(boundary, "No face on the edge of the mesh joins its nodes " +
                                       std::to_string(nodes[j - 1]) + " and " + std::to_string(nodes[j]));
    }
    return found;
}

// A face acts once, though a string all round begins and ends with it.
std::vector<boundary_face> without_repeats(const std::vector<boundary_face>& faces) {
    std::set<std::pair<int, int>> seen;
    std::vector<boundary_face> kept;
    for (const boundary_face& face : faces)
        if (seen.emplace(face.cell, face.face).second) kept.push_back(face);
    return kept;
}

// Nodes all round the mesh, without the first one again at their end, leave the face between these two
// closed.
void check_round_trip(const bnd_string& boundary, const std::vector<int>& nodes) {
    constexpr std::size_t shortest = 4;
    if (nodes.size() < shortest || nodes.front() == nodes.back()) return;
    if (face_between(nodes.back(), nodes.front()).cell != 0)
        warn_about(boundary,
                   {"A boundary all round the mesh leaves the face between its last and first node closed",
                    "  Let the string end with the node with which it begins"});
}

}  // namespace

std::vector<boundary_face> bound_cellstring_faces(const std::vector<int>& cells) {
    return faces_along(cells, [](int k, int i) { return int(grid.face_dir(k, i)); });
}

std::vector<boundary_face> bound_cellstring_faces_bynum(const std::vector<int>& cells) {
    return faces_along(cells, [](int k, int) { return k; });
}

void bound_cells_from_id(bnd_string& boundary) {
    std::vector<int> string = bound_string_read(boundary);
    std::vector<boundary_face> found;
    if (boundary.bid_kind == cell_string) {
        if (grid.grid_type == grid_mesh) string_error(boundary, "A mesh takes node strings only");
        grid_full2active_ids(string);
        found = bound_cellstring_faces(string);
    } else if (boundary.bid_kind == node_string) {
        found = bound_nodes_to_faces(boundary, string);
        check_round_trip(boundary, string);
    } else {
        diag_print_error("Invalid boundary string type");
    }
    if (found.empty()) string_error(boundary, "None of its cells lies on the edge of the grid");
    set_faces(boundary, without_repeats(found));
    boundary.nrepeated = int(found.size()) - boundary.ncells;
}

void warn_about(const bnd_string& boundary, message_lines lines) {
    lines = with_string(boundary, std::move(lines));
    lines.push_back("  " + boundary.card);
    diag_print_warning(lines);
}

}  // namespace kor
