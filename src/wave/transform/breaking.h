// Depth-limited breaking of the waves that reach a row: five formulas for the rate at which every bin of the
// row loses energy.
#pragma once

#include "state/wave_options.h"
#include "wave/transform/kinematics.h"

namespace kor {

struct breaking_row {
    mean_wave mean;
    float hs = 0;                 // m
    float gain_from_beside = 0;   // of Hrms^2, from the neighbouring row, m2/s
    float u = 0, v = 0;           // current, m/s
    bool sheltered = false;       // land lies behind the cell, or the waves are reflected ones
    bool broke_upstream = false;  // the flag of the previous column
};

wave_breaking brk_bj(const breaking_row& row);
wave_breaking brk_jb(const breaking_row& row);

// No run calls these: the set-up turns iwvbk into one of the two above.
wave_breaking brk_miche(const breaking_row& row);
wave_breaking brk_ck(const breaking_row& row);
wave_breaking brk_goda(const breaking_row& row);  // for every other value of iwvbk

// Sets the breaking rates of the column's segments; the forward march also notes brk_diss and brk_flag.
void find_breaking(column_geometry& column);

}  // namespace kor
