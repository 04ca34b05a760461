// The transfer of fields between the flow grid and the wave grid, with the sources and weights found at
// set-up.
#include <algorithm>
#include <array>

#include "numerics/interpolation/interpolation.h"

namespace kor {
namespace {

// What an extrapolated target becomes when its source may contribute.
float extrapolated(int extrap_mode, float weight, float value, float old_value) {
    switch (extrap_mode) {
        case 1:
            return weight * value;
        case 2:  // No run calls for this one.
            return (1.0f - weight) * old_value + weight * value;
        case 3:
            return value;
        default:
            return old_value;
    }
}

// One or two components with the same weights.
template <std::size_t Components>
void flow2wave(const std::array<const cell_array<float>*, Components>& phi, const cell_array<int>& wet,
               const array3<int>& idx, const array3<float>& wts,
               const std::array<array2<float>*, Components>& out, float fill_value, int extrap_mode) {
#pragma omp parallel for schedule(static)
    for (int j = 1; j <= idx.extent(3); ++j) {
        for (int i = 1; i <= idx.extent(2); ++i) {
            const int n = idx(0, i, j);
            if (n < 0 || (n == 0 && extrap_mode <= 0)) continue;
            if (n == 0) {
                const int c = idx(1, i, j);
                for (std::size_t d = 0; d < Components; ++d) {
                    float& value = (*out[d])(i, j);
                    value = wet(c) == 1 ? extrapolated(extrap_mode, wts(1, i, j), (*phi[d])(c), value)
                                        : fill_value;
                }
                continue;
            }
            float sum[Components] = {}, total = 0.0f;
            for (int k = 1; k <= n; ++k) {
                const int c = idx(k, i, j);
                if (wet(c) != 1) continue;
                total += wts(k, i, j);
                for (std::size_t d = 0; d < Components; ++d) sum[d] += wts(k, i, j) * (*phi[d])(c);
            }
            for (std::size_t d = 0; d < Components; ++d)
                (*out[d])(i, j) = total > 1e-6f ? sum[d] / total : fill_value;
        }
    }
}

template <std::size_t Components>
void wave2flow(const std::array<const array2<float>*, Components>& phi, const array2<int>& wet,
               const array2<int>& idx, const array2<float>& wts,
               const std::array<cell_array<float>*, Components>& out, float fill_value, int extrap_mode) {
    const int ni = phi[0]->extent(1), nj = phi[0]->extent(2);
#pragma omp parallel for schedule(static)
    for (int c = 1; c <= idx.extent(2); ++c) {
        const int i = idx(1, c), j = idx(2, c);
        if (i <= 0 && j <= 0) {
            if (extrap_mode <= 0) continue;
            const bool contributes = i < 0 && j < 0;  // (0, 0) names no wave cell
            for (std::size_t d = 0; d < Components; ++d) {
                float& value = (*out[d])(c);
                value =
                    contributes ? extrapolated(extrap_mode, wts(1, c), (*phi[d])(-i, -j), value) : fill_value;
            }
        } else if (i > 0 && j > 0) {
            // A wave cell in the last row or column stands alone, with weight 1.
            const int i2 = std::min(i + 1, ni), j2 = std::min(j + 1, nj);
            const int corner[4][2] = {{i, j}, {i2, j}, {i2, j2}, {i, j2}};
            float sum[Components] = {}, total = 0.0f;
            for (const bool dry : {false, true}) {
                if (total > 1e-6f) break;
                for (int m = 0; m < 4; ++m) {
                    const auto [ic, jc] = corner[m];
                    if ((wet(ic, jc) != 1) != dry) continue;
                    total += wts(m + 1, c);
                    for (std::size_t d = 0; d < Components; ++d) sum[d] += wts(m + 1, c) * (*phi[d])(ic, jc);
                }
            }
            for (std::size_t d = 0; d < Components; ++d)
                (*out[d])(c) = total > 1e-6f ? sum[d] / total : fill_value;
        }
    }
}

}  // namespace

void interp_scal_tel2cart(const cell_array<float>& phi, const cell_array<int>& wet,
                          const array3<int>& f2w_idx, const array3<float>& f2w_wts, array2<float>& out,
                          float fill_value, int extrap_mode) {
    flow2wave<1>({&phi}, wet, f2w_idx, f2w_wts, {&out}, fill_value, extrap_mode);
}

void interp_vec_tel2cart(const cell_array<float>& u, const cell_array<float>& v, const cell_array<int>& wet,
                         const array3<int>& f2w_idx, const array3<float>& f2w_wts, array2<float>& uout,
                         array2<float>& vout, float fill_value, int extrap_mode) {
    flow2wave<2>({&u, &v}, wet, f2w_idx, f2w_wts, {&uout, &vout}, fill_value, extrap_mode);
}

void interp_scal_cart2tel(const array2<float>& wave_phi, const array2<int>& wet, const array2<int>& w2f_idx,
                          const array2<float>& w2f_wts, cell_array<float>& out, float fill_value,
                          int extrap_mode) {
    wave2flow<1>({&wave_phi}, wet, w2f_idx, w2f_wts, {&out}, fill_value, extrap_mode);
}

void interp_vec_cart2tel(const array2<float>& wave_u, const array2<float>& wave_v, const array2<int>& wet,
                         const array2<int>& w2f_idx, const array2<float>& w2f_wts, cell_array<float>& uout,
                         cell_array<float>& vout, float fill_value, int extrap_mode) {
    wave2flow<2>({&wave_u, &wave_v}, wet, w2f_idx, w2f_wts, {&uout, &vout}, fill_value, extrap_mode);
}

}  // namespace kor
