// The builders of gradient stencils. Each one writes the stencils of the listed cells and leaves all others.
#pragma once

#include <span>

#include "numerics/gradients/derivatives.h"

namespace kor {

void der_coef_cbfd(der_stencil& stencil, std::span<const int> cells);  // finite differences, Cartesian grids
void der_coef_gg(der_stencil& stencil, std::span<const int> cells);    // Green-Gauss
void der_coef_ggcr(der_stencil& stencil, std::span<const int> cells);  // the correction of Green-Gauss
void der_coef_wls(der_stencil& stencil, std::span<const int> cells);   // weighted least squares

}  // namespace kor
