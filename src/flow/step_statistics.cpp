// The largest values of a step, for its report and for the convergence test.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "state/grid_def.h"

namespace kor {

step_statistics step_stat;

namespace {

// Of two equal values the one with the lower cell number stays, so that the number of threads makes no
// difference.
void take(step_extreme& best, float value, int cell) {
    const float size = std::abs(value), best_size = std::abs(best.value);
    if (size > best_size || (size == best_size && size > 0.0f && cell < best.cell)) best = {value, cell};
}

void merge(step_statistics& into, const step_statistics& other) {
    take(into.stat_p, other.stat_p.value, other.stat_p.cell);
    take(into.stat_u, other.stat_u.value, other.stat_u.cell);
    take(into.stat_v, other.stat_v.value, other.stat_v.cell);
    take(into.stat_cr, other.stat_cr.value, other.stat_cr.cell);
}
#pragma omp declare reduction(extremes:step_statistics : merge(omp_out, omp_in))

float courant_number(int i) {
    const float u = std::abs(flow.u(i)), v = std::abs(flow.v(i)), c = std::sqrt(gravity * flow.h(i));
    if (grid.nsimple_cells >= 1)
        return timing.dt * std::max((u + c) / grid.cell_dx(i), (v + c) / grid.cell_dy(i));
    return timing.dt * (std::max(u, v) + c) / std::sqrt(grid.areap(i));
}

std::string cell_value(const char* name, const step_extreme& at, float value, int width, int decimals) {
    return std::string(name) + "(" + integer(at.cell, 6) + ")=" + fixed(value, width, decimals);
}

}  // namespace

void flow_step_stat(bool print) {
    step_statistics found;
#pragma omp parallel for schedule(static) reduction(extremes : found)
    for (int i = 1; i <= grid.ncells; ++i) {
        if (flow.iwet(i) != 1) continue;
        take(found.stat_p, flow.p(i), i);
        take(found.stat_u, flow.u(i), i);
        take(found.stat_v, flow.v(i), i);
        take(found.stat_cr, courant_number(i), i);
    }
    for (step_extreme* value : {&found.stat_p, &found.stat_u, &found.stat_v, &found.stat_cr})
        value->cell = grid_input_number(value->cell);
    step_stat = found;
    if (!print) return;

    std::string line = "  " + cell_value("WSE", found.stat_p, found.stat_p.value * gravinv, 9, 4);
    line += ", " + cell_value("U", found.stat_u, found.stat_u.value, 7, 3);
    line += ", " + cell_value("V", found.stat_v, found.stat_v.value, 7, 3);
    if (timing.solution_scheme != scheme_implicit)
        line += ", " + cell_value("CR", found.stat_cr, found.stat_cr.value, 6, 3);
    console_line(line);
    log_lines({line});  // with the next step's first message
}

}  // namespace kor
