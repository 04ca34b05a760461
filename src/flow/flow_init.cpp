// Turns the settings of the flow model into its working state once the grid is known.
#include <algorithm>

#include "base/thread_count.h"
#include "base/water.h"
#include "flow/flow.h"
#include "grid/grid.h"
#include "numerics/advection/advection.h"
#include "solvers/solver_def.h"
#include "state/boundary_state.h"

namespace kor {

namespace {

void find_water_properties() {
    flow_state& f = flow;
    const float temperature = f.water_temperature;
    switch (f.density_formula) {
        case density_given:
            f.water_salinity = water_salinity(temperature, f.water_density);
            break;
        case density_eckart:
            f.water_density = water_dens_eckart(temperature, f.water_salinity);
            break;
        case density_eos80:
            f.water_density = water_dens_eos80(temperature, f.water_salinity);
            break;
        case density_unesco:
            f.water_density = water_dens_unesco(temperature, f.water_salinity);
            break;
    }
    if (f.viscosity_formula == viscosity_of_temperature) f.water_viscosity = water_visc(temperature);
    if (f.viscosity_formula == viscosity_of_temperature_and_salinity)
        f.water_viscosity = water_visc_sal(temperature, f.water_salinity) / f.water_density;
}

void settle_drying_depths() {
    flow_state& f = flow;
    if (grid.ncells_mesh > 0) f.narrow_channels = true;
    f.drying_depth = std::max(f.drying_depth, 1e-5f);  // velocities are fluxes over depths
    if (!f.narrow_channels) {
        f.drying_depth_one_cell = 5.0f * f.drying_depth;
        f.drying_depth_two_cell = 2.0f * f.drying_depth;
    }
    f.min_depth = f.drying_depth;
}

void start_previous_levels() {
    flow_state& f = flow;
    f.u1 = f.u;
    f.v1 = f.v;
    f.p1 = f.p;
    f.h1 = f.h;
    if (!three_level()) return;
    f.u2 = f.u1;
    f.v2 = f.v1;
    f.p2 = f.p1;
    f.h2 = f.h1;
    const float w = timing.implicit_weight;
    timing.tl_c1 = 1.0f + 0.5f * w;
    timing.tl_c2 = 1.0f + w;
    timing.tl_c3 = 0.5f * w;
}

void find_coriolis_parameters() {
    flow.coriolis_f0 = coriolis_fplane(grid.grid_latitude);
    flow.fcor.alloc(grid.ncells_total, flow.coriolis_f0);
    if (flow.coriolis_plane != beta_plane) return;
    const cell_array<float>& northing = grid.ncells_mesh == 0 ? grid.yglobal : grid.y;
    coriolis_betaplane(grid.grid_latitude, float(mean_over_active_cells(northing)), northing, flow.fcor);
}

void settle_mixing_and_advection() {
    int &model = flow.turbulence_model, &scheme = timing.adv_scheme;
    if (model >= turbulence_subgrid_wu && flow.eddy_horiz < 1e-6f) model = turbulence_parabolic;
    // Without diffusion these schemes are the upwind scheme.
    const bool needs_diffusion = scheme >= adv_scheme_hybrid && scheme <= adv_scheme_exponential;
    if (model == turbulence_constant && flow.eddy_constant < 1e-6f && needs_diffusion)
        scheme = adv_scheme_upwind;
}

}  // namespace

void flow_init() {
    check_time_step();
    find_water_properties();
    clock_init();
    flow_alloc();
    settle_drying_depths();
    if (bnd.cellstrings.empty()) flow.water_ponding = true;  // or all water would count as cut off
    flow_wetdry();
    start_previous_levels();
    find_coriolis_parameters();
    settle_mixing_and_advection();
    solver_init();
    take_threads(timing.omp_threads, !solver_depends_on_threads());
    if (grid.njoint_cells == 0 && grid.ncells_mesh == 0) timing.skewness_correction = false;
}

}  // namespace kor
