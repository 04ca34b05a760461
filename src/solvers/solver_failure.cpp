// The report on a failed equation. Until the dump of the cell's whole state takes its place, it names the
// equation, the iteration and the cell.
#include "base/messages.h"
#include "flow/flow_state.h"
#include "solvers/solver_def.h"

namespace kor {

void diag_solver_failure(int i, int ieq) {
    static constexpr const char* equation_name[] = {"",           "pressure",           "U-momentum",
                                                    "V-momentum", "sediment transport", "salinity transport"};
    diag_print_message("", std::string("ERROR in solving the ") + equation_name[ieq] + " equation",
                       "Iteration: " + std::to_string(timing.flow_iter), "Cell ID: " + std::to_string(i));
}

}  // namespace kor
