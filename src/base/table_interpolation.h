// Lagrange interpolation of tabulated series that are mostly read forward: the caller keeps the start index
// of the interpolation window, so that the next search begins there.
#pragma once

namespace kor {

// Weights w[0..m-1] for the value at x in a table with n ascending abscissae. The order used is limited by n
// and m; outside the table the end values hold. start counts from 1 and goes in and out.
void plagr_fit(int n, const float* xtab, float x, int m, float* w, int order, int& order_used, int& start);

// The value that the weights give: the sum of w[k] * values[start - 1 + k] for k = 0..order_used.
float plagr_eval(int n, const float* values, int m, const float* w, int order_used, int start);

}  // namespace kor
