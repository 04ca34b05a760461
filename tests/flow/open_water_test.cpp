// The flow model between open boundaries, on all grid kinds: a river at its normal depth, and tides over
// flats.
#include <set>

#include "boundary/boundary.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "flow/friction_formulas.h"
#include "numerics/gradients/derivatives.h"
#include "solvers/solver_def.h"
#include "state/boundary_state.h"
#include "state/fric_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"
#include "state/wind_state.h"
#include "support/allocations.h"
#include "support/every_grid.h"
#include "support/flow_run.h"
#include "support/take_cards.h"

namespace kor {
namespace {

using edge = flow_run::edge;

class OpenWater : public every_grid_test {
  protected:
    // A channel between flats that a tide of 1.5 m covers and leaves, by up to 0.2 m in a quarter of an hour.
    void make_flats() const {
        const auto depth = [](double x, double y) {
            const double channel = std::exp(-std::pow((x - 450.0) / 150.0, 2)) * (1500.0 - y) / 500.0;
            return y < 300.0 ? 4.0
                             : 0.9 - y / 1000.0 + 0.2 * std::sin(x / 150.0) * std::cos(y / 200.0) + channel;
        };
        make_grid(9, 15, {.depth = depth, .cell_size = 100.0});
    }
};
INSTANTIATE_TEST_SUITE_P(EveryGrid, OpenWater, every_grid_kind(), grid_kind_name);

// Low water after 6 hours, high water after 12.
void start_with_tide(flow_run& run) {
    timing.duration_ramp = 3.0f;
    run.add_boundary(
        edge::south,
        "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 30 1.5 0\nHARMONIC_END");
    run.start([](double, double) { return 0.0; });
}

double wet_share() { return double(std::count(&flow.iwet(1), &flow.iwet(1) + grid.ncells, 1)) / grid.ncells; }

// The river starts level and at rest. Its friction alone decides on the depth far above the lower end: a
// tenth more of it would raise that by 3 %.
TEST_P(OpenWater, ARiverReachesTheDepthAndSpeedOfItsFrictionLaw) {
    constexpr double slope = 0.0005, depth = 1.0, width = 400.0, manning = 0.03, drag = 0.005;
    const struct {
        int kind;
        double value, speed;
    } laws[] = {
        {fric_drag, drag, std::sqrt(9.81 * depth * slope / drag)},
        {fric_manning, manning, std::pow(depth, 2.0 / 3.0) * std::sqrt(slope) / manning},
        {fric_linear, 0.006, 9.81 * slope / 0.006},
    };
    for (const auto& law : laws) {
        make_grid(
            4, 45,
            {.depth = [](double, double y) { return 1.5 - slope * y; }, .cell_size = 100.0, .uniform = true});
        flow_run run(300.0f);
        timing.duration_ramp = 1.0f;
        fric.wall_friction = false;
        fric.fric_kind = law.kind;
        fric.fric_const = true;
        fric.fric_value = float(law.value);
        // The level of the normal flow half a cell beyond the end, where it acts
        run.add_boundary(edge::south, "WSE_BEGIN\nWSE_CONSTANT -0.525\nWSE_END");
        run.add_boundary(edge::north, "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(law.speed * depth * width) +
                                          " \"m^3/s\"\nFLUX_END");
        run.start([](double, double y) { return std::max(-0.5, slope * y - 1.0); });
        while (timing.time_hrs < 8.0f) run.step();
        for (int i = 1; i <= grid.ncells; ++i) {
            if (grid.zb(i) < -0.6f || grid.zb(i) > 0.5f) continue;  // near the ends
            ASSERT_NEAR(flow.h(i), depth, 0.004 * depth) << law.kind << " " << i;
            ASSERT_NEAR(-flow.v(i), law.speed, 0.005 * law.speed) << law.kind << " " << i;
            ASSERT_NEAR(flow.u(i), 0.0, 0.005 * law.speed) << law.kind << " " << i;
        }
    }
}

// Its bed ends metres above the sea. The water falls out there at no more than the critical depth, and comes
// in with its full speed.
TEST_P(OpenWater, ARiverAboveTheSeaKeepsItsNormalDepthUpToItsInlet) {
    constexpr double slope = 0.001, depth = 0.8, width = 300.0, manning = 0.03;
    const double speed = std::pow(depth, 2.0 / 3.0) * std::sqrt(slope) / manning;
    for (const float dt : {300.0f, 3600.0f}) {
        make_grid(
            3, 10,
            {.depth = [](double, double y) { return 1.3 - slope * y; }, .cell_size = 100.0, .uniform = true});
        flow_run run(dt);
        timing.duration_ramp = 0.5f;
        take_cards(fric_cards, "MANNINGS_N_CONSTANT " + std::to_string(manning) + "\n");
        fric.wall_friction = false;
        run.add_boundary(edge::north, "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(speed * depth * width) +
                                          " 'm^3/s'\nFLUX_END");
        run.add_boundary(edge::south, "WSE_BEGIN\nWSE_VALUE -4\nWSE_END");
        run.start([](double, double) { return 0.0; });
        while (timing.time_hrs < 6.0f) run.step();
        for (int i = 1; i <= grid.ncells; ++i) {
            if (grid.yrel(i) < 500.0f) continue;
            EXPECT_NEAR(flow.h(i), depth, 0.04 * depth) << dt << " " << grid.yrel(i);
            EXPECT_NEAR(-flow.v(i), speed, 0.03 * speed) << dt << " " << grid.yrel(i);
        }
    }
}

// No boundary gives such a lake its level.
TEST_P(OpenWater, ALakeThatSpillsAboveTheSeaKeepsItsInflowInLongSteps) {
    constexpr double inflow = 20.0, width = 240.0;
    make_grid(12, 30,
              {.depth = [](double, double y) { return y < 25.0 ? 0.0 : 15.0; },
               .cell_size = 20.0,
               .uniform = true});
    flow_run run(3600.0f);
    flow.water_balance = true;
    run.add_boundary(edge::north, "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(inflow) + " 'm^3/s'\nFLUX_END");
    run.add_boundary(edge::south, "WSE_BEGIN\nWSE_VALUE -2\nWSE_END");
    run.start([](double, double) { return 0.2; });
    run.step(6);
    EXPECT_NEAR(flow.wb_dv + flow.wb_qnet, 0.0, 1e-3 * inflow * timing.time_sec);
    EXPECT_NEAR(flow.eta(grid.ncells), std::pow(inflow / width / 1.705, 2.0 / 3.0), 0.08);  // a broad crest
}

// With an even limit of the iterations and an odd one, and with choices that made the iterations jump
TEST_P(OpenWater, ATidalStraitKeepsItsLongSteps) {
    const struct {
        int minutes, iterations, adv_scheme, limiter;
    } choices[] = {{30, 20, adv_scheme_exponential, limiter_none},
                   {30, 21, adv_scheme_exponential, limiter_none},
                   {10, 20, adv_scheme_hoab, limiter_none},
                   {30, 20, adv_scheme_exponential, limiter_lcd},
                   {30, 20, adv_scheme_exponential, limiter_lcdv}};
    for (const auto& [minutes, iterations, adv_scheme, limiter] : choices) {
        SCOPED_TRACE(std::to_string(iterations) + " " + std::to_string(adv_scheme) + " " +
                     std::to_string(limiter));
        const auto depth = [](double x, double y) {
            return 6.0 + 4.0 * std::sin(x / 200) * std::sin(y / 150);
        };
        make_grid(15, 60, {.depth = depth, .cell_size = 50.0});
        flow_run run(60.0f * float(minutes));
        timing.duration_ramp = 3.0f;
        timing.adv_scheme = adv_scheme;
        der.der_limiter = limiter;
        const auto tide = [](double phase) {
            return "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 30 1.2 " +
                   std::to_string(phase) + "\nHARMONIC_END";
        };
        run.add_boundary(edge::south, tide(0.0));
        run.add_boundary(edge::north, tide(15.0));
        run.start([](double, double) { return 0.0; });
        solver.outer_maxit = solver.outer_maxit_base = iterations;
        int steps = 0;
        for (; timing.time_hrs < 12.0f; ++steps) run.step();
        EXPECT_LE(steps, 12 * 60 / minutes + 2);  // two more than if all were as long as given
    }
}

TEST_P(OpenWater, TheVolumeBalanceClosesWhileFlatsDryAndFlood) {
    constexpr double left_by_iterations = 2e-5;  // m in a step
    for (const float weight : {0.0f, 1.0f}) {
        make_flats();
        double area = 0.0, least_wet = 1.0;
        for (int i = 1; i <= grid.ncells; ++i) area += grid.areap(i);
        flow_run run(900.0f);
        timing.implicit_weight = weight;
        flow.water_balance = true;
        start_with_tide(run);
        while (timing.time_hrs < 12.0f) {
            flow.wb_dv = flow.wb_qbnd = 0.0;
            run.step();
            ASSERT_TRUE(dry_cells_are_closed());
            ASSERT_NEAR((flow.wb_dv + flow.wb_qbnd) / area, 0.0, left_by_iterations)
                << weight << " " << timing.time_hrs;
            // What drying cells take back leaves the sea at the level of its boundary.
            const float tide = 1.5f * timing.ramp * std::cos(timing.time_hrs * 0.5235988f);
            ASSERT_NEAR(flow.eta(1), tide, 0.005f) << weight << " " << timing.time_hrs;
            least_wet = std::min(least_wet, wet_share());
        }
        EXPECT_LT(least_wet, 0.5);
        EXPECT_EQ(wet_share(), 1.0);
    }
}

// The lines of a step's report are its only allocations: a few short ones, and as many in every step, however
// many iterations it takes and cells it floods.
TEST_P(OpenWater, AStepAllocatesNothingButItsReport) {
    make_flats();
    flow_run run(120.0f);
    flow.turbulence_model = turbulence_mixing_length;
    timing.iter_print_interval = 1000;
    start_with_tide(run);
    wind.rainevap_on = true;
    run.step(15);  // the solvers make their work arrays when they first need them
    std::set<std::size_t> counts;
    std::set<double> wet;
    for (int step = 1; step <= 60; ++step) {
        solver.outer_maxit = 20 + step % 3;
        flow_time_advance();
        allocations = large_allocations = 0;
        flow_imp();
        flow_update();
        const std::size_t count = allocations;
        ASSERT_EQ(large_allocations.load(), 0u) << step;
        counts.insert(count);
        wet.insert(wet_share());
    }
    EXPECT_EQ(counts.size(), 1u);
    EXPECT_GT(wet.size(), 5u);
}

// A basin much shorter than the tide's wave rises as one: the current at each place just fills what lies
// behind it. Triangles at the walls, whose two neighbours may lie nearly on one line with them, are no
// exception.
TEST(IrregularMesh, ATideFillsABasinWithoutJetsAtItsWalls) {
    constexpr double length = 1000.0, depth = 8.0, fastest = 0.012;  // m/s, at the mouth
    const struct {
        unsigned seed;
        float dt, hours;
    } cases[] = {{1, 5.0f, 2.0f}, {1, 60.0f, 1.0f}, {3, 600.0f, 1.0f}, {4, 600.0f, 1.0f}};
    for (const auto& [seed, dt, hours] : cases) {
        SCOPED_TRACE(seed);
        make_irregular_mesh(10, 10, seed,
                            {.depth = [](double, double) { return depth; }, .cell_size = 100.0});
        flow_run run(dt);
        run.add_boundary(edge::south,
                         "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 40 0.5 "
                         "90\nHARMONIC_END");
        timing.duration_ramp = 0.5f;
        run.start([](double, double) { return 0.0; });
        double level_before = 0.0;
        while (timing.time_hrs < hours) {
            level_before = flow.p(1) * gravinv;
            run.step();
            ASSERT_EQ(timing.dt, dt);
        }
        const double rise = (flow.eta(1) - level_before) / dt, at_mouth = rise * length / flow.h(1);
        for (int i = 1; i <= grid.ncells; ++i) {
            const double filling = at_mouth * (1.0 - grid.y(i) / length);
            ASSERT_LT(std::hypot(flow.u(i), flow.v(i) - filling), 0.1 * fastest) << i;
        }
    }
}

// In a gap one triangle wide each plane leans on few cells, and the flow answers a difference of the levels
// several times as strongly as in open water.
TEST(IrregularMesh, AGapOneTriangleWideNeedsNoShorterSteps) {
    const auto depth = [](double x, double y) {
        return y < 250.0 || y > 750.0 || std::abs(x - 450.0) < 75.0 ? 2.0 : -9.0;
    };
    make_irregular_mesh(10, 10, 1, {.depth = depth, .cell_size = 100.0});
    flow_run run(600.0f);
    start_with_tide(run);
    while (timing.time_hrs < 6.0f) {
        run.step();
        ASSERT_EQ(timing.dt, 600.0f) << timing.time_hrs;
    }
}

TEST(IrregularMesh, DryingFlatsNeedNoMoreStepsWithAnOddLimitOfIterations) {
    const auto steps_with_limit = [](int iterations) {
        const auto depth = [](double x, double y) {
            return 2.0 - y / 600.0 + 0.4 * std::sin(x / 130.0) * std::cos(y / 210.0);
        };
        make_irregular_mesh(10, 20, 1, {.depth = depth, .cell_size = 100.0});
        flow_run run(900.0f);
        start_with_tide(run);
        solver.outer_maxit = solver.outer_maxit_base = iterations;
        int steps = 0;
        for (; timing.time_hrs < 12.0f; ++steps) run.step();
        return steps;
    };
    EXPECT_LE(steps_with_limit(21), steps_with_limit(20));
}

// Rivers are often meshed so. A rise of the level across the short side of such a triangle tilts its plane,
// which then parts from those beyond its long sides, where much water passes. And what the gradients of the
// velocities add along these sides must not grow.
TEST(LongThinTriangles, NeedNoShorterStepsInARiver) {
    const struct {
        double ratio;
        bool uneven;
    } meshes[] = {{10.0, false}, {50.0, false}, {20.0, true}};
    for (const auto& [ratio, uneven] : meshes) {
        SCOPED_TRACE(ratio);
        constexpr double width = 5.0, length = 4000.0, depth = 3.0, discharge = 100.0;  // m, m3/s
        const int rows = int(length / width / ratio);
        const test_grid_options options = {.depth = [](double, double) { return depth; },
                                           .cell_size = width,
                                           .uniform = true,
                                           .stretch = ratio};
        if (uneven)
            make_irregular_mesh(10, rows, 1, options);
        else
            make_mesh_grid(10, rows, options);
        flow_run run(60.0f);
        timing.duration_ramp = 0.5f;
        run.add_boundary(edge::south,
                         "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(discharge) + " \"m^3/s\"\nFLUX_END");
        run.add_boundary(edge::north, "WSE_BEGIN\nWSE_CONSTANT 0\nWSE_END");
        run.start([](double, double) { return 0.0; });
        int steps = 0;
        for (; timing.time_hrs < 1.0f; ++steps) run.step();
        EXPECT_EQ(steps, 60);
        const double speed = discharge / (10.0 * width * depth);
        for (int i = 1; i <= grid.ncells; ++i) ASSERT_NEAR(flow.v(i), speed, 0.2 * speed) << i;
    }
}

// At a Froude number of 1.2. A face that draws more water stands higher, and must not draw more for that.
TEST(IrregularMesh, AFastRiverComesInAllAlongItsBoundary) {
    constexpr double depth = 0.5, speed = 2.7, manning = 0.025;
    const double slope = std::pow(manning * speed, 2) / std::pow(depth, 4.0 / 3.0);
    make_irregular_mesh(8, 20, 1, {.depth = [=](double, double y) { return slope * y; }});
    flow_run run(30.0f);
    timing.duration_ramp = 0.001f;
    fric.wall_friction = false;
    fric.fric_kind = fric_manning;
    fric.fric_const = true;
    fric.fric_value = manning;
    run.add_boundary(edge::south, "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(speed * depth * 80.0) +
                                      " \"m^3/s\"\nFLUX_END");
    run.add_boundary(edge::north,
                     "WSE_BEGIN\nWSE_CONSTANT " + std::to_string(depth - slope * 200.0) + "\nWSE_END");
    run.start([=](double, double y) { return depth - slope * (y + grid.yrel0); },
              [](double, double) { return 0.0; }, [=](double, double) { return speed; });
    while (timing.time_hrs < 0.2f) run.step();
    for (int i = 1; i <= grid.ncells; ++i) {
        ASSERT_NEAR(flow.h(i), depth, 0.2 * depth) << i;
        ASSERT_NEAR(flow.v(i), speed, 0.2 * speed) << i;
    }
}

// Without the help of an earlier gradient: at the walls, the open boundary and a given discharge, too.
TEST(IrregularMesh, EveryCellFindsTheSlopeOfAPlane) {
    make_irregular_mesh(8, 8, 1);
    flow_run run(60.0f);
    run.add_boundary(edge::north, "FLUX_BEGIN\nFLUX_VALUE 1\nFLUX_END");
    start_with_tide(run);
    for (int i = 1; i <= grid.ncells_total; ++i) flow.p(i) = 0.003f * grid.xrel(i) - 0.002f * grid.yrel(i);
    copy_levels_to_dummy_cells();
    flow_grad_interp();
    for (int i = 1; i <= grid.ncells; ++i) {
        ASSERT_NEAR(flow.dpx(i), 0.003f, 1e-7f) << i;
        ASSERT_NEAR(flow.dpy(i), -0.002f, 1e-7f) << i;
    }
}

// Were the fitted plane its slope, it would smooth the difference away, and in short steps water would stream
// in as it pleased.
TEST(IrregularMesh, AGivenLevelPushesWithItsWholeForce) {
    make_irregular_mesh(8, 8, 1);
    flow_run run(60.0f);
    start_with_tide(run);
    for (int i = 1; i <= grid.ncells_total; ++i) flow.p(i) = i > grid.ncells ? 1.0f : 0.0f;
    flow_grad_interp();
    int checked = 0;
    for (int dummy = grid.ncells + 1; dummy <= grid.ncells_total; ++dummy) {
        if (flow.iwet(dummy) == 0) continue;  // a wall
        const int i = grid.cell2cell(1, dummy), k = grid.cell_from_cell(1, dummy);
        // The face lies halfway to the given level; its middle is a little off the line between the centres.
        EXPECT_NEAR(-flow.dpy(i) * grid.areap(i) / grid.ds(k, i), 0.5f, 0.025f) << i;
        ++checked;
    }
    EXPECT_EQ(checked, 8);
}

// Breakers push the water up the edge of a reef, 1:10 steep, until its level holds them. Were each cell left
// to its own difference of the two, some would flow at 0.35 m/s.
TEST(IrregularMesh, TheSlopeOfTheWaterBalancesBreakersInEveryCell) {
    const auto depth = [](double, double y) { return std::clamp(17.0 - y / 10.0, 2.0, 12.0); };
    make_irregular_mesh(8, 25, 1, {.depth = depth});
    flow_run run(60.0f);
    run.start([](double, double) { return 0.0; });
    steer_alloc();
    steer.steer_run_mode = run_steered;
    for (int i = 1; i <= grid.ncells; ++i)
        wave_forcing.wavestry(i) = 0.25f * float(std::exp(-std::pow((grid.yrel(i) - 110.0) / 15.0, 2)));
    run.step(60);
    double speed = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) speed = std::max<double>(speed, std::hypot(flow.u(i), flow.v(i)));
    EXPECT_LT(speed, 0.15);
    const auto [low, high] = std::minmax_element(&flow.eta(1), &flow.eta(1) + grid.ncells);
    EXPECT_GT(*high - *low, 0.1);
}

TEST(CrossShoreBoundary, ForgetsTheNaNOfAFailedStep) {
    make_cartesian_grid(5, 6, {.cell_size = 100.0, .uniform = true});
    flow_run run(60.0f);
    const temp_folder folder;
    take_cards(bound_cards,
               "CROSS-SHORE_CELLSTRING \"" + folder.write("west.bid", "1\n4\n6 11 16 21\n") + "\" 1\n");
    start_with_tide(run);
    run.step(2);
    bnd.xshore.at(0).xs_u(2) = NAN;
    flow.u(11) = NAN;
    run.step(2);
    EXPECT_EQ(timing.dt, 30.0f);
    EXPECT_TRUE(std::isfinite(bnd.xshore[0].xs_u(2)));
}

// A creek one cell wide through a bank, between the sea and a lagoon, needs more depth than a flat to flood.
TEST(NarrowCreek, FloodsAgainWithTheTide) {
    const auto depth = [](double x, double y) {
        return y < 300.0 || y > 600.0 ? 4.0 : std::abs(x - 250.0) < 50.0 ? 0.3 : -3.0;
    };
    make_cartesian_grid(5, 9, {.depth = depth, .cell_size = 100.0, .uniform = true});
    const int creek = 23, lagoon = 38;
    flow_run run(300.0f);
    start_with_tide(run);
    while (timing.time_hrs < 6.0f) run.step();
    EXPECT_EQ(flow.iwet(creek), 0);
    const float held = flow.h(lagoon);
    while (timing.time_hrs < 8.0f) run.step();
    EXPECT_EQ(flow.h(lagoon), held);
    while (timing.time_hrs < 12.0f) run.step();
    EXPECT_NEAR(flow.eta(lagoon), 1.5f, 0.02f);
}

// The boundary alone gives a deep basin its level, over a sill. In steps of 10 minutes storage is next to
// nothing in its equations, so a solution that stops too early leaves the whole basin behind the tide.
TEST(DeepBasin, FollowsTheTideOverItsSill) {
    const auto depth = [](double, double y) { return y < 1000.0 ? 9.0 : 60.0; };
    make_telescoping_grid(8, 160, {.depth = depth, .cell_size = 25.0, .uniform = true});
    flow_run run(600.0f);
    timing.duration_ramp = 1.0f;
    run.add_boundary(
        edge::south,
        "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 28.8 4 90\nHARMONIC_END");
    run.start([](double, double) { return 0.0; });
    while (timing.time_hrs < 13.0f) {
        run.step();
        if (timing.time_hrs < 1.0f) continue;
        const double tide = 4.0 * std::sin(28.8 * timing.time_hrs * 3.14159265 / 180.0);
        ASSERT_NEAR(flow.eta(grid.ncells), tide, 0.05) << timing.time_hrs;
    }
}

// Waves of 21 minutes travel up a gulf and double at its end. A step lasts as long as they take to cross a
// cell.
TEST(LongGulf, BringsWavesOfMinutesToItsEnd) {
    constexpr double depth = 20.0, width = 500.0;
    const double crossing = width / std::sqrt(9.81 * depth), period = 36.0 * crossing;
    const auto even = [=](double, double) { return depth; };
    make_telescoping_grid(3, 150, {.depth = even, .cell_size = width, .uniform = true});
    flow_run run{float(crossing)};
    timing.implicit_weight = 1.0f;
    timing.duration_ramp = float(period / 3600.0);
    run.add_boundary(edge::south, "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC " +
                                      std::to_string(360.0 * 3600.0 / period) + " 0.05 90\nHARMONIC_END");
    run.start([](double, double) { return 0.0; });
    float highest = 0.0f;
    while (timing.time_sec < 8.0 * period) {
        run.step();
        if (timing.time_sec > 7.0 * period) highest = std::max(highest, flow.eta(grid.ncells));
    }
    EXPECT_NEAR(highest, 0.1f, 0.005f);
}

}  // namespace
}  // namespace kor
