// The equilibrium model: the water carries its capacity everywhere, and the bed takes what the load loses on
// its way and gives what it gains,
//     rho (1 - porosity) dzb/dt = -d(h C)/dt - div(h u C),   C = C*.
// Nothing is solved and nothing diffuses.
#include <algorithm>
#include <cmath>

#include "sediment/transport/sed_step.h"
#include "sediment/transport/site.h"
#include "sediment/transport/water_column.h"
#include "state/grid_def.h"
#include "structures/structures.h"

namespace kor {

namespace {

// Kept between steps, so that these allocate nothing.
cell_array<float> outflow;  // of water, through faces and culverts, m3/s
cell_array<float> supply;   // of sand of one class, kg/s

bool is_open(int face, int i) { return flow.iwet(i) != 0 && flow.iwet(grid.cell2cell(face, i)) != 0; }

void find_outflows() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        float sum = 0.0f;
        for (int face = 1, faces = grid.ncface(i); face <= faces; ++face)
            if (is_open(face, i)) sum += std::max(flow.flux(face, i), 0.0f);
        outflow(i) = sum;
    }
    for (const culvert_flow& culvert : struct_culvert_flows()) outflow(culvert.from) += culvert.discharge;
}

void find_supplies(int k) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        float sum = 0.0f;
        for (int face = 1, faces = grid.ncface(i); face <= faces; ++face)
            if (flow.flux(face, i) < 0.0f && is_open(face, i))
                sum -= flow.flux(face, i) * sed.Ctk(grid.cell2cell(face, i), k);
        supply(i) = sum;
    }
    for (const culvert_flow& culvert : struct_culvert_flows())
        supply(culvert.to) += culvert.discharge * sed.Ctk(culvert.from, k);
}

// Over a hard bottom the water carries no more than it brings along and can take from the bed. Returns the
// root of the mean square by which that moves the concentration.
float limit_over_hard_bottom(int k) {
    find_supplies(k);
    double squares = 0.0;
    for (const int i : sed.hardbottom_cells) {
        if (flow.iwet(i) == 0) continue;
        const float A = grid.areap(i), sand = supply(i) / A + stored_before(i, k) + erodible_rate(i, k);
        sed.Ctkstar(i, k) =
            std::clamp(sand / (outflow(i) / A + storage_factor(i, k)), 0.0f, sed.Ctkstar(i, k));
        const double change = sed.Ctkstar(i, k) - sed.Ctk(i, k);
        squares += change * change;
    }
    return float(std::sqrt(squares / grid.ncells));
}

}  // namespace

// alphat w (C - C*) is 0 here. But a sorted bed takes C* at its new fractions, and stays stable with a
// coefficient as large as the rate at which the load of a cell is replaced.
void exner_prepare() {
    if (outflow.extent() != grid.ncells) {
        outflow.alloc(grid.ncells);
        supply.alloc(grid.ncells);
    }
    find_outflows();
    float least_w = sed_fall_velocity(1);
    for (int k = 2; k <= sed.nsed; ++k) least_w = std::min(least_w, sed_fall_velocity(k));
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        sed.alphat(i) =
            flow.iwet(i) == 0 ? 0.0f : (outflow(i) / grid.areap(i) + flow.h(i) / timing.dt) / least_w;
}

float exner_set_class(int k) {
    set_equilibrium(k);
    const float residual = sed.nhardbottom > 0 ? limit_over_hard_bottom(k) : 0.0f;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) != 0) sed.Ctk(i, k) = sed.Ctkstar(i, k);
    copy_to_passive_ghosts(k);
    return residual;
}

void exner_divergence() {
    for (int k = 1; k <= sed.nsed; ++k) {
        find_supplies(k);
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i) {
            if (flow.iwet(i) == 0) continue;
            const float C = sed.Ctk(i, k), storage = storage_factor(i, k) * C - stored_before(i, k);
            sed.Sb(i, k) -= storage + (outflow(i) * C - supply(i)) / grid.areap(i);
        }
    }
}

}  // namespace kor
