// The bed and the bookkeeping of a sediment step, in the order in which the step calls them. They work on the
// records sed, flow and grid. Those with loops over the cells share them among threads and allocate nothing.
#pragma once

#include "base/array.h"

namespace kor {

// ---- Before the iterations

// In a run with constant waves: their length and orbital velocities for the present depth and current. Does
// nothing in any other run.
void const_wave_update();
// CtstarP of the ghost cells at inflow faces, by the inflow condition and the series of the boundaries.
void sed_inflow_rate();
// The thickness db(i, 1) for this step; sorted bed only.
void mixing_layer();

// ---- In each iteration

// Adds to Sb what the wave-induced transport leaves in each cell, after setting Sb to 0 if there is no
// bed-slope diffusion. Overwrites flow.acoef.
void sed_wave_trans();
// The width of a face as that transport sees it, m; positive where the waves leave cell i.
float width_across_waves(int face, int i);
// dzb from the exchange of the water column with the bed, and from Sb. For a sorted bed it also gives dzbk
// and leaves the composition alone.
void bedchange();
// dzb, dzbk and the fractions of the mixing layer together; raises bed_comp_resid to their largest change.
void bedchangesort();
// The fractions of the mixing layer that follow from dzb and dzbk as they stand.
void bedsort_settle();
// Lowers CtstarP of the cells whose bed would end below the hard bottom. Returns whether there was one.
bool bedchange_damp();

// ---- After them

// Thickness and composition of the layers below the mixing layer.
void bedgrad();
// The diameter, m, than which so many percent of the top layer are finer, for every active cell.
void sedpercentile(int percent, cell_array<float>& d);
// Shows the state of an active cell and a class.
void sed_dump_cell(int i, int ks);
// Ct, Ctstar, rs and the transport vector.
void sed_total();
// Reports the largest concentration, bed change and change of a fraction.
void sed_step_stat();
// Reports the balance of bed, water column and boundaries.
void sed_budget();
// The ghost cells of open boundaries take zb and dzb of their cells.
void sed_bnd_ghost();

// ---- Not part of the step

// Worb of the constant waves in every cell that has water.
void const_wave_orbital();
// Passes a share of the erosion of a dry cell to its dry neighbours. No run calls it.
void bedchange_drycell();

}  // namespace kor
