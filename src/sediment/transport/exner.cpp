// The equilibrium model: the water carries its capacity everywhere, and the bed takes what the load loses on
// its way and gives what it gains,
//     rho (1 - porosity) dzb/dt = -d(h C)/dt - div(h u C),   C = C*.
// Nothing is solved and nothing diffuses.
#include <algorithm>
#include <cmath>

#include "numerics/advection/advection.h"
#include "sediment/transport/class_field.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/thin_cover.h"
#include "solvers/shared_loops.h"

namespace kor {

namespace {

// The bed of gates and weirs is fixed, so their water passes on what it has and gets. Returns the largest
// change.
float pass_over_fixed_bed(const class_equation& equation) {
    float largest = 0.0f;
    for (int i = 1; i <= grid.ncells; ++i) {
        if (!sed.fixed_bed(i) || flow.iwet(i) == 0) continue;
        float& C = sed.Ctk(i, equation.k);
        const float passed = std::max(equation.supply(i) / equation.turnover(i), 0.0f);
        largest = std::max(largest, std::abs(passed - C));
        C = passed;
    }
    return largest;
}

// On a mesh the gradient of a cell without all its neighbours is wrong: its own C stands in for theirs, also
// on a face that lies aside of the centre.
bool has_true_gradient(int i) {
    for (int k = 1; k <= grid.ncface(i); ++k) {
        const int n = grid.cell2cell(k, i);
        if (n > grid.ncells || flow.iwet(n) == 0) return false;
    }
    return true;
}

class_field field;  // kept, so that a step allocates nothing

// Where a face does not lie straight ahead of its centre, a cell gives it the C to which the gradient leads.
// With the C of the centre, both of two small cells beside a large one would get the same, and one would
// erode and the other fill for good.
void set_sources(const class_equation& equation) {
    equation.set_sources();
    if (grid_is_uniform()) return;
    field.load_gradient(equation.k);
    for_rows(grid.ncells_mesh, [](int i) {
        if (!has_true_gradient(i)) field.dCx(i) = field.dCy(i) = 0.0f;
    });
    defcor_scal(adv_scheme_upwind, field.C, field.dCx, field.dCy, flow.su);
}

// Each evaluation corrects with the gradient that the one before has left: in a run's first step none. A step
// may have only one iteration.
void find_gradient(int k) {
    const int first_passes = sed.steps_made == 0 ? 20 : 5;
    for (int pass = sed.sed_iter == 1 ? first_passes : 1; pass > 0; --pass) field.renew_gradient(k);
}

}  // namespace

float exner_set_class(int k) {
    set_equilibrium(k);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) != 0 && !has_thin_cover(i) && !sed.fixed_bed(i)) sed.Ctk(i, k) = sed.Ctkstar(i, k);
    if (!grid_is_uniform()) find_gradient(k);
    const class_equation equation(k);
    set_sources(equation);
    const float residual = std::max(limit_by_cover(equation), pass_over_fixed_bed(equation));
    copy_to_passive_ghosts(k);
    return residual;
}

void exner_divergence() {
    for (int k = 1; k <= sed.nsed; ++k) {
        const class_equation equation(k);
        set_sources(equation);
#pragma omp parallel for schedule(static)
        for (int i = 1; i <= grid.ncells; ++i)
            if (flow.iwet(i) != 0)
                sed.Sb(i, k) += (equation.supply(i) - equation.turnover(i) * sed.Ctk(i, k)) / grid.areap(i);
    }
}

}  // namespace kor
