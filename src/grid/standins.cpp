// Stands in for the grid's cards and readers until they are built: a run goes on with an empty grid.
// Whoever builds one of these routines removes it here.
#include "grid/grid.h"

namespace kor {

void grid_default() { grid = grid_def{}; }
bool grid_cards(text_stream&, const std::string&) { return false; }
void grid_print() {}

void read_grid_cart() {}
void read_grid_tel() {}
void read_grid_2dm() {}
void grid_metrics() {}
void grid_geometry() {}

}  // namespace kor
