// The one table of the solution's datasets, group by group. A row holds: when it is written, its name, its
// unit, its cells, its values and, if it has a text file too, that file's tag and the name in there.
#include "output/solution/solution_datasets.h"

#include <cmath>

#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/water.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "flow/friction_formulas.h"
#include "numerics/gradients/derivatives.h"
#include "sediment/bed/bed.h"
#include "state/fric_state.h"
#include "state/output_state.h"
#include "state/sal_state.h"
#include "state/sed_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"

namespace kor {

namespace {

constexpr float no_value = -999.0f;

// ---- Derived fields

// For formulas that have no meaning in dummy cells.
template <class Formula>
cell_field in_active_cells(Formula value) {
    return [value](int i) { return i <= grid.ncells ? value(i) : 0.0f; };
}

// Dummy cells show in the text files of debug mode, and have no level of their own.
float water_level(int i) { return i <= grid.ncells ? flow.eta(i) : flow.p(i) * gravinv; }

// In per cent of the cell's water
void find_volume_error(cell_array<float>& error) {
    flow_volres(error);
    for (int i = 1; i <= grid.ncells; ++i) error(i) = error(i) * 100.0f / (flow.h(i) * grid.areap(i));
}

// The current is what the wave flux leaves of the velocity.
cell_field current(const cell_array<float>& velocity, const cell_array<float>& wave_flux) {
    if (!flow.wave_mass_flux) return velocity;
    return [&](int i) { return velocity(i) - wave_flux(i); };
}

cell_field x_derivative(const cell_array<float>& phi) {
    return in_active_cells([&phi](int i) { return der_dx_cell(der_stencil_wet, i, phi); });
}
cell_field y_derivative(const cell_array<float>& phi) {
    return in_active_cells([&phi](int i) { return der_dy_cell(der_stencil_wet, i, phi); });
}

float current_curvature(int i) {
    const flow_state& f = flow;
    return streamline_curv(f.u(i) - f.us(i), f.v(i) - f.vs(i), f.uv(i) * f.uv(i), f.dux(i), f.duy(i),
                           f.dvx(i), f.dvy(i));
}

// Of all classes, as a volume of grains, m2/s
float wave_transport(int i) {
    float mass = 0.0f;
    for (int k = 1; k <= sed.nsed; ++k) mass += sed.sed_qwave(i, k);
    return mass / sed.sed_density;
}

template <class Formula>
std::vector<cell_field> along_waves(Formula length) {
    return {[length](int i) { return length(i) * wave_forcing.wunitx(i); },
            [length](int i) { return length(i) * wave_forcing.wunity(i); }};
}

// The roller lives on the wave grid.
void find_roller_dissipation(cell_array<float>& diss) { steer_scal_wave2flow(roller.roller_diss, diss); }

cell_field roller_stress(int component) {
    return cell_field::filled_by([component](cell_array<float>& stress) {
        cell_array<float> x(grid.ncells_total), y(grid.ncells_total);
        steer_vec_wave2flow(roller.roller_strx, roller.roller_stry, x, y);
        const cell_array<float> unturned = x;
        turn_to_flow_axes(x, y);
        for (int i = 1; i <= grid.ncells_total; ++i)
            stress(i) = unturned(i) == no_value ? no_value : component == 1 ? x(i) : y(i);
    });
}

// ---- The groups

dataset_table water_level_datasets() {
    const flow_state& f = flow;
    const cell_field volume_error = cell_field::filled_by(find_volume_error);
    return {
        {always, "Water_Elevation", "m", wet_cells, {water_level}, "eta"},
        {out.pressure_residuals_output, "Pres_Norm_Res", "none", wet_cells, {f.pres_res}, "rsp"},
        {out.pressure_output, "Pressure", "m^2/s^2", all_cells, {f.p}, "p"},
        {out.total_depth_output, "Total_Water_Depth", "m", wet_cells, {f.h}, "h"},
        {out.water_level_gradient_output, "detax", "none", wet_cells, {scaled(gravinv, f.dpx)}, "detax"},
        {out.water_level_gradient_output, "detay", "none", wet_cells, {scaled(gravinv, f.dpy)}, "detay"},
        {out.pres_grad_output, "dpx", "none", all_cells, {f.dpx}, "dpx"},
        {out.pres_grad_output, "dpy", "none", all_cells, {f.dpy}, "dpy"},
        {out.pres_cor_output, "Pressure_Correction", "m^2/s^2", all_cells, {f.pp}, "pp"},
        {out.pres_cor_grad_output, "dppx", "m/s^2", all_cells, {f.dppx}, "dppx"},
        {out.pres_cor_grad_output, "dppy", "m/s^2", all_cells, {f.dppy}, "dppy"},
        {out.vol_res_output, "Vol_Per_Err", "", wet_cells, {volume_error}},
    };
}

dataset_table velocity_datasets() {
    const flow_state& f = flow;
    const bool gradient = out.velocity_gradient_output, curvature = out.velocity_curvature_output;
    const cell_field streamlines = in_active_cells(current_curvature);
    return {
        {out.vel_mag_output, "Current_Magnitude", "m/s", wet_cells, {f.uv}},
        {always, "Current_Velocity", "m/s", wet_cells, {current(f.u, f.us), current(f.v, f.vs)}, "vel"},
        {out.total_vel_output,
         "Total_Flux_Velocity",
         "m/s",
         wet_cells,
         {f.u, f.v},
         "totvel",
         "Total_Velocity"},
        {out.total_vel_mag_output, "Total_Flux_Velocity_Magnitude", "m/s", wet_cells, {magnitude(f.u, f.v)}},
        {gradient, "dux", "none", wet_cells, {f.dux}, "dux"},
        {gradient, "duy", "none", wet_cells, {f.duy}, "duy"},
        {gradient, "dvx", "none", wet_cells, {f.dvx}, "dvx"},
        {gradient, "dvy", "none", wet_cells, {f.dvy}, "dvy"},
        {curvature, "d2udx2", "1/m/s", wet_cells, {x_derivative(f.dux)}, "d2udx2"},
        {curvature, "d2udy2", "1/m/s", wet_cells, {y_derivative(f.duy)}, "d2udy2"},
        {curvature, "d2vdx2", "1/m/s", wet_cells, {x_derivative(f.dvx)}, "d2vdx2"},
        {curvature, "d2vdy2", "1/m/s", wet_cells, {y_derivative(f.dvy)}, "d2vdy2"},
        {out.streamwise_curvature_output,
         "Streamwise_Curvature",
         "1/m",
         wet_cells,
         {streamlines},
         "curv",
         "curv"},
        {out.velocity_residuals_output, "Vx_Norm_Res", "none", wet_cells, {f.velx_res}, "rsu"},
        {out.velocity_residuals_output, "Vy_Norm_Res", "none", wet_cells, {f.vely_res}, "rsv"},
    };
}

bool has_capacity() { return sed.sed_formulation != sed_exner; }  // else it is the concentration

dataset_table sediment_datasets() {
    return {
        {out.conc_output, "Concentration", "kg/m^3", wet_cells, {sed.Ct}, "Ct"},
        {out.capac_output && has_capacity(), "Capacity", "kg/m^3", wet_cells, {sed.Ctstar}, "Ctstar"},
        {always, "Total_Sediment_Transport", "kg/m/s", wet_cells, {sed.sed_qtx, sed.sed_qty}, "Qt"},
        {out.frac_susp_output, "Fraction_Suspended", "none", wet_cells, {sed.rs}, "rs"},
        {run.debug_mode, "Conc_Res", "-", wet_cells, {sed.conc_res}},
        {sed.wave_sed_trans, "Wave_Sed_Trans_Onshore", "m^2/s", wet_cells, {wave_transport}},
        {sed.wave_sed_trans, "Wave_Sed_Trans", "m^2/s", wet_cells, along_waves(wave_transport)},
    };
}

dataset_table morphology_datasets() {
    const auto bed_change = [](int i) { return grid.zb(i) - sed.zb0(i); };
    return {
        {always, "Depth", "m", all_cells, {scaled(-1.0f, grid.zb)}, "dep"},
        {out.morph_output, "Morphology_Change", "m", all_cells, {bed_change}, "dzb"},
    };
}

dataset_table wave_datasets() {
    const wave_forcing_state& w = wave_forcing;
    const bool stress = out.wave_rad_output, flux = out.wave_vel_output;
    const bool flux_speed = flux && out.wave_vel_mag_output;
    const std::vector<cell_field> roller_force = {roller_stress(1), roller_stress(2)};
    const cell_field roller_diss = cell_field::filled_by(find_roller_dissipation);
    return {
        {always, "Wave_Height", "m", wet_cells, {w.Whgt}, "Hs"},
        {always, "Wave_Period", "s", wet_cells, {w.Wper}, "Tp"},
        {always, "Wave_Height_Vec", "m", wet_cells, wave_height_vector(), "wav", "Wave_Vector"},
        {out.wave_diss_output, "Wave_Dissipation", "none", wet_cells, {w.wdiss}, "wdiss"},
        {out.wave_break_index_output, "Wave_Breaking", "none", wet_cells, {w.wbreak}, "wbrkind"},
        {stress, "Wave_Rad_Str", "none", wet_cells, {w.wavestrx, w.wavestry}, "rad", "Wave_Stress"},
        {stress, "Wave_Rad_Str_Mag", "none", wet_cells, {magnitude(w.wavestrx, w.wavestry)}},
        {out.wave_orb_vel_output, "Wave_Bot_Orb_Vel", "m/s", wet_cells, {w.Worb}, "wOrb"},
        {out.wave_length_output, "Wave_Length", "m", wet_cells, {w.Wlen}, "wLen"},
        {flux, "Wave_Flux_Velocity", "m/s", wet_cells, {flow.us, flow.vs}, "wvel"},
        {flux_speed, "Wave_Flux_Velocity_Magnitude", "m/s", wet_cells, {magnitude(flow.us, flow.vs)}},
        {out.roller_energy_output, "Roller_Energy", "", wet_cells, {scaled(0.5f, w.rol_energy)}, "rolenergy"},
        {out.roller_stress_output, "Roller_Stress", "m/s", wet_cells, roller_force, "rolstress"},
        {out.roller_diss_output, "Roller_Dissipation", "", wet_cells, {roller_diss}, "roldiss"},
    };
}

dataset_table cell_wind_datasets() {
    const bool velocity = wind.wind_field_kind != field_single_stress;
    const auto x = [](int i) { return flow.water_density * wind_stress(i, false).x; };
    const auto y = [](int i) { return flow.water_density * wind_stress(i, false).y; };
    const auto size = [x, y](int i) { return std::hypot(x(i), y(i)); };
    return {
        {velocity, "Wind_Velocity", "m/s", all_cells, {wind.windx, wind.windy}, "wind"},
        {velocity && out.wind_mag_output,
         "Wind_Magnitude",
         "m/s",
         all_cells,
         {magnitude(wind.windx, wind.windy)}},
        {out.wind_stress_output, "Wind_Stress", "N/m^2", all_cells, {x, y}, "wndstr"},
        {out.wind_stress_mag_output, "Wind_Stress_Magnitude", "N/m^2", all_cells, {size}},
    };
}

dataset_table curve_wind_datasets() {
    const float x = wind.windx_curve, y = wind.windy_curve;
    return {
        {wind.wind_curve_on, "Wind_Velocity", "m/s", all_cells, {uniform(x), uniform(y)}},
        {wind.wind_curve_on, "Wind_Magnitude", "m/s", all_cells, {uniform(std::sqrt(x * x + y * y))}},
    };
}

dataset_table weather_datasets() {
    const auto pressure_field = [](const cell_array<float>& gridded, float of_curve) {
        return wind.pres_field_on ? cell_field(gridded) : uniform(of_curve);
    };
    const bool gradient = out.atm_pres_grad_output;
    const dataset_table pressure = {
        {out.atm_pres_output,
         "Atm_Pressure",
         "Pa",
         all_cells,
         {pressure_field(wind.atm_pres, wind.atm_pres_curve)}},
        {gradient, "Atm_Pressure_GradX", "Pa/m", all_cells, {pressure_field(wind.atm_dpx, 0.0f)}},
        {gradient, "Atm_Pressure_GradY", "Pa/m", all_cells, {pressure_field(wind.atm_dpy, 0.0f)}},
    };
    dataset_table table = wind.has_cell_wind() ? cell_wind_datasets() : curve_wind_datasets();
    append(table, pressure);
    return table;
}

dataset_table grain_size_datasets() {
    dataset_table table = {
        {always, "D50", "mm", all_cells, {scaled(mm_per_m, sed.d50)}},
        {sed.pct_used[pct_slot(90)], "D90", "mm", all_cells, {scaled(mm_per_m, sed.d90)}},
    };
    for (const int p : sed_percentiles)
        if (p != 50 && p != 90)
            table.push_back(
                {sed.pct_used[pct_slot(p)], "D" + integer(p, 2), "mm", all_cells, {grain_size_mm(p)}});
    return table;
}

dataset_table size_class_datasets() {
    dataset_table table;
    for (int k = 1; k <= sed.nsed; ++k) {
        const std::string label = sed_layer_label(k);
        table.push_back({always, "Concentration_" + label, "kg/m^3", wet_cells, {column(sed.Ctk, k)}});
        table.push_back({has_capacity(), "Capacity_" + label, "kg/m^3", wet_cells, {column(sed.Ctkstar, k)}});
    }
    for (int m = 1; m <= sed.nlay; ++m) {
        const std::string layer = " (" + free_form(m) + ")";
        table.push_back({always, "Thickness" + layer, "m", all_cells, {column(sed.db, m)}});
        for (int k = 1; k <= sed.nsed; ++k)
            table.push_back(
                {always, "Fraction_" + sed_layer_label(k) + layer, "none", all_cells, {bed_fraction(k, m)}});
    }
    return table;
}

dataset_table friction_datasets() {
    const auto apparent = [](int i) { return fric_z0_over_h(fric.uelwc(i), flow.uv(i), fric.cfrict(i)); };
    const auto relative = [](int i) { return fric.zrough(i) / flow.h(i); };
    return {
        {out.mean_bed_shear_output, "Bed_Shear_Stress_Mean", "Pa", wet_cells, {fric.taubm}},
        {out.norm_bed_app_rough_output, "Norm_App_Rough", "-", wet_cells, {in_active_cells(apparent)}},
        {out.norm_bed_rough_output, "Norm_Rough", "-", wet_cells, {in_active_cells(relative)}},
    };
}

}  // namespace

std::vector<cell_field> wave_height_vector() {
    return along_waves([](int i) { return wave_forcing.Whgt(i); });
}

plane_point wind_stress(int i, bool curve) {
    if (!wind.wind_lagrangian)
        return curve ? plane_point{wind.windstrx_curve, wind.windstry_curve}
                     : plane_point{wind.windstrx(i), wind.windstry(i)};
    if (i > grid.ncells) return {};
    const float per_speed = wind.windcoef(i) / grid.areap(i);
    return {per_speed * ((curve ? wind.windx_curve : wind.windx(i)) - flow.u(i) + flow.us(i)),
            per_speed * ((curve ? wind.windy_curve : wind.windy(i)) - flow.v(i) + flow.vs(i))};
}

cell_field grain_size_mm(int percentile) {
    return cell_field::filled_by([percentile](cell_array<float>& size) {
        sedpercentile(percentile, size);
        for (float& d : size) d *= mm_per_m;
    });
}

cell_field bed_fraction(int size_class, int layer) {
    return [size_class, layer](int i) { return sed.pbk(i, size_class, layer); };
}

dataset_table solution_datasets(int group) {
    switch (group) {
        case group_wse:
            return water_level_datasets();
        case group_vel:
            return velocity_datasets();
        case group_eddy:
            return {{always, "Eddy_Viscosity", "m^2/s", wet_cells, {flow.vis}, "vis"}};
        case group_sed:
            return sediment_datasets();
        case group_morph:
            return morphology_datasets();
        case group_salt:
            return {{always, "Salinity", "ppt", wet_cells, {salinity.sal}, "sal"}};
        case group_wave:
            return wave_datasets();
        case group_met:
            return weather_datasets();
        case group_bedcomp:
            return grain_size_datasets();
        case group_sedfrac:
            return size_class_datasets();
        case group_fric:
            return friction_datasets();
        default:  // transport and wave details have none of their own
            return {};
    }
}

}  // namespace kor
