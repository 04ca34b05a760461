// Stands in for the grid's cards and the Cartesian reader until they are built: a run goes on with an empty
// grid. Whoever builds one of these routines removes it here.
#include "grid/grid.h"

namespace kor {

bool grid_cards(text_stream&, const std::string&) { return false; }
void grid_print() {}
void read_grid_cart() {}

}  // namespace kor
