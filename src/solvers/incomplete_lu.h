// Incomplete LU factorisation of the compressed-row matrix, the preconditioner of GMRES and BiCGSTAB.
#pragma once

#include <span>

#include "base/array.h"

namespace kor {

class thread_team;

struct factor_entry {
    int column;
    float value;
};

// Factorises rows 1..n. Of each row of L and U the ilu_lfil largest entries are kept (in U with the
// diagonal), unless they are below the drop tolerance. A column takes the place of the diagonal where its
// entry exceeds that by more than the pivoting tolerance allows, which never happens with a dominant
// diagonal.
void ilutp(int n);
// The same without any entry that the matrix does not have, and without pivoting. No run calls it.
void ilu0(int n);

// Readies the factors of an equation: those of one of the last matrices where that is nearly the same, else
// new ones.
void factorise_equation(const face_array<float>& acoef, const cell_array<float>& ap);

// Forgets all factors, and from now on keeps those of so many matrices: one for each that takes its turn
// within a step. The flow has those of u and v, and on a mesh two for the pressure correction.
inline constexpr int flow_matrices = 4;
void keep_factors(int matrices);

void ilu_solve(int n, const float* y, float* x);  // x = the inverse of LU, times y; x may be y
// The same for scale times y, by all members of a team. x is whole when they return.
void ilu_solve(thread_team& team, float scale, const float* y, float* x);

// Moves the ncut entries of largest magnitude to the front, the smallest of them last.
void ilu_qsplit(std::span<factor_entry> entries, int ncut);

}  // namespace kor
