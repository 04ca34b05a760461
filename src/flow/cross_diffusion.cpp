// The part of the horizontal eddy stress that couples the two velocity components. The time step does without
// it; a momentum assembly that wants it calls this once su and sv are set.
#include "flow/flow.h"
#include "numerics/gradients/derivatives.h"
#include "state/grid_def.h"

namespace kor {

void flow_crossdiff() {
    static cell_array<float> ux, vx, uy, vy;  // depth-integrated viscosity times the velocity gradients
    for (cell_array<float>* stress : {&ux, &vx, &uy, &vy})
        if (stress->extent() != grid.ncells_total) stress->alloc(grid.ncells_total);

#pragma omp parallel
    {
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            const float viscosity = flow.vis(i) * flow.h(i);
            ux(i) = viscosity * flow.dux(i);
            vx(i) = viscosity * flow.dvx(i);
            uy(i) = viscosity * flow.duy(i);
            vy(i) = viscosity * flow.dvy(i);
            for (int k = 1; k <= grid.ncface(i); ++k) {
                const int n = grid.cell2cell(k, i);
                if (n <= grid.ncells) continue;
                for (cell_array<float>* stress : {&ux, &vx, &uy, &vy}) (*stress)(n) = (*stress)(i);
            }
        }
#pragma omp for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            const der_stencil& s = der_stencil_wet;
            flow.su(i) += grid.areap(i) * (der_dx_cell(s, i, ux) + der_dy_cell(s, i, vx));
            flow.sv(i) += grid.areap(i) * (der_dx_cell(s, i, uy) + der_dy_cell(s, i, vy));
        }
    }
}

}  // namespace kor
