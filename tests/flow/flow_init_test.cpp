// What the flow model makes of its settings once the grid is known, and how it reports them.
#include <gtest/gtest.h>

#include "base/messages.h"
#include "flow/flow.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"
#include "support/flow_run.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

void start(flow_run& run) {
    run.start([](double, double) { return 0.0; });
}

TEST(FlowInit, DerivesSettingsThatFollowFromOthers) {
    make_cartesian_grid(4, 3);
    {
        flow_run run(600.0f);
        flow.density_formula = flow.viscosity_formula = 0;
        flow.water_density = 1025.97f;
        flow.water_viscosity = 2e-6f;
        flow.drying_depth = 0.1f;
        flow.drying_depth_one_cell = 3.0f;
        flow.eddy_horiz = 0.0f;
        timing.duration_ramp = 0.05f;
        start(run);
        EXPECT_NEAR(flow.water_salinity, 35.0f, 0.02f);
        EXPECT_EQ(flow.water_viscosity, 2e-6f);
        EXPECT_FLOAT_EQ(flow.drying_depth_one_cell, 0.5f);
        EXPECT_FLOAT_EQ(flow.drying_depth_two_cell, 0.2f);
        EXPECT_EQ(flow.min_depth, 0.1f);
        EXPECT_EQ(turbulence_names[flow.turbulence_model], "PARABOLIC");
        EXPECT_FLOAT_EQ(timing.duration_ramp, 600.0f / 3600.0f);
        EXPECT_EQ(timing.ramp, 1.0f);
        EXPECT_FALSE(timing.skewness_correction);
    }
    {
        flow_run run(600.0f);
        flow.turbulence_model = 0;
        flow.eddy_constant = 0.0f;
        flow.drying_depth = -1.0f;
        start(run);
        EXPECT_EQ(timing.adv_scheme, 1);
        EXPECT_GT(flow.min_depth, 0.0f);
    }
    make_mesh_grid(4, 3);
    flow_run run(600.0f);
    flow.drying_depth_one_cell = 3.0f;
    start(run);
    EXPECT_TRUE(flow.narrow_channels);
    EXPECT_EQ(flow.drying_depth_one_cell, 3.0f);
}

TEST(FlowInit, TheCoriolisParameterGrowsNorthward) {
    make_cartesian_grid(3, 3, {.cell_size = 1000.0, .uniform = true});
    grid.grid_latitude = 30.0f;
    flow_run run(600.0f);
    flow.coriolis_plane = 2;
    start(run);
    const float f0 = 0.72722055e-4f, beta = 1.4544411e-4f * 0.8660254f / 6.371e6f;
    EXPECT_FLOAT_EQ(flow.fcor(5), f0);
    EXPECT_FLOAT_EQ(flow.fcor(8), f0 + 1000.0f * beta);
}

TEST(FlowInit, SummaryShowsTheSettings) {
    make_cartesian_grid(4, 3);
    const temp_folder folder;
    flow_run run(600.0f);
    const int date[] = {2014, 5, 20, 12, 0, 0};
    std::copy(std::begin(date), std::end(date), timing.start_date);
    timing.duration_run = 48.0f;
    timing.duration_ramp = 24.0f;
    timing.implicit_weight = 0.5f;
    timing.omp_threads = 2;
    timing.omp_threads_max = 8;
    flow.narrow_channels = true;
    start(run);
    timing.temporal_scheme = scheme_three_level;
    diag_file = folder.file("log.txt");
    flow_print();
    const std::string log = read_text_file(diag_file);
    diag_file.clear();
    EXPECT_EQ(log, R"(
Hydrodynamics
  Water Properties:
    Temperature:                15.00 deg C
    Salinity:                   35.00 ppt
      Note: Used for constant viscosity and density if not specified
    Density:                    1025.97 kg/m^3
    Kinematic Viscosity:        1.181E-06 m^2/s
  Timing
    Simulation Start Time:      2014-05-20 12:00:00 UTC
    Hydrodynamic time step:      600.000 sec
         Note: Same time step for sediment, morphology change and salinity
    Simulation Duration:         48.000 hours
    Ramp Duration:              24.000 hours
  Wetting and Drying
    Drying Depth:               0.050 m
    Water Ponding:              ON
    Narrow Channels:            ON
    One-cell Drying Depth:    0.250 m
    Two-cell Drying Depth:    0.100 m
  Coriolis Approximation:       F-PLANE
    Average Latitude:            0.000 deg
    Constant Value:             0.000E+00 1/s
  Turbulence Model:             SUBGRID
    Coefficients
    Constant:                   1.000E-06
    Current Bottom Shear:       0.067
    Current Horizontal Shear:   0.200
  Numerical Methods
    Solution Scheme:            IMPLICIT
    Temporal Scheme:            THREE-LEVEL
    Implicit Weighting Factor:  0.500
    Advection Scheme:           EXPONENTIAL
    Matrix Solver:              GMRES
    Maximum Solver Iterations:   20
    Pressure Iterations:         20
    Velocity Iterations:          5
    Pressure Relaxation:         1.000
    Velocity Relaxation:         0.800
    Pressure Max Residual:       1.00E-03
    Pressure Target Residual:    1.00E-04
    Pressure Min Residual:       1.00E-08
    Velocity Max Residual:       1.00E-02
    Velocity Target Residual:    1.00E-03
    Velocity Min Residual:       1.00E-07
    Water Level Max:             20.000 m
    Velocity Max:                10.000 m/s
    Skewness Correction:        OFF
    Slope Limiter:              NONE
    Spatial Derivative Scheme:  CBGG
    Maximum Number of Threads:    8
    Number of Threads used:       2
)");
}

}  // namespace
}  // namespace kor
