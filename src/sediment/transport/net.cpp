// The non-equilibrium model (Wu 2004, 2007): the total load of each class follows
//     d(h C / beta)/dt + div(h u C) = div(h K grad C) + alphat w (C* - C),
// in which only the suspended share diffuses. Within a step only C* and what is deferred change, so the
// matrix of a class is assembled once.
#include <algorithm>
#include <vector>

#include "base/run_state.h"
#include "flow/flow.h"
#include "numerics/advection/scalar_transport.h"
#include "numerics/gradients/derivatives.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/water_column.h"
#include "solvers/solver_def.h"
#include "structures/structures.h"

namespace kor {

namespace {

struct class_equation {
    face_array<float> acoef;
    cell_array<float> sp;
    cell_array<float> stored;  // the source from the previous time levels, kg/s
};

// Kept between steps, so that these allocate nothing.
std::vector<class_equation> equations;
cell_array<float> C, dCx, dCy;  // of the class at hand, in the form that solver and gradients take

void make_room() {
    const int n = grid.ncells_total;
    if (int(equations.size()) == sed.nsed && C.extent() == n &&
        equations[0].acoef.size() == flow.acoef.size())
        return;
    equations.assign(std::size_t(sed.nsed), {flow.acoef, cell_array<float>(n), cell_array<float>(n)});
    for (cell_array<float>* field : {&C, &dCx, &dCy}) field->alloc(n);
}

// While this lives, the matrix of a class is the flow's equation at hand.
class lent_matrix {
  public:
    explicit lent_matrix(class_equation& equation) : equation_(equation) { exchange(); }
    ~lent_matrix() { exchange(); }
    lent_matrix(const lent_matrix&) = delete;
    lent_matrix& operator=(const lent_matrix&) = delete;

  private:
    void exchange() {
        flow.acoef.swap(equation_.acoef);
        flow.sp.swap(equation_.sp);
    }
    class_equation& equation_;
};

void load(const array2<float>& classes, int k, cell_array<float>& field) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells_total; ++i) field(i) = classes(i, k);
}

void store(const cell_array<float>& field, array2<float>& classes, int k) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) classes(i, k) = field(i);
}

// With the bed, over the concentration, m3/s
float exchange_rate(int i, int k) { return grid.areap(i) * sed.alphat(i) * sed.wsfall(k); }

// The outflow in sp keeps the mass even where the flow's continuity is not exact.
void assemble(int k) {
    class_equation& equation = equations[k - 1];
    const lent_matrix lent(equation);
    const float inverse_schmidt = 1.0f / sed.schmidt_number, const_mixing = sed.const_mix_coef;
    const auto diffusivity = [=](int face, int i, int n) {
        return 0.5f * (sed.rsk(i, k) + sed.rsk(n, k)) *
               (flow.viskt(face, i) * inverse_schmidt + const_mixing);
    };
    assemble_scalar_transport(diffusivity, [&](int i, float outflow) {
        const bool wet = flow.iwet(i) != 0;  // a dry cell keeps the value that it has been given
        equation.stored(i) = wet ? grid.areap(i) * stored_before(i, k) : sed.Ctk(i, k);
        flow.sp(i) = wet ? -grid.areap(i) * storage_factor(i, k) - exchange_rate(i, k) - outflow : -1.0f;
    });
    for (const culvert_flow& culvert : struct_culvert_flows()) flow.sp(culvert.from) -= culvert.discharge;
}

// All sources but the bed
void set_sources(int k) {
    const cell_array<float>& stored = equations[k - 1].stored;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) flow.su(i) = stored(i);
    for (const culvert_flow& culvert : struct_culvert_flows())
        flow.su(culvert.to) += culvert.discharge * C(culvert.from);
    defcor_scal(timing.adv_scheme, C, dCx, dCy, flow.su);
}

void add_erosion(int k) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) flow.su(i) += exchange_rate(i, k) * sed.Ctkstar(i, k);
}

void load_gradient(int k) {
    load(sed.dCtkx, k, dCx);
    load(sed.dCtky, k, dCy);
}

// From the gradient that has been loaded, with which some methods correct the new one
void renew_gradient(int k) {
    load(sed.Ctk, k, C);
    der_grad_eval(der_stencil_wet, der.der_limiter, C, dCx, dCy);
    store(dCx, sed.dCtkx, k);
    store(dCy, sed.dCtky, k);
}

}  // namespace

void net_assemble() {
    make_room();
    if (sed.nhardbottom > 0) solver.relax[eq_sediment] = 1.0f;
    for (int k = 1; k <= sed.nsed; ++k) assemble(k);
}

float net_solve_class(int k) {
    const lent_matrix lent(equations[k - 1]);
    const bool needs_gradient = !grid_is_uniform();
    load(sed.Ctk, k, C);
    if (needs_gradient) load_gradient(k);
    set_equilibrium(k);
    set_sources(k);
    add_erosion(k);
    if (run.debug_mode) check_transport_coefs(eq_sediment);
    solve(flow.acoef, flow.su, flow.sp, sed.conc_res, C, eq_sediment);
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) != 0) sed.Ctk(i, k) = std::max(C(i), 0.0f);  // what is no number stays so
    copy_to_passive_ghosts(k);
    if (needs_gradient) renew_gradient(k);
    return solver.resid[eq_sediment];
}

void net_gradients() {
    if (!grid_is_uniform()) return;
    for (int k = 1; k <= sed.nsed; ++k) {
        load_gradient(k);
        renew_gradient(k);
    }
}

}  // namespace kor
