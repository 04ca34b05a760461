// BiCGSTAB with the incomplete LU factorisation as preconditioner.
#include "solvers/bicgstab.h"

#include "solvers/incomplete_lu.h"

namespace kor {

void pbicgstab(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
               const cell_array<float>& su, cell_array<float>& phi) {
    factorise_equation(acoef, ap);
    const auto precondition = [](const cell_array<float>& x, cell_array<float>& y) {
        ilu_solve(grid.ncells, x.data(), y.data());
    };
    bicgstab(nit, acoef, ap, su, phi, precondition, {1e-15f, 1e-15f, 0.0f});
}

}  // namespace kor
