// The fields of a step that failed, for whoever looks for the cause. Each failure adds a step to the datasets
// of the diagnostic file. On a mesh, whose data files hold node values, the cells' own values go into text
// files too.
#include "base/interruption.h"
#include "base/text.h"
#include "output/output.h"
#include "output/solution/solution_datasets.h"
#include "state/flow_state.h"
#include "state/output_state.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"

namespace kor {

namespace {

// A step sets the levels only at its end.
void take_levels_from_pressure() {
    for (int i = 1; i <= grid.ncells_total; ++i)
        flow.eta(i) = flow.iwet(i) == 1 ? flow.p(i) * gravinv : -999.0f;
}

dataset_table flow_dump() {
    const flow_state& f = flow;
    return {
        {always, "Depth_Debug", "m", all_cells, {scaled(-1.0f, grid.zb)}, "depth"},
        {always, "Wet_Debug", "none", all_cells, {[](int i) { return flow.iwet(i); }}},
        {always, "Total_Depth_Debug", "m", all_cells, {f.h}, "totdepth"},
        {always, "Water_Elevation_Debug", "m", solved_cells, {f.eta}},
        {always, "Current_Velocity_Debug", "m/s", solved_cells, {f.u, f.v}, "vel"},
        {always, "dux_Debug", "1/s", solved_cells, {f.dux}},
        {always, "duy_Debug", "1/s", solved_cells, {f.duy}},
        {always, "dvx_Debug", "1/s", solved_cells, {f.dvx}},
        {always, "dvy_Debug", "1/s", solved_cells, {f.dvy}},
        {always, "Current_Magnitude_Debug", "m/s", solved_cells, {f.uv}},
        {always, "Eddy_Viscosity_Debug", "m^2/s", solved_cells, {f.vis}, "vis"},
        {always, "Pressure_Debug", "m^2/s^2", all_cells, {f.p}, "pres"},
        {always, "dpx_Debug", "m/s^2", all_cells, {f.dpx}, "dpx"},
        {always, "dpy_Debug", "m/s^2", all_cells, {f.dpy}, "dpy"},
        {always, "Pressure_Correction_Debug", "m^2/s^2", all_cells, {f.pp}, "pp"},
        {always, "dppx_Debug", "m/s^2", all_cells, {f.dppx}},
        {always, "dppy_Debug", "m/s^2", all_cells, {f.dppy}},
        {always, "Vx_Norm_Res", "none", all_cells, {f.velx_res}, "rsu"},
        {always, "Vy_Norm_Res", "none", all_cells, {f.vely_res}, "rsv"},
        {always, "Pres_Norm_Res", "none", all_cells, {f.pres_res}, "rsp"},
    };
}

dataset_table sediment_dump() {
    const bool lengths =
        sed.adapt_method_total == adapt_total_max || sed.adapt_method_total == adapt_total_weighted;
    const bool sorted = !sed.single_grain_size;
    const bool by_d16 = sorted && sed.bed_layer(1).comp_kind == comp_d16_d50_d84;
    return {
        {always, "Concentration_Debug", "kg/m^3", solved_cells, {sed.Ct}},
        {sed.sed_formulation != sed_exner, "Capacity_Debug", "kg/m^3", solved_cells, {sed.Ctstar}},
        {always, "Total_Sediment_Transport_Debug", "m^2/s", solved_cells, {sed.sed_qtx, sed.sed_qty}},
        {always, "alphat_Debug", "", solved_cells, {sed.alphat}},
        {lengths, "vLsus_Debug", "", solved_cells, {sed.vLsus}},
        {lengths, "vLtot_Debug", "", solved_cells, {sed.vLtot}},
        {always, "Beta_t_Debug", "", solved_cells, {column(sed.btk, 1)}},
        {always, "Beta_s_Debug", "", solved_cells, {column(sed.sed_beta_s, 1)}},
        {sorted, "D50", "mm", all_cells, {scaled(mm_per_m, sed.d50)}},
        {sorted, by_d16 ? "D16" : "D35", "mm", all_cells, {grain_size_mm(by_d16 ? 16 : 35)}},
        {sorted, by_d16 ? "D84" : "D90", "mm", all_cells, {grain_size_mm(by_d16 ? 84 : 90)}},
    };
}

dataset_table wave_dump() {
    const wave_forcing_state& w = wave_forcing;
    return {
        {always, "Wave_Height_Debug", "m", solved_cells, {w.Whgt}},
        {always, "Wave_Period_Debug", "s", solved_cells, {w.Wper}},
        {always, "Wave_Height_Vec", "m", solved_cells, wave_height_vector()},
        {always, "Wave_Rad_Stress_Debug", "none", solved_cells, {w.wavestrx, w.wavestry}},
        {always, "Wave_Rad_Str_Mag_Debug", "none", solved_cells, {magnitude(w.wavestrx, w.wavestry)}},
    };
}

dataset_row wind_dump() {
    return {wind.wind_curve_on || wind.wind_field_on,
            "Wind_Stress_Debug",
            "none",
            solved_cells,
            {[](int i) { return wind_stress(i, wind.wind_curve_on).x; },
             [](int i) { return wind_stress(i, wind.wind_curve_on).y; }}};
}

}  // namespace

void diag_output() {
    if (out.diag_file.empty()) return;  // the model runs without its output
    const interruption_later files_stay_whole;
    take_levels_from_pressure();
    dataset_table dump = flow_dump();
    if (sed.calc_sedtrans) append(dump, sediment_dump());
    if (steer.have_wave_sim) append(dump, wave_dump());
    dump.push_back(wind_dump());
    for (dataset_row& row : dump) row.may_be_no_number = true;
    write_datasets(dump, out.diag_file, trimmed(out.sim_label) + "_diag/", timing.time_hrs);
    if (grid.ncells_mesh > 0) write_text_datasets(dump);
}

// A flood over steep land may repeat hundreds of steps, whose fields would fill the disk.
void diag_repeated_step() {
    constexpr int most_dumps = 10;
    if (++out.repeated_steps <= most_dumps) diag_output();
}

}  // namespace kor
