// The boundaries in the set-up summary.
#include <gtest/gtest.h>

#include <numbers>

#include "base/calendar.h"
#include "boundary/boundary.h"
#include "state/boundary_state.h"
#include "state/flow_state.h"
#include "state/grid_def.h"

namespace kor {
namespace {

constexpr float deg = std::numbers::pi_v<float> / 180.0f;

std::string summary() {
    testing::internal::CaptureStdout();
    bound_print();
    return testing::internal::GetCapturedStdout();
}

template <class Record>
Record& add(std::vector<Record>& records, int ncells) {
    Record& boundary = records.emplace_back();
    boundary.bid_file = "strings.bid";
    boundary.bid_path = "1";
    boundary.ncells = ncells;
    return boundary;
}

void give_constituent(bnd_constituents& tide) {
    tide.ncons = 1;
    tide.speed.alloc(1, 30.0f * deg);
    tide.nodal_f.alloc(1, 1.02f);
    tide.eq_arg.alloc(1, 134.5f * deg);
    tide.cons_name = {"S2"};
}

const std::string string_lines =
    "      Cellstring File:          strings.bid\n"
    "      Cellstring Path:          1\n";

TEST(BoundarySummary, WithoutBoundariesIsATitle) {
    bound_default();
    EXPECT_EQ(summary(), "  Boundaries\n");
}

TEST(BoundarySummary, ShowsWhatTheCardsSaid) {
    bound_default();
    grid = {};
    grid.grid_angle = 20.0f;
    bnd.vel_damping = 5.0f;
    auto& constant = add(bnd.flux, 4);
    constant.flux_kind = flux_constant;
    constant.q_const = 40.0f;
    constant.inflow_dir = 40.0f;
    auto& series = add(bnd.flux, 150);
    series.data_file = "flow.xys";
    series.npts = 24;
    series.units = 2;
    series.inflow_dir = 180.0f;
    auto& tide = add(bnd.tidal, 3);
    give_constituent(tide);
    tide.amp.alloc(1, 1.25f);
    tide.phase.alloc(1, 90.0f * deg);
    tide.inc_dir = 340.0f * deg;
    tide.grad_x = 1e-4f;
    auto& harmonics = add(bnd.tidal, 3);
    harmonics.tidal = harmonics.fcorr = false;
    harmonics.ncons = 1;
    harmonics.speed.alloc(1, 15.0f * deg);
    harmonics.amp.alloc(1, 0.5f);
    harmonics.phase.alloc(1, 0.0f);
    auto& level = add(bnd.wse, 3);
    level.wse_const = 0.75f;
    level.offset = -0.1f;
    auto& curve = add(bnd.wse, 3);
    curve.data_file = "levels.h5";
    curve.data_path = "Sea";
    curve.npts = 7;
    EXPECT_EQ(summary(),
              "  Boundaries\n"
              "    Open WSE Boundary Velocity Damping:  0.500E+01\n"
              "    Flux Boundary:               1\n" +
                  string_lines +
                  "      Boundary Cells:                4\n"
                  "      Flux Value:                0.100E+02\n"
                  "      Flux Input Units:          m^3/s/cell\n"
                  "      Inflow Direction:           30.000 deg\n"
                  "      Conveyance Coefficient:      0.667\n"
                  "    Flux Boundary:               2\n" +
                  string_lines +
                  "      Boundary Cells:              150\n"
                  "      Flux Data File:           flow.xys\n"
                  "      Flux Data Path:           \n"
                  "      Flux Data Points:             24\n"
                  "      Flux Input Units:          ft^3/s/boundary\n"
                  "      Inflow Direction:          250.000 deg\n"
                  "      Conveyance Coefficient:      0.667\n"
                  "    Tidal Boundary:             1\n" +
                  string_lines +
                  "      Boundary Cells:              3\n"
                  "      Water Level Offset:       0.000 m\n"
                  "      Water Level Gradients:    0.10E-03  0.00E+00\n"
                  "      Incident Direction:        90.000 deg\n"
                  "      Number of Constituents:        1\n"
                  "      ID  Name   Speed     Amplitude  Phase   Nodal Factor  Eq. Arg.\n"
                  "                [deg/hr]      [m]     [deg]       [-]        [deg]\n"
                  "       1  S2     30.00000    1.250     90.00     1.020      134.50\n"
                  "      Water Level Gradients:     0.94E-04  0.34E-04\n"
                  "      WSE Forcing Correction:   ON\n"
                  "    Harmonic Boundary:          2\n" +
                  string_lines +
                  "      Boundary Cells:              3\n"
                  "      Water Level Offset:       0.000 m\n"
                  "      Number of Harmonics:        1\n"
                  "      ID    Speed     Amplitude  Phase\n"
                  "           [deg/hr]      [m]     [deg]\n"
                  "       1   15.00000    0.500      0.00\n"
                  "      WSE Forcing Correction:   OFF\n"
                  "    Single Water Level Boundary:  1\n" +
                  string_lines +
                  "      Boundary Cells:                3\n"
                  "      Water Level Value:        0.750 m\n"
                  "      Water Level Offset:      -0.100 m\n"
                  "      WSE Forcing Correction:   ON\n"
                  "    Single Water Level Boundary:  2\n" +
                  string_lines +
                  "      Boundary Cells:                3\n"
                  "      Water Level Data File:    levels.h5\n"
                  "      Water Level Data Path:    Sea\n"
                  "      Water Level Data Points:      7\n"
                  "      Temporal Interp Order:     2\n"
                  "      Water Level Offset:       0.000 m\n"
                  "      WSE Forcing Correction:   ON\n");
}

TEST(BoundarySummary, ShowsWhereBoundariesTakeTheirValuesFrom) {
    bound_default();
    grid = {};
    auto& parent = bnd.parents.emplace_back();
    parent.control_file = "coarse.korcards";
    parent.grid_file = "coarse_grid.h5";
    parent.wse_sol_file = "coarse_wse.h5";
    parent.vel_sol_file = "coarse_vel.h5";
    parent.vel_sol_path = "Run/Current_Velocity";
    parent.par_start_day = cal2realday({2014, 5, 20, 6, 30, 0});
    parent.par_proj = {.horizontal_datum = 1, .coordinate_system = 1, .coordinate_zone = 18};
    auto& both = add(bnd.mwsevel, 3);
    both.data_file = both.vel.data_file = "cells.tsd";
    both.npts = 5;
    both.vel.npts = 6;
    both.ssmooth_iter = 2;
    add(bnd.xshore, 9);
    auto& nested = add(bnd.nest_wsevel, 3);
    nested.parent = 1;
    nested.vel_out = true;
    nested.vel_out_file = "/runs/nest_vel.tsd";
    auto& database = add(bnd.tdb_wse, 2);
    give_constituent(database);
    database.amp.alloc(2, 1, 1.0f);
    database.phase.alloc(2, 1, 350.0f * deg);
    database.phase(2, 1) = 12.0f * deg;
    EXPECT_EQ(summary(),
              "  Boundaries\n"
              "    Multiple Water Level and Velocity Boundary:  1\n" +
                  string_lines +
                  "      Boundary Cells:                3\n"
                  "      WSE Data:\n"
                  "        File:                   cells.tsd\n"
                  "        Time Steps:                5\n"
                  "        Temporal Smothing:\n"
                  "          Iterations:            0\n"
                  "          Width:                 0\n"
                  "        Spatial Smothing:\n"
                  "          Iterations:            2\n"
                  "          Width:                 0\n"
                  "      Velocity Data:\n"
                  "        File:                   cells.tsd\n"
                  "        Time Steps:                6\n"
                  "        Temporal Smothing:\n"
                  "          Iterations:            0\n"
                  "          Width:                 0\n"
                  "        Spatial Smothing:\n"
                  "          Iterations:            0\n"
                  "          Width:                 0\n"
                  "    Cross-shore Boundary:        1\n" +
                  string_lines +
                  "      Boundary Cells:                9\n"
                  "    Nested Water Level Boundary:  1\n" +
                  string_lines +
                  "      Boundary Cells:                3\n"
                  "      Parent Simulation:        1\n"
                  "        Control File:           coarse.korcards\n"
                  "        Grid File:              coarse_grid.h5\n"
                  "        WSE Iput: \n"
                  "          File:                 coarse_wse.h5\n"
                  "        Vel Input: \n"
                  "          File:                 coarse_vel.h5\n"
                  "          Path:                 Run/Current_Velocity\n"
                  "        WSE Output:             OFF\n"
                  "        Velocity Output:        ON\n"
                  "          File:                 nest_vel.tsd\n"
                  "          Path:                 /runs/\n"
                  "        Start Date and Time:    2014-05-20 06:30:00 UTC\n"
                  "        Horizontal Projection\n"
                  "          Coordinate System:    UTM\n"
                  "          Datum:                NAD83\n"
                  "          Zone:                   18\n"
                  "          Units:                METERS\n"
                  "    Tidal Database Water Level Boundary:  1\n" +
                  string_lines +
                  "      Boundary Cells:                2\n"
                  "      Number of Constituents:    1\n"
                  "      Summary of Water Level Constitients:\n"
                  "                             Amplitude            Phase         Nodal     Eq.\n"
                  "                  Speed         [m]               [deg]         Factor   Arg.\n"
                  "      ID  Name   [deg/hr]  Min   Max   Avg    Min   Max   Avg    [-]    [deg]\n"
                  "       1  S2     30.00000  1.000 1.000 0.982   12.0 350.0   1.0  1.020  134.50\n"
                  "      WSE Forcing Correction:   ON\n"
                  "        WSE Output:             OFF\n"
                  "      Tidal Database Horizontal Projection\n"
                  "        Coordinate System:      LOCAL\n"
                  "        Units:                  METERS\n");
}

TEST(BoundarySummary, LaysOutTheOtherKindsWithLabelsOfTheirOwn) {
    bound_default();
    add(bnd.mwse, 3).npts = 5;
    bnd.parents.emplace_back().par_start_day = cal2realday({2014, 5, 20, 6, 30, 0});
    add(bnd.nest_wse, 3).parent = 1;
    auto& database = add(bnd.tdb_wsevel, 1);
    give_constituent(database);
    for (auto* table : {&database.amp, &database.phase, &database.u_phase, &database.v_phase})
        table->alloc(1, 1);
    database.u_amp.alloc(1, 1, 0.25f);
    database.v_amp.alloc(1, 1, 0.5f);
    database.vel_out = true;
    const std::string text = summary();
    std::size_t at = 0;
    for (const char* line : {
             "    Multiple Water Level Boundary:  1\n",
             "        Data Points:                 5\n",
             "          Iterations:               0\n",
             "        WSE Input: \n",
             "    Tidal Database Water Level and Velocity Boundary:  1\n",
             "      Summary of U-Velocity Constitients:\n",
             "                  Speed        [m/s]              [deg]         Factor   Arg.\n",
             "       1  S2     30.00000  0.250 0.250 0.250",
             "      Summary of V-Velocity Constitients:\n",
             "       1  S2     30.00000  0.500 0.500 0.500",
             "        WSE Output:               OFF\n",
             "        Velocity Output:          ON\n",
         })
        ASSERT_NE(at = text.find(line, at), std::string::npos) << line << text;
}

}  // namespace
}  // namespace kor
