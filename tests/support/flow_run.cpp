#include "support/flow_run.h"

#include <algorithm>
#include <iostream>

#include "boundary/boundary.h"
#include "control/control.h"
#include "flow/flow.h"
#include "forcing/forcing.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/interpolation/interpolation.h"
#include "salinity/salinity.h"
#include "sediment/sediment.h"
#include "solvers/solver_def.h"
#include "state/boundary_state.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/sal_state.h"
#include "state/steer_state.h"
#include "structures/structures.h"
#include "support/take_cards.h"

namespace kor {

namespace {

void set_defaults() {
    flow_default();
    solver_names();
    fric_default();
    bound_default();
    struct_default();
    sed_default();
    sal_default();
    wind_default();
    der_default();
    steer = steer_state{};
    steer.steer_run_mode = run_flow;
}

// A file with one cell string: the first or the last row of a Cartesian or telescoping grid.
std::string row_of_cells(flow_run::edge where) {
    const auto [south, north] = std::minmax_element(grid.y.begin(), grid.y.begin() + grid.ncells);
    const float y = where == flow_run::edge::south ? *south : *north;
    std::string cells;
    int count = 0;
    for (int i = 1; i <= grid.ncells; ++i) {
        if (grid.y(i) != y) continue;
        const bool cartesian = grid.grid_type == grid_cartesian;
        const int id = cartesian ? (grid.cell_j(i) - 1) * grid.grid_ni + grid.cell_i(i) : grid.cell_id(i);
        cells += std::to_string(id) + "\n";
        ++count;
    }
    return "1\n" + std::to_string(count) + "\n" + cells;
}

}  // namespace

flow_run::flow_run(float dt) : console_(std::cout.rdbuf(nullptr)) {
    set_defaults();
    timing.dt = timing.dt_prev = dt;
    timing.dt_base = timing.dt_dp = dt;
    timing.time_end = 1e30f;
}

flow_run::~flow_run() {
    std::cout.rdbuf(console_);
    std::cout.clear();
    flow_dealloc();
    set_defaults();
}

std::string flow_run::string_card(edge where) {
    const std::string number = where == edge::south ? "1" : "2";
    if (!folder_) folder_.emplace();
    // A mesh has its node strings already; its file only has to exist.
    return grid.grid_type == grid_mesh
               ? "NODESTRING \"" + folder_->write("test.2dm", "") + "\" " + number
               : "CELLSTRING \"" + folder_->write("edge" + number + ".bid", row_of_cells(where)) + "\" 1";
}

void flow_run::add_boundary(edge where, const std::string& forcing) {
    take_cards(bound_cards, "BOUNDARY_BEGIN\n" + string_card(where) + "\n" + forcing + "\nBOUNDARY_END\n");
}

void flow_run::start(const field& level, const field& u, const field& v) {
    bound_init();
    struct_init();
    flow_init();
    solver_alloc();
    node_weights_init();
    der_init();
    fric_init();
    wind_init();
    if (sed.calc_sedtrans) sed_init();
    if (salinity.calc_salinity) sal_init();
    for (int i = 1; i <= grid.ncells_total; ++i) {
        const double x = grid.xrel(i), y = grid.yrel(i);
        flow.p(i) = gravity * float(level(x, y));
        flow.u(i) = float(u(x, y));
        flow.v(i) = float(v(x, y));
    }
    derive_initial_flow();
    flow_update();
    timing.dt_prev = timing.dt;
}

void flow_run::step(int n) {
    for (int taken = 0; taken < n; ++taken) {
        flow_time_advance();
        flow_imp();
        if (sed.calc_sedtrans) sed_imp();
        if (salinity.calc_salinity) sal_imp();
        flow_update();
    }
}

double flow_run::volume() const {
    double sum = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) sum += double(flow.h(i)) * grid.areap(i);
    return sum;
}

}  // namespace kor
