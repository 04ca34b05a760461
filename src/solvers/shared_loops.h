// The loops of the solvers. They are so short and so many that on a small grid starting the threads takes
// longer than the work, even where there is only one; then a loop runs without a parallel region.
#pragma once

#include <omp.h>

#include <algorithm>

namespace kor {

inline constexpr int fewest_shared_rows = 10000;

inline bool is_worth_sharing(int rows) { return rows >= fewest_shared_rows && omp_get_max_threads() > 1; }

// Calls body(part) for parts 0 to count - 1, which together cover so many rows.
template <class Body>
void for_parts(int count, int rows, const Body& body) {
    if (!is_worth_sharing(rows)) {
        for (int part = 0; part < count; ++part) body(part);
        return;
    }
#pragma omp parallel for schedule(static)
    for (int part = 0; part < count; ++part) body(part);
}

// Rows 1 to n in blocks that depend on n alone, so that a sum is the same with any number of threads. Their
// count is a power of two, as that of the threads mostly is.
struct row_blocks {
    static constexpr int most = 256;
    int n, count = n < fewest_shared_rows ? 1 : n < 1024 * most ? most / 4 : most;

    int first(int block) const { return int((long long)n * block / count) + 1; }
    int last(int block) const { return first(block + 1) - 1; }
};

// Calls body(i) for every i from 1 to n; no call may depend on another.
template <class Body>
void for_rows(int n, const Body& body) {
    const row_blocks blocks{n};
    for_parts(blocks.count, n, [&](int block) {
        const Body own = body;  // what it holds cannot change by what it writes
        const int first = blocks.first(block), last = blocks.last(block);
#pragma omp simd
        for (int i = first; i <= last; ++i) own(i);
    });
}

// The sum of what sum_rows(first, last) gives for the blocks of rows 1 to n.
template <class SumRows>
float sum_blocks(int n, const SumRows& sum_rows) {
    const row_blocks blocks{n};
    double block_sum[row_blocks::most];
    for_parts(blocks.count, n, [&](int b) { block_sum[b] = sum_rows(blocks.first(b), blocks.last(b)); });
    double sum = 0.0;
    for (int b = 0; b < blocks.count; ++b) sum += block_sum[b];
    return float(sum);
}

// Calls term(i) once for every i from 1 to n, and returns the sum of what it gives.
template <class Term>
float sum_over(int n, const Term& term) {
    return sum_blocks(n, [&](int first, int last) {
        double sum = 0.0;
        for (int i = first; i <= last; ++i) sum += double(term(i));
        return sum;
    });
}

}  // namespace kor
