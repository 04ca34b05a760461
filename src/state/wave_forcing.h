// The wave forcing on the flow grid at the present flow time; empty in a run without waves.
#pragma once

#include "base/array.h"

namespace kor {

struct wave_forcing_state {
    cell_array<float> Whgt, Wper, Wlen;    // wave height, m, period, s, and length, m
    cell_array<float> wavestrx, wavestry;  // wave forcing of the momentum equations
    cell_array<float> wunitx, wunity;      // unit vector of the wave direction
    cell_array<float> Wang;                // its angle from the grid's x axis, radians
    cell_array<float> Worb, Worbrep;       // bottom orbital velocity and its representative value, m/s
    cell_array<float> wdiss;               // dissipation by breaking
};
inline wave_forcing_state wave_forcing;

}  // namespace kor
