#include "solvers/matrix_product.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "base/wide_vectors.h"
#include "solvers/linear_solvers.h"
#include "solvers/shared_loops.h"

namespace kor {

namespace {

struct stretch {
    int first, last;
    bool regular;   // each cell has four faces, whose neighbours are numbered
    int offset[4];  // this much above it
};

constexpr int shortest_stretch = 8;        // below that it is not worth its start
std::vector<std::vector<stretch>> blocks;  // the stretches of each of the row_blocks

stretch stretch_at(int i) {
    stretch cells = {i, i, grid.ncface(i) == 4, {}};
    if (cells.regular)
        for (int k = 1; k <= 4; ++k) cells.offset[k - 1] = grid.cell2cell(k, i) - i;
    return cells;
}

std::vector<stretch> find_stretches(int first, int last) {
    std::vector<stretch> found;
    for (int i = first; i <= last; ++i) {
        const stretch next = stretch_at(i);
        if (!found.empty() && found.back().regular && next.regular &&
            std::equal(next.offset, next.offset + 4, found.back().offset))
            found.back().last = i;
        else
            found.push_back(next);
    }
    return found;
}

// Short stretches join the irregular ones. The few at the ends of long rows stay: looking up their neighbours
// would mean a wait for memory.
std::vector<stretch> without_short_ones(const std::vector<stretch>& found) {
    if (int(found.size()) * 4 * shortest_stretch < found.back().last - found.front().first) return found;
    std::vector<stretch> kept;
    for (stretch cells : found) {
        if (cells.last - cells.first + 1 < shortest_stretch) cells.regular = false;
        if (!kept.empty() && !kept.back().regular && !cells.regular)
            kept.back().last = cells.last;
        else
            kept.push_back(cells);
    }
    return kept;
}

// Where no cell of the grid has more than four faces, this loop becomes vector code by itself.
[[gnu::always_inline]] inline void multiply_regular(const stretch& cells, const face_array<float>& acoef,
                                                    const cell_array<float>& ap, const cell_array<float>& x,
                                                    float* y) {
    constexpr int stride = 4;  // of the coefficients from cell to cell
    const int first = cells.first;
    const float *a = &acoef(1, first), *diagonal = &ap(first), *centre = &x(first);
    const float *x1 = &x(first + cells.offset[0]), *x2 = &x(first + cells.offset[1]),
                *x3 = &x(first + cells.offset[2]), *x4 = &x(first + cells.offset[3]);
    const auto multiply_cells = [=](std::ptrdiff_t begin, std::ptrdiff_t end) {
#pragma omp simd
        for (std::ptrdiff_t i = begin; i < end; ++i) {
            const float* a_i = a + i * stride;
            y[i] = diagonal[i] * centre[i] -
                   ((a_i[0] * x1[i] + a_i[1] * x2[i]) + (a_i[2] * x3[i] + a_i[3] * x4[i]));
        }
    };
    // A product waits for memory, mostly for coefficients: each strip of cells asks for what a later one
    // needs.
    constexpr int strip = 16, ahead = 512;
    const std::ptrdiff_t count = cells.last - first + 1;
    const int left = grid.ncells - first - std::max(cells.offset[0], 0);
    const std::ptrdiff_t in_strips = std::min<std::ptrdiff_t>(count, left - ahead);
    std::ptrdiff_t i = 0;
    for (; i + strip <= in_strips; i += strip) {
        for (int line = 0; line < stride; ++line) __builtin_prefetch(a + (i + ahead) * stride + line * strip);
        __builtin_prefetch(diagonal + i + ahead);
        __builtin_prefetch(x1 + i + ahead);  // the next row, which is new to the cache
        __builtin_prefetch(y + i + ahead, 1);
        multiply_cells(i, i + strip);
    }
    multiply_cells(i, count);
}

using four_floats = float __attribute__((vector_size(16)));

four_floats four_from(const float& first) {
    four_floats values;
    std::memcpy(&values, &first, sizeof values);
    return values;
}

// On a telescoping grid there are gaps between the coefficients of the cells. Four cells at a time have
// theirs turned into one vector for each face; the last four may overlap those before them.
[[gnu::always_inline]] inline void multiply_by_fours(const stretch& cells, const face_array<float>& acoef,
                                                     const cell_array<float>& ap, const cell_array<float>& x,
                                                     float* y) {
    const auto [first, last, regular, offset] = cells;
    const float *const a = acoef.data(), *const diagonal = ap.data(), *const values = x.data();
    const std::ptrdiff_t stride = acoef.extent();
    for (int next = first; next <= last; next += 4) {
        const int i = std::min(next, last - 3) - 1;  // arrays count from 0 here
        const four_floats c1 = four_from(a[i * stride]), c2 = four_from(a[(i + 1) * stride]),
                          c3 = four_from(a[(i + 2) * stride]), c4 = four_from(a[(i + 3) * stride]);
        const four_floats low12 = __builtin_shufflevector(c1, c2, 0, 4, 1, 5),
                          high12 = __builtin_shufflevector(c1, c2, 2, 6, 3, 7);
        const four_floats low34 = __builtin_shufflevector(c3, c4, 0, 4, 1, 5),
                          high34 = __builtin_shufflevector(c3, c4, 2, 6, 3, 7);
        const four_floats product =
            four_from(diagonal[i]) * four_from(values[i]) -
            ((__builtin_shufflevector(low12, low34, 0, 1, 4, 5) * four_from(values[i + offset[0]]) +
              __builtin_shufflevector(low12, low34, 2, 3, 6, 7) * four_from(values[i + offset[1]])) +
             (__builtin_shufflevector(high12, high34, 0, 1, 4, 5) * four_from(values[i + offset[2]]) +
              __builtin_shufflevector(high12, high34, 2, 3, 6, 7) * four_from(values[i + offset[3]])));
        std::memcpy(y + i, &product, sizeof product);
    }
}

KOR_WIDE_VECTORS
void multiply(const stretch& cells, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& x, float* y) {
    if (!cells.regular || cells.last - cells.first < 3)
        for (int i = cells.first; i <= cells.last; ++i) y[i - 1] = ap(i) * x(i) - neighbour_sum(acoef, x, i);
    else if (acoef.extent() == 4)
        multiply_regular(cells, acoef, ap, x, y + cells.first - 1);
    else
        multiply_by_fours(cells, acoef, ap, x, y);
}

}  // namespace

void matrix_product_init() {
    blocks.clear();
    const row_blocks rows{grid.ncells};
    for (int b = 0; b < rows.count; ++b)
        blocks.push_back(without_short_ones(find_stretches(rows.first(b), rows.last(b))));
}

void matrix_product_block(int block, const face_array<float>& acoef, const cell_array<float>& ap,
                          const cell_array<float>& x, float* y) {
    for (const stretch& cells : blocks[block]) multiply(cells, acoef, ap, x, y);
}

void matrix_product(const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& x,
                    float* y) {
    for_parts(int(blocks.size()), grid.ncells,
              [&](int block) { matrix_product_block(block, acoef, ap, x, y); });
}

}  // namespace kor
