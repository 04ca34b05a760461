#include "solvers/compressed_rows.h"

#include <algorithm>
#include <vector>

#include "state/grid_def.h"

namespace kor {

compressed_rows matrix;

namespace {

int position(int row, int column) {
    int q = matrix.ia(row);
    while (matrix.ja(q) != column) ++q;
    return q;
}

// Two faces that lead to the same cell, as a mesh may have them, add up in one entry.
void fill_row(int i, const face_array<float>& acoef, const cell_array<float>& ap) {
    auto& a_csr = matrix.a_csr;
    for (int q = matrix.ia(i); q < matrix.ia(i + 1); ++q) a_csr(q) = q == matrix.idiag(i) ? ap(i) : 0.0f;
    for (int k = 1; k <= grid.ncface(i); ++k)
        if (const int q = matrix.pos(k, i)) a_csr(q) -= acoef(k, i);
}

}  // namespace

void csr_pattern() {
    const int n = grid.ncells;
    std::vector<int> columns, row;
    matrix.ia.alloc(n + 1, 1);
    for (int i = 1; i <= n; ++i) {
        row = {i};
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) <= n) row.push_back(grid.cell2cell(k, i));
        std::sort(row.begin(), row.end());
        columns.insert(columns.end(), row.begin(), std::unique(row.begin(), row.end()));
        matrix.ia(i + 1) = int(columns.size()) + 1;
    }
    matrix.nnz = int(columns.size());
    matrix.ja.alloc(matrix.nnz);
    matrix.a_csr.alloc(matrix.nnz);
    std::copy(columns.begin(), columns.end(), matrix.ja.begin());
    csr_diag_pointer();
    csr_position_map();
    ++matrix.pattern;
}

void csr_diag_pointer() {
    matrix.idiag.alloc(grid.ncells);
    for (int i = 1; i <= grid.ncells; ++i) matrix.idiag(i) = position(i, i);
}

void csr_position_map() {
    matrix.pos.alloc(grid.cell2cell.extent(), grid.ncells);
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            if (grid.cell2cell(k, i) <= grid.ncells) matrix.pos(k, i) = position(i, grid.cell2cell(k, i));
}

void coef2csr(const face_array<float>& acoef, const cell_array<float>& ap) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) fill_row(i, acoef, ap);
}

void coef2csr_s(const face_array<float>& acoef, const cell_array<float>& ap) {
    for (int i = 1; i <= grid.ncells; ++i) fill_row(i, acoef, ap);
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
