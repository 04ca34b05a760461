// GMRES, restarted after three steps and preconditioned from the right by the incomplete LU factorisation.
// Each cycle starts from the true residual.
#include <algorithm>
#include <cmath>

#include "solvers/incomplete_lu.h"
#include "solvers/linear_solvers.h"
#include "solvers/matrix_product.h"
#include "solvers/vector_kernels.h"

namespace kor {

void pgmres(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
            cell_array<float>& phi) {
    constexpr int steps = 3;
    constexpr float reduction = 0.001f, tiny = 1e-15f;
    static array2<float> basis;
    static cell_array<float> z;
    const int n = grid.ncells;
    if (basis.extent() != n) basis.alloc(n, steps + 1);
    ready_work_vector(z);
    // All count from 1.
    float H[steps + 2][steps + 1], c[steps + 1], s[steps + 1], g[steps + 2], y[steps + 1];
    float target = 0.0f;

    for (int cycle = 1; cycle <= nit; ++cycle) {
        const auto v = [&](int m) { return &basis(1, m); };
        float* const residual = v(1);
        matrix_product(acoef, ap, phi, residual);
        const float sum = sum_over(n, [&](int i) {
            float& r = residual[i - 1];
            r = su(i) - r;
            return r * r;
        });
        if (sum == 0.0f) return;
        const float norm = std::sqrt(sum + tiny);
        if (cycle == 1) {
            target = reduction * norm;
            factorise_equation(acoef, ap);
        }
        aesmak(n, 1.0f / (norm + tiny), v(1));
        g[1] = norm;

        int j = 0;
        do {
            ++j;
            ilu_solve(n, v(j), z.data());
            float* const next = v(j + 1);
            matrix_product(acoef, ap, z, next);
            for (int m = 1; m <= j; ++m) {
                H[m][j] = adbk(n, v(m), next);
                aesmbpak(n, -H[m][j], v(m), next);
            }
            H[j + 1][j] = std::sqrt(adak(n, next) + tiny);
            aesmak(n, 1.0f / std::max(H[j + 1][j], tiny), next);

            // Givens rotations keep H triangular; the last entry of g is then the norm of the residual.
            for (int m = 1; m < j; ++m) {
                const float above = H[m][j], below = H[m + 1][j];
                H[m][j] = c[m] * above + s[m] * below;
                H[m + 1][j] = c[m] * below - s[m] * above;
            }
            float length = std::sqrt(H[j][j] * H[j][j] + H[j + 1][j] * H[j + 1][j]);
            if (length == 0.0f) length = tiny;
            c[j] = H[j][j] / length;
            s[j] = H[j + 1][j] / length;
            g[j + 1] = -s[j] * g[j];
            g[j] = c[j] * g[j];
            H[j][j] = c[j] * H[j][j] + s[j] * H[j + 1][j];
        } while (j < steps && std::fabs(g[j + 1]) > target);

        for (int m = j; m >= 1; --m) {
            y[m] = g[m];
            for (int l = m + 1; l <= j; ++l) y[m] -= H[m][l] * y[l];
            y[m] /= H[m][m];
        }
        aesumbmck(n, j, v(1), y + 1, z.data());
        ilu_solve(n, z.data(), z.data());
        aeapbk(n, phi.data(), z.data());
        if (std::fabs(g[j + 1]) <= target) break;
    }
}

}  // namespace kor
