// From what the transformation leaves to what is reported: the wave forcing, the merged fields, the set-up,
// and the text files.
#pragma once

#include "base/array.h"
#include "wave/results/text_files.h"

namespace kor {

// The wave forcing rs_gradx, rs_grady from the radiation stresses; after a second pass that of both passes.
void wave_fields();

// Merges reflected waves and passes, makes setup_level and turns the directions into the file's frame, and
// writes the text files on the way. A first pass writes only its spectra at cells and keeps the rest for the
// second.
void wave_postproc(wave_text_files& files);

// setup_level, and wv_setup with run-up and water level.
void wave_setup_levels();

// Where nothing varies across the grid, neither should the waves: the columns before the first variation take
// the values of their middle row, which the side boundaries have not disturbed.
int wave_uniform_columns();  // how many they are
template <class T>
void spread_middle_row(array2<T>& field, int i) {
    const int rows = field.last(2) - 1;  // without the margin
    for (int j = 1; j <= rows; ++j) field(i, j) = field(i, std::max(1, rows / 2));
}

}  // namespace kor
