// Stresses beside land, for the forces that their differences give.
#pragma once

#include <algorithm>

#include "base/array.h"

namespace kor {

// The stress f next to the water cell (i, j), where di or dj is 1 or -1. Land takes what reaches its edge:
// the cell's own stress, carried on by the change from the cell before it, but no more than the own one and
// not beyond 0. So a wall bears what meets it, while on a beach, where the waves have broken, the water takes
// all.
template <class HasWater>
float stress_beside(const array2<float>& f, int i, int j, int di, int dj, HasWater has_water) {
    if (has_water(i + di, j + dj)) return f(i + di, j + dj);
    const float own = f(i, j), before = has_water(i - di, j - dj) ? f(i - di, j - dj) : own;
    const float at_edge = std::clamp(2 * own - before, std::min(own, 0.0f), std::max(own, 0.0f));
    return 2 * at_edge - own;  // the edge lies in the middle
}

}  // namespace kor
