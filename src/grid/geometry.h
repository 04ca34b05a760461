// What the geometry of all grid kinds shares.
#pragma once

#include <string_view>

namespace kor {

// These two stop the run otherwise.
void require_active_cells();
void require_metres();  // as the grid's projection declares them
void alloc_geometry();  // all face and cell arrays of the geometry, zero
void cell_area_range();
// Each face belongs to the lower-numbered of its two cells, so that a loop over own faces meets it once.
void find_own_faces();
// Lengths and distances times the normal, from ds, dn, fnx and fny.
void face_factors(int k, int i);

// Stops the run: the geometry of a cell, or of one of its faces, makes no sense.
[[noreturn]] void geometry_error(std::string_view what, int i, int k = 0);

}  // namespace kor
