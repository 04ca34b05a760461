// The cells of the computational wave grid: the loop over them, and a depth with a meaning of its own.
#pragma once

#include <concepts>

#include "state/wave_state.h"

namespace kor {

// The depth of a mound cell that stands out of the still water, m. The march knows such cells by this very
// number, and replaces it once it has the waves that wash over them.
inline constexpr float wave_emerged_marker = 0.01f;

// Calls visit(i, j), or visit(i, j, the same cell on the file's grid), row by row with i rising.
template <class Visit>
void for_each_wave_cell(Visit visit) {
    const wave_orientation turn = wave.orientation();
    for (int j = 1; j <= wave.nj_c; ++j)
        for (int i = 1; i <= wave.ni_c; ++i) {
            if constexpr (std::invocable<Visit, int, int>)
                visit(i, j);
            else
                visit(i, j, turn.to_file({i, j}));
        }
}

// The depth of a cell without the waves, m: of land the negative height of its bed.
inline float still_depth(int i, int j) {
    const wave_cell file = wave.orientation().to_file({i, j});
    return wave.depth_in(file.i, file.j) + wave.water_level;
}

// The value of a field of the other pass, whose grid is turned by half a turn, at cell (i, j) of this one.
template <class T>
T opposite(const array2<T>& field, int i, int j) {
    return field(wave.ni_c + 1 - i, wave.nj_c + 1 - j);
}

// Moves a field to the other pass's grid. With its margin it is stored symmetrically.
inline void turn_by_half(array2<float>& field) { std::reverse(field.begin(), field.end()); }

}  // namespace kor
