// From grain sizes to the class fractions of a bed layer, for the set-up and the hot start. All diameters are
// in m, like sed.sed_diam and sed.sed_bounds, which give the classes; sedpercentile (bed/bed.h) is the way
// back.
#pragma once

#include <span>

#include "base/array.h"
#include "base/messages.h"

namespace kor {

// sed.pbk(:, :, layer) of the active cells from a log-normal distribution with the median d50 and a geometric
// standard deviation, given or estimated from two further percentiles.
void bed_fractions_d50sigma(const cell_array<float>& d50, float sigma, int layer);
void bed_fractions_d16d84(const cell_array<float>& d16, const cell_array<float>& d50,
                          const cell_array<float>& d84, int layer);
void bed_fractions_d35d90(const cell_array<float>& d35, const cell_array<float>& d50,
                          const cell_array<float>& d90, int layer);

void bed_fractions_copy(int from_layer, int to_layer);

// After a change of the composition outside a step: ghost cells take the fractions of their cells, and pbk1,
// d50 and d90 follow the top layer.
void bed_composition_settle();

// Not even the coarsest of these diameters is sand: most likely they were in m where mm count. The last lines
// of the warning tell their source.
void warn_if_finer_than_sand(std::span<const float> diameters, const message_lines& source);

}  // namespace kor
