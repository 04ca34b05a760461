// The parts of a sediment step that this folder gives, in the order in which sed_imp calls them. Hiding and
// capacity come before them (transport.h); the bed's parts stand in sediment/bed/bed.h.
#pragma once

namespace kor {

// Threads take turns at the loops with costly formulas: dry land costs nothing and lies together.
inline constexpr int cells_per_turn = 256;

// ---- Before the iterations

void sed_total_load_correction();  // btk, sed_beta_s and sed_epsv
void assemble_water_column();  // the classes' equations; Ctk of dry cells and of ghost cells at inflow faces
void sed_adaptation();         // alphat
void sorting_adaptation();     // alphat_sorting
void find_thin_cover();        // where the sand over a hard bottom may run out; limits sed_qwave2

// ---- In each iteration

// Ctkstar and Ctk of class k. Returns the residual, kg/m3: about how far Ctk was from its new value.
float net_solve_class(int k);
float exner_set_class(int k);

void sed_slope_diffusion();  // sets Sb afresh, to 0 without diffusion
void note_bed_sources();     // Sb of slope and waves, for which a thin cover must allow
void exner_divergence();     // adds to Sb what the current leaves in each cell

// ---- After them

void net_gradients();   // dCtkx and dCtky, where the iterations have not needed them
void sed_bed_update();  // zb from dzb, avalanching, and all that follows from the bed
void sed_avalanche();
// By dz, m, without losing what is too small to show in zb. The pressure of a dry cell, which follows its
// bed, is left to the caller.
void raise_bed(int i, float dz);

}  // namespace kor
