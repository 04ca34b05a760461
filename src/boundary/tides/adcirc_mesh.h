// Triangle meshes in ADCIRC-format grid files: those of tidal databases and of parent simulations.
#pragma once

#include <string>

#include "base/array.h"

namespace kor {

struct adcirc_mesh {
    array1<float> x, y, z;  // (n) position in the file's own coordinates, and the node's value
    array2<int> elem;       // (1..3, element) its corners
};

adcirc_mesh adcirc_read_grid(const std::string& file);
// No run calls it.
void adcirc_write_grid(const std::string& file, const std::string& title, const adcirc_mesh& mesh);

// The elements with a corner in a rectangle, edges included, and all their corners.
struct adcirc_submesh : adcirc_mesh {
    array1<int> node;  // (n) its number in the whole mesh, ascending
};
adcirc_submesh adcirc_subgrid(const adcirc_mesh& mesh, float xmin, float xmax, float ymin, float ymax);

}  // namespace kor
