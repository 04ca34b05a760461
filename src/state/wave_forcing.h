// The waves on the cells of the flow grid: the fields in force at the present flow time, and those of the two
// wave times between which they are interpolated. Empty in a run without waves.
#pragma once

#include <vector>

#include "base/array.h"

namespace kor {

// The wave fields of one time. Vectors have their components along the flow grid's axes.
struct interpolated_waves {
    cell_array<float> Whgt, Wper;          // significant height, m, and peak period, s
    cell_array<float> wdiss;               // dissipation by breaking, W/m2
    cell_array<float> wbreak;              // breaking index: 1 breaking, 0 not, between them after smoothing
    cell_array<float> wavestrx, wavestry;  // force on the water per area and density, m2/s2
    cell_array<float> wunitx, wunity;      // unit vector of the direction in which the waves travel
};
inline constexpr cell_array<float> interpolated_waves::*interpolated_fields[] = {
    &interpolated_waves::Whgt,   &interpolated_waves::Wper,     &interpolated_waves::wdiss,
    &interpolated_waves::wbreak, &interpolated_waves::wavestrx, &interpolated_waves::wavestry,
    &interpolated_waves::wunitx, &interpolated_waves::wunity};

// Its base part holds the fields in force: interpolated in time, ramped, and limited by the present depth.
struct wave_forcing_state : interpolated_waves {
    cell_array<float> Wang;              // the direction's angle from the grid's x axis, radians
    cell_array<float> Wlen;              // wave length, m
    cell_array<float> Worb, Worbrep;     // bottom orbital velocity and its representative value, m/s
    cell_array<float> rol_energy;        // roller energy, J/m2; 0 unless the roller is on
    cell_array<float> wavstrx, wavstry;  // the force as nan_check_waves finds it; nothing else has them
    cell_array<float> wave_wet_hist;     // 0 where a cell has stayed dry since this was cleared, else 1

    interpolated_waves prev, next;              // at the earlier and the later wave time, never ramped
    double wtime_prev = 0.0, wtime_next = 0.0;  // those times, s
    float tide_prev = 0.0f;                     // mean level of the boundaries when the waves were last run,
    float tide_next = 0.0f;                     // and at wtime_next, m
    std::vector<float> tide_rise;               // of each in between, in the order of for_each_level_boundary
};
inline wave_forcing_state wave_forcing;

}  // namespace kor
