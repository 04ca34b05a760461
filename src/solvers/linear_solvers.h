// The linear solvers that `solve` chooses from.
//
// All take the iteration limit, the neighbour coefficients, the diagonal, the source and phi, which holds the
// first guess and receives the result on the active cells. Dummy cells keep their values and act as known
// ones. None reports a status; what is left of the residual shows in the next solve of the equation.
#pragma once

#include "base/array.h"
#include "state/grid_def.h"

namespace kor {

void pgmres(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
            cell_array<float>& phi);
void pbicgstab(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
               const cell_array<float>& su, cell_array<float>& phi);

// For the four faces and the numbering of a Cartesian grid.
void sip5(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
          cell_array<float>& phi);

// With a diagonal incomplete Cholesky factorisation: conjugate gradients for symmetric systems, BiCGSTAB for
// others.
void iccg5(int nit, const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& su,
           cell_array<float>& phi);
void iccgstab5(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
               const cell_array<float>& su, cell_array<float>& phi);

// Point-iterative solvers make all their sweeps, without a test. w is the factor of over-relaxation. The
// symmetric ones, solv_s..., go forward and backward through the cells, which takes two iterations.
void gauss_seidel(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
                  const cell_array<float>& su, cell_array<float>& phi);
void gauss_seidel_sor(int nit, float w, const face_array<float>& acoef, const cell_array<float>& ap,
                      const cell_array<float>& su, cell_array<float>& phi);
void solv_sgs(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& su, cell_array<float>& phi);
void solv_ssor(int nit, float w, const face_array<float>& acoef, const cell_array<float>& ap,
               const cell_array<float>& su, cell_array<float>& phi);

// The first two once more; the names stand for passes in groups of cells, which give the same result.
// No run calls these.
void solv_gs(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
             const cell_array<float>& su, cell_array<float>& phi);
void solv_sor(int nit, float w, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& su, cell_array<float>& phi);
// With a factor that grows from 1 to 1.8 over the first sweeps.
void solv_ssorac(int nit, const face_array<float>& acoef, const cell_array<float>& ap,
                 const cell_array<float>& su, cell_array<float>& phi);

// The sum over the faces of a cell of coefficient times value across the face.
inline float neighbour_sum(const face_array<float>& acoef, const cell_array<float>& phi, int i) {
    const float* a = &acoef(1, i);
    const int* neighbour = &grid.cell2cell(1, i);
    const int faces = grid.ncface(i);
    if (faces == 4)  // nearly always; without a loop it takes half the time
        return (a[0] * phi(neighbour[0]) + a[1] * phi(neighbour[1])) +
               (a[2] * phi(neighbour[2]) + a[3] * phi(neighbour[3]));
    float sum = 0.0f;
    for (int k = 0; k < faces; ++k) sum += a[k] * phi(neighbour[k]);
    return sum;
}

// Readies a work vector that a solver keeps between its calls: it fits the grid and is 0 on dummy cells.
void ready_work_vector(cell_array<float>& work);

}  // namespace kor
