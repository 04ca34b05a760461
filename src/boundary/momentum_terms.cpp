// What the boundaries add to the momentum equations that the flow step has assembled: the friction of walls,
// and still water in dry cells.
#include <algorithm>
#include <cmath>

#include "boundary/boundary.h"
#include "flow/flow_state.h"
#include "flow/fric_state.h"
#include "grid/grid_def.h"
#include "structures/structures.h"

namespace kor {

namespace {

// Retards the velocity along each face of cell i towards a dry cell, by the log law at the distance of the
// cell's centre.
void add_wall_friction(int i) {
    const float z0 = std::max(fric.wall_fric_factor * fric.zrough(i), 1e-6f);
    for (int k = 1; k <= grid.ncface(i); ++k) {
        if (flow.iwet(grid.cell2cell(k, i)) != 0) continue;
        const float fnx = grid.fnx(k, i), fny = grid.fny(k, i), rx = grid.rx(k, i), ry = grid.ry(k, i);
        const float area = grid.ds(k, i) * flow.hk(k, i), u = flow.u(i), v = flow.v(i);
        const auto friction = [&](float distance, float speed) {
            return distance > z0 ? fric_cd_loglaw(distance, z0) * speed * area : 0.0f;
        };
        if (std::abs(fny) > 0.999f) {
            flow.spu(i) -= friction(std::abs(ry), std::abs(u));
        } else if (std::abs(fnx) > 0.999f) {
            flow.spv(i) -= friction(std::abs(rx), std::abs(v));
        } else {
            const float along = std::abs(fnx * v - fny * u);
            const float both = friction(std::hypot(rx, ry), along);
            flow.spu(i) -= both;
            flow.spv(i) -= both;
        }
    }
}

// Gives wet cells a sink for each component, and dry ones the equation u = v = 0.
void finish_momentum_equations() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) == 1) {
            flow.spu(i) = flow.spv(i) = flow.sp(i);
            if (fric.wall_friction) add_wall_friction(i);
        } else {
            flow.u(i) = flow.v(i) = 0.0f;
            flow.su(i) = flow.sv(i) = 0.0f;
            flow.sp(i) = flow.spu(i) = flow.spv(i) = -1.0f;
        }
    }
}

}  // namespace

void bound_uv() {
    finish_momentum_equations();
    struct_bound_uv();
}

}  // namespace kor
