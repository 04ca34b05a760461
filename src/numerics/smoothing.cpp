// The neighbour mean over the wet cells of the flow grid.
#include "numerics/smoothing.h"

#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

void smooth_flowgrid_scal(cell_array<float>& field, int passes) {
    if (passes <= 0) return;
    const int ncells = grid.ncells;
    const auto& iwet = flow.iwet;
    // Kept from call to call, since gridded winds are smoothed within the time loop.
    static cell_array<float> smoothed;
    if (smoothed.extent() != ncells) smoothed.alloc(ncells);

    for (int pass = 1; pass <= passes; ++pass) {
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= ncells; ++i) {
            float sum = field(i);
            int count = 1;
            for (int k = 1; iwet(i) == 1 && k <= grid.ncface(i); ++k) {
                const int neighbour = grid.cell2cell(k, i);
                if (neighbour > ncells || iwet(neighbour) != 1) continue;
                sum += field(neighbour);
                ++count;
            }
            smoothed(i) = sum / float(count);
        }
        std::copy(smoothed.begin(), smoothed.end(), field.begin());
    }
}

void smooth_flowgrid_vec(cell_array<float>& u, cell_array<float>& v, int passes) {
    smooth_flowgrid_scal(u, passes);
    smooth_flowgrid_scal(v, passes);
}

}  // namespace kor
