// The statistics of the flow: maxima and means of levels, currents and residuals, and numbers by which to
// judge the grid. Wet and dry cells are sampled alike, and every maximum starts from 0.
#include "base/water.h"
#include "numerics/gradients/derivatives.h"
#include "output/output.h"
#include "output/statistics/statistics.h"
#include "state/written_cells.h"

namespace kor {

namespace {

bool has_cell_widths() { return grid.ncells_mesh == 0; }

float length(float x, float y) { return std::sqrt(x * x + y * y); }
float celerity(int i) { return std::sqrt(gravity * flow.h(i)); }

void sample_current(int i) {
    stat_state& s = statistics;
    const flow_state& f = flow;
    const float u = f.u(i), v = f.v(i);
    keep_max(s.cur_max_mag(i), f.uv(i));
    keep_max(s.wl_max(i), f.eta(i));
    keep_extreme(s.cur_max_u(i), u);
    keep_extreme(s.cur_max_v(i), v);
    s.cur_res_u(i) += u;
    s.cur_res_v(i) += v;
    s.flow_curv(i) += streamline_curv(u, v, u * u + v * v, f.dux(i), f.duy(i), f.dvx(i), f.dvy(i));
    s.hydroperiod(i) += float(has_water(i));
}

void sample_residuals(int i) {
    stat_state& s = statistics;
    s.velx_res_avg(i) += flow.velx_res(i);
    s.vely_res_avg(i) += flow.vely_res(i);
    s.pres_res_avg(i) += flow.pres_res(i);
    keep_max(s.velx_res_max(i), flow.velx_res(i));
    keep_max(s.vely_res_max(i), flow.vely_res(i));
    keep_max(s.pres_res_max(i), flow.pres_res(i));
}

void sample_gradients(int i) {
    stat_state& s = statistics;
    const flow_state& f = flow;
    keep_max(s.wl_grad_max(i), length(f.dpx(i), f.dpy(i)) * gravinv);
    keep_max(s.cur_grad_max(i), std::max(length(f.dux(i), f.duy(i)), length(f.dvx(i), f.dvy(i))));
    keep_max(s.dudx_max(i), der_dx_cell(der_stencil_wet, i, f.dux));
    keep_max(s.dudy_max(i), der_dy_cell(der_stencil_wet, i, f.duy));
    keep_max(s.dvdx_max(i), der_dx_cell(der_stencil_wet, i, f.dvx));
    keep_max(s.dvdy_max(i), der_dy_cell(der_stencil_wet, i, f.dvy));
}

void sample_flow_numbers(int i) {
    stat_state& s = statistics;
    const float u = flow.u(i), v = flow.v(i), c = celerity(i);
    if (!(c > 0.0f)) return;
    keep_max(s.froude_max_x(i), u / c);
    keep_max(s.froude_max_y(i), v / c);
    keep_max(s.courant_max_x(i), timing.dt * (std::abs(u) + c) / grid.cell_dx(i));
    keep_max(s.courant_max_y(i), timing.dt * (std::abs(v) + c) / grid.cell_dy(i));
}

void sample_grid_quality(int i) {
    stat_state& s = statistics;
    const float u = std::abs(flow.u(i)), v = std::abs(flow.v(i)), c = celerity(i);
    if (!(c > 0.0f)) return;
    const float grid_speed_x = grid.cell_dx(i) / timing.dt, grid_speed_y = grid.cell_dy(i) / timing.dt;
    keep_max(s.gq_courant_x(i), grid_speed_x / (u + c));
    keep_max(s.gq_courant_y(i), grid_speed_y / (v + c));
    keep_max(s.gq_froude_x(i), grid_speed_x * u / c);
    keep_max(s.gq_froude_y(i), grid_speed_y * v / c);
}

void take_sample() {
    const bool has_residuals = timing.solution_scheme == scheme_implicit;
#pragma omp parallel for schedule(static)
    for (int i = 1; i <= grid.ncells; ++i) {
        sample_current(i);
        sample_gradients(i);
        if (has_residuals) sample_residuals(i);
        if (!has_cell_widths()) continue;
        sample_flow_numbers(i);
        sample_grid_quality(i);
    }
}

dataset_table flow_results() {
    const stat_state& s = statistics;
    return {
        {always, "Current_Max", "m/s", all_cells, {s.cur_max_u, s.cur_max_v}},
        {always, "Current_Max_Mag", "m/s", all_cells, {s.cur_max_mag}},
        {always, "Water_Level_Max", "m", all_cells, {s.wl_max}},
        {always, "Current_Residual", "m/s", all_cells, {s.cur_res_u, s.cur_res_v}},
        {always, "Current_Residual_Mag", "m/s", all_cells, {s.cur_res_mag}},
        {always, "Flow_Curvature", "1/m", all_cells, {s.flow_curv}},
        {always, "Hydroperiod", "none", all_cells, {s.hydroperiod}},
        {always, "Water_Level_Grad_Max_Mag", "none", all_cells, {s.wl_grad_max}},
        {always, "Cur_Grad_Max_Mag", "1/s", all_cells, {s.cur_grad_max}},
        {always, "Vx_Norm_Res_Avg", "none", all_cells, {s.velx_res_avg}},
        {always, "Vy_Norm_Res_Avg", "none", all_cells, {s.vely_res_avg}},
        {always, "Pres_Norm_Res_Avg", "none", all_cells, {s.pres_res_avg}},
        {always, "Vx_Norm_Res_Max", "none", all_cells, {s.velx_res_max}},
        {always, "Vy_Norm_Res_Max", "none", all_cells, {s.vely_res_max}},
        {always, "Pres_Norm_Res_Max", "none", all_cells, {s.pres_res_max}},
        {has_cell_widths(), "Courant_Max_X", "none", all_cells, {s.courant_max_x}},
        {has_cell_widths(), "Courant_Max_Y", "none", all_cells, {s.courant_max_y}},
        {has_cell_widths(), "Froude_Max_X", "none", all_cells, {s.froude_max_x}},
        {has_cell_widths(), "Froude_Max_Y", "none", all_cells, {s.froude_max_y}},
        {always, "dudx_Max", "1/s", all_cells, {s.dudx_max}},
        {always, "dudy_Max", "1/s", all_cells, {s.dudy_max}},
        {always, "dvdx_Max", "1/s", all_cells, {s.dvdx_max}},
        {always, "dvdy_Max", "1/s", all_cells, {s.dvdy_max}},
    };
}

void write_grid_quality() {
    const stat_state& s = statistics;
    const cell_array<float> smoothness = grid_smoothness();
    const dataset_table quality = {
        {always, "Grid_Qual_Smoothness", "none", all_cells, {smoothness}},
        {always, "Grid_Qual_Courant_X", "none", all_cells, {s.gq_courant_x}},
        {always, "Grid_Qual_Courant_Y", "none", all_cells, {s.gq_courant_y}},
        {always, "Grid_Qual_Froude_X", "none", all_cells, {s.gq_froude_x}},
        {always, "Grid_Qual_Froude_Y", "none", all_cells, {s.gq_froude_y}},
    };
    write_constants(s.flow, quality);
}

}  // namespace

void flow_stat_alloc() {
    stat_state& s = statistics;
    alloc_cells({&s.cur_max_u, &s.cur_max_v, &s.cur_max_mag, &s.wl_max, &s.cur_res_u, &s.cur_res_v,
                 &s.cur_res_mag, &s.flow_curv, &s.hydroperiod, &s.wl_grad_max, &s.cur_grad_max});
    alloc_cells({&s.pres_res_avg, &s.velx_res_avg, &s.vely_res_avg, &s.pres_res_max, &s.velx_res_max,
                 &s.vely_res_max, &s.dudx_max, &s.dudy_max, &s.dvdx_max, &s.dvdy_max});
    if (!has_cell_widths()) return;
    alloc_cells({&s.courant_max_x, &s.courant_max_y, &s.froude_max_x, &s.froude_max_y, &s.gq_courant_x,
                 &s.gq_courant_y, &s.gq_froude_x, &s.gq_froude_y});
    for (int i = 1; i <= grid.ncells; ++i) sample_grid_quality(i);
}

void flow_stat() {
    stat_state& s = statistics;
    if (!gather(s.flow, take_sample)) return;

    divide_by_count(s.flow, {&s.flow_curv, &s.cur_res_u, &s.cur_res_v, &s.hydroperiod, &s.velx_res_avg,
                             &s.vely_res_avg, &s.pres_res_avg});
    s.cur_res_mag = magnitude(s.cur_res_u, s.cur_res_v).values();
    write_results(s.flow, flow_results());
    if (has_cell_widths()) write_grid_quality();
}

}  // namespace kor
