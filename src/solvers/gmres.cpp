// GMRES, restarted after three steps and preconditioned from the right by the incomplete LU factorisation.
// Each cycle starts from the true residual.
#include <cmath>

#include "solvers/incomplete_lu.h"
#include "solvers/linear_solvers.h"
#include "solvers/matrix_product.h"
#include "solvers/shared_loops.h"
#include "solvers/vector_kernels.h"

namespace kor {

namespace {

constexpr int most_steps = 3;
constexpr float tiny = 1e-15f;

// The combination y of the steps so far that leaves the least residual. Givens rotations keep the Hessenberg
// matrix H triangular. All indices count from 1.
struct least_squares {
    float H[most_steps + 2][most_steps + 1], c[most_steps + 1], s[most_steps + 1];
    float g[most_steps + 2], y[most_steps + 1];

    // Takes up column j of H; returns the norm of the residual that is left.
    float rotate(int j) {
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
        return std::fabs(g[j + 1]);
    }

    void solve(int steps) {
        for (int m = steps; m >= 1; --m) {
            y[m] = g[m];
            for (int l = m + 1; l <= steps; ++l) y[m] -= H[m][l] * y[l];
            y[m] /= H[m][m];
        }
    }
};

// The basis v, and z, what the preconditioner makes of it. Keeping z saves every cycle a fourth pass through
// the factors.
cell_array<float> v[most_steps + 2], z[most_steps + 1];

// From v[j], of length `norm`, to the next vector of the basis and column j of H. Returns its length.
float arnoldi_step(int j, float norm, const face_array<float>& acoef, const cell_array<float>& ap,
                   least_squares& fit) {
    const int n = grid.ncells;
    float* const next = v[j + 1].data();
    aesmak(n, 1.0f / norm, v[j].data());
    ilu_solve(n, v[j].data(), z[j].data());
    matrix_product(acoef, ap, z[j], next);
    for (int m = 1; m <= j; ++m) {
        fit.H[m][j] = adbk(n, v[m].data(), next);
        aesmbpak(n, -fit.H[m][j], v[m].data(), next);
    }
    return fit.H[j + 1][j] = std::sqrt(adak(n, next) + tiny);
}

// The small terms are summed first: phi may be much larger than they are.
void add_correction(int steps, const float* y, cell_array<float>& phi) {
    const int n = grid.ncells;
    float* const correction = z[1].data();
    aesmak(n, y[1], correction);
    for (int m = 2; m <= steps; ++m) aesmbpak(n, y[m], z[m].data(), correction);
    aeapbk(n, phi.data(), correction);
}

}  // namespace

void pgmres(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
            cell_array<float>& phi) {
    constexpr float reduction = 0.001f;
    for (int m = 1; m <= most_steps + 1; ++m) ready_work_vector(v[m]);
    for (int m = 1; m <= most_steps; ++m) ready_work_vector(z[m]);
    float target = 0.0f;

    for (int cycle = 1; cycle <= nit; ++cycle) {
        auto& residual = v[1];
        matrix_product(acoef, ap, phi, residual.data());
        for_rows(grid.ncells, [&](int i) { residual(i) = su(i) - residual(i); });
        const float squares = adak(grid.ncells, residual.data());
        if (squares == 0.0f) return;
        float norm = std::sqrt(squares + tiny);
        if (cycle == 1) {
            target = reduction * norm;
            factorise_equation(acoef, ap);
        }

        least_squares fit;
        float left = fit.g[1] = norm;
        int steps = 0;
        do {
            norm = arnoldi_step(++steps, norm, acoef, ap, fit);
            left = fit.rotate(steps);
        } while (steps < most_steps && left > target);
        fit.solve(steps);
        add_correction(steps, fit.y, phi);
        if (left <= target) return;
    }
}

}  // namespace kor
