// Puts the grid record back to its defaults.
#include <utility>

#include "grid/grid.h"

namespace kor {

void grid_default() {
    grid_def fresh;
    // The names chosen together with the card file stay.
    fresh.grid_file = std::move(grid.grid_file);
    fresh.tel_file = std::move(grid.tel_file);
    grid = std::move(fresh);
}

const std::string& grid_input_file() {
    return grid.grid_type == grid_telescoping ? grid.tel_file : grid.grid_file;
}

}  // namespace kor
