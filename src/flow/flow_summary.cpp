// The flow model's block in the summary of the set-up.
#include <algorithm>
#include <string>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "flow/flow.h"
#include "numerics/advection/advection.h"
#include "numerics/gradients/derivatives.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"
#include "state/steer_state.h"

namespace kor {

namespace {

class summary {
  public:
    void line(std::string_view label, std::string_view value = "", std::string_view unit = "") {
        lines_.push_back(std::string(label) + std::string(value) + std::string(unit));
    }
    // Words and switches stand in one column.
    void word(std::string_view label, std::string_view value) { line(left(label, 32), value); }
    void on_off(std::string_view label, bool value) { word(label, value ? "ON" : "OFF"); }
    void print() const { diag_print_message(lines_); }

  private:
    message_lines lines_;
};

std::string start_time() {
    const int* date = timing.start_date;
    const auto two = [date](int part) { return integer(date[part], 2, 2); };
    return integer(date[0], 4) + "-" + two(1) + "-" + two(2) + " " + two(3) + ":" + two(4) + ":" + two(5);
}

void add_water_and_time(summary& s) {
    s.line("  Water Properties:");
    s.line("    Temperature:             ", fixed(flow.water_temperature, 8, 2), " deg C");
    if (flow.density_formula != density_given ||
        flow.viscosity_formula == viscosity_of_temperature_and_salinity) {
        s.line("    Salinity:                ", fixed(flow.water_salinity, 8, 2), " ppt");
        s.line("      Note: Used for constant viscosity and density if not specified");
    }
    s.line("    Density:                  ", fixed(flow.water_density, 9, 2), " kg/m^3");
    s.line("    Kinematic Viscosity:      ", scientific(flow.water_viscosity, 11, 3), " m^2/s");

    s.line("  Timing");
    s.line("    Simulation Start Time:      ", start_time(), " UTC");
    s.line("    Hydrodynamic time step:    ", fixed(timing.dt, 9, 3), " sec");
    s.line("         Note: Same time step for sediment, morphology change and salinity");
    s.line("    Simulation Duration:    ", fixed(timing.duration_run, 11, 3), " hours");
    s.line("    Ramp Duration:          ", fixed(timing.duration_ramp, 10, 3), " hours");
}

void add_physics(summary& s) {
    const bool waves = steer.steer_run_mode > run_flow;
    s.line("  Wetting and Drying");
    s.line("    Drying Depth:            ", fixed(flow.drying_depth, 8, 3), " m");
    s.on_off("    Water Ponding:", flow.water_ponding);
    s.on_off("    Narrow Channels:", flow.narrow_channels);
    if (flow.narrow_channels) {
        s.line("    One-cell Drying Depth: ", fixed(flow.drying_depth_one_cell, 8, 3), " m");
        s.line("    Two-cell Drying Depth: ", fixed(flow.drying_depth_two_cell, 8, 3), " m");
    }
    if (waves) {
        s.on_off("  Wave Mass Flux:", flow.wave_mass_flux);
        if (flow.wave_mass_flux) s.on_off("    Roller Mass Flux:", roller.roller_mass_flux);
    }

    const bool constant = flow.coriolis_plane == f_plane;
    s.word("  Coriolis Approximation:", constant ? "F-PLANE" : "BETA-PLANE");
    s.line("    Average Latitude:         ", fixed(grid.grid_latitude, 8, 3), " deg");
    if (constant)
        s.line("    Constant Value:           ", scientific(flow.coriolis_f0, 11, 3), " 1/s");
    else
        s.line("    Central Value:            ", scientific(flow.coriolis_f0, 12, 3), " 1/s");

    s.word("  Turbulence Model:", turbulence_names[flow.turbulence_model]);
    s.line("    Coefficients");
    s.line("    Constant:                  ", scientific(flow.eddy_constant, 10, 3));
    if (flow.turbulence_model >= turbulence_parabolic)
        s.line("    Current Bottom Shear:      ", fixed(flow.eddy_bottom, 6, 3));
    if (flow.turbulence_model >= turbulence_subgrid_wu)
        s.line("    Current Horizontal Shear:  ", fixed(flow.eddy_horiz, 6, 3));
    if (waves) {
        s.line("    Wave Bottom Shear:         ", fixed(flow.eddy_wave, 6, 3));
        s.line("    Wave Breaking:             ", fixed(flow.eddy_wave_breaking, 6, 3));
    }
}

void add_implicit_scheme(summary& s) {
    const time_state& t = timing;
    const int index = solver.solver_index;
    s.word("    Solution Scheme:", "IMPLICIT");
    if (t.dt < 1.0f) {
        s.line("");
        s.line(" WARNING: Extremely small time step for implicit scheme");
    }
    s.word("    Temporal Scheme:", t.temporal_scheme == scheme_two_level ? "TWO-LEVEL" : "THREE-LEVEL");
    if (t.temporal_scheme != scheme_two_level)
        s.line("    Implicit Weighting Factor: ", fixed(t.implicit_weight, 6, 3));
    s.word("    Advection Scheme:", adv_scheme_names[t.adv_scheme]);
    s.word("    Matrix Solver:", solver_name[index]);
    if (index == solver_sor || index == solver_hybrid)
        s.line("    SOR Constant:           ", fixed(solver.sor_constant, 9, 3));
    s.word("    Maximum Solver Iterations:", integer(solver.outer_maxit, 3));
    s.word("    Pressure Iterations:", integer(solver.maxit[eq_pressure], 3));
    s.word("    Velocity Iterations:", integer(solver.maxit[eq_u], 3));
    s.word("    Pressure Relaxation:", fixed(solver.relax[8], 6, 3));
    s.word("    Velocity Relaxation:", fixed(solver.relax[eq_u], 6, 3));
    s.word("    Pressure Max Residual:", scientific(t.pres_max_res, 9, 2));
    s.word("    Pressure Target Residual:", scientific(t.pres_target_res, 9, 2));
    s.word("    Pressure Min Residual:", scientific(t.pres_min_res, 9, 2));
    s.word("    Velocity Max Residual:", scientific(t.vel_max_res, 9, 2));
    s.word("    Velocity Target Residual:", scientific(t.vel_target_res, 9, 2));
    s.word("    Velocity Min Residual:", scientific(t.vel_min_res, 9, 2));
    s.line("    Water Level Max:            ", fixed(t.water_level_max * gravinv, 7, 3), " m");
    s.line("    Velocity Max:               ", fixed(t.velocity_max, 7, 3), " m/s");
    s.on_off("    Skewness Correction:", t.skewness_correction);
    s.word("    Slope Limiter:", der_limiter_names[der.der_limiter]);
    s.word("    Spatial Derivative Scheme:", der_method_names[der.der_method]);
}

void add_explicit_scheme(summary& s) {
    s.word("   Solution Scheme:", timing.solution_scheme == scheme_explicit ? "EXPLICIT" : "SEMI_IMPLICIT");
    s.line("    Order Accuracy:            ", integer(timing.explicit_order, 3));
    s.word("    Riemann Solver:", riemann_names[timing.riemann_solver - 1]);
    s.word("    Spatial Derivative Scheme:", der_method_names[der.der_method]);
    s.word("    Slope Limiter:", der_limiter_names[der.der_limiter]);
}

}  // namespace

void flow_print() {
    summary s;
    s.line("");
    s.line("Hydrodynamics");
    add_water_and_time(s);
    add_physics(s);
    s.line("  Numerical Methods");
    if (timing.solution_scheme == scheme_implicit)
        add_implicit_scheme(s);
    else
        add_explicit_scheme(s);
    s.line("    Maximum Number of Threads:  ", integer(timing.omp_threads_max, 3));
    s.line("    Number of Threads used:     ", integer(timing.omp_threads, 3));
    s.print();
}

}  // namespace kor
