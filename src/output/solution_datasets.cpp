// The solution in data files: whenever a group of datasets is due, each of them grows by one step.
#include <cmath>

#include "base/calendar.h"
#include "base/messages.h"
#include "base/text.h"
#include "base/water.h"
#include "flow/flow.h"
#include "io/datasets.h"
#include "numerics/gradients/derivatives.h"
#include "output/output_groups.h"
#include "state/grid_def.h"

namespace kor {

namespace {

enum written_cells { all_cells = 1, wet_cells = 2 };

// Adds the present fields to the file of a group.
class solution_file {
  public:
    explicit solution_file(const output_group& group)
        : file_(group.file), top_(trimmed(out.sim_label) + "/") {}

    void scalar(const std::string& name, const std::string& units, written_cells cells,
                const cell_array<float>& values) const {
        dset_write_scalar(file_, top_, name, values, units, timing.time_hrs, cells);
    }
    void vector(const std::string& name, const std::string& units, written_cells cells,
                const cell_array<float>& x, const cell_array<float>& y) const {
        dset_write_vector(file_, top_, name, x, y, units, timing.time_hrs, cells);
    }

  private:
    const std::string file_, top_;
};

// A field derived from others, over the active cells.
template <class Formula>
cell_array<float> derived(Formula value) {
    cell_array<float> field(grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i) field(i) = value(i);
    return field;
}

void write_water_level(const solution_file& file) {
    file.scalar("Water_Elevation", "m", wet_cells, flow.eta);
    if (out.pressure_residuals_output) file.scalar("Pres_Norm_Res", "none", wet_cells, flow.pres_res);
    if (out.pressure_output) file.scalar("Pressure", "m^2/s^2", all_cells, flow.p);
    if (out.total_depth_output) file.scalar("Total_Water_Depth", "m", wet_cells, flow.h);
    if (out.water_level_gradient_output) {
        file.scalar("detax", "none", wet_cells, derived([](int i) { return flow.dpx(i) * gravinv; }));
        file.scalar("detay", "none", wet_cells, derived([](int i) { return flow.dpy(i) * gravinv; }));
    }
    if (out.pres_grad_output) {
        file.scalar("dpx", "none", all_cells, flow.dpx);
        file.scalar("dpy", "none", all_cells, flow.dpy);
    }
    if (out.pres_cor_output) file.scalar("Pressure_Correction", "m^2/s^2", all_cells, flow.pp);
    if (out.pres_cor_grad_output) {
        file.scalar("dppx", "m/s^2", all_cells, flow.dppx);
        file.scalar("dppy", "m/s^2", all_cells, flow.dppy);
    }
    if (out.vol_res_output) {  // in per cent of the cell's water
        cell_array<float> gained(grid.ncells_total);
        flow_volres(gained);
        file.scalar("Vol_Per_Err", "", wet_cells,
                    derived([&](int i) { return gained(i) * 100.0f / (flow.h(i) * grid.areap(i)); }));
    }
}

void write_velocity(const solution_file& file) {
    const auto &u = flow.u, &v = flow.v, &us = flow.us, &vs = flow.vs;
    if (out.vel_mag_output) file.scalar("Current_Magnitude", "m/s", wet_cells, flow.uv);
    if (flow.wave_mass_flux)  // the current is what the wave flux leaves
        file.vector("Current_Velocity", "m/s", wet_cells, derived([&](int i) { return u(i) - us(i); }),
                    derived([&](int i) { return v(i) - vs(i); }));
    else
        file.vector("Current_Velocity", "m/s", wet_cells, u, v);
    if (out.total_vel_output) file.vector("Total_Flux_Velocity", "m/s", wet_cells, u, v);
    if (out.total_vel_mag_output)
        file.scalar("Total_Flux_Velocity_Magnitude", "m/s", wet_cells,
                    derived([&](int i) { return std::sqrt(u(i) * u(i) + v(i) * v(i)); }));
    if (out.velocity_gradient_output) {
        file.scalar("dux", "none", wet_cells, flow.dux);
        file.scalar("duy", "none", wet_cells, flow.duy);
        file.scalar("dvx", "none", wet_cells, flow.dvx);
        file.scalar("dvy", "none", wet_cells, flow.dvy);
    }
    if (out.velocity_curvature_output) {
        cell_array<float> ddx(grid.ncells_total), ddy(grid.ncells_total);
        curvxy(der_stencil_wet, flow.dux, flow.duy, ddx, ddy);
        file.scalar("d2udx2", "1/m/s", wet_cells, ddx);
        file.scalar("d2udy2", "1/m/s", wet_cells, ddy);
        curvxy(der_stencil_wet, flow.dvx, flow.dvy, ddx, ddy);
        file.scalar("d2vdx2", "1/m/s", wet_cells, ddx);
        file.scalar("d2vdy2", "1/m/s", wet_cells, ddy);
    }
    if (out.streamwise_curvature_output)
        file.scalar("Streamwise_Curvature", "1/m", wet_cells, derived([&](int i) {
                        return streamline_curv(u(i) - us(i), v(i) - vs(i), flow.uv(i) * flow.uv(i),
                                               flow.dux(i), flow.duy(i), flow.dvx(i), flow.dvy(i));
                    }));
    if (out.velocity_residuals_output) {
        file.scalar("Vx_Norm_Res", "none", wet_cells, flow.velx_res);
        file.scalar("Vy_Norm_Res", "none", wet_cells, flow.vely_res);
    }
}

void write_eddy_viscosity(const solution_file& file) {
    file.scalar("Eddy_Viscosity", "m^2/s", wet_cells, flow.vis);
}

// In the order of writing. Transport and wave details have no datasets of their own.
struct group_writer {
    int group;
    void (*write)(const solution_file& file);  // null: not available yet
};
constexpr group_writer group_writers[] = {
    {group_wse, write_water_level}, {group_vel, write_velocity}, {group_eddy, write_eddy_viscosity},
    {group_sed, nullptr},           {group_morph, nullptr},      {group_salt, nullptr},
    {group_wave, nullptr},          {group_met, nullptr},        {group_bedcomp, nullptr},
    {group_sedfrac, nullptr},       {group_fric, nullptr},
};

}  // namespace

void output_time_message(bool& message_written) {
    if (message_written) return;
    diag_print_message(" ", " WRITING GLOBAL OUTPUT - " + time_sec2str(timing.time_sec_dp));
    message_written = true;
}

void output_write_zelb(bool& message_written) {
    for (const group_writer& writer : group_writers) {
        if (!writer.write || !output_time_check(writer.group)) continue;
        output_time_message(message_written);
        writer.write(solution_file(out.groups(writer.group)));
    }
}

void warn_missing_datasets() {
    message_lines missing;
    for (const group_writer& writer : group_writers)
        if (!writer.write && out.groups(writer.group).on)
            missing.push_back("  Datasets of the group " +
                              std::string(output_group_kinds[writer.group - 1].name));
    const auto check = [&](bool& wanted, const char* dataset) {
        if (wanted) missing.push_back("  Dataset " + std::string(dataset));
        wanted = false;
    };
    check(out.pred_water_depth_output, "Pred_Water_Depth");
    check(out.pred_water_level_output, "Pred_Water_Elevation");
    check(out.pred_cur_vel_output, "Predicted_Current_Velocity");
    if (timing.solution_scheme != scheme_implicit) {  // only the implicit scheme has these fields
        check(out.water_level_gradient_output, "detax, detay");
        check(out.pres_cor_output, "Pressure_Correction");
        check(out.pres_cor_grad_output, "dppx, dppy");
    }
    if (missing.empty()) return;
    missing.insert(missing.begin(), "The cards ask for output that this program cannot write: ");
    diag_print_warning(missing);
}

}  // namespace kor
