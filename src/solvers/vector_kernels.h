// Operations on the first n values of cell vectors, shared by the solvers, and sums over cells.
//
// A sum is formed in blocks that depend on n alone, so that it is the same with any number of threads.
#pragma once

#include <algorithm>

namespace kor {

// Calls term(i) once for every i from 1 to n and returns the sum of what it gives. The calls run in parallel
// and in any order.
template <class Term>
float sum_over(int n, const Term& term) {
    constexpr int most_blocks = 256, run = 256;  // a run is short enough to be summed in single precision
    const int runs = (n + run - 1) / run;
    const int runs_per_block = (runs + most_blocks - 1) / most_blocks;
    const int blocks = runs_per_block > 0 ? (runs + runs_per_block - 1) / runs_per_block : 0;
    double block_sum[most_blocks];
#pragma omp parallel for schedule(static)
    for (int block = 0; block < blocks; ++block) {
        double sum = 0.0;
        const int end = std::min(runs, (block + 1) * runs_per_block);
        for (int r = block * runs_per_block; r < end; ++r) {
            const int last = std::min(n, (r + 1) * run);
            float run_sum = 0.0f;
#pragma omp simd reduction(+ : run_sum)
            for (int i = r * run + 1; i <= last; ++i) run_sum += term(i);
            sum += double(run_sum);
        }
        block_sum[block] = sum;
    }
    double sum = 0.0;
    for (int block = 0; block < blocks; ++block) sum += block_sum[block];
    return float(sum);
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
