// From the string that a boundary names to the cells and faces on which it acts.
#pragma once

#include "base/messages.h"
#include "state/boundary_state.h"

namespace kor {

// Fills cells and faces: a cell stands there once for each of its faces on the boundary. Stops the
// run when the string cannot be read or does not lie on the edge of the grid.
void bound_cells_from_id(bnd_string& boundary);

// Its steps: a string as its file numbers the cells or nodes, and the faces along it.
std::vector<int> bound_string_read(const bnd_string& boundary);  // from the kind of file that it names
std::vector<int> bound_bid_read(const std::string& file, int number);
std::vector<int> bound_zelb_cells_read(const std::string& file, const std::string& path);
std::vector<int> bound_nodestring_get(int number);  // of the grid's own mesh

struct boundary_face {
    int cell, face;
    bool operator==(const boundary_face&) const = default;
};
std::vector<boundary_face> bound_cellstring_faces(const std::vector<int>& cells);  // of active cells
// The same where a face has the same number in every cell, as on Cartesian grids. No run calls it.
std::vector<boundary_face> bound_cellstring_faces_bynum(const std::vector<int>& cells);

// Makes these the cells and faces of a boundary, or of the walls.
template <class Record>
void set_faces(Record& boundary, const std::vector<boundary_face>& faces) {
    boundary.ncells = int(faces.size());
    boundary.cells.alloc(boundary.ncells);
    boundary.faces.alloc(boundary.ncells);
    for (int j = 1; j <= boundary.ncells; ++j) {
        boundary.cells(j) = faces[j - 1].cell;
        boundary.faces(j) = faces[j - 1].face;
    }
}

// A warning that ends by telling which boundary it means.
void warn_about(const bnd_string& boundary, message_lines lines);

}  // namespace kor
