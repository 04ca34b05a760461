// The flow model in closed basins with known answers, on all grid kinds.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "base/messages.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "flow/friction_formulas.h"
#include "numerics/gradients/derivatives.h"
#include "solvers/solver_def.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/wind_state.h"
#include "support/every_grid.h"
#include "support/fatal_message.h"
#include "support/flow_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

constexpr double pi = std::numbers::pi;

class Basin : public every_grid_test {};
INSTANTIATE_TEST_SUITE_P(EveryGrid, Basin, every_grid_kind(), grid_kind_name);

TEST_P(Basin, ALakeOverAnUnevenPartlyDryBedStaysAtRest) {
    make_grid(20, 15, on_the_map({.depth = [](double x, double y) {
                  return 1.0 + 3.0 * std::sin(x / 40.0) * std::cos(y / 25.0);
              }}));
    flow_run run(600.0f);
    flow.water_ponding = true;
    run.start([](double, double) { return 1.3; });
    const double volume = run.volume();
    ASSERT_GT(std::count(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 0), 10);
    run.step(10);
    EXPECT_LT(largest(flow.u) + largest(flow.v), 1e-6f);
    for (int i = 1; i <= grid.ncells; ++i)
        if (flow.iwet(i) == 1) ASSERT_NEAR(flow.eta(i), 1.3f, 1e-6f);
    EXPECT_EQ(run.volume(), volume);
}

// Half a wave between two walls swings with the period 2 L / sqrt(g h).
TEST_P(Basin, ASeicheKeepsItsVolumeAndHasItsPeriod) {
    const double length = 300.0, depth = 5.0, period = 2.0 * length / std::sqrt(9.81 * depth);
    make_grid(30, 4, {.depth = [=](double, double) { return depth; }, .uniform = true});
    flow_run run(float(period / 60.0));
    timing.implicit_weight = 1.0f;
    fric.wall_friction = false;
    flow.turbulence_model = turbulence_constant;
    double west = 1e30;
    for (int i = 1; i <= grid.ncells; ++i) west = std::min(west, double(grid.xrel(i)));
    run.start([=](double x, double) { return 0.02 * std::cos(pi * (x - west + 5.0) / length); });
    const double volume = run.volume();

    // The level at a wall crosses zero every half period.
    double crossings[3] = {}, previous = flow.p(1);
    for (int found = 0, steps = 0; found < 3 && steps < 200; ++steps) {
        run.step();
        const double level = flow.p(1);
        if (level * previous < 0.0)
            crossings[found++] = timing.time_sec - timing.dt * level / (level - previous);
        previous = level;
    }
    EXPECT_NEAR(crossings[2] - crossings[0], period, 0.01 * period);
    EXPECT_NEAR(run.volume() / volume, 1.0, 1e-7);
    // The level is flat now, and the whole energy of the wave is in the current.
    EXPECT_NEAR(largest(flow.u) / (0.02 * std::sqrt(9.81 / depth)), 1.0, 0.05);
}

// Two metres of water run into one of still water at the speed at which both volume and momentum balance.
TEST_P(Basin, ABoreHasTheSpeedOfItsJumpInShortSteps) {
    constexpr double ahead = 1.0, behind = 2.0, start = 300.0;
    const double speed = std::sqrt(9.81 * behind * (ahead + behind) / (2.0 * ahead));
    make_grid(90, 4, {.depth = [=](double, double) { return ahead; }, .uniform = true});
    flow_run run(0.25f);
    timing.implicit_weight = 1.0f;
    fric.wall_friction = false;
    fric.fric_kind = fric_drag;
    fric.fric_const = true;
    fric.fric_value = 1e-8f;
    double west = 1e30;
    for (int i = 1; i <= grid.ncells; ++i) west = std::min(west, double(grid.xrel(i)));
    const auto is_behind = [=](double x) { return x - west < start; };
    run.start([=](double x, double) { return is_behind(x) ? behind - ahead : 0.0; },
              [=](double x, double) { return is_behind(x) ? speed * (1.0 - ahead / behind) : 0.0; });

    const auto front = [] {
        float x = -1e30f;
        for (int i = 1; i <= grid.ncells; ++i)
            if (flow.eta(i) > 0.5f) x = std::max(x, grid.xrel(i));
        return x;
    };
    run.step(60);
    const float before = front();
    run.step(300);
    EXPECT_NEAR(front() - before, 75.0 * speed, 15.0);
}

// Steps much longer than the period level the water at once, and leave no current in corners.
TEST_P(Basin, ATiltedLevelComesToRest) {
    make_grid(12, 9);
    flow_run run(600.0f);
    run.start([](double x, double) { return 0.0005 * x; });
    const double volume = run.volume();
    run.step();
    EXPECT_LT(largest(flow.u) + largest(flow.v), 0.01f);
    // At a Courant number of some hundreds single precision hardly feels the mean level.
    EXPECT_NEAR(run.volume() / volume, 1.0, 1e-3);
}

// Where waves or wind hold the water up against a shore, none flows along it, also not between cells of
// different size.
// The last digit of such levels leaves a larger residual than the cards ask for, the more so in short steps.
TEST_P(Basin, ALakeInTheMountainsNeedsNoShorterSteps) {
    make_grid(20, 10, {.depth = [](double, double) { return -630.0; }});
    flow_run run(5.0f);
    run.start([](double x, double) { return 640.0 + 0.0002 * x; });
    for (int n = 0; n < 10; ++n) {
        run.step();
        ASSERT_NE(solver.solver_status, status_reduce_next_step);
    }
}

TEST(TelescopingBasin, ASlopeUpToTheShoreMovesNoWaterAlongIt) {
    make_telescoping_grid(15, 15,
                          {.depth = [](double, double y) { return y < 80.0 ? 1.0 : -5.0; }, .uniform = true});
    flow_run run(60.0f);
    flow.water_ponding = true;
    run.start([](double, double y) { return 0.001 * y; });
    flow_grad_interp();
    flow.uhat.fill(0.0f);
    flow.vhat.fill(0.0f);
    flow.dcoef.fill(1.0f);
    flow_imp_flux_skew();
    float along = 0.0f, across = 0.0f;
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k) {
            float& largest_flux = grid.fnx(k, i) != 0.0f ? along : across;
            largest_flux = std::max(largest_flux, std::abs(flow.flux(k, i)));
        }
    EXPECT_GT(across, 0.05f);
    EXPECT_LT(along, 1e-4f * across);
}

// Waves that run up a beach and back, by much more than the drying depth in a step.
TEST_P(Basin, WettingAndDryingMakesNoWater) {
    make_grid(30, 10,
              {.depth = [](double x, double y) { return 3.0 - x / 50.0 + 0.2 * std::sin(y / 20.0); }});
    flow_run run(5.0f);
    flow.water_ponding = true;
    run.start([](double x, double) { return std::cos(pi * x / 300.0); });
    const double volume = run.volume();
    int flooded = 0, dried = 0;
    for (int step = 1; step <= 60; ++step) {
        const cell_array<int> was_wet = flow.iwet;
        run.step();
        for (int i = 1; i <= grid.ncells; ++i) {
            flooded += flow.iwet(i) > was_wet(i);
            dried += flow.iwet(i) < was_wet(i);
        }
        ASSERT_TRUE(dry_cells_are_closed()) << step;
        ASSERT_NEAR(run.volume() / volume, 1.0, 2e-6) << step;
    }
    EXPECT_GT(flooded, 20);
    EXPECT_GT(dried, 10);
}

TEST_P(Basin, ThreadsMakeNoDifference) {
    cell_array<float> p, u;
    for (const int threads : {1, 3}) {
        make_grid(20, 12, {.depth = [](double x, double) { return 2.0 - x / 60.0; }});
        flow_run run(10.0f);
        timing.omp_threads = threads;
        flow.water_ponding = true;
        run.start([](double x, double y) { return 0.3 * std::cos(x / 80.0) + 0.002 * y; });
        run.step(2);
        if (threads == 1) {
            p = flow.p;
            u = flow.u;
            continue;
        }
        EXPECT_TRUE(std::equal(p.begin(), p.end(), flow.p.begin()));
        EXPECT_TRUE(std::equal(u.begin(), u.end(), flow.u.begin()));
    }
}

// A mound of water in geostrophic balance stays; without the balance its waves would leave it in an hour.
TEST_P(Basin, GeostrophicFlowHoldsItsLevel) {
    const double middle = 75000.0, radius = 25000.0, height = 0.01, f = 1.4544411e-4 * std::sin(pi / 4.0);
    make_grid(30, 30, {.depth = [](double, double) { return 5.0; }, .cell_size = 5000.0, .uniform = true});
    flow_run run(300.0f);
    grid.grid_latitude = 45.0f;
    fric.fric_kind = fric_drag;
    fric.fric_const = true;
    fric.fric_value = 1e-8f;
    flow.turbulence_model = turbulence_constant;
    double x0 = 1e30, y0 = 1e30;
    for (int i = 1; i <= grid.ncells; ++i)
        x0 = std::min(x0, double(grid.xrel(i))), y0 = std::min(y0, double(grid.yrel(i)));
    const auto level = [=](double x, double y) {
        const double dx = x - x0 - middle, dy = y - y0 - middle;
        return height * std::exp(-(dx * dx + dy * dy) / (radius * radius));
    };
    const double swirl = 9.81 / f * -2.0 / (radius * radius);  // g/f times slope over distance and level
    run.start(
        level, [=](double x, double y) { return -swirl * (y - y0 - middle) * level(x, y); },
        [=](double x, double y) { return swirl * (x - x0 - middle) * level(x, y); });
    const cell_array<float> p = flow.p;
    run.step(40);
    float change = 0.0f;
    for (int i = 1; i <= grid.ncells; ++i) change = std::max(change, std::abs(flow.p(i) - p(i)) * gravinv);
    EXPECT_LT(change, 0.05 * height);
}

// ---- Steps that fail

// With the gradients that build on their last values, too.
TEST_P(Basin, ANaNHalvesTheStepAndTheRunRecovers) {
    for (const int method : {der_green_gauss, der_green_gauss_cell_recon}) {
        make_grid(9, 6, {.depth = [](double x, double) { return 3.0 - x / 25.0; }});
        flow_run run(10.0f);
        der.der_method = method;
        run.start([](double x, double) { return 0.0001 * x; });
        const double volume = run.volume();
        run.step();
        flow.u(2) = NAN;
        run.step();
        EXPECT_EQ(timing.dt, 5.0f);
        EXPECT_EQ(timing.time_sec, 15.0f);
        run.step(7);
        EXPECT_EQ(timing.dt, 10.0f);
        for (int i = 1; i <= grid.ncells; ++i)
            ASSERT_TRUE(std::isfinite(flow.u(i) + flow.v(i) + flow.p(i) + flow.vis(i)));
        EXPECT_NEAR(run.volume() / volume, 1.0, 1e-6);
    }
}

TEST_P(Basin, TheRunStopsWhenHalvingDoesNotHelp) {
    for (const bool variable : {true, false}) {
        make_grid(6, 5, {.uniform = true});
        flow_run run(600.0f);
        timing.variable_timestep = variable;
        flow.water_ponding = true;
        run.start([](double, double) { return 0.0; });
        flow.p1(8) = flow.p(8) = NAN;
        EXPECT_NE(fatal_message([&] { run.step(); }).find("Model is divergent"), std::string::npos);
        EXPECT_EQ(timing.dt, variable ? 600.0f / 256.0f : 600.0f);
    }
}

TEST(StepReduction, PutsTheStateBeforeTheStepBack) {
    make_cartesian_grid(6, 5, {.uniform = true});
    flow_run run(600.0f);
    flow.water_ponding = true;
    run.start([](double x, double) { return 0.001 * x; });
    run.step();
    const cell_array<float> u = flow.u, p = flow.p;
    const face_array<float> flux = flow.flux;
    for (cell_array<float>* field : {&flow.u, &flow.p, &flow.pp}) field->fill(5.0f);
    flow.flux.fill(1.0f);
    timing.time_sec_dp += timing.dt_dp;  // as the clock stands in the failed step
    flow_recalculate();
    EXPECT_TRUE(std::equal(u.begin(), u.end(), flow.u.begin()));
    EXPECT_TRUE(std::equal(p.begin(), p.end(), flow.p.begin()));
    EXPECT_TRUE(std::equal(flux.begin(), flux.end(), flow.flux.begin()));
    EXPECT_EQ(flow.pp(3), 0.0f);
    EXPECT_EQ(timing.time_sec, 900.0f);
    for (float dt : {150.0f, 75.0f, 37.5f, 18.75f, 9.375f, 4.6875f}) {
        flow_recalculate();
        EXPECT_EQ(timing.dt, dt);
        EXPECT_EQ(timing.time_sec, 600.0f + dt);
    }
    EXPECT_NE(fatal_message(flow_recalculate).find("Model is divergent"), std::string::npos);
}

// ---- Inflow and rain

// Storage alone holds the mean level of a closed basin. Single precision hardly feels it at the Courant
// numbers of long steps, which go up to 1400 here.
TEST_P(Basin, KeepsItsInflowAndItsRainAtAnyStep) {
    for (const float weight : {0.0f, 1.0f})
        for (const float dt : {5.0f, 600.0f, 3600.0f}) {
            make_grid(12, 40, {.cell_size = 20.0});
            double area = 0.0;
            for (int i = 1; i <= grid.ncells; ++i) area += grid.areap(i);
            flow_run run(dt);
            timing.implicit_weight = weight;
            timing.duration_ramp = 0.0f;
            run.add_boundary(flow_run::edge::north, "FLUX_BEGIN\nFLUX_VALUE 20 'm^3/s'\nFLUX_END");
            run.start([](double, double) { return 0.0; });
            wind.rainevap_on = true;
            wind.rain_rate = 0.02f;
            const double volume = run.volume();
            run.step(6);
            const double gain = (20.0 + area * 0.02 / 3600.0) * timing.time_sec;
            EXPECT_NEAR(run.volume() - volume, gain, 1e-6 * volume + 1e-4 * gain) << weight << " " << dt;
        }
}

TEST_P(Basin, RainRaisesTheLevelByItsRateInBothTimeSchemes) {
    for (const float weight : {0.0f, 1.0f}) {
        make_grid(9, 6, {.cell_size = 500.0});
        flow_run run(600.0f);
        timing.implicit_weight = weight;
        run.start([](double, double) { return 0.0; });
        wind.rainevap_on = true;
        wind.rain_rate = 0.06f;
        run.step(6);
        EXPECT_NEAR(flow.eta(1), 0.06f, 1e-5f);
    }
}

TEST_P(Basin, RainAndEvaporationCloseTheVolumeBalance) {
    make_grid(12, 9, {.cell_size = 500.0});
    flow_run run(600.0f);
    flow.water_ponding = flow.water_balance = true;
    run.start([](double x, double) { return 0.00001 * x; });
    wind.rainevap_on = true;
    double area = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) area += grid.areap(i);
    for (const auto& [rain, evaporation] : {std::pair{0.1f, 0.0f}, std::pair{0.02f, 0.05f}}) {
        wind.rain_rate = rain;
        wind.evap_rate = evaporation;
        flow.wb_dv = flow.wb_rain = flow.wb_evap = flow.wb_qnet = 0.0;
        const double volume = run.volume(), start = timing.time_sec;
        run.step(2);
        const double gain = area * (rain - evaporation) * (timing.time_sec - start) / 3600.0;
        EXPECT_NEAR(run.volume() - volume, gain, 1e-6 * volume);
        EXPECT_NEAR(flow.wb_dv, gain, 1e-6 * volume);
        EXPECT_NEAR(flow.wb_rain + flow.wb_evap, gain, 1e-6 * volume);
        EXPECT_LE(flow.wb_evap, 0.0);
    }
    cell_array<float> residual(grid.ncells_total);
    flow.h1 = flow.h;  // the last update has made the new level the previous one
    for (int i = 1; i <= grid.ncells; ++i) flow.h1(i) -= (0.02f - 0.05f) * timing.dt / 3600.0f;
    flow.flux.fill(0.0f);
    flow_volres(residual);
    EXPECT_LT(largest(residual), 1e-6 * run.volume());
}

}  // namespace
}  // namespace kor
