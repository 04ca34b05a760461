// GMRES, restarted after ten steps and preconditioned from the right by the incomplete LU factorisation.
// Each cycle starts from the true residual.
#include <cmath>

#include "solvers/incomplete_lu.h"
#include "solvers/linear_solvers.h"
#include "solvers/matrix_product.h"
#include "solvers/thread_team.h"
#include "solvers/vector_kernels.h"

namespace kor {

namespace {

constexpr int most_steps = 10;  // three left deep basins behind a sill far from the tide's level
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

// y = y + s x, in some rows
void add_scaled(int first, int last, float s, const cell_array<float>& x, cell_array<float>& y) {
#pragma omp simd
    for (int i = first; i <= last; ++i) y(i) += s * x(i);
}

void scale_rows(int first, int last, float s, cell_array<float>& x) {
#pragma omp simd
    for (int i = first; i <= last; ++i) x(i) *= s;
}

// A solution as one member of a team goes through it. What a block of rows can do by itself it does in one
// go: the members wait for each other only at the sums, and before they read the rows of others.
struct gmres_member {
    thread_team& team;
    const face_array<float>& acoef;
    const cell_array<float>&ap, &su;
    cell_array<float>& phi;
    least_squares fit = {};

    // Into v[1]; returns the sum of its squares.
    float find_residual() {
        cell_array<float>& residual = v[1];
        return team.sum_rows([&](int block, int first, int last) {
            matrix_product_block(block, acoef, ap, phi, residual.data());
#pragma omp simd
            for (int i = first; i <= last; ++i) residual(i) = su(i) - residual(i);
            return dot_rows(first, last, residual.data(), residual.data());
        });
    }

    // From v[j], of length `norm`, to the next vector of the basis and column j of H. Returns its length.
    float arnoldi_step(int j, float norm) {
        cell_array<float>& next = v[j + 1];
        ilu_solve(team, 1.0f / norm, v[j].data(), z[j].data());
        float product = team.sum_rows([&](int block, int first, int last) {
            scale_rows(first, last, 1.0f / norm, v[j]);
            matrix_product_block(block, acoef, ap, z[j], next.data());
            return dot_rows(first, last, v[1].data(), next.data());
        });
        // Takes off its part along v[m], and finds that along v[m + 1]; the last of these is itself.
        for (int m = 1; m <= j; ++m) {
            fit.H[m][j] = product;
            product = team.sum_rows([&](int, int first, int last) {
                add_scaled(first, last, -fit.H[m][j], v[m], next);
                return dot_rows(first, last, v[m + 1].data(), next.data());
            });
        }
        return fit.H[j + 1][j] = std::sqrt(product + tiny);
    }

    // The small terms are summed first: phi may be much larger than they are.
    void add_correction(int steps) {
        cell_array<float>& correction = z[1];
        team.share_rows([&](int, int first, int last) {
            scale_rows(first, last, fit.y[1], correction);
            for (int m = 2; m <= steps; ++m) add_scaled(first, last, fit.y[m], z[m], correction);
            add_scaled(first, last, 1.0f, correction, phi);
        });
    }

    void solve(int cycles) {
        constexpr float reduction = 0.001f;
        float target = 0.0f;
        for (int cycle = 1; cycle <= cycles; ++cycle) {
            const float squares = find_residual();
            if (squares == 0.0f) return;
            float norm = std::sqrt(squares);
            if (cycle == 1) target = reduction * norm;

            float left = fit.g[1] = norm;
            int steps = 0;
            do {
                norm = arnoldi_step(++steps, norm);
                left = fit.rotate(steps);
            } while (steps < most_steps && left > target);
            fit.solve(steps);
            add_correction(steps);
            if (left <= target) return;
            team.wait();
        }
    }
};

}  // namespace

void pgmres(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
            cell_array<float>& phi) {
    if (nit < 1) return;
    for (int m = 1; m <= most_steps + 1; ++m) ready_work_vector(v[m]);
    for (int m = 1; m <= most_steps; ++m) ready_work_vector(z[m]);
    factorise_equation(acoef, ap);
    thread_team::run(grid.ncells, [&](thread_team& team) {
        gmres_member{team, acoef, ap, su, phi}.solve(nit);
    });
}

}  // namespace kor
