// The parts of an implicit flow step, in the order in which flow_imp takes them. They work on the record
// flow; each says what it needs and what it leaves.
#pragma once

#include <algorithm>
#include <cmath>

#include "numerics/advection/advection.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

inline float depth_from_level(int i) { return std::max(flow.min_depth, flow.p(i) * gravinv - grid.zb(i)); }

// The level, times 9.81, that a dry cell needs to flood: so much above the drying depth that rounding cannot
// keep it dry
inline float film_level(int i) {
    const float zb = grid.zb(i);
    return gravity * (zb + flow.drying_depth + 1e-6f * (std::abs(zb) + flow.drying_depth));
}

// Of the new level in the time derivative
inline float new_level_weight() { return timing.temporal_scheme == scheme_two_level ? 1.0f : timing.tl_c1; }

// Of a velocity correction, beside that of the neighbours
inline float own_share(float anbsum) { return std::max(1.0f - anbsum, 1e-6f); }

// Once at the start of a step

// Part of flow_wetdry: finds the bodies of connected water, and dries those that count as ponds.
void settle_water_bodies();
void find_overfalls();  // part of it, between the two
bool any_overfalls();
bool lies_on_steep_slope(int i);  // and water comes down it to cell i
// The three-level scheme carries on a part of the last step's flow, also through a face that has closed since
// and out of a cell that is empty. That flow is taken out of the oldest level, h2 and p2, on both sides.
void forget_closed_faces();
void flow_srcsnk_static();  // the terms that the iterations do not change

// In every outer iteration
void coeffsourcesink_uv(advection_function A);  // assembles the momentum equations
void check_uv_coefs();                          // in debug mode: reports what is wrong with them
void coefsourcesink_pp();                       // face fluxes, and the equation of the pressure correction
// At overfalls. The first follows flow_grad_interp: no slope of the water reaches across them. Two are parts
// of coefsourcesink_pp: what falls, and how it answers the correction above a slope. The last one gives that
// answer, as pvfc does at other faces.
void part_levels_at_overfalls();
void set_overfall_fluxes();
void couple_overfalls();
void correct_overfalls();
// Between the solve and pvfc: shifts the correction in every body of water without a given level, until the
// sum of the body's equations is right.
void shift_free_bodies();
void pvfc();             // velocities, pressure and fluxes from its solution
void flow_conv_check();  // sets solver.solver_status

// For coefsourcesink_pp: the face fluxes, and in the same pass the coefficients acoef of the pressure
// correction.
void flow_imp_flux_noskew();
void flow_imp_flux_skew();
void flow_imp_flux_mesh();  // the skewed faces of a mesh; with the correction's gradient from
                            // mesh_surface_gradient

// The same with velocity and pressure gradient interpolated apart. No run calls these.
void flow_imp_flux_noskew_rc();
void flow_imp_flux_skew_rc();

void copy_levels_to_dummy_cells();  // from the cell before them, where no level is given

// When a step breaks down
void flow_grad_restart();  // flow_grad_interp for a step that starts again, without limiters and corrections
[[noreturn]] void stop_divergent();  // and leave the fields of the step

// At the end of a step

// The pressure correction takes the levels of dry cells from their neighbours, for the water that may flood
// them. No water has come through their faces, though: a cell that still holds some keeps its level, and in
// others it rises no further than to the film with which the next step finds them wet.
void hold_dry_cells();
void flow_rainevap();

// A cell that has fallen dry within the step has given more water than it held. Its outward fluxes are cut to
// what it had, and the cells that received the difference give it back. Nothing else is corrected: what the
// iterations have left of an error stays, and shows in the volume balance.
void cut_overdrawn_fluxes();
void velface_eta();
void flow_vol_balance();

// Over the wet cells: the values of largest magnitude, with their sign, and the number of each one's cell.
struct step_extreme {
    float value = 0.0f;
    int cell = 1;
};
struct step_statistics {
    step_extreme stat_p, stat_u, stat_v;
    step_extreme stat_cr;  // Courant number
};
extern step_statistics step_stat;
void flow_step_stat(bool print);

void flow_crossdiff();  // optional terms of the momentum equations. No run calls it.

// Puts the previous time level back in force, with that of sediment and salinity; in time_levels.cpp.
void restore_previous_level();

}  // namespace kor
