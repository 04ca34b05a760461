// Operations on the first n values of cell vectors, shared by the solvers. Sums are the same with any
// number of threads.
#pragma once

namespace kor {

float adbk(int n, const float* a, const float* b);  // dot product
float adak(int n, const float* a);                  // sum of squares
float sumabsk(int n, const float* a);               // sum of absolute values. No run calls it.
double dot_rows(int first, int last, const float* a, const float* b);  // of these rows alone, from 1

// A factor s of 0 leaves the other vector unread, whatever it holds.
void aesmbpak(int n, float s, const float* b, float* a);       // a = a + s b
void aeapbk(int n, float* a, const float* b);                  // a = a + b
void aesmak(int n, float s, float* a);                         // a = s a. No run calls it.
void aesmbk(int n, float s, const float* b, float* a);         // a = s b
void aeambk(int n, float* a, const float* b);                  // a = a b, by element. No run calls it.
void ceambk(int n, const float* a, const float* b, float* c);  // c = a b, by element. No run calls it.
// a = the sum of c(j) times column j of B, which has n rows and m columns. No run calls it.
void aesumbmck(int n, int m, const float* B, const float* c, float* a);

}  // namespace kor
