// What the boundaries add to the equation of the pressure correction that the flow step has assembled: a
// level for dry cells.
#include "boundary/boundary.h"
#include "flow/flow_state.h"
#include "grid/grid_def.h"
#include "structures/structures.h"

namespace kor {

namespace {

// The corrected level of a dry cell is the mean of its wet neighbours, or, without any, that of all its
// active neighbours by distance.
void write_dry_cell(int i) {
    const int faces = grid.ncface(i);
    const auto is_active = [i](int k) { return grid.cell2cell(k, i) <= grid.ncells; };
    bool beside_water = false;
    for (int k = 1; k <= faces; ++k)
        if (is_active(k) && flow.iwet(grid.cell2cell(k, i)) == 1) beside_water = true;

    float sum = 0.0f, source = 0.0f;
    for (int k = 1; k <= faces; ++k) {
        const int n = grid.cell2cell(k, i);
        const float weight = beside_water ? float(flow.iwet(n)) : is_active(k) ? grid.dsxy(k, i) : 0.0f;
        flow.acoef(k, i) = weight;
        sum += weight;
        source += weight * (flow.p(n) - flow.p(i));
    }
    flow.su(i) = source;
    flow.sp(i) = sum > 0.0f ? 0.0f : -1.0f;  // a cell without neighbours keeps its level
}

}  // namespace

void bound_pp() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) == 0) write_dry_cell(i);
    struct_bound_pp();
}

}  // namespace kor
