// The bed takes the change of the step. Depths and the levels of wet cells stay as they are: the next flow
// step takes up the new bed.
#include <algorithm>
#include <cmath>

#include "base/messages.h"
#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "sediment/bed/bed.h"
#include "sediment/transport/sed_step.h"
#include "state/flow_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

void report_large_changes() {
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!(std::abs(sed.dzb(i)) > 0.5f * flow.h(i)) || flow.iwet(i) == 0) continue;
        diag_print_warning("Large bed change");
        sed_dump_cell(i, 1);
    }
}

// The slopes read the dummy cells, which must not stay behind at the bed of the start.
void renew_slopes() {
    bound_copy_ghost(grid.zb);
    for_each_face(bnd.wall_bnd, [](int, int i, int, int g) { grid.zb(g) = grid.zb(i); });
    der_grad_eval(der_stencil_all, 0, grid.zb, grid.dzbx, grid.dzby);
    interp_scal_cell2face(grid.zb, face_linear, grid.zbk, grid.dzbx, grid.dzby);
}

}  // namespace

// Under 10 m of water a 4-byte elevation cannot change by less than a micrometre, which is more than a short
// step brings in most places. What the rounding leaves over waits for the next change.
void raise_bed(int i, float dz) {
    const float lowest = std::min(sed.hardbottom_elev(i), grid.zb(i));
    const double exact = std::max(double(grid.zb(i)) + sed.zb_remainder(i) + dz, double(lowest));
    grid.zb(i) = float(exact);
    sed.zb_remainder(i) = float(exact - grid.zb(i));
}

void sed_bed_update() {
    report_large_changes();
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) raise_bed(i, sed.dzb(i));
    if (sed.use_avalanching) sed_avalanche();
    renew_slopes();
}

}  // namespace kor
