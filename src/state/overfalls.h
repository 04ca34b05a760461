// Where water falls free (flow/overfalls.cpp): found at the start of every flow step, until the water below
// drowns it.
#pragma once

#include "base/array.h"

namespace kor {

enum overfall_kind { no_overfall, crest_overfall, slope_overfall };

// At face k of cell i, the same on both sides; empty without a flow
inline face_array<int> overfall_at;

inline bool is_overfall(int k, int i) { return !overfall_at.empty() && overfall_at(k, i) != no_overfall; }
inline bool is_crest_overfall(int k, int i) {
    return !overfall_at.empty() && overfall_at(k, i) == crest_overfall;
}

}  // namespace kor
