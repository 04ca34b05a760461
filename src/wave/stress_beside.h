// Stresses beside land, for the forces that their differences give.
#pragma once

#include <algorithm>

#include "base/array.h"

namespace kor {

// The stress f next to the water cell (i, j), where di or dj is 1 or -1; depth(i, j) is 0 on land and beyond
// the grid.
//
// Land bears the stress that reaches its edge: the cell's own, carried on by half the change from the cell
// before it, between 0 and the own one. On a beach, where the bed rises out of the water as steeply as
// before, the waves break ever more on that way. There the whole change goes on, so that the water takes all
// the stress even where the surf zone is one cell wide.
template <class Depth>
float stress_beside(const array2<float>& f, int i, int j, int di, int dj, Depth depth) {
    if (depth(i + di, j + dj) > 0) return f(i + di, j + dj);
    const float own = f(i, j), depth_before = depth(i - di, j - dj);
    const float change = depth_before > 0 ? own - f(i - di, j - dj) : 0.0f;
    // The depth before is twice the own one if the land lies at the waterline.
    const bool on_beach = depth_before > 1.9f * depth(i, j);
    const float at_edge =
        std::clamp(own + (on_beach ? change : change / 2), std::min(own, 0.0f), std::max(own, 0.0f));
    return 2 * at_edge - own;  // the edge lies in the middle
}

// The distance between the places of the stresses on both sides of cell k. That on land lies as far off as if
// the land's cell were as wide as this one.
inline float span_of_stresses(const array1<float>& width, int k, bool water_before, bool water_behind) {
    return width(k) + (width(water_before ? k - 1 : k) + width(water_behind ? k + 1 : k)) / 2;
}

}  // namespace kor
