// The equilibrium model: the water carries its capacity everywhere, and the bed takes what the load loses on
// its way and gives what it gains,
//     rho (1 - porosity) dzb/dt = -d(h C)/dt - div(h u C),   C = C*.
// Nothing is solved and nothing diffuses.
#include <algorithm>

#include "sediment/transport/sed_step.h"
#include "sediment/transport/site.h"
#include "sediment/transport/thin_cover.h"

namespace kor {

// alphat w (C - C*) is 0 here. But a sorted bed takes C* at its new fractions, and stays stable with a
// coefficient as large as the rate at which the load of a cell is replaced.
void exner_adaptation() {
    float least_w = sed_fall_velocity(1);
    for (int k = 2; k <= sed.nsed; ++k) least_w = std::min(least_w, sed_fall_velocity(k));
    const class_equation equation(1);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        sed.alphat(i) = flow.iwet(i) == 0 ? 0.0f : equation.turnover(i) / (grid.areap(i) * least_w);
}

float exner_set_class(int k) {
    set_equilibrium(k);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) != 0 && !has_thin_cover(i)) sed.Ctk(i, k) = sed.Ctkstar(i, k);
    const class_equation equation(k);
    equation.set_sources();
    const float residual = limit_by_cover(equation);
    copy_to_passive_ghosts(k);
    return residual;
}

void exner_divergence() {
    for (int k = 1; k <= sed.nsed; ++k) {
        const class_equation equation(k);
        equation.set_sources();
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i)
            if (flow.iwet(i) != 0)
                sed.Sb(i, k) += (equation.supply(i) - equation.turnover(i) * sed.Ctk(i, k)) / grid.areap(i);
    }
}

}  // namespace kor
