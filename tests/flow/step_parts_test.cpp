// The parts of a flow step, each against values worked out by hand or a flow that it must reproduce.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "flow/flow.h"
#include "flow/flow_step.h"
#include "grid/grid.h"
#include "numerics/gradients/derivatives.h"
#include "solvers/solver_def.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"
#include "support/flow_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// A residual for each equation, and what the convergence test makes of them at an iteration out of 20,
// or out of more on a large grid.
TEST(Convergence, FollowsTheResiduals) {
    struct {
        const char* why;
        int iteration;
        float pressure, u, v;
        int status, iterations = 20;
    } const cases[] = {
        {"not a number", 1, NAN, 0.1f, 0.1f, 0},
        {"not a number", 7, 0.1f, INFINITY, 0.1f, 0},
        {"far off", 3, 0.1f, 5.1f, 0.1f, 0},
        {"too early to tell", 5, 1e-9f, 1e-9f, 1e-9f, 1},
        {"solved", 6, 1e-8f, 1e-8f, 1e-7f, 2},
        {"grown tenfold", 6, 0.6f, 0.1f, 0.1f, 0},
        {"grown, but small", 6, 0.9e-4f, 1.1f, 0.1f, 1},
        {"still falling", 13, 1e-5f, 1e-5f, 1e-5f, 1},
        {"stagnant from the second half on", 12, 1e-5f, 1e-5f, 1e-5f, 1},
        {"stagnant long before the second half", 16, 1e-5f, 1e-5f, 1e-5f, 1, 120},
        {"the last iteration, poor", 20, 2e-3f, 1e-4f, 1e-4f, 0},
        {"the last iteration, poor though half as large as at first", 20, 0.04f, 0.05f, 0.05f, 0},
        {"the last iteration, velocity poor", 20, 1e-5f, 1e-4f, 0.02f, 0},
        {"the last iteration, fair", 20, 5e-4f, 1e-4f, 1e-4f, 3},
        {"the last iteration, good", 20, 0.9e-4f, 0.9e-3f, 0.9e-3f, 1},
    };
    for (const bool variable : {true, false}) {
        for (const auto& c : cases) {
            grid_default();  // no cells, whatever another test has left
            flow_default();
            solver_names();
            timing.variable_timestep = variable;
            solver.outer_maxit = c.iterations;
            const auto check = [](int iteration, float pressure, float u, float v) {
                timing.flow_iter = iteration;
                solver.resid[eq_pressure] = pressure;
                solver.resid[eq_u] = u;
                solver.resid[eq_v] = v;
                flow_conv_check();
                return solver.solver_status;
            };
            check(2, 0.1f, 0.1f, 0.1f);  // what the later residuals are compared with
            const int expected = c.status == 3 && !variable ? 0 : c.status;
            EXPECT_EQ(check(c.iteration, c.pressure, c.u, c.v), expected) << c.why;
            if (std::string_view(c.why).starts_with("stagnant"))
                EXPECT_EQ(check(c.iteration + 2, c.pressure, c.u, c.v), 2) << c.why;
        }
    }
    flow_default();
    solver_names();
}

TEST(Momentum, TakesEveryForceWithItsSign) {
    make_cartesian_grid(3, 3, {.uniform = true});  // cells of 100 m2, 5 m deep
    flow_run run(10.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 0.0; });
    const int i = 5, n = grid.ncells_total;
    flow.u1.fill(2.0f);
    flow.v1.fill(-1.0f);
    for (cell_array<float>* values :
         {&wave_forcing.wavestrx, &wave_forcing.wavestry, &wind.windstrx, &wind.windstry, &wind.windx,
          &wind.windy, &wind.windcoef, &wind.atm_dpx, &wind.atm_dpy, &flow.u2, &flow.v2, &flow.h2, &flow.p2})
        values->alloc(n, 1.0f);

    // Of the previous level: 2 m/s x 5 m x 100 m2 / 10 s
    flow_srcsnk_static();
    EXPECT_FLOAT_EQ(flow.su_st(i), 100.0f);
    EXPECT_FLOAT_EQ(flow.sv_st(i), -50.0f);
    EXPECT_FLOAT_EQ(flow.sp_st(i), -50.0f);
    // With the level before it (1 m/s, 1 m): 2 x 10 - 0.5 x 1
    timing.temporal_scheme = scheme_three_level;
    timing.tl_c1 = 1.5f, timing.tl_c2 = 2.0f, timing.tl_c3 = 0.5f;
    flow_srcsnk_static();
    EXPECT_FLOAT_EQ(flow.su_st(i), 195.0f);
    EXPECT_FLOAT_EQ(flow.sp_st(i), -95.0f);
    timing.temporal_scheme = scheme_two_level;
    // Waves and wind: 1 m2/s2 on 100 m2 each; the wind of the curve counts alone
    steer.steer_run_mode = run_steered;
    wind.metsta_on = true;
    flow_srcsnk_static();
    EXPECT_FLOAT_EQ(flow.su_st(i), 300.0f);
    wind.wind_curve_on = true;
    wind.windstrx_curve = 3.0f;
    flow_srcsnk_static();
    EXPECT_FLOAT_EQ(flow.su_st(i), 500.0f);
    wind.wind_lagrangian = true;
    flow_srcsnk_static();
    EXPECT_FLOAT_EQ(flow.su_st(i), 200.0f);

    // The terms of an iteration, one after the other, on top of 200
    steer.steer_run_mode = run_flow;
    wind.wind_curve_on = wind.metsta_on = false;
    flow.su_st(i) = flow.sv_st(i) = 200.0f;
    flow.sp_st(i) = -50.0f;
    flow.u(i) = 0.5f;
    flow.v(i) = 0.25f;
    flow.us.fill(0.125f);
    fric.cfrict(i) = 0.004f;
    fric.uelwc(i) = 0.5f;  // friction 0.2
    const auto assemble = [] { coeffsourcesink_uv(adv_upwind); };
    assemble();
    EXPECT_FLOAT_EQ(flow.su(i), 200.0f);
    EXPECT_FLOAT_EQ(flow.sp(i), -50.2f);
    flow.fcor(i) = 0.5f;  // volume 500
    assemble();
    EXPECT_FLOAT_EQ(flow.su(i), 200.0f + 0.5f * 0.25f * 500.0f);
    EXPECT_FLOAT_EQ(flow.sv(i), 200.0f - 0.5f * 0.5f * 500.0f);
    flow.fcor(i) = 0.0f;
    flow.dpx(i) = 0.125f;
    assemble();
    EXPECT_FLOAT_EQ(flow.su(i), 200.0f - 62.5f);
    flow.dpx(i) = 0.0f;
    wind.wind_field_on = true;  // Lagrangian: (1 + 0.125 - u) x 1
    assemble();
    EXPECT_FLOAT_EQ(flow.su(i), 201.125f);
    EXPECT_FLOAT_EQ(flow.sp(i), -51.2f);
    wind.wind_field_on = false;
    wind.pres_field_on = true;
    assemble();
    EXPECT_FLOAT_EQ(flow.su(i), 200.0f - 500.0f / flow.water_density);
    wind.pres_field_on = false;
    steer.steer_run_mode = run_steered;
    flow.wave_mass_flux = true;
    assemble();
    EXPECT_FLOAT_EQ(flow.su(i), 200.0f + 0.125f * 0.2f);

    // Neighbours: diffusion x depth x length / distance, and what flows in
    flow.visk(side_east, i) = 0.5f;
    flow.flux(side_east, i) = -3.0f;
    assemble();
    EXPECT_FLOAT_EQ(flow.acoef(side_east, i), 0.5f * 5.0f + 3.0f);
}

// Uniform flow down a slope, over a bed parallel to the surface: the velocity through every face away from
// the walls is that of the cells, however the grid lies, and nothing is missing in any cell.
TEST(FaceFluxes, AreThoseOfAUniformFlowOnEveryGrid) {
    for (const int kind : {grid_cartesian, grid_telescoping, grid_mesh}) {
        const auto level = [](double x, double y) { return 0.002 * x - 0.001 * y; };
        const test_grid_options options = {.depth = [=](double x, double y) { return 4.0 - level(x, y); }};
        if (kind == grid_cartesian) make_cartesian_grid(15, 15, options);
        if (kind == grid_telescoping) make_telescoping_grid(15, 15, options);
        if (kind == grid_mesh) make_mesh_grid(15, 15, options);
        flow_run run(10.0f);
        flow.water_ponding = true;
        const double shift =
            kind == grid_mesh ? level(grid.x(1) - grid.xrel(1), grid.y(1) - grid.yrel(1)) : 0;
        run.start([=](double x, double y) { return level(x, y) + shift; });
        flow.u.fill(0.3f);
        flow.v.fill(-0.2f);
        flow.acoef.fill(0.0f);
        for (int i = 1; i <= grid.ncells; ++i) flow.sp(i) = -grid.areap(i);
        flow.sup_st = flow.p;
        for (int i = 1; i <= 20; ++i) flow_grad_interp();  // its corrections use earlier gradients
        const face_array<float> acoef = flow.acoef;
        const cell_array<float> sp = flow.sp;
        for (int i = 1; i <= 20; ++i) {
            flow.acoef = acoef;
            flow.sp = sp;
            coefsourcesink_pp();
        }
        // Cells three steps from a wall or land
        cell_array<int> inside(grid.ncells_total, 1);
        for (int i = grid.ncells + 1; i <= grid.ncells_total; ++i) inside(i) = 0;
        for (int step = 0; step < 3; ++step) {
            const cell_array<int> before = inside;
            for (int i = 1; i <= grid.ncells; ++i)
                for (int k = 1; k <= grid.ncface(i); ++k) inside(i) &= before(grid.cell2cell(k, i));
        }
        int checked = 0;
        for (int i = 1; i <= grid.ncells; ++i) {
            if (!inside(i)) continue;
            ++checked;
            for (int k = 1; k <= grid.ncface(i); ++k) {
                const float normal = 0.3f * grid.fnx(k, i) - 0.2f * grid.fny(k, i);
                ASSERT_NEAR(flow.flux(k, i) / (flow.hk(k, i) * grid.ds(k, i)), normal,
                            kind == grid_cartesian ? 2e-5f : 0.01f)
                    << kind << " " << i << " " << k;
                // Levels on skewed faces stay between those of the two cells, which bends the slopes a
                // little.
                ASSERT_NEAR(flow.hk(k, i), 4.0f, 0.012f);
            }
            if (kind == grid_cartesian) ASSERT_NEAR(flow.su(i), 0.0f, 1e-4f) << i;
        }
        EXPECT_GT(checked, 20);

        // The variants that interpolate the velocities themselves agree where the flow is this smooth. They
        // leave the skewed faces of a mesh uncorrected.
        if (kind == grid_mesh) continue;
        const face_array<float> flux = flow.flux;
        flow.flux.fill(0.0f);
        timing.skewness_correction ? flow_imp_flux_skew_rc() : flow_imp_flux_noskew_rc();
        for (int i = 1; i <= grid.ncells; ++i)
            for (int k = 1; inside(i) && k <= grid.ncface(i); ++k)
                ASSERT_NEAR(flow.flux(k, i), flux(k, i), 0.005f * flow.hk(k, i) * grid.ds(k, i)) << kind;
    }
}

// Levels push the velocities, and the fluxes take from the levels exactly what that gives; else water over an
// uneven bed would swing up by itself. What flows of itself from level to level can only take more.
TEST(FaceFluxes, TakeFromTheLevelsWhatTheVelocitiesGainOnAnIrregularMesh) {
    std::mt19937 random(5);
    const auto noise = [&] { return float(random()) / float(random.max()) - 0.5f; };
    make_irregular_mesh(10, 10, 2,
                        {.depth = [&](double x, double) { return 2.5 + 4.0 * noise() - x / 30.0; }});
    flow_run run(10.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 0.0; });
    ASSERT_GT(std::count(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 0), 10);
    for (int i = 1; i <= grid.ncells; ++i) {
        flow.p(i) = noise();
        flow.u(i) = flow.iwet(i) * noise();
        flow.v(i) = flow.iwet(i) * noise();
    }
    copy_levels_to_dummy_cells();
    flow_grad_interp();
    // How easily the velocities follow the levels decides on the rest.
    for (const float inertia : {1e20f, 1.0f}) {
        flow.acoef.fill(0.0f);
        for (int i = 1; i <= grid.ncells; ++i) flow.sp(i) = -inertia * grid.areap(i);
        coefsourcesink_pp();
        double from_levels = 0.0, gained = 0.0, outflow = 0.0;
        for (int i = 1; i <= grid.ncells; ++i) {
            for (int k = 1; k <= grid.ncface(i); ++k) {
                from_levels += double(flow.p(i)) * flow.flux(k, i);
                outflow += flow.flux(k, i);
            }
            gained -= double(flow.h(i)) * grid.areap(i) * (flow.u(i) * flow.dpx(i) + flow.v(i) * flow.dpy(i));
        }
        if (inertia > 1.0f)
            EXPECT_NEAR(from_levels, gained, 1e-4 * std::abs(gained));
        else
            EXPECT_GT(from_levels, gained + 10.0);
        EXPECT_NEAR(outflow, 0.0, 1e-3);
    }
}

// u = x y / 1000 and v = 0
TEST(CrossDiffusion, CouplesTheComponents) {
    make_cartesian_grid(7, 7, {.uniform = true});
    flow_run run(10.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 0.0; });
    flow.vis.fill(2.0f);  // 5 m deep: D = 10
    for (int i = 1; i <= grid.ncells; ++i) {
        flow.dux(i) = grid.yrel(i) / 1000.0f;
        flow.duy(i) = grid.xrel(i) / 1000.0f;
    }
    flow.su.fill(1.0f);
    flow.sv.fill(1.0f);
    flow_crossdiff();
    EXPECT_NEAR(flow.su(25), 1.0f, 1e-5f);                   // d(D du/dx)/dx = 0
    EXPECT_NEAR(flow.sv(25), 1.0f + 100.0f * 0.01f, 1e-5f);  // d(D du/dy)/dx = D / 1000
}

}  // namespace
}  // namespace kor
