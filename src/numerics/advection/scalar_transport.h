// The one transport equation of what the water carries, sediment and salt alike:
//     d(h phi)/dt + div(h u phi) = div(h K grad phi) + sources.
// Advection and diffusion are assembled here; the time term and the sources are the caller's.
#pragma once

#include "numerics/advection/advection.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

// Fills flow.acoef with the weight function of the run's advection scheme. A face next to a dry cell is
// closed; one on the boundary carries advection alone.
//
// diffusivity(k, i, n) gives K, m2/s, on face k between the wet active cells i and n. finish_cell(i, outflow)
// follows the faces of each active cell, wet or dry, and sets its su and sp; outflow is the sum of the cell's
// outward fluxes through the faces that let anything pass, m3/s. Threads share the cells.
template <class Diffusivity, class FinishCell>
void assemble_scalar_transport(Diffusivity diffusivity, FinishCell finish_cell) {
    with_advection_function(adv_weight_scalar(timing.adv_scheme), [&](auto A) {
        const int ncells = grid.ncells;
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= ncells; ++i) {
            float outflow = 0.0f;
            for (int k = 1, faces = grid.ncface(i); k <= faces; ++k) {
                const int n = grid.cell2cell(k, i);
                if (flow.iwet(i) == 0 || flow.iwet(n) == 0) {
                    flow.acoef(k, i) = 0.0f;
                    continue;
                }
                const float D = n > ncells ? 0.0f : diffusivity(k, i, n) * flow.hk(k, i) * grid.dsxy(k, i);
                flow.acoef(k, i) = A(D, flow.flux(k, i));
                outflow += flow.flux(k, i);
            }
            finish_cell(i, outflow);
        }
    });
}

}  // namespace kor
