#include "solvers/matrix_product.h"

#include <algorithm>
#include <vector>

#include "solvers/linear_solvers.h"

namespace kor {

namespace {

struct stretch {
    int first, last;
    bool regular;   // each cell has four faces, whose neighbours are numbered
    int offset[4];  // this much above it
};

// The stretches by blocks of cells, which threads share evenly.
constexpr int block_size = 2048;
std::vector<std::vector<stretch>> blocks;

stretch stretch_at(int i) {
    stretch cells = {i, i, grid.ncface(i) == 4, {}};
    if (cells.regular)
        for (int k = 1; k <= 4; ++k) cells.offset[k - 1] = grid.cell2cell(k, i) - i;
    return cells;
}

void multiply(const stretch& cells, const face_array<float>& acoef, const cell_array<float>& ap,
              const cell_array<float>& x, float* y) {
    const int first = cells.first;
    y += first - 1;
    if (!cells.regular) {
        for (int i = first; i <= cells.last; ++i) y[i - first] = ap(i) * x(i) - neighbour_sum(acoef, x, i);
        return;
    }
    const float *a = &acoef(1, first), *diagonal = &ap(first), *centre = &x(first);
    const float *x1 = &x(first + cells.offset[0]), *x2 = &x(first + cells.offset[1]),
                *x3 = &x(first + cells.offset[2]), *x4 = &x(first + cells.offset[3]);
    const int count = cells.last - first + 1, stride = acoef.extent();
    // The coefficients are most of what a product reads: each strip of cells asks for those of a later one.
    constexpr int strip = 64;
    const std::ptrdiff_t stored = acoef.end() - a;
    const auto run = [&](auto stride) {
        for (int begin = 0; begin < count; begin += strip) {
            const int end = std::min(count, begin + strip);
            const std::ptrdiff_t ahead = std::ptrdiff_t(begin + 2 * strip) * stride;
            if (ahead + strip * stride <= stored)
                for (int line = 0; line < strip * stride; line += 16) __builtin_prefetch(a + ahead + line);
#pragma omp simd
            for (int i = begin; i < end; ++i) {
                const float* a_i = a + std::ptrdiff_t(i) * stride;
                y[i] = diagonal[i] * centre[i] -
                       ((a_i[0] * x1[i] + a_i[1] * x2[i]) + (a_i[2] * x3[i] + a_i[3] * x4[i]));
            }
        }
    };
    if (stride == 4)  // a constant makes it vector code
        run(std::integral_constant<int, 4>());
    else
        run(stride);
}

}  // namespace

void matrix_product_init() {
    constexpr int shortest = 8;  // below that a stretch is not worth its start
    const int n = grid.ncells;
    blocks.clear();
    for (int first = 1; first <= n; first += block_size) {
        std::vector<stretch> found;
        for (int i = first; i <= std::min(n, first + block_size - 1); ++i) {
            const stretch next = stretch_at(i);
            if (!found.empty() && found.back().regular && next.regular &&
                std::equal(next.offset, next.offset + 4, found.back().offset))
                found.back().last = i;
            else
                found.push_back(next);
        }
        auto& block = blocks.emplace_back();
        for (stretch& cells : found) {
            if (cells.last - cells.first + 1 < shortest) cells.regular = false;
            if (!block.empty() && !block.back().regular && !cells.regular)
                block.back().last = cells.last;
            else
                block.push_back(cells);
        }
    }
}

void matrix_product(const face_array<float>& acoef, const cell_array<float>& ap, const cell_array<float>& x,
                    float* y) {
#pragma omp parallel for schedule(static)
    for (std::size_t block = 0; block < blocks.size(); ++block)
        for (const stretch& cells : blocks[block]) multiply(cells, acoef, ap, x, y);
}

}  // namespace kor
