// One time step of sediment transport, after that of the flow. Outer iterations find the concentrations of
// the classes and the change of the bed in turn, until they agree with the bed's composition and its hard
// bottom.
#include <algorithm>
#include <cmath>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "flow/flow_step.h"
#include "sediment/bed/bed.h"
#include "sediment/sediment.h"
#include "sediment/transport/sed_step.h"
#include "sediment/transport/transport.h"
#include "solvers/incomplete_lu.h"
#include "solvers/solver_def.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "structures/structures.h"

namespace kor {

namespace {

constexpr float single_precision = 1e-6f;  // the share of a value below which no residual can fall

bool is_equilibrium_model() { return sed.sed_formulation == sed_exner; }

// A relaxed concentration lags behind when the iterations run out, as they do where the water crosses many
// cells in a step or the capacity is damped. The lag would be sand lost or made.
void prepare_solver() {
    solver.relax[eq_sediment] = 1.0f;
    keep_factors(flow_matrices + sed.nsed);
}

// Only a saved state holds the total-load correction before the first step. A cold start's first step fills
// the water with sand, a leap which three levels would carry on out of nothing.
void start_time_levels() {
    if (sed.steps_made == 0 && !sed.btk_read) sed.btk1 = sed.btk;
    if (sed.steps_made <= 1 && three_level()) {
        sed.h2 = flow.h1;
        sed.Ctk2 = sed.Ctk1;
        sed.btk2 = sed.btk1;
    }
}

void prepare_iterations() {
    const_wave_update();
    hiding_exposure();
    sed_capacity();
    sed_inflow_rate();
    sed_total_load_correction();
    start_time_levels();
    assemble_water_column();
    sed_adaptation();
    if (sorting_active) {
        sorting_adaptation();
        mixing_layer();
    }
    find_thin_cover();
}

float largest_concentration(int k) {
    float largest = 0.0f;
#pragma omp parallel for simd schedule(static) reduction(max : largest)
    for (int i = 1; i <= grid.ncells; ++i) largest = std::max(largest, sed.Ctk(i, k));
    return largest;
}

struct iteration_result {
    float residual = 0.0f;  // the largest of the classes, kg/m3
    bool converged = true;
};

iteration_result iterate() {
    iteration_result result;
    for (int k = 1; k <= sed.nsed; ++k) {
        const float residual = is_equilibrium_model() ? exner_set_class(k) : net_solve_class(k);
        result.residual = std::max(result.residual, residual);
        result.converged =
            result.converged && residual <= sed.conc_tolerance + single_precision * largest_concentration(k);
    }
    sed_slope_diffusion();
    if (sed.wave_sed_trans) sed_wave_trans();
    note_bed_sources();
    if (is_equilibrium_model()) exner_divergence();

    sed.bed_comp_resid = 0.0f;
    if (sorting_active)
        bedchangesort();
    else
        bedchange();
    struct_bed_fix();
    const bool damped = bedchange_damp();
    if (damped || !(sed.bed_comp_resid <= sed.bed_tolerance + single_precision)) result.converged = false;
    return result;
}

// Every few iterations on the console, the last one in the log too
void report_iteration(float residual, bool last) {
    if (sed.nsed > 1 && !sed.sed_coupling) return;
    if (!last && sed.sed_iter % timing.iter_print_interval != 0) return;
    std::string line =
        "   Sediment iteration" + integer(sed.sed_iter, 4) + ", Ct_res=" + scientific(residual, 11, 4);
    if (sed.nsed > 1) line += ", pbk_res=" + scientific(sed.bed_comp_resid, 11, 4);
    console_line(line);
    if (last) log_lines({line});
}

// When the iterations run out, the step goes on with what it has.
void iterate_to_convergence() {
    const int status_of_flow = solver.solver_status;  // the clock reads it next
    for (sed.sed_iter = 1;; ++sed.sed_iter) {
        const iteration_result result = iterate();
        const bool last = result.converged || sed.sed_iter >= sed.sed_max_iter;
        report_iteration(result.residual, last);
        if (last) break;
    }
    solver.solver_status = status_of_flow;
}

// The film on a dry cell holds the sand of much more water, so it may exceed the density of the grains.
bool is_sound(int i) {
    for (int k = 1; k <= sed.nsed; ++k) {
        const float C = sed.Ctk(i, k);
        if (!std::isfinite(C) || !std::isfinite(sed.pbk(i, k, 1))) return false;
        if (C > sed.sed_density && flow.iwet(i) != 0) return false;
    }
    return std::isfinite(sed.dzb(i));
}

void stop_if_divergent() {
    bool sound = true;
#pragma omp parallel for schedule(static) reduction(&& : sound)
    for (int i = 1; i <= grid.ncells; ++i) sound = sound && is_sound(i);
    if (!sound) stop_divergent();
}

// The iterations may have run out before bed and water agreed. So the bed takes exactly what the water gave.
void settle_sorted_bed() {
    bedchange();
    struct_bed_fix();
    bedsort_settle();
}

void update_composition() {
    if (sorting_active) bedgrad();
    sedpercentile(50, sed.d50);
    sedpercentile(90, sed.d90);
}

}  // namespace

void sed_imp() {
    morph_active = timing.time_hrs >= sed.morph_start_time && sed.morph_accel_factor >= 1e-6f;
    sorting_active =
        !sed.single_grain_size && sed.calc_bed_composition && timing.time_hrs >= sed.bed_comp_start_time;
    if (sed.steps_made == 0) prepare_solver();
    prepare_iterations();
    iterate_to_convergence();
    if (sorting_active) settle_sorted_bed();
    stop_if_divergent();
    if (!is_equilibrium_model()) net_gradients();
    if (!sed.single_grain_size) update_composition();
    if (morph_active) sed_bed_update();

    sed_total();
    sed_step_stat();
    if (sed.calc_sed_budget && morph_active) sed_budget();
    sed_bnd_ghost();
    if (three_level()) std::ranges::copy(flow.h1, sed.h2.begin());
    ++sed.steps_made;
}

}  // namespace kor
