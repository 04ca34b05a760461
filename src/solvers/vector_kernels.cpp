#include "solvers/vector_kernels.h"

#include <cmath>

namespace kor {

float adbk(int n, const float* a, const float* b) {
    return sum_over(n, [=](int i) { return a[i - 1] * b[i - 1]; });
}

float adak(int n, const float* a) {
    return sum_over(n, [=](int i) { return a[i - 1] * a[i - 1]; });
}

float sumabsk(int n, const float* a) {
    return sum_over(n, [=](int i) { return std::fabs(a[i - 1]); });
}

void aesmbpak(int n, float s, const float* b, float* a) {
    if (s == 0.0f) return;
#pragma omp parallel for simd schedule(static)
    for (int i = 0; i < n; ++i) a[i] += s * b[i];
}

void aeapbk(int n, float* a, const float* b) { aesmbpak(n, 1.0f, b, a); }

void aesmak(int n, float s, float* a) { aesmbk(n, s, a, a); }

void aesmbk(int n, float s, const float* b, float* a) {
    if (s == 0.0f) {
#pragma omp parallel for simd schedule(static)
        for (int i = 0; i < n; ++i) a[i] = 0.0f;
    } else {
#pragma omp parallel for simd schedule(static)
        for (int i = 0; i < n; ++i) a[i] = s * b[i];
    }
}

void aeambk(int n, float* a, const float* b) { ceambk(n, a, b, a); }

void ceambk(int n, const float* a, const float* b, float* c) {
#pragma omp parallel for simd schedule(static)
    for (int i = 0; i < n; ++i) c[i] = a[i] * b[i];
}

void aesumbmck(int n, int m, const float* B, const float* c, float* a) {
    aesmbk(n, c[0], B, a);
    for (int j = 1; j < m; ++j) aesmbpak(n, c[j], B + std::size_t(j) * std::size_t(n), a);
}

}  // namespace kor
