#include "solvers/vector_kernels.h"

#include <cmath>

#include "base/wide_vectors.h"
#include "solvers/shared_loops.h"

namespace kor {

namespace {

// A sum over simple terms, many of them side by side. Each partial sum in single precision stays short.
template <class Term>
double sum_in_lanes(int first, int last, const Term& term) {
    constexpr int lanes = 16, longest = 128 * lanes;
    double sum = 0.0;
    int i = first - 1;  // arrays count from 0 here
    while (i + lanes <= last) {
        float partial[lanes] = {};
        for (const int end = std::min(i + longest, last); i + lanes <= end; i += lanes)
            for (int lane = 0; lane < lanes; ++lane) partial[lane] += term(i + lane);
        for (float value : partial) sum += double(value);
    }
    for (; i < last; ++i) sum += double(term(i));
    return sum;
}

}  // namespace

KOR_WIDE_VECTORS
double dot_rows(int first, int last, const float* a, const float* b) {
    return sum_in_lanes(first, last, [=](int i) { return a[i] * b[i]; });
}

float adbk(int n, const float* a, const float* b) {
    return sum_blocks(n, [=](int first, int last) { return dot_rows(first, last, a, b); });
}

float adak(int n, const float* a) { return adbk(n, a, a); }

float sumabsk(int n, const float* a) {
    return sum_blocks(n, [=](int first, int last) {
        return sum_in_lanes(first, last, [=](int i) { return std::fabs(a[i]); });
    });
}

void aesmbpak(int n, float s, const float* b, float* a) {
    if (s == 0.0f) return;
    for_rows(n, [=](int i) { a[i - 1] += s * b[i - 1]; });
}

void aeapbk(int n, float* a, const float* b) { aesmbpak(n, 1.0f, b, a); }

void aesmak(int n, float s, float* a) { aesmbk(n, s, a, a); }

void aesmbk(int n, float s, const float* b, float* a) {
    if (s == 0.0f)
        for_rows(n, [=](int i) { a[i - 1] = 0.0f; });
    else
        for_rows(n, [=](int i) { a[i - 1] = s * b[i - 1]; });
}

void aeambk(int n, float* a, const float* b) { ceambk(n, a, b, a); }

void ceambk(int n, const float* a, const float* b, float* c) {
    for_rows(n, [=](int i) { c[i - 1] = a[i - 1] * b[i - 1]; });
}

void aesumbmck(int n, int m, const float* B, const float* c, float* a) {
    aesmbk(n, c[0], B, a);
    for (int j = 1; j < m; ++j) aesmbpak(n, c[j], B + std::size_t(j) * std::size_t(n), a);
}

}  // namespace kor
