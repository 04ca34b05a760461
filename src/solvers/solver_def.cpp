// The solver settings: defaults, cards, and what follows from the grid.
#include "solvers/solver_def.h"

#include <algorithm>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "state/grid_def.h"

namespace kor {

solver_def solver;

void solver_names() { solver = solver_def{}; }

namespace {

void read_solver_name(text_stream& cards) { card_read_choice(cards, solver_name, solver.solver_index); }

// 0 stands for the solver's own limit.
int read_iterations(text_stream& cards) {
    int most = 0;
    card_read(cards, most);
    if (most < 0) card_error(cards, "A number of iterations cannot be negative");
    return most;
}

void read_limit(text_stream& cards, int ieq) {
    solver.maxit[ieq] = solver.maxit_base[ieq] = read_iterations(cards);
}

float read_relaxation(text_stream& cards) {
    float factor = 0.0f;
    card_read(cards, factor);
    if (!(factor > 0.0f)) card_error(cards, "The factor must be above 0");
    return factor;
}

void read_over_relaxation(text_stream& cards) {
    solver.sor_constant = read_relaxation(cards);
    if (!(solver.sor_constant < 2.0f)) card_error(cards, "The factor must be below 2");
}

const card_table solver_card_table = {
    {{"MATRIX_SOLVER", "SOLVER_TYPE"}, read_solver_name},
    {{"PRESSURE_ITERATIONS", "PRESSURE_ITER", "PRES_ITER", "PRESS_ITER"},
     [](text_stream& cards) { read_limit(cards, eq_pressure); }},
    {{"VELOCITY_ITERATIONS", "VELOCITY_ITER", "VEL_ITER"},
     [](text_stream& cards) {
         read_limit(cards, eq_u);
         solver.maxit[eq_v] = solver.maxit_base[eq_v] = solver.maxit[eq_u];
     }},
    {{"SEDIMENT_CONCENTRATION_ITERATIONS", "SEDIMENT_TRANSPORT_ITERATIONS"},
     [](text_stream& cards) {
         read_limit(cards, eq_sediment);
         solver.maxit[eq_sediment] = solver.maxit_base[eq_sediment] = std::max(solver.maxit[eq_sediment], 5);
     }},
    {{"HYDRO_MAX_ITERATIONS", "HYDRO_MAX_ITER", "SOLVER_MAX_ITER"},
     [](text_stream& cards) { solver.outer_maxit = solver.outer_maxit_base = read_iterations(cards); }},
    {{"PRESSURE_RELAXATION", "PRESSURE_RELAX", "PRES_RELAX"},
     [](text_stream& cards) { solver.relax[8] = read_relaxation(cards); }},
    {{"VELOCITY_RELAXATION", "VELOCITY_RELAX", "VEL_RELAX"},
     [](text_stream& cards) { solver.relax[eq_u] = solver.relax[eq_v] = read_relaxation(cards); }},
    {{"SUCCESSIVE_OVER_RELAXATION_CONSTANT", "SOR_CONSTANT"}, read_over_relaxation},
};

struct default_limits {
    int pressure, velocity, sediment, salinity;
    int cells_per_outer, outer;  // outer iterations: ncells / cells_per_outer + outer
};
constexpr default_limits limits_of_solver[] = {
    {40, 10, 10, 10, 0, 0},       // ADI
    {100, 30, 15, 15, 5000, 30},  // GAUSS-SEIDEL
    {80, 20, 15, 15, 5000, 30},   // GAUSS-SEIDEL-SOR
    {15, 5, 5, 5, 10000, 20},     // BICGSTAB
    {20, 5, 3, 3, 10000, 20},     // GMRES
    {20, 5, 3, 3, 10000, 20},     // HYBRID
    {30, 7, 5, 5, 10000, 20},     // SIP
    {30, 7, 5, 5, 10000, 20},     // ICCG
    {30, 7, 5, 5, 10000, 20},     // ICCGSTAB
};

// SIP and ICCG take faces 3 and 4 of a cell as leading to lower numbers, and faces 1 and 2 to higher ones.
bool has_five_point_order() {
    if (grid.njoint_cells > 0 || grid.ncells_mesh > 0) return false;
    for (int i = 1; i <= grid.ncells; ++i) {
        for (int k = 1; k <= 4; ++k) {
            const int neighbour = grid.cell2cell(k, i);
            if (neighbour <= grid.ncells && (neighbour < i) != (k >= 3)) return false;
        }
    }
    return true;
}

}  // namespace

bool solver_cards(text_stream& cards, const std::string& card) { return solver_card_table.read(cards, card); }

bool solver_depends_on_threads() {
    const int index = solver.solver_index;
    return index == solver_gauss_seidel || index == solver_sor || index == solver_hybrid;
}

bool solver_needs_rows() { return solver.solver_index == solver_sip || solver.solver_index == solver_iccg; }

void solver_init() {
    int& index = solver.solver_index;
    if (solver_needs_rows() && !has_five_point_order()) index = solver_gmres;

    const default_limits& limits = limits_of_solver[index];
    const int by_equation[] = {0,  // equations count from 1
                               limits.pressure,
                               limits.velocity,
                               limits.velocity,
                               limits.sediment,
                               limits.salinity};
    for (int ieq = eq_pressure; ieq <= eq_salinity; ++ieq)
        if (solver.maxit_base[ieq] == 0) solver.maxit[ieq] = by_equation[ieq];
    if (solver.outer_maxit_base == 0 && limits.cells_per_outer > 0)
        solver.outer_maxit = grid.ncells / limits.cells_per_outer + limits.outer;

    for (int ieq = eq_pressure; ieq <= eq_salinity; ++ieq) {
        solver.maxit_base[ieq] = solver.maxit[ieq];
        solver.resid[ieq] = 0.0f;
        solver.rms_res0[ieq] = 1.0e10f;
    }
    solver.outer_maxit_base = solver.outer_maxit;
}

}  // namespace kor
