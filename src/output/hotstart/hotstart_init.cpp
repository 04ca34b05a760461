// Makes a whole model state of the fields that the initial-condition file has given: the clock, depths and
// wet cells, the previous time level, and the values from which the boundaries start.
#include <algorithm>
#include <cmath>

#include "base/calendar.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "boundary/boundary.h"
#include "boundary/boundary_faces.h"
#include "flow/flow.h"
#include "grid/grid.h"
#include "io/datasets.h"
#include "numerics/gradients/derivatives.h"
#include "output/due_times.h"
#include "output/hotstart/hotstart.h"
#include "output/output.h"
#include "salinity/salinity.h"
#include "sediment/bed/bed.h"
#include "sediment/transport/transport.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// ---- Time

double start_hours() {
    const auto is_set = [](double time) { return time > -1e-20; };
    if (is_set(hotstart.ic_time)) return hotstart.ic_time;
    return is_set(hotstart.last_output_time) ? hotstart.last_output_time : 0.0;
}

// A card holds hours in single precision, and so do older files. A time that only their rounding keeps from
// the end of a step is that end: a halved step grows again only on whole steps.
double start_seconds(double hours) {
    const double seconds = 3600.0 * hours, whole_steps = seconds - std::remainder(seconds, timing.dt_base);
    return std::abs(seconds - whole_steps) <= time_rounding(seconds) ? whole_steps : seconds;
}

void set_clock() {
    time_state& t = timing;
    const double hours = start_hours();
    t.time_hrs = hotstart.hotstart_time = float(hours);
    t.time_sec_dp = t.time_start = start_seconds(hours);
    t.time_sec = float(t.time_sec_dp);
    if (t.nramp > 1) t.ramp = ramp_cos(t.time_hrs, t.duration_ramp);
    diag_print_message("   Hot Start Time:   " + fixed(t.time_hrs, 10, 3) + " hours",
                       "   Last Output Time: " + fixed(hotstart.last_output_time, 10, 3) + " hours");
}

// A step that ends a little after a listed time would write it once more.
void pass_written_times() {
    for (output_group& group : out.groups)
        while (group.next_index < group.times.size() &&
               is_covered_by(group.times[group.next_index], hotstart.last_output_time))
            ++group.next_index;
}

// The files keep what an earlier run has written, such as yesterday's forecast or the same case's first run.
void warn_of_later_results() {
    const earlier_results earlier = find_earlier_results();
    const double last = earlier.last_time, start = timing.time_sec_dp / 3600.0;
    const bool continued = hotstart.last_output_time >= 0.0;
    const bool adds_nothing = continued && last * 3600.0 >= timing.time_end - 0.5f * timing.dt;
    if (last < 0.0 || (is_covered_by(last, start) && !adds_nothing)) return;
    diag_print_warning(
        "The solution files hold results of an earlier run up to " + free_form(float(last)) + " hours: ",
        "  " + earlier.file,
        adds_nothing ? "  This run adds nothing to them"
        : continued  ? "  They stay, and this run adds only its times behind those"
                     : "  This run adds its times behind those",
        "  Move them away to get the results of this run alone");
}

// Whoever has dredged a channel in the grid file alone would wonder.
void warn_of_changed_grid() {
    constexpr float unremarked = 0.001f;  // m
    const array1<float> then = dset_read_real_property(hotstart.ic_file, grid_group, grid_depths_name);
    if (!hotstart.bed_read || then.extent() != grid.ncells) return;
    const cell_array<int> listed = grid_listed_cells();
    int changed = 0;
    float most = 0.0f;
    for (int place = 1; place <= grid.ncells; ++place) {
        const float change = std::abs(then(place) + sed.zb0(listed(place)));
        most = std::max(most, change);
        if (change > unremarked) ++changed;
    }
    if (changed > 0)
        diag_print_warning("The grid's depths have changed since the state was saved, but its bed counts",
                           "  Cells: " + free_form(changed) + ", by up to " + free_form(most) + " m",
                           "  Change the dataset Depth of the state: " + hotstart.ic_file);
}

// ---- Flow

float depth_of(int i) { return flow.p(i) * gravinv - grid.zb(i); }

void settle_cells() {
    flow_state& f = flow;
    for (int i = 1; i <= grid.ncells_total; ++i) {
        f.iwet(i) = depth_of(i) >= f.min_depth + 1e-5f;
        if (f.iwet(i) == 1) {
            f.h(i) = depth_of(i);
            f.eta(i) = f.p(i) * gravinv;
        } else {
            f.h(i) = f.min_depth;
            f.eta(i) = -999.0f;
            f.u(i) = f.v(i) = 0.0f;
            if (!hotstart.pres_read) f.p(i) = (f.min_depth - 1e-4f + grid.zb(i)) * gravity;
        }
        f.uv(i) = std::sqrt(f.u(i) * f.u(i) + f.v(i) * f.v(i));
    }
}

void settle_open_boundaries() {
    for (cell_array<float>* field : {&flow.u, &flow.v, &flow.p, &flow.eta, &grid.zb})
        bound_copy_ghost(*field);
    for (const bnd_cellstring_rec& string : bnd.cellstrings)
        for_each_face(string, [](int, int i, int, int dummy) {
            flow.h(i) = flow.h(dummy) = std::max(flow.min_depth, depth_of(i));
        });
}

// The ramp leads from these values to the forcing. A wave run may ask for a level before the first step.
void start_boundaries() {
    for_each_boundary([]<class Record>(int, Record& boundary) {
        for (int j = 1; j <= boundary.ncells; ++j) {
            [[maybe_unused]] const int i = boundary.cells(j);
            if constexpr (std::is_base_of_v<bnd_level, Record>)
                boundary.wse_now(j) = boundary.wse_init(j) = std::max(flow.p(i) * gravinv, grid.zb(i));
            if constexpr (std::is_base_of_v<bnd_velocity, Record>) {
                boundary.u_init(j) = flow.u(i);
                boundary.v_init(j) = flow.v(i);
            }
        }
    });
    if (salinity.calc_salinity) sal_start_from_field();
}

// ---- Sediment

void set_equilibrium_concentrations() {
    fric_eval();
    der_grad_eval(der_stencil_all, 0, grid.zb, grid.dzbx, grid.dzby);
    hiding_exposure();
    sed_capacity();
    for (int k = 1; k <= sed.nsed; ++k)
        for (int i = 1; i <= grid.ncells_total; ++i) sed.Ctkstar(i, k) = sed.CtstarP(i, k) * sed.pbk(i, k, 1);
    sed.Ctk1 = sed.Ctk = sed.Ctkstar;
}

}  // namespace

void hotstart_init() {
    const reading_back earlier_results;
    set_clock();
    pass_written_times();
    warn_of_later_results();
    warn_of_changed_grid();
    stat_resume();

    settle_cells();
    settle_open_boundaries();
    flow_update();
    const_wave_update();  // friction and capacity need the waves of the depths that were read
    if (hotstart.conc_to_equilibrium) set_equilibrium_concentrations();
    if (sed.calc_sedtrans) sed_total();  // for an output before the first step
    start_boundaries();
    diag_print_message(" *** Hot Start Initialization Complete ***");
}

}  // namespace kor
