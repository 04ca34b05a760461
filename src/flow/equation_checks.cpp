// Debug mode looks into the assembled equations before they are solved: the report names the first thing that
// went wrong, not what the solver made of it.
#include <cmath>

#include "base/messages.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "output/output.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"

namespace kor {

void check_uv_coefs() {
    solver.solver_status = status_iterate;
    const auto fault = [](int i, int equation, const char* line1, const char* line2 = nullptr) {
        if (line2)
            diag_print_warning(line1, line2);
        else
            diag_print_warning(line1);
        diag_solver_failure(i, equation);
        solver.solver_status = status_divergent;
    };
    constexpr const char *for_u = "for U velocity component", *for_v = "for V velocity component";
    for (int i = 1; i <= grid.ncells; ++i) {
        if (std::isnan(flow.su(i))) fault(i, eq_u, "Source term su(i) = NaN", for_u);
        if (std::isnan(flow.sv(i))) fault(i, eq_v, "Source term sv(i) = NaN", for_v);
        if (std::isnan(flow.spu(i))) fault(i, eq_u, "Source term spu(i) = NaN", for_u);
        if (std::isnan(flow.spv(i))) fault(i, eq_v, "Source term spv(i) = NaN", for_v);
        for (int k = 1; k <= grid.ncface(i); ++k) {
            if (std::isnan(flow.acoef(k, i)))
                fault(i, eq_u, "Coefficient term acoef(k,i) = NaN", "for velocity fields");
            if (flow.iwet(i) * flow.iwet(grid.cell2cell(k, i)) != 0) continue;
            if (std::abs(flow.flux(k, i)) > 1e-15f) fault(i, eq_u, "Non-zero flux between at dry boundary");
            if (std::abs(flow.acoef(k, i)) >= 1e-15f)
                fault(i, eq_u, "Non-zero coefficient at dry boundary for velocity fields");
        }
    }
    if (solver.solver_status == status_divergent) diag_repeated_step();
}

void check_transport_coefs(int equation) {
    solver.solver_status = status_iterate;
    bool dumped = false;
    for (int i = 1; i <= grid.ncells; ++i) {
        const auto check = [&](const char* name, float value) {
            if (!std::isnan(value)) return;
            console_line(" " + std::string(name) + "=NaN");
            diag_solver_failure(i, equation);
            solver.solver_status = status_divergent;
        };
        check("su(i)", flow.su(i));
        check("sp(i)", flow.sp(i));
        for (int k = 1; k <= grid.ncface(i); ++k) check("acoef(k,i)", flow.acoef(k, i));
        if (solver.solver_status == status_divergent && !dumped) diag_repeated_step();
        dumped = solver.solver_status == status_divergent;
    }
}

}  // namespace kor
