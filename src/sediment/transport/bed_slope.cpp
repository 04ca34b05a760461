// The diffusion of the bed (Watanabe 1987): grains that the current moves along the bed also roll downhill,
// in proportion to the bed load and the slope.
#include "sediment/transport/sed_step.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// What rolls into wet cell i from its higher neighbours, less what rolls out of it, kg/m2/s
float slope_deposition(int i, int k) {
    const auto& zb = grid.zb;
    float gain = 0.0f;
    for (int face = 1, faces = grid.ncface(i); face <= faces; ++face) {
        const int n = grid.cell2cell(face, i);
        if (n > grid.ncells || flow.iwet(n) == 0 || sed.fixed_bed(n)) continue;
        const int higher = zb(n) > zb(i) ? n : i;
        if (zb(higher) > sed.hardbottom_elev(higher))
            gain += sed.sed_slope_work(higher, k) * (zb(n) - zb(i)) * grid.dsxy(face, i);
    }
    return sed.bedslope_coef * gain / grid.areap(i);
}

}  // namespace

void sed_slope_diffusion() {
    const bool diffuses = sed.bedslope_diffusion;
#pragma omp parallel
    for (int k = 1; k <= sed.nsed; ++k) {
        if (diffuses) {
#pragma omp for schedule(static)
            for (int i = 1; i <= grid.ncells; ++i)
                sed.sed_slope_work(i, k) = flow.h(i) * flow.uv(i) * (1.0f - sed.rsk(i, k)) * sed.Ctk(i, k);
        }
#pragma omp for schedule(static) nowait
        for (int i = 1; i <= grid.ncells; ++i)
            sed.Sb(i, k) = diffuses && flow.iwet(i) != 0 && !sed.fixed_bed(i) ? slope_deposition(i, k) : 0.0f;
    }
}

}  // namespace kor
