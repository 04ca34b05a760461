// Which weight function and which deferred correction belong to an advection scheme.
#include "numerics/advection/advection.h"

#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// The scheme's function for the central correction; null for the schemes that have none.
nvd_function nvd_of(int adv_scheme) {
    switch (adv_scheme) {
        case adv_scheme_gamma:
            return nvd_gamma;
        case adv_scheme_cubista:
            return nvd_cubista;
        case adv_scheme_alvsmart:
            return nvd_alvsmart;
        case adv_scheme_hoab:
            return nvd_hoab;
        default:
            return nullptr;
    }
}

}  // namespace

bool grid_is_uniform() { return grid.nsimple_cells == grid.ncells; }

advection_function adv_weight_momentum(int adv_scheme) {
    return adv_scheme == adv_scheme_none ? adv_none : adv_weight_scalar(adv_scheme);
}

advection_function adv_weight_scalar(int adv_scheme) {
    switch (adv_scheme) {
        case adv_scheme_hybrid:
            return adv_hybrid;
        case adv_scheme_powerlaw:
            return adv_powerlaw;
        case adv_scheme_exponential:
            return adv_exponential;
        default:
            return adv_upwind;
    }
}

namespace {

void correct_velocities(int adv_scheme, const cell_array<float>& u, const cell_array<float>& v,
                        const cell_array<float>& dux, const cell_array<float>& duy,
                        const cell_array<float>& dvx, const cell_array<float>& dvy, cell_array<float>& su,
                        cell_array<float>& sv) {
    const bool uniform = grid_is_uniform();
    if (const nvd_function nvd = nvd_of(adv_scheme)) {
        if (uniform)
            defcorgammavec(nvd, u, v, su, sv);
        else
            defcorgammagradvec(nvd, u, v, dux, duy, dvx, dvy, su, sv);
    } else if (adv_scheme == adv_scheme_hlpa) {
        if (uniform)
            defcorhlpavec(u, v, su, sv);
        else
            defcorhlpagradvec(u, v, dux, duy, dvx, dvy, su, sv);
    } else if (adv_scheme != adv_scheme_none && !uniform) {
        defcorparagradvec(dux, duy, dvx, dvy, su, sv);
    }
}

}  // namespace

void defcor_vec(int adv_scheme, const cell_array<float>& u, const cell_array<float>& v,
                const cell_array<float>& dux, const cell_array<float>& duy, const cell_array<float>& dvx,
                const cell_array<float>& dvy, cell_array<float>& su, cell_array<float>& sv) {
    if (adv_scheme != adv_scheme_hoab)
        return correct_velocities(adv_scheme, u, v, dux, duy, dvx, dvy, su, sv);

    // The steepest scheme: its corrections jump from one iteration of the flow to the next, while their
    // running mean settles.
    static cell_array<float> now_u, now_v, mean_u, mean_v;
    const bool first = timing.flow_iter <= 1;
    if (first)
        for (auto* field : {&now_u, &now_v, &mean_u, &mean_v}) field->alloc(grid.ncells_total);
    now_u.fill(0.0f);
    now_v.fill(0.0f);
    correct_velocities(adv_scheme, u, v, dux, duy, dvx, dvy, now_u, now_v);
    const float share = first ? 1.0f : 1.0f / 3.0f;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        su(i) += mean_u(i) += share * (now_u(i) - mean_u(i));
        sv(i) += mean_v(i) += share * (now_v(i) - mean_v(i));
    }
}

void defcor_scal(int adv_scheme, const cell_array<float>& phi, const cell_array<float>& dphidx,
                 const cell_array<float>& dphidy, cell_array<float>& su) {
    const bool uniform = grid_is_uniform();
    if (const nvd_function nvd = nvd_of(adv_scheme)) {
        if (uniform)
            defcorgamma(nvd, phi, su);
        else
            defcorgammagrad(nvd, phi, dphidx, dphidy, su);
    } else if (adv_scheme == adv_scheme_hlpa) {
        if (uniform)
            defcorhlpa(phi, su);
        else
            defcorhlpagrad(phi, dphidx, dphidy, su);
    } else if (!uniform && timing.skewness_correction) {
        defcorparagrad(dphidx, dphidy, su);
    }
}

}  // namespace kor
