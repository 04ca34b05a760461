// Stands in for the flow step and the friction until they are built: the run advances its clock alone and
// says so.
// Whoever builds one of these routines removes it here.
#include <omp.h>

#include "base/messages.h"
#include "flow/flow.h"
#include "solvers/solver_def.h"

namespace kor {

void flow_init() {
    diag_print_warning("The flow equations are not built yet",
                       "  This run only advances its clock; it computes no flow");
    clock_init();
    flow_alloc();
    solver_init();
    if (timing.omp_threads > 0) omp_set_num_threads(timing.omp_threads);
}
void flow_print() {}

void flow_imp() {}
void flow_wetdry(int) {}
void flow_grad_interp() {}
void flow_convflux() {}

}  // namespace kor
