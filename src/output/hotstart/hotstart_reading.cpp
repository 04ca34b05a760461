// Reads the state that a run starts from: one that an earlier run has saved, or one that a user has prepared
// in the same layout. What the file does not hold stays as the initialisation has made it.
#include <cmath>

#include "base/calendar.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/text.h"
#include "output/hotstart/hotstart.h"
#include "output/output.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {

namespace {

// A cell without a level is dry.
void read_water_level(saved_state& file) {
    for (const char* name : {"Water_Elevation", "Water_Surface_Elevation", "Water_Level", "eta", "wse"}) {
        if (!file.read(name, flow.eta, saved_state::gaps_count)) continue;
        diag_print_message("Read water level: ", file.path());
        hotstart.wse_read = true;
        hotstart.ic_time = file.time();
        for (int i = 1; i <= grid.ncells; ++i) flow.p(i) = gravity * flow.eta(i);
        if (file.steps() > 1)
            diag_print_message("Found multiple time steps in: " + trimmed(hotstart.ic_file),
                               "  Using last time step");
        return;
    }
}

// A saved state holds both alike: where they differ, somebody has changed the level alone.
void warn_of_changed_level() {
    constexpr float rounding = 0.001f, dry = -900.0f;  // m
    for (int i = 1; i <= grid.ncells; ++i) {
        const float level = gravinv * flow.p(i);
        if (flow.eta(i) < dry || std::abs(flow.eta(i) - level) <= rounding) continue;
        diag_print_warning(
            "The water level of the saved state does not count where it has a Water_Pressure",
            "  Change both, or delete Water_Pressure", "  Cell: " + free_form(grid_input_number(i)),
            "  Level: " + free_form(flow.eta(i)) + " m, from the pressure: " + free_form(level) + " m");
        return;
    }
}

void read_pressure(saved_state& file) {
    if (!file.read("Water_Pressure", flow.p, saved_state::no_gaps)) return;
    if (hotstart.wse_read) warn_of_changed_level();
    diag_print_message("Read water pressure: " + file.path(),
                       "   Water level calculated from water pressure");
    hotstart.pres_read = true;
    hotstart.ic_time = file.time();
    if (!hotstart.wse_read)
        for (int i = 1; i <= grid.ncells; ++i) flow.eta(i) = gravinv * flow.p(i);
}

void read_velocity(saved_state& file) {
    if (file.read("Current_Velocity", flow.u, flow.v) || (file.read("u", flow.u) && file.read("v", flow.v))) {
        diag_print_message("Read current velocity: " + file.path());
        hotstart.ic_time = file.time();
        return;
    }
    diag_print_warning("Unable to find current velocities", "    Use one of the following paths and names: ",
                       R"(      "Datasets\Current_Velocity")", R"(      "Datasets\u")",
                       R"(      "Datasets\v")", "   Setting current velocities to zero");
    flow.u.fill(0.0f);
    flow.v.fill(0.0f);
}

void read_wet_cells(saved_state& file) {
    cell_array<float> wet(grid.ncells_total);
    if (!file.read("Wet", wet)) return;
    diag_print_message("   Read wet/dry states: " + file.path());
    for (int i = 1; i <= grid.ncells; ++i) flow.iwet(i) = wet(i) >= 1.0f;
}

// They count only when the file has those of every face.
void read_face_fluxes(saved_state& file) {
    for (int k = 1; k <= grid.ncfacemax; ++k) {
        cell_array<float> flux(grid.ncells_total);
        hotstart.flux_read = file.read("Flux" + free_form(k), flux);
        if (!hotstart.flux_read) return;
        diag_print_message("   Read cell-face fluxes: " + file.path());
        for (int i = 1; i <= grid.ncells_total; ++i) flow.flux(k, i) = flux(i);
    }
}

void read_salinity(saved_state& file) {
    if (file.read("Salinity", salinity.sal)) {
        diag_print_message(" Read salinity concentrations: " + file.path());
        return;
    }
    diag_print_warning("Unable to find initial salinity concentrations",
                       "   Setting salinity concentrations to zero");
    salinity.sal.fill(0.0f);
}

// The clock goes on with the hours of the state, but counts them from this run's date.
void warn_of_other_start(double saved_start) {
    constexpr double day_zero = 2415018.5, minute = 1.0 / 1440.0;
    if (!(saved_start > 0.0) || timing.ref_julian == 0.0 ||
        std::abs(saved_start - timing.ref_julian) < minute)
        return;
    const auto date = [](double julian) {
        return time_cal2str(daynum2cal(julian - day_zero), time_detail::second);
    };
    diag_print_warning("The state was saved by a run with another starting date",
                       "  Its hours count from:     " + date(saved_start),
                       "  This run counts them from:" + date(timing.ref_julian),
                       "  Keep STARTING_DATE_TIME to go on with the run that has saved it");
}

}  // namespace

void hotstart_read() {
    const input_place place([] { return "File: " + hotstart.ic_file; });  // the readers know only its copy
    saved_state file;
    diag_print_message("*** Reading Hot Start File ***");
    read_water_level(file);
    read_pressure(file);
    read_velocity(file);
    if (hotstart.ic_time > 0.0) warn_of_other_start(file.start_day());
    read_wet_cells(file);
    read_face_fluxes(file);
    hotstart_read_bed(file);
    if (sed.calc_sedtrans) hotstart_read_sediment(file);
    if (salinity.calc_salinity) read_salinity(file);
}

void ic_read() {
    if (!file_exists(hotstart.ic_file))
        diag_print_error("Unable to find Initial Condition File: ", hotstart.ic_file);
    const reading_back states_and_solutions;
    check_solution_files();
    if (fileext(hotstart.ic_file).starts_with("h5")) {
        hotstart_read();
        if (!file_exists(out.groups(group_wse).file))
            diag_print_message(" Solution file is missing", "  Will create new solution file");
        hotstart.last_output_time = find_earlier_results().last_time;
    } else {
        ic_read_ascii();
    }
}

}  // namespace kor
