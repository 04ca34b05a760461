// The turn of one frequency's energy by some direction bins.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "state/wave_state.h"

namespace kor {

inline constexpr float smallest_turn = 0.01f;  // bins; less counts as none

// Whole bins pile up in the end bin; what the remaining fraction moves past it is lost.
inline void turn_bins(std::span<float> energy, float shift) {
    const int bins = int(energy.size());
    const float whole = std::trunc(shift), fraction = shift - whole;
    const int steps = int(std::clamp(whole, -float(bins), float(bins)));
    std::array<float, wave_max_bins> moved{};
    for (int m = 0; m < bins; ++m) moved[std::clamp(m + steps, 0, bins - 1)] += energy[m];

    const float share = std::abs(fraction) >= smallest_turn ? std::abs(fraction) : 0.0f;
    for (int m = 0; m < bins; ++m) {
        const int giver = fraction > 0 ? m - 1 : m + 1;
        energy[m] = (1 - share) * moved[m] + (giver >= 0 && giver < bins ? share * moved[giver] : 0.0f);
    }
}

}  // namespace kor
