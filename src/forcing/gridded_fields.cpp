// Wind and atmospheric pressure from gridded files. Two records around the model's time are kept on the
// cells; the files are read on as the clock passes the later one, and the last record holds to the end of the
// run.
#include "forcing/gridded_fields.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "base/vector_field.h"
#include "forcing/air_pressure.h"
#include "forcing/forcing.h"
#include "forcing/met_files.h"
#include "forcing/met_grid.h"
#include "forcing/wind_series.h"
#include "forcing/wind_stress.h"
#include "numerics/gradients/derivatives.h"
#include "numerics/gradients/mesh_surface.h"
#include "numerics/interpolation/interpolation.h"
#include "numerics/smoothing.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

met_file wind_input, pres_input;  // the second only for Oceanweather's own file of pressures
cell_array<float> pres_departure;

bool has_pressure_file() { return wind.pres_field_on && wind.wind_field_kind == field_oceanweather; }

void find_file(std::string& file, std::string_view not_found) {
    file = input_file(file);
    if (!file_exists(file)) diag_print_error(not_found, file);
    note_input(file);  // the points and the cache are written before it is opened
}

met_file open_at_first_record(const std::string& file) {
    return wind.wind_field_kind == field_oceanweather ? ow_open(file) : met_file(file);
}

// ---- From a record to the cells

void take_wind_record() {
    const float factor = wind.wind_factor * wind_height_adjust(wind.anemometer_height);
    for (array2<float>* component : {&wind.met_gu, &wind.met_gv})
        for (float& value : *component)
            if (std::abs(value - wind.wind_undef_vel) > 0.001f) value *= factor;
    const valid_values valid = {wind.wind_undef_vel, wind.wind_vel_min, wind.wind_vel_max,
                                wind.wind_default_vel};
    interp_vec_curv2tel(wind.met_idx, wind.met_wgt, valid, wind.met_gu, wind.windx2, wind.met_gv,
                        wind.windy2);
    rotate_vector(grid.ncells, grid.grid_angle, wind.windx2, wind.windy2);
}

void take_pressure_record() {
    const float fill = wind.pres_default == no_default_pres ? wind.atm_pressure : wind.pres_default;
    interp_scal_curv2tel(wind.met_idx, wind.met_wgt, {wind.pres_undef, wind.pres_min, wind.pres_max, fill},
                         wind.met_gp, wind.atm_pres2);
}

// ---- Reading on

// The later record becomes the earlier one, and stays the later one too until another is read.
void pass_wind_record() {
    wind.wind_t1 = wind.wind_t2;
    std::ranges::copy(wind.windx2, wind.windx1.begin());
    std::ranges::copy(wind.windy2, wind.windy1.begin());
}

void pass_pressure_record() {
    wind.pres_t1 = wind.pres_t2;
    std::ranges::copy(wind.atm_pres2, wind.atm_pres1.begin());
}

met_status read_wind_record() {
    wind_state& w = wind;
    switch (w.wind_field_kind) {
        case field_oceanweather:
            return ow_wind_read(wind_input, w.wind_t2, w.met_gu, w.met_gv);
        case field_fleet:
            return met_fleet_read(wind_input, w.wind_t2, w.met_gu, w.met_gv);
        default:
            return met_single_read(wind_input, w.wind_t2, w.met_gu, w.met_gv, w.met_gp,
                                   w.wind_time_increment);
    }
}

bool needs_record(const met_file& in, float later_time) {
    return in.is_open() && later_time < timing.time_hrs + 1.0e-5;
}

void read_up_to_now() {
    const bool with_pressure = wind.pres_field_on && !has_pressure_file();
    while (needs_record(wind_input, wind.wind_t2)) {
        pass_wind_record();
        if (with_pressure) pass_pressure_record();
        if (read_wind_record() != met_ok) break;
        take_wind_record();
        if (!with_pressure) continue;
        wind.pres_t2 = wind.wind_t2;
        take_pressure_record();
    }
    pres_input.grid = wind_input.grid;
    while (needs_record(pres_input, wind.pres_t2)) {
        pass_pressure_record();
        if (ow_pres_read(pres_input, wind.pres_t2, wind.met_gp) == met_ok) take_pressure_record();
    }
}

// ---- Doubts about the first records

void require_a_record(const met_file& in, const std::string& source) {
    if (in.records == 0)
        diag_print_error(
            "A file of wind or pressure ends before its first record does: ", "  " + source,
            "  The wind grid has " + free_form(wind.met_dim1) + " x " + free_form(wind.met_dim2) + " points");
}

// Most likely a date is wrong.
void warn_if_begins_after_run(float first_time, const std::string& source) {
    const float end = timing.time_end / 3600.0f;
    if (first_time <= end) return;
    diag_print_warning("Weather begins after the end of the run: ", "  " + source,
                       "  Its first record lies at " + free_form(first_time) + " h, the run ends at " +
                           free_form(end) + " h",
                       "  Check its times and the card STARTING_DATE_TIME");
}

// A record without any possible pressure counts as one of gaps, and the ambient pressure takes its place.
void check_pressures_read(const met_file& in, const std::string& source, const std::string& unit) {
    if (!in.is_open() || in.records == 0 || std::ranges::any_of(wind.met_gp, is_air_pressure)) return;
    for (const float pressure : wind.met_gp)
        if (std::abs(pressure - wind.pres_undef) > 0.001f) return check_air_pressure(pressure, source, unit);
}

// ---- The fields of the step

void wind_now() {
    wind_state& w = wind;
    interp_met2hr(timing.time_hrs, w.wind_t1, w.wind_t2, timing.ramp, w.windx, w.windx1, w.windx2);
    interp_met2hr(timing.time_hrs, w.wind_t1, w.wind_t2, timing.ramp, w.windy, w.windy1, w.windy2);
    smooth_flowgrid_vec(w.windx, w.windy, w.wind_smooth_iter);
    if (w.wind_field_kind == field_single_stress) {
        std::copy_n(w.windx.begin(), grid.ncells, w.windstrx.begin());
        std::copy_n(w.windy.begin(), grid.ncells, w.windstry.begin());
    } else if (!w.wind_lagrangian) {
        cell_wind_stress();
    }
}

// The ramp leads from the ambient pressure to that of the files.
void pressure_now() {
    wind_state& w = wind;
    interp_met2hr(timing.time_hrs, w.pres_t1, w.pres_t2, timing.ramp, w.atm_pres, w.atm_pres1, w.atm_pres2);
    // The gradient is taken of the departure from one cell's pressure: over small cells, sums of 100,000 Pa
    // in single precision would drown it in rounding.
    const float reference = w.atm_pres(1), ambient = (1.0f - timing.ramp) * w.atm_pressure;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells_total; ++i) {
        pres_departure(i) = w.atm_pres(i) - reference;
        w.atm_pres(i) += ambient;
    }
    if (grid.ncells_mesh > 0)
        mesh_surface_gradient(pres_departure, w.atm_dpx, w.atm_dpy);
    else
        der_grad_eval(der_stencil_all, limiter_none, pres_departure, w.atm_dpx, w.atm_dpy);
    smooth_flowgrid_vec(w.atm_dpx, w.atm_dpy, w.pres_smooth_iter);
}

}  // namespace

void windpresfield_init() {
    wind_state& w = wind;
    if (!w.wind_field_on) diag_print_error("Cannot have variable pressure field without variable wind field");
    if (w.wind_path.empty()) w.wind_path = run.card_dir;
    w.wind_coef_file = w.wind_path + "Intpcoef_wndfl.bin";
    find_file(w.wind_file, "Could not find wind/pressure file: ");
    if (has_pressure_file()) find_file(w.pres_file, "Could not find pressure file: ");

    wind_grid_init();
    wind_interp_coef();

    w.met_gu.alloc(w.met_dim1, w.met_dim2);
    w.met_gv.alloc(w.met_dim1, w.met_dim2);
    for (auto* field : {&w.windx1, &w.windy1, &w.windx2, &w.windy2}) field->alloc(grid.ncells_total);
    if (w.pres_field_on) {
        w.met_gp.alloc(w.met_dim1, w.met_dim2);
        for (auto* field : {&w.atm_pres, &w.atm_pres1, &w.atm_pres2, &w.atm_dpx, &w.atm_dpy, &pres_departure})
            field->alloc(grid.ncells_total);
    }

    wind_input = open_at_first_record(w.wind_file);
    if (has_pressure_file()) pres_input = open_at_first_record(w.pres_file);
    // Before a file's first record the fields rise from a calm and the ambient pressure, from this time on.
    for (auto* field : {&w.atm_pres1, &w.atm_pres2}) field->fill(w.atm_pressure);
    if (w.wind_field_kind != field_oceanweather) w.wind_t2 = w.pres_t2 = -std::abs(w.wind_time_increment);
    windpresfield_eval();
    require_a_record(wind_input, w.wind_file);
    if (has_pressure_file()) require_a_record(pres_input, w.pres_file);
    // Reading has stopped at the first record that lies ahead.
    if (wind_input.records == 1) warn_if_begins_after_run(w.wind_t2, w.wind_file);
    if (pres_input.records == 1) warn_if_begins_after_run(w.pres_t2, w.pres_file);
    if (has_pressure_file())
        check_pressures_read(pres_input, w.pres_file, "mb");
    else if (w.pres_field_on)
        check_pressures_read(wind_input, w.wind_file, "Pa");
}

void windpresfield_eval() {
    read_up_to_now();
    wind_now();
    if (wind.pres_field_on) pressure_now();
}

ow_layout wind_file_layout() { return wind_input.layout; }
ow_layout pres_file_layout() { return pres_input.layout; }

void windpresfield_close() {
    wind_input = met_file();
    pres_input = met_file();
}

}  // namespace kor
