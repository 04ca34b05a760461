// The sources and sinks of wave action in the bins of one row.
#pragma once

#include "wave/transform/assembly.h"

namespace kor {

// What the sources need of the kinematics: the speeds at the row's lower face, and the means of each bin's
// two edges at the cell's centre.
struct bin_waves {
    bin_values c_below, cg_below;
    bin_values k, kh, cg;
    bin_values n;  // Cg / C
};

// Sets rate (1/s) to losses less gains of row j, and raises its action to the floor of the wind sea.
void source_rates(const column_row& row, int j, const frequency_terms& terms, const bin_waves& waves,
                  float* act, bin_values& rate);

}  // namespace kor
