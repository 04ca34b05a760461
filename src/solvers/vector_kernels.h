// Operations on the first n values of cell vectors, shared by the solvers, and sums over cells.
//
// A sum is formed in blocks that depend on n alone, so that it is the same with any number of threads.
#pragma once

#include <algorithm>

namespace kor {

// The sum of what sum_rows(first, last) gives for the blocks of rows 1 to n, which are taken in parallel.
template <class SumRows>
float sum_blocks(int n, const SumRows& sum_rows) {
    constexpr int most_blocks = 256, smallest_block = 256;
    const int size = std::max(smallest_block, (n + most_blocks - 1) / most_blocks);
    const int blocks = (n + size - 1) / size;
    double block_sum[most_blocks];
#pragma omp parallel for schedule(static)
    for (int block = 0; block < blocks; ++block)
        block_sum[block] = sum_rows(block * size + 1, std::min(n, (block + 1) * size));
    double sum = 0.0;
    for (int block = 0; block < blocks; ++block) sum += block_sum[block];
    return float(sum);
}

// Calls term(i) once for every i from 1 to n, in parallel, and returns the sum of what it gives.
template <class Term>
float sum_over(int n, const Term& term) {
    return sum_blocks(n, [&](int first, int last) {
        double sum = 0.0;
        for (int i = first; i <= last; ++i) sum += double(term(i));
        return sum;
    });
}

float adbk(int n, const float* a, const float* b);  // dot product
float adak(int n, const float* a);                  // sum of squares
float sumabsk(int n, const float* a);               // sum of absolute values

// A factor s of 0 leaves the other vector unread, whatever it holds.
void aesmbpak(int n, float s, const float* b, float* a);       // a = a + s b
void aeapbk(int n, float* a, const float* b);                  // a = a + b
void aesmak(int n, float s, float* a);                         // a = s a
void aesmbk(int n, float s, const float* b, float* a);         // a = s b
void aeambk(int n, float* a, const float* b);                  // a = a b, by element
void ceambk(int n, const float* a, const float* b, float* c);  // c = a b, by element
// a = the sum of c(j) times column j of B, which has n rows and m columns.
void aesumbmck(int n, int m, const float* B, const float* c, float* a);

}  // namespace kor
