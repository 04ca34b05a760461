// The concentration of one size class, in the form that gradients, advection and solver take.
#pragma once

#include "base/array.h"

namespace kor {

struct class_field {
    cell_array<float> C;         // kg/m3
    cell_array<float> dCx, dCy;  // its gradient, kg/m4

    void load(int k);
    void load_gradient(int k);
    void renew_gradient(int k);  // from Ctk as it stands now, for the record too
};

}  // namespace kor
