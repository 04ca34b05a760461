// Slope limiters: they scale a cell's gradient so that the field extrapolated with it makes no new extremes.
#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "base/array.h"

namespace kor {

enum slope_limiter {
    limiter_none = 0,
    limiter_minmod,
    limiter_van_leer,
    limiter_van_albada,
    limiter_muscl,
    limiter_bj,
    limiter_bjv,
    limiter_lcd,
    limiter_lcdv
};
inline constexpr std::array<std::string_view, 9> der_limiter_names = {
    "NONE", "MINMOD", "VAN_LEER", "VAN_ALBADA", "MUSCL", "BJ", "BJV", "LCD", "LCDV"};

using limiter_function = float (*)(float r);

// Functions of the ratio r of the forward to the backward slope, as factors of a centred slope
inline float lim_minmod(float r) {
    r = std::max(r, 0.0f);
    const float b = 2.0f / (1.0f + r);
    return std::min(r * b, b);
}
inline float lim_vanleer(float r) {
    r = std::max(r, 0.0f);
    return 4.0f * r / ((1.0f + r) * (1.0f + r));
}
inline float lim_vanalbada(float r) {
    r = std::max(r, 0.0f);
    return 2.0f * r / (r * r + 1.0f);
}
inline float lim_muscl(float r) {
    r = std::max(r, 0.0f);
    const float b = 4.0f / (1.0f + r);
    return std::min(r * b, std::min(b, 1.0f));
}
// Functions of the ratio r of the allowed to the extrapolated difference
inline float lim_bj(float r) { return std::max(0.0f, std::min(1.0f, r)); }
inline float lim_venkat(float r) { return std::max(0.0f, ((2.0f + r) * r + 0.001f) / (r * r + 2.001f + r)); }

// The spacing behind over that ahead of a cell, west to east and south to north, for the first family of
// limiters; der_init makes them when a limiter is chosen, but not on a mesh.
extern cell_array<float> dxratio, dyratio;

// By the ratio of the slopes on both sides, along each grid direction; mesh cells are left alone.
void limitslope(limiter_function psi, const cell_array<float>& phi, cell_array<float>& dphidx,
                cell_array<float>& dphidy);
void limitslopevec(limiter_function psi, const cell_array<float>& u, const cell_array<float>& v,
                   cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
                   cell_array<float>& dvy);
// The extrapolation to each face stays within the range of the cell and its neighbours.
void bjlim(limiter_function psi, const cell_array<float>& phi, cell_array<float>& dphidx,
           cell_array<float>& dphidy);
void bjlimvec(limiter_function psi, const cell_array<float>& u, const cell_array<float>& v,
              cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx, cell_array<float>& dvy);
// The extrapolation to each face stays between the values of the two cells that share it.
void lcdlim(limiter_function psi, const cell_array<float>& phi, cell_array<float>& dphidx,
            cell_array<float>& dphidy);
// No run calls it.
void lcdlimvec(limiter_function psi, const cell_array<float>& u, const cell_array<float>& v,
               cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
               cell_array<float>& dvy);

// For what the water carries: the values that the gradient gives at the faces stay between low and high.
// Beside sharp fronts a cell would otherwise give more than it holds.
void keep_in_range(const cell_array<float>& phi, float low, float high, cell_array<float>& dphidx,
                   cell_array<float>& dphidy);

// The limiter of the index in der_limiter_names. Vectors are not limited with LCD and LCDV.
void der_limit(const cell_array<float>& phi, int limiter, cell_array<float>& dphidx,
               cell_array<float>& dphidy);
void der_limit_vec(const cell_array<float>& u, const cell_array<float>& v, int limiter,
                   cell_array<float>& dux, cell_array<float>& duy, cell_array<float>& dvx,
                   cell_array<float>& dvy);

}  // namespace kor
