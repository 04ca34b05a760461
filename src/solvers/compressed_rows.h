// The matrix of an equation in compressed rows, from which the incomplete factorisation is made.
//
// It holds the active cells only. The columns of a row ascend; its pattern follows from the grid alone.
#pragma once

#include "base/array.h"

namespace kor {

struct compressed_rows {
    array1<int> ia;       // (i), i = 1..ncells+1: position of the first entry of row i
    array1<int> ja;       // (q): column of the entry at position q
    array1<float> a_csr;  // (q): its value
    array1<int> idiag;    // (i): position of the diagonal
    face_array<int> pos;  // (k, i): position of the entry of face k; 0 towards a dummy cell
    int nnz = 0;          // entries
    int pattern = 0;      // counts the patterns built so far
};
extern compressed_rows matrix;

void csr_pattern();       // all but the values, once for a grid
void csr_diag_pointer();  // its part that finds idiag
void csr_position_map();  // and pos

// Copies an equation's coefficients: ap on the diagonal, -acoef off it. The second one takes a single thread.
void coef2csr(const face_array<float>& acoef, const cell_array<float>& ap);
void coef2csr_s(const face_array<float>& acoef, const cell_array<float>& ap);  // No run calls it.

// y = A x. No run calls it.
void ceaambk(int n, const array1<float>& a, const array1<int>& ja, const array1<int>& ia,
             const cell_array<float>& x, cell_array<float>& y);

}  // namespace kor
