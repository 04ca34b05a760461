// The boundaries in the set-up summary, with their settings in the units and directions of the cards.
#include <algorithm>
#include <cmath>
#include <span>

#include "base/angles.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "base/vector_field.h"
#include "boundary/boundary.h"
#include "boundary/setup/boundary_block.h"
#include "boundary/setup/boundary_setup.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {

namespace {

class boundary_summary {
  public:
    message_lines lines;

    void text(std::string_view label, const std::string& value, int width = 32) {
        lines.push_back(left(label, width) + value);
    }
    void count(std::string_view label, int value, int width = 32) { text(label, integer(value, 6), width); }
    // Paths are optional.
    void path(std::string_view label, const std::string& value) {
        if (!value.empty()) text(label, value);
    }
    void on_off(std::string_view label, bool on, int width = 32) { text(label, on ? "ON" : "OFF", width); }

    void string(const bnd_string& boundary, int cells_width = 32) {
        text("      Cellstring File:", boundary.bid_file);
        text("      Cellstring Path:", boundary.bid_path);
        count("      Boundary Cells:", boundary.ncells, cells_width);
    }
    void offset(const bnd_level& boundary) {
        text("      Water Level Offset:", fixed(boundary.offset, 7, 3) + " m", 30);
    }
    void gradients(float gx, float gy, int width) {
        if (std::abs(gx) > 1e-9f || std::abs(gy) > 1e-9f)
            text("      Water Level Gradients:", " " + exponent(gx, 9, 2) + " " + exponent(gy, 9, 2), width);
    }
    // The gradients as the cards give them, and the correction.
    void slope(const bnd_sloped_level& boundary) {
        const float angle = grid.grid_angle / degrees_per_radian, gx = boundary.grad_x, gy = boundary.grad_y;
        const auto rounded = [](float gradient) { return std::abs(gradient) < 1e-10f ? 0.0f : gradient; };
        gradients(rounded(gx * std::cos(angle) - gy * std::sin(angle)),
                  rounded(gx * std::sin(angle) + gy * std::cos(angle)), 31);
        on_off("      WSE Forcing Correction:", boundary.fcorr);
    }
    // A series for each cell, with its smoothing; the layout differs a little between the kinds.
    void cell_series(const bnd_curve& series, int ssmooth_iter, int ssmooth_width, std::string_view points,
                     int points_width, int width) {
        text("        File:", series.data_file);
        path("        Path:", series.data_path);
        count(points, series.npts, points_width);
        lines.push_back("        Temporal Smothing:");
        count("          Iterations:", series.tsmooth_iter, width);
        count("          Width:", series.tsmooth_width, width);
        lines.push_back("        Spatial Smothing:");
        count("          Iterations:", ssmooth_iter, width);
        count("          Width:", ssmooth_width, width);
    }
    void solution(std::string_view title, const std::string& file, const std::string& solution_path) {
        lines.emplace_back(title);
        text("          File:", file);
        path("          Path:", solution_path);
    }
    void output(std::string_view label, bool on, const std::string& file) {
        on_off(label, on);
        if (!on) return;
        const path_parts parts = fileparts(file);
        text("          File:", parts.name + "." + parts.extension);
        path("          Path:", parts.folder);
    }
    void projection(const proj_record& proj, const std::string& title, const std::string& indent) {
        lines.push_back(title);
        text(indent + "Coordinate System:", hsystem_names[proj.coordinate_system]);
        if (proj.coordinate_system != system_local) {
            text(indent + "Datum:", hdatum_names[proj.horizontal_datum]);
            if (proj.coordinate_zone != 0) text(indent + "Zone:", integer(proj.coordinate_zone, 4));
        }
        text(indent + "Units:", hunit_names[proj.horizontal_units]);
    }
    // One row for each constituent: its range and mean over the boundary cells.
    void digest(const char* quantity, const char* unit, const bnd_constituents& tide,
                const array2<float>& amp, const array2<float>& phase) {
        lines.push_back(std::string("      Summary of ") + quantity + " Constitients:");
        lines.emplace_back("                             Amplitude            Phase         Nodal     Eq.");
        lines.push_back(std::string("                  Speed        ") + unit +
                        "              [deg]         Factor   Arg.");
        lines.emplace_back("      ID  Name   [deg/hr]  Min   Max   Avg    Min   Max   Avg    [-]    [deg]");
        for (int k = 1; k <= tide.ncons; ++k) {
            const std::span amps(&amp(1, k), std::size_t(amp.extent(1)));
            const std::span phases(&phase(1, k), std::size_t(phase.extent(1)));
            const auto [low, high] = std::minmax_element(amps.begin(), amps.end());
            const auto [early, late] = std::minmax_element(phases.begin(), phases.end());
            const polar_vector mean = direction_mean(amps, phases);
            lines.push_back(
                "      " + integer(k, 2) + "  " + left(tide.cons_name[k - 1], 6) +
                fixed(tide.speed(k) * degrees_per_radian, 9, 5) + " " + fixed(*low, 6, 3) +
                fixed(*high, 6, 3) + fixed(mean.magnitude, 6, 3) + " " +
                fixed(*early * degrees_per_radian, 6, 1) + fixed(*late * degrees_per_radian, 6, 1) +
                fixed(mean.direction * degrees_per_radian, 6, 1) + " " + fixed(tide.nodal_f(k), 6, 3) + "  " +
                fixed(tide.eq_arg(k) * degrees_per_radian, 6, 2));
        }
    }
};

void describe(boundary_summary& to, const bnd_flux_rec& boundary, const std::string& number) {
    to.text("    Flux Boundary:", number);
    to.string(boundary);
    if (boundary.flux_kind == flux_series) {
        to.text("      Flux Data File:", boundary.data_file);
        to.text("      Flux Data Path:", boundary.data_path);
        to.count("      Flux Data Points:", boundary.npts);
    } else {
        to.text("      Flux Value:", exponent(boundary.q_const / flux_factor(boundary), 10, 3));
    }
    constexpr const char* units[] = {"m^3/s/cell", "m^3/s/boundary", "ft^3/s/boundary", "ft^3/s/cell"};
    to.text("      Flux Input Units:", units[boundary.units], 33);
    to.text("      Inflow Direction:", fixed(turn_direction(*boundary.inflow_dir), 8, 3) + " deg");
    to.text("      Conveyance Coefficient:", fixed(boundary.conveyance, 8, 3));
}

void describe(boundary_summary& to, const bnd_tidal_rec& boundary, const std::string& number) {
    to.text(boundary.tidal ? "    Tidal Boundary:" : "    Harmonic Boundary:", number, 31);
    to.string(boundary, 30);
    to.offset(boundary);
    to.gradients(boundary.grad_x, boundary.grad_y, 30);
    if (boundary.inc_dir)
        to.text("      Incident Direction:",
                fixed(turn_direction(*boundary.inc_dir * degrees_per_radian), 7, 3) + " deg");
    if (boundary.tidal) {
        to.count("      Number of Constituents:", boundary.ncons);
        to.lines.emplace_back("      ID  Name   Speed     Amplitude  Phase   Nodal Factor  Eq. Arg.");
        to.lines.emplace_back("                [deg/hr]      [m]     [deg]       [-]        [deg]");
    } else {
        to.count("      Number of Harmonics:", boundary.ncons, 29);
        to.lines.emplace_back("      ID    Speed     Amplitude  Phase");
        to.lines.emplace_back("           [deg/hr]      [m]     [deg]");
    }
    for (int k = 1; k <= boundary.ncons; ++k) {
        std::string row = "      " + integer(k, 2) + "  ";
        if (boundary.tidal) row += left(boundary.cons_name[k - 1], 6);
        row += fixed(boundary.speed(k) * degrees_per_radian, 9, 5) + "  " + fixed(boundary.amp(k), 7, 3) +
               "  " + fixed(boundary.phase(k) * degrees_per_radian, 8, 2);
        if (boundary.tidal)
            row += "   " + fixed(boundary.nodal_f(k), 7, 3) + "    " +
                   fixed(boundary.eq_arg(k) * degrees_per_radian, 8, 2);
        to.lines.push_back(row);
    }
    to.slope(boundary);
}

void describe(boundary_summary& to, const bnd_wse_rec& boundary, const std::string& number) {
    to.text("    Single Water Level Boundary:", number, 33);
    to.string(boundary);
    if (boundary.data_file.empty()) {
        to.text("      Water Level Value:", fixed(boundary.wse_const, 7, 3) + " m", 30);
    } else {
        to.text("      Water Level Data File:", boundary.data_file);
        to.path("      Water Level Data Path:", boundary.data_path);
        to.count("      Water Level Data Points:", boundary.npts, 31);
        to.count("      Temporal Interp Order:", boundary.torder, 28);
    }
    to.offset(boundary);
    to.slope(boundary);
}

void describe(boundary_summary& to, const bnd_mwse_rec& boundary, const std::string& number) {
    to.text("    Multiple Water Level Boundary:", number, 35);
    to.string(boundary);
    to.lines.emplace_back("      WSE Data:");
    to.cell_series(boundary, boundary.ssmooth_iter, boundary.ssmooth_width, "        Data Points:", 32, 31);
}

void describe(boundary_summary& to, const bnd_mwsevel_rec& boundary, const std::string& number) {
    to.text("    Multiple Water Level and Velocity Boundary:", number, 48);
    to.string(boundary);
    to.lines.emplace_back("      WSE Data:");
    to.cell_series(boundary, boundary.ssmooth_iter, boundary.ssmooth_width, "        Time Steps:", 30, 28);
    to.lines.emplace_back("      Velocity Data:");
    to.cell_series(boundary.vel, boundary.vel_ssmooth_iter, boundary.vel_ssmooth_width,
                   "        Time Steps:", 30, 28);
}

void describe(boundary_summary& to, const bnd_xshore_rec& boundary, const std::string& number) {
    to.text("    Cross-shore Boundary:", number);
    to.string(boundary);
}

void describe_parent(boundary_summary& to, const bnd_nest_wse_rec& boundary, const bnd_parent_rec& parent,
                     const std::string& number) {
    to.text("    Nested Water Level Boundary:", number, 33);
    to.string(boundary);
    to.text("      Parent Simulation:", integer(boundary.parent, 2), 31);
    to.text("        Control File:", parent.control_file);
    to.text("        Grid File:", parent.grid_file);
}

void describe_parent_frame(boundary_summary& to, const bnd_parent_rec& parent) {
    // A parent without a start date starts together with this run.
    const double start = parent.par_start_day.value_or(timing.start_daynum);
    const date_time date = daynum2cal(start);
    to.text("        Start Date and Time:", integer(date.year, 4) + "-" + integer(date.month, 2, 2) + "-" +
                                                integer(date.day, 2, 2) + " " + integer(date.hour, 2, 2) +
                                                ":" + integer(date.minute, 2, 2) + ":" +
                                                integer(date.second, 2, 2) + " UTC");
    to.projection(parent.par_proj, "        Horizontal Projection", "          ");
}

void describe(boundary_summary& to, const bnd_nest_wse_rec& boundary, const std::string& number) {
    const bnd_parent_rec& parent = bnd.parents[boundary.parent - 1];
    describe_parent(to, boundary, parent, number);
    to.solution("        WSE Input: ", parent.wse_sol_file, parent.wse_sol_path);
    to.output("        WSE Output:", boundary.wse_out, boundary.wse_out_file);
    describe_parent_frame(to, parent);
}

void describe(boundary_summary& to, const bnd_nest_wsevel_rec& boundary, const std::string& number) {
    const bnd_parent_rec& parent = bnd.parents[boundary.parent - 1];
    describe_parent(to, boundary, parent, number);
    to.solution("        WSE Iput: ", parent.wse_sol_file, parent.wse_sol_path);
    to.solution("        Vel Input: ", parent.vel_sol_file, parent.vel_sol_path);
    to.output("        WSE Output:", boundary.wse_out, boundary.wse_out_file);
    to.output("        Velocity Output:", boundary.vel_out, boundary.vel_out_file);
    describe_parent_frame(to, parent);
}

void describe_constituents(boundary_summary& to, const bnd_tdb_wse_rec& boundary) {
    to.string(boundary);
    to.text("      Number of Constituents:", integer(boundary.ncons, 2));
    to.digest("Water Level", " [m] ", boundary, boundary.amp, boundary.phase);
}

const std::string database_projection = "      Tidal Database Horizontal Projection";

void describe(boundary_summary& to, const bnd_tdb_wse_rec& boundary, const std::string& number) {
    to.text("    Tidal Database Water Level Boundary:", number, 41);
    describe_constituents(to, boundary);
    to.on_off("      WSE Forcing Correction:", boundary.fcorr);
    to.on_off("        WSE Output:", boundary.wse_out);
    to.projection(boundary.db_proj, database_projection, "        ");
}

void describe(boundary_summary& to, const bnd_tdb_wsevel_rec& boundary, const std::string& number) {
    to.text("    Tidal Database Water Level and Velocity Boundary:", number, 54);
    describe_constituents(to, boundary);
    to.digest("U-Velocity", "[m/s]", boundary, boundary.u_amp, boundary.u_phase);
    to.digest("V-Velocity", "[m/s]", boundary, boundary.v_amp, boundary.v_phase);
    to.on_off("      WSE Forcing Correction:", boundary.fcorr);
    to.on_off("        WSE Output:", boundary.wse_out, 34);
    to.on_off("        Velocity Output:", boundary.vel_out, 34);
    to.projection(boundary.db_proj, database_projection, "        ");
}

}  // namespace

void bound_print() {
    boundary_summary summary;
    summary.lines.emplace_back("  Boundaries");
    if (bnd.vel_damping > 1e-6f)
        summary.text("    Open WSE Boundary Velocity Damping:", exponent(bnd.vel_damping, 10, 3), 40);
    int last_kind = 0, number = 0;
    for_each_boundary([&](int kind, const auto& boundary) {
        number = kind == last_kind ? number + 1 : 1;
        last_kind = kind;
        describe(summary, boundary, integer(number, 2));
    });
    diag_print_report(summary.lines);
}

}  // namespace kor
