// Finds the argument at which a function takes a target value.
#pragma once

#include <cmath>

namespace kor {

struct secant_result {
    float x;         // latest estimate
    float step;      // last step of x
    float residual;  // target - f(x) as last evaluated
    int iterations;  // one above the limit when no tolerance was met
};

// Secant method from the start values x1 and x2. It stops when a step or a residual falls below its
// tolerance; whether it converged shows in the iterations.
template <class Function>
secant_result secant_solve(Function f, float target, float x1, float x2, float step_tolerance,
                           float residual_tolerance, int max_iterations) {
    float r1 = target - f(x1), r2 = target - f(x2);
    if (max_iterations < 1) return {x2, 0.0f, r2, 1};
    for (int i = 1;; ++i) {
        const float x3 = x2 - (x1 - x2) * r2 / (r1 - r2), step = std::abs(x2 - x3);
        if (step_tolerance > step) return {x3, step, r2, i};
        x1 = x2;
        x2 = x3;
        r1 = r2;
        r2 = target - f(x2);
        if (residual_tolerance > std::abs(r2)) return {x3, step, r2, i};
        if (i == max_iterations) return {x3, step, r2, i + 1};
    }
}

}  // namespace kor
