// The matrix of an equation in compressed rows, from which the incomplete factorisation is made.
//
// It holds the active cells only. The columns of a row ascend; its pattern follows from the grid alone.
#pragma once

#include "base/array.h"

namespace kor {

struct compressed_rows {
    array1<int> ia;       // (i), i = 1..ncells+1: position of the first entry of row i
    array1<int> ja;       // (q): column of the entry at position q
    array1<int> slot;     // (q): the face of the cell that the entry belongs to, 0 for the diagonal
    array1<float> a_csr;  // (q): its value
    int pattern = 0;      // counts the patterns built so far
};
extern compressed_rows matrix;

void csr_pattern();
// Copies an equation's coefficients: ap on the diagonal, -acoef off it. Returns whether any value changed.
bool coef2csr(const face_array<float>& acoef, const cell_array<float>& ap);

// y = A x
void ceaambk(int n, const array1<float>& a, const array1<int>& ja, const array1<int>& ia,
             const cell_array<float>& x, cell_array<float>& y);

}  // namespace kor
