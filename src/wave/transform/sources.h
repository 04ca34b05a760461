// The sources and sinks of wave action in the bins of one row.
#pragma once

#include "wave/transform/assembly.h"

namespace kor {

// What the sources need of the kinematics: the means of each bin's two edges at the cell's centre, and the
// mean speeds of its corners. Those of one face would favour a side.
struct bin_waves {
    bin_values c_mean, cg_mean;
    bin_values k, kh, cg;
    bin_values n;  // Cg / C
};

// Sets rate (1/s) to losses less gains of row j, and raises its action to the floor of the wind sea.
void source_rates(const column_row& row, int j, const frequency_terms& terms, const bin_waves& waves,
                  float* act, bin_values& rate);

}  // namespace kor
