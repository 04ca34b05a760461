// The parts of an implicit flow step, in the order in which flow_imp takes them. They work on the record
// flow; each says what it needs and what it leaves.
#pragma once

#include "numerics/advection.h"

namespace kor {

// Once at the start of a step: the terms that its iterations do not change.
void flow_srcsnk_static();

// In every outer iteration
void coeffsourcesink_uv(advection_function A);  // assembles the momentum equations
void check_uv_coefs();                          // in debug mode: reports what is wrong with them
void coefsourcesink_pp();                       // face fluxes, and the equation of the pressure correction
void pvfc();                                    // velocities, pressure and fluxes from its solution
void flow_conv_check();                         // sets solver.solver_status

void flow_grad_restart();  // flow_grad_interp for a step that starts again, without limiters and corrections

// At the end of a step

// Equations that are solved well everywhere may still leave a little too much or too little water in all: the
// longer the time step, the less the solution feels a level that is off by the same amount everywhere. So
// each body of water is raised or lowered until it holds what has flowed through its faces.
void close_volume_balance();

// The pressure correction takes the levels of dry cells from their neighbours, for the water that may flood
// them. No water has come through their faces, though: a cell that still holds some keeps its level, and in
// others it rises no further than to the film with which the next step finds them wet.
void hold_dry_cells();
void flow_rainevap();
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

void flow_crossdiff();  // optional terms of the momentum equations; no step uses them

// Puts the previous time level back in force, with that of sediment and salinity; in time_levels.cpp.
void restore_previous_level();

}  // namespace kor
