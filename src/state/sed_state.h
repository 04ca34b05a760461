// The record of sediment transport. Suffix 1 marks the previous time level, suffix 2 the one before it.
#pragma once

#include "base/array.h"

namespace kor {

struct sed_state {
    bool calc_sedtrans = false;
    bool single_grain_size = true;
    int nsed = 0;        // size classes
    int tlc_method = 1;  // total-load correction factor: 0 constant, else computed

    cell_array<float> zb1;           // previous bed elevation, m
    cell_array<float> alphat;        // total-load adaptation coefficient
    cell_array<float> dzb;           // bed change, m
    cell_array<float> Ct;            // total concentration, kg/m3
    array2<float> Ctk, Ctk1, Ctk2;   // (i, class) concentration, kg/m3
    array2<float> btk, btk1, btk2;   // (i, class) total-load correction factor
    array2<float> dzbk;              // (i, class) bed change, m
    array2<float> Sb;                // (i, class) bed-slope source
    array2<float> varsigma;          // (i, class) hiding and exposure correction
    array2<float> CtstarP, Ctkstar;  // (i, class) potential and equilibrium concentration, kg/m3
    array2<float> rsk;               // (i, class) suspended fraction
    array1<float> wsfall;            // (class) fall velocity, m/s
    array3<float> pbk;               // (i, class, layer) fractions in the bed layers
    array2<float> pbk1;              // (i, class) in the top layer
    array2<float> db, db1;           // (i, layer) thickness, m
};
inline sed_state sed;

}  // namespace kor
