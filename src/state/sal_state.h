// The record of salinity transport.
#pragma once

#include "base/array.h"

namespace kor {

struct sal_state {
    bool calc_salinity = false;
    cell_array<float> sal, sal1, sal2;  // now, at the previous time level and at the one before it, ppt
    cell_array<float> sal_res;          // residuals of the last solve
};
inline sal_state salinity;

}  // namespace kor
