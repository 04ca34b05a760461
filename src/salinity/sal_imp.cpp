// One time step of the salinity S, which the water carries and which does not act on it:
//     d(h S)/dt + div(h U S) = div(h vis grad S).
// S times the continuity equation is taken off, so that what the flow step has left unbalanced in a cell
// cannot disturb a uniform field. The unknown is the change of S in the step: single precision would leave
// too few digits for it beside the 35 ppt of the sea.
#include <algorithm>
#include <cmath>
#include <limits>

#include "base/messages.h"
#include "base/run_state.h"
#include "base/table_interpolation.h"
#include "boundary/boundary_faces.h"
#include "flow/flow.h"
#include "numerics/advection/scalar_transport.h"
#include "numerics/gradients/derivatives.h"
#include "salinity/salinity.h"
#include "solvers/solver_def.h"
#include "state/sal_state.h"
#include "state/wind_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

constexpr float residual_reduction = 1e-4f, least_residual = 1e-6f;

struct salinity_range {
    float low, high;
};

// Behind their faces, where they act on inflow only.
void set_boundary_values() {
    for (sal_boundary& boundary : salinity.boundaries) {
        if (boundary.has_curve())
            boundary.value =
                series_at(boundary.times, timing.time_hrs, 1, boundary.itime).value(boundary.values);
        for_each_face(boundary, [&](int j, int, int, int g) {
            salinity.sal(g) = boundary.start(j) + timing.ramp * (boundary.value - boundary.start(j));
        });
    }
}

void repeat_cells_behind_free_faces() {
    for_each_face(salinity.free_faces, [](int, int i, int, int g) { salinity.sal(g) = salinity.sal(i); });
}

// Of the water that the step has mixed.
salinity_range previous_and_boundary_range() {
    float low = std::numeric_limits<float>::max(), high = 0.0f;
#pragma omp parallel for schedule(static) reduction(min : low) reduction(max : high)
    for (int i = 1; i <= grid.ncells; ++i) {
        low = std::min(low, salinity.sal1(i));
        high = std::max(high, salinity.sal1(i));
    }
    for (const sal_boundary& boundary : salinity.boundaries)
        for_each_face(boundary, [&](int, int, int, int g) {
            low = std::min(low, salinity.sal(g));
            high = std::max(high, salinity.sal(g));
        });
    return {low, high};
}

// All that does not depend on the change. The salinity is still the previous level's, but for the boundaries.
void assemble() {
    const cell_array<float>& sal = salinity.sal;
    const bool three_levels = timing.temporal_scheme == scheme_three_level;
    const auto eddy_viscosity = [](int k, int i, int) { return flow.viskt(k, i); };
    assemble_scalar_transport(eddy_viscosity, [&](int i, float) {
        const float area_per_dt = grid.areap(i) / timing.dt;
        float depth = flow.h1(i), source = 0.0f;
        // Three levels would leave a cell that drains fast no water to store its salt in.
        if (three_levels && flow.h2(i) <= 2.0f * flow.h1(i)) {
            depth = timing.tl_c2 * depth - timing.tl_c3 * flow.h2(i);
            source = timing.tl_c3 * flow.h2(i) * (sal(i) - salinity.sal2(i)) * area_per_dt;
        }
        for (int k = 1, faces = grid.ncface(i); k <= faces; ++k)
            source += flow.acoef(k, i) * (sal(grid.cell2cell(k, i)) - sal(i));
        const bool wet = flow.iwet(i) != 0;
        salinity.source(i) = wet ? source : 0.0f;
        flow.sp(i) = wet ? -depth * area_per_dt : -1.0f;
        salinity.change(i) = 0.0f;
    });
    for_each_face(salinity.free_faces, [](int, int i, int k, int) { flow.acoef(k, i) = 0.0f; });
    for (const culvert_flow& culvert : struct_culvert_flows()) flow.sp(culvert.to) -= culvert.discharge;
}

// What the last iteration's salinity adds: through culverts, and by the deferred corrections.
void update_source(const salinity_range& range) {
    cell_array<float>& sal = salinity.sal;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) flow.su(i) = salinity.source(i);
    for (const culvert_flow& culvert : struct_culvert_flows())
        flow.su(culvert.to) += culvert.discharge * (sal(culvert.from) - salinity.sal1(culvert.to));
    if (!grid_is_uniform()) {
        der_grad_eval(der_stencil_wet, der.der_limiter, sal, salinity.dsalx, salinity.dsaly);
        keep_in_range(sal, range.low, range.high, salinity.dsalx, salinity.dsaly);
    }
    defcor_scal(timing.adv_scheme, sal, salinity.dsalx, salinity.dsaly, flow.su);
}

void add_change() {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) salinity.sal(i) = salinity.sal1(i) + salinity.change(i);
    repeat_cells_behind_free_faces();
}

void iterate(const salinity_range& range) {
    // A relaxed change lags behind when the iterations run out, and the lag would be salt lost or made.
    solver.relax[eq_salinity] = 1.0f;
    float first_residual = 0.0f;
    for (int iteration = 1; iteration <= salinity.max_iterations; ++iteration) {
        update_source(range);
        if (run.debug_mode) check_transport_coefs(eq_salinity);
        solve(flow.acoef, flow.su, flow.sp, salinity.sal_res, salinity.change, eq_salinity);
        add_change();
        const float residual = solver.resid[eq_salinity];
        if (iteration == 1) first_residual = residual;
        if (!(residual >= residual_reduction * first_residual && residual >= least_residual)) return;
    }
}

void stop_unless_finite() {
    const float *first = salinity.sal.begin(), *end = first + grid.ncells;
    const float* failed = std::find_if_not(first, end, [](float value) { return std::isfinite(value); });
    if (failed == end) return;
    diag_solver_failure(int(failed - first) + 1, eq_salinity);
    diag_print_error("The salinity is not a number", "  Please check model setup and restart run");
}

// Rounding, high-order corrections and three time levels overshoot the range; rain and evaporation leave it
// rightly, as they carry no salt.
void clip_and_dilute(const salinity_range& range) {
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        const rain_rise rise = wind.rainevap_on ? flow_rain_rise(i) : rain_rise{};
        const auto dilution = [i](float rain) {
            return flow.h(i) > flow.min_depth ? std::max(flow.h(i) - rain, 0.0f) / flow.h(i) : 1.0f;
        };
        // Three levels have already carried on a part of the rain, so the range shrinks by all of it.
        const float added = dilution(rise.added), whole = dilution(rise.whole);
        salinity.sal(i) = std::clamp(salinity.sal(i) * added, range.low * std::min(added, whole),
                                     range.high * std::max(added, whole));
    }
    repeat_cells_behind_free_faces();
}

}  // namespace

void sal_imp() {
    const int flow_status = solver.solver_status;  // the clock reads it next
    set_boundary_values();
    const salinity_range range = previous_and_boundary_range();
    assemble();
    iterate(range);
    stop_unless_finite();
    clip_and_dilute(range);
    solver.solver_status = flow_status;
}

}  // namespace kor
