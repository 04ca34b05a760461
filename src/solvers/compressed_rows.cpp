#include "solvers/compressed_rows.h"

#include <algorithm>
#include <vector>

#include "grid/grid_def.h"

namespace kor {

compressed_rows matrix;

void csr_pattern() {
    ++matrix.pattern;
    const auto& cell2cell = grid.cell2cell;
    const int n = grid.ncells;
    struct entry {
        int column, face;
    };
    std::vector<entry> entries;
    entries.reserve(std::size_t(n) * std::size_t(grid.ncfacemax + 1));
    matrix.ia.alloc(n + 1);
    matrix.ia(1) = 1;
    for (int i = 1; i <= n; ++i) {
        const std::size_t row = entries.size();
        entries.push_back({i, 0});
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (cell2cell(k, i) <= n) entries.push_back({cell2cell(k, i), k});
        std::sort(entries.begin() + std::ptrdiff_t(row), entries.end(),
                  [](const entry& a, const entry& b) { return a.column < b.column; });
        matrix.ia(i + 1) = int(entries.size()) + 1;
    }
    const int nnz = int(entries.size());
    matrix.ja.alloc(nnz);
    matrix.slot.alloc(nnz);
    matrix.a_csr.alloc(nnz);
    for (int q = 1; q <= nnz; ++q) {
        matrix.ja(q) = entries[q - 1].column;
        matrix.slot(q) = entries[q - 1].face;
    }
}

bool coef2csr(const face_array<float>& acoef, const cell_array<float>& ap) {
    const auto& ia = matrix.ia;
    const auto& slot = matrix.slot;
    auto& a_csr = matrix.a_csr;
    const int n = ia.extent() - 1;
    int changed = 0;
#pragma omp parallel for schedule(static) reduction(| : changed)
    for (int i = 1; i <= n; ++i) {
        for (int q = ia(i); q < ia(i + 1); ++q) {
            const float value = slot(q) == 0 ? ap(i) : -acoef(slot(q), i);
            changed |= a_csr(q) != value;
            a_csr(q) = value;
        }
    }
    return changed;
}

void ceaambk(int n, const array1<float>& a, const array1<int>& ja, const array1<int>& ia,
             const cell_array<float>& x, cell_array<float>& y) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= n; ++i) {
        float sum = 0.0f;
        for (int q = ia(i); q < ia(i + 1); ++q) sum += a(q) * x(ja(q));
        y(i) = sum;
    }
}

}  // namespace kor
