// Special functions and two statistics routines for the physics code, in single precision.
#pragma once

#include <complex>

namespace kor {

// Lognormal distribution of a quantity whose logarithm has the mean mu and the standard deviation sigma.
float lognormal_pdf(float x, float mu, float sigma);
float lognormal_inv(float p, float mu, float sigma);  // the x below which the fraction p lies

float inv_erf(float y);     // approximation, good to about 0.002
float erf_series(float x);  // for x >= 0; the series is useless below -3

// No run calls these.
float log_gamma(float x);
float beta_func(float a, float b);

// No run calls these.
float expint_ei(float x);  // Ei(x), x >= 0
// E1; for a negative argument the real part is -Ei(|x|) and the imaginary part -pi.
std::complex<float> expint_e1(float x);
std::complex<float> expint_e1_cplx(std::complex<float> z);

// Sorts ascending; index receives the positions, from 1, that the values held before. No run calls it.
void sort_index(int n, float* values, int* index = nullptr);

float mean_value(int n, const float* values);  // 0 for no values

}  // namespace kor
