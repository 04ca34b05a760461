// What the flow model offers to the other folders besides its records.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "base/text_stream.h"
#include "state/flow_state.h"

namespace kor {

// The words of cards and summaries, by their codes; the Riemann solvers count from 1.
inline constexpr std::array<std::string_view, 6> turbulence_names = {
    "CONSTANT", "FALCONER", "PARABOLIC", "SUBGRID-WU", "MIXING-LENGTH", "SUBGRID",
};
inline constexpr std::array<std::string_view, 3> riemann_names = {"ROE", "HLL", "HLLC"};

void flow_default();
bool flow_cards(text_stream& cards, const std::string& card);
void flow_alloc();
void flow_dealloc();
void flow_init();
void flow_print();
void clock_init();       // clock, ramp and time scheme at the start of the run
void check_time_step();  // stops the run when there is none
void check_duration();   // likewise; 0 is a duration

void fric_default();
bool fric_cards(text_stream& cards, const std::string& card);
void fric_init();
void fric_print();
void fric_eval();

void flow_imp();          // one time step
void flow_recalculate();  // undoes a failed step and prepares it with half the time step
void flow_wetdry();       // wet and dry cells from the depths
void flow_grad_interp();  // gradients and face values of the flow fields
void flow_convflux();     // face fluxes from the face velocities
void flow_eddyvis();      // eddy viscosity of cells and faces, right after fric_eval

// Half the last digit of the highest level at the step's start, m2/s2. Far above the reference level this is
// more than the residual that the cards ask for, and a shorter step only makes the rounding count more.
float level_rounding();

// A variant of flow_wetdry: the dummy cells of open boundaries are wet or dry with their cells, and only
// the faces that have turned change; those that are wet now start with a flux. No run calls it.
void flow_wetdry0();

// From every active cell to the nearest dry cell, m; flow_wetdry calls it for the mixing-length model.
void distance2wall(cell_array<float>& dwall);

// For the other implicit equations, in debug mode: looks for values that are not numbers in the equation just
// assembled in flow, reports them and sets solver.solver_status to divergent.
void check_transport_coefs(int equation);
// The volume that every active cell gained without an inflow in the last step, m3.
void flow_volres(cell_array<float>& res);

// Rain and evaporation act on wet cells and on water that is cut off, not on dry land. A film does not
// evaporate.
bool gets_rain(int i);
// How far rain less evaporation raises the water of cell i in this step, m. The three-level scheme has
// already carried on a part of the last step's rise to wet cells, so the end of the step adds only the rest.
struct rain_rise {
    float whole = 0.0f, added = 0.0f;
};
rain_rise flow_rain_rise(int i);

void flow_update();   // the new time level becomes the previous one
void flow_make_1d();  // averages the flow across the rows of a Cartesian grid. No run calls it.

}  // namespace kor
