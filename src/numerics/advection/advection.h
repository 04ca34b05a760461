// Advection schemes: the weight functions of the implicit coefficients, and the deferred corrections that add
// the difference between a scheme's face flux and the implicit one to the sources.
//
// One equation goes: choose the weight function, assemble acoef(k, i) = A(D, flux(k, i)) and the sources,
// then call defcor_scal or defcor_vec. They know which correction belongs to the scheme and the grid.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "base/array.h"
#include "numerics/known_function.h"
#include "state/flow_state.h"

namespace kor {

inline constexpr std::array<std::string_view, 19> adv_scheme_names = {
    "NONE",    "UPWIND",   "HYBRID", "POWERLAW",   "EXPONENTIAL", "HLPA",  "GAMMA",
    "CUBISTA", "ALVSMART", "HOAB",   "MINMOD",     "MUSCL",       "CHARM", "HCUS",
    "HQUICK",  "OSPRE",    "KOREN",  "VAN_ALBADA", "SMART"};

// Weight functions: the neighbour coefficient of a face from its diffusive conductance D >= 0 and its flux F,
// positive out of the cell.
using advection_function = float (*)(float D, float F);

inline float adv_none(float, float) { return 0.0f; }
inline float adv_upwind(float D, float F) { return D + std::max(0.0f, -F); }
inline float adv_hybrid(float D, float F) {
    return std::max(0.0f, -F) + D * std::max(0.0f, 1.0f - 0.5f * std::abs(F) / std::max(D, 1e-6f));
}
inline float adv_powerlaw(float D, float F) {
    const float P = std::abs(F) / std::max({D, std::abs(F), 1e-6f});
    return D * (1.0f - P * P * P * P * P) + std::max(0.0f, -F);
}
inline float adv_exponential(float D, float F) {
    const float P = std::abs(F) / std::max({D, std::abs(F), 1e-6f});
    // P / (e^P - 1) by its series, which has all digits up to P = 1; the quotient loses them in slow water.
    const float P2 = P * P;
    const float diffusion =
        1.0f - 0.5f * P + P2 * (1.0f / 12 - P2 * (1.0f / 720 - P2 * (1.0f / 30240 - P2 * (1.0f / 1209600))));
    return std::max(0.0f, -F) + D * diffusion;
}

// The weight function of a scheme: without advection terms the momentum equations couple no cells, while
// transported quantities still move upwind.
advection_function adv_weight_momentum(int adv_scheme);
advection_function adv_weight_scalar(int adv_scheme);

// Calls body(A) with the weight function; the loops in body are compiled for each of the functions above.
template <class Body>
void with_advection_function(advection_function A, Body&& body) {
    with_known_function<adv_none, adv_upwind, adv_hybrid, adv_powerlaw, adv_exponential>(A, body);
}

// Deferred corrections by scheme and grid, taken from the sources as they stand. They read grid, flow.iwet,
// flow.flux and, on grids that are not uniform, flow.acoef and the gradients. For HOAB defcor_vec also keeps
// a mean over the outer iterations of a step, so it is called once in each.
void defcor_vec(int adv_scheme, const cell_array<float>& u, const cell_array<float>& v,
                const cell_array<float>& dux, const cell_array<float>& duy, const cell_array<float>& dvx,
                const cell_array<float>& dvy, cell_array<float>& su, cell_array<float>& sv);
void defcor_scal(int adv_scheme, const cell_array<float>& phi, const cell_array<float>& dphidx,
                 const cell_array<float>& dphidy, cell_array<float>& su);
// Whether every active cell is a simple one: only then may the corrections go without gradients.
bool grid_is_uniform();

// Weight of the central correction from the normalised upwind value x
using nvd_function = float (*)(float x);

inline float nvd_gamma(float x) {
    if (!(x > 0.0f && x <= 1.0f)) return 0.0f;
    return x <= 0.5f ? 2.0f * x : 1.0f;
}
inline float nvd_cubista(float x) {
    if (!(x > 0.0f && x <= 1.0f)) return 0.0f;
    if (x <= 0.375f) return 1.5f * x / (1.0f - x);
    return x <= 0.75f ? (3.0f - 2.0f * x) / (4.0f - 4.0f * x) : 1.5f;
}
inline float nvd_alvsmart(float x) {
    if (!(x > 0.0f && x <= 1.0f)) return 0.0f;
    if (x <= 0.25f) return 2.5f * x / (1.0f - x);
    return x <= 0.75f ? (3.0f - 2.0f * x) / (4.0f - 4.0f * x) : 1.5f;
}
inline float nvd_hoab(float x) {
    if (!(x > 0.0f && x <= 1.0f)) return 0.0f;
    if (x <= 0.1667f) return 5.0f * x / (1.0f - x);
    if (x <= 0.5f) return 1.0f;
    return x <= 0.75f ? 0.5f / (1.0f - x) : 2.0f;
}

// The corrections themselves. hlpa and gamma: the high-order schemes (gamma: with any NVD function); para:
// only the offset of the cell centres along their common face; grad: for grids that are not uniform; vec:
// both velocity components at once.
void defcorhlpa(const cell_array<float>& phi, cell_array<float>& su);
void defcorgamma(nvd_function nvd, const cell_array<float>& phi, cell_array<float>& su);
void defcorhlpavec(const cell_array<float>& u, const cell_array<float>& v, cell_array<float>& su,
                   cell_array<float>& sv);
void defcorgammavec(nvd_function nvd, const cell_array<float>& u, const cell_array<float>& v,
                    cell_array<float>& su, cell_array<float>& sv);

void defcorparagrad(const cell_array<float>& dphidx, const cell_array<float>& dphidy, cell_array<float>& su);
void defcorpara(const cell_array<float>& phi, cell_array<float>& su);  // No run calls it.
void defcorhlpagrad(const cell_array<float>& phi, const cell_array<float>& dphidx,
                    const cell_array<float>& dphidy, cell_array<float>& su);
void defcorgammagrad(nvd_function nvd, const cell_array<float>& phi, const cell_array<float>& dphidx,
                     const cell_array<float>& dphidy, cell_array<float>& su);
void defcorparagradvec(const cell_array<float>& dux, const cell_array<float>& duy,
                       const cell_array<float>& dvx, const cell_array<float>& dvy, cell_array<float>& su,
                       cell_array<float>& sv);
void defcorhlpagradvec(const cell_array<float>& u, const cell_array<float>& v, const cell_array<float>& dux,
                       const cell_array<float>& duy, const cell_array<float>& dvx,
                       const cell_array<float>& dvy, cell_array<float>& su, cell_array<float>& sv);
void defcorgammagradvec(nvd_function nvd, const cell_array<float>& u, const cell_array<float>& v,
                        const cell_array<float>& dux, const cell_array<float>& duy,
                        const cell_array<float>& dvx, const cell_array<float>& dvy, cell_array<float>& su,
                        cell_array<float>& sv);
inline constexpr auto& defcorgammagradvecold = defcorgammagradvec;  // a second name for it

}  // namespace kor
