#include "sediment/transport/class_field.h"

#include <limits>

#include "numerics/gradients/derivatives.h"
#include "solvers/shared_loops.h"
#include "state/sed_state.h"

namespace kor {

namespace {

void copy_in(const array2<float>& classes, int k, cell_array<float>& field) {
    if (field.extent() != grid.ncells_total) field.alloc(grid.ncells_total);
    for_rows(grid.ncells_total, [&, k](int i) { field(i) = classes(i, k); });
}

void copy_out(const cell_array<float>& field, array2<float>& classes, int k) {
    for_rows(grid.ncells, [&, k](int i) { classes(i, k) = field(i); });
}

}  // namespace

void class_field::load(int k) { copy_in(sed.Ctk, k, C); }

void class_field::load_gradient(int k) {
    copy_in(sed.dCtkx, k, dCx);
    copy_in(sed.dCtky, k, dCy);
}

void class_field::renew_gradient(int k) {
    load(k);
    load_gradient(k);
    der_grad_eval(der_stencil_wet, der.der_limiter, C, dCx, dCy);
    keep_in_range(C, 0.0f, std::numeric_limits<float>::max(), dCx, dCy);
    copy_out(dCx, sed.dCtkx, k);
    copy_out(dCy, sed.dCtky, k);
}

}  // namespace kor
