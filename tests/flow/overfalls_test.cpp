// Water that falls free: over levees, out of lakes, and down steep slopes.
#include <algorithm>
#include <cmath>
#include <string>

#include "flow/flow.h"
#include "solvers/solver_def.h"
#include "state/boundary_state.h"
#include "state/fric_state.h"
#include "support/every_grid.h"
#include "support/flow_run.h"

namespace kor {
namespace {

using edge = flow_run::edge;

std::string given_level(double level) {
    return "WSE_BEGIN\nWSE_CONSTANT " + std::to_string(level) + "\nWSE_END";
}
std::string given_discharge(double discharge) {
    return "FLUX_BEGIN\nFLUX_VALUE " + std::to_string(discharge) + " 'm^3/s'\nFLUX_END";
}

// On the bed alone
void brake_by_manning(double n) {
    fric.fric_kind = fric_manning;
    fric.fric_const = true;
    fric.fric_value = float(n);
    fric.wall_friction = false;
}

// Out of the model through one of its boundaries, m3/s
double outflow(int boundary) {
    const bnd_cellstring_rec& string = bnd.cellstrings[boundary];
    double sum = 0.0;
    for (int j = 1; j <= string.ncells; ++j) sum += flow.flux(string.faces(j), string.cells(j));
    return sum;
}

class Overfall : public every_grid_test {};
INSTANTIATE_TEST_SUITE_P(EveryGrid, Overfall, every_grid_kind(), grid_kind_name);

// A river in the south rises to 1 m above a levee, while the polder behind it falls to 2 m below.
double flow_over_levee(float dt, double width) {
    flow_run run(dt);
    timing.duration_ramp = 1.0f;
    run.add_boundary(edge::south, given_level(1.0));
    run.add_boundary(edge::north, given_level(-2.0));
    run.start([](double, double) { return 0.0; });
    while (timing.time_hrs < 1.5f) run.step();
    return outflow(1) / width;
}

TEST_P(Overfall, ALeveePassesWhatABroadCrestDoes) {
    constexpr double cell = 10.0, critical_flow = 1.705;
    for (const int rows : {1, 3})
        for (const float dt : {60.0f, 600.0f}) {
            const auto depth = [rows](double, double y) {
                return y > 4.9 * cell && y < (5.1 + rows) * cell ? 0.0 : 4.0;
            };
            make_grid(3, 10 + rows, {.depth = depth, .cell_size = cell, .uniform = true});
            EXPECT_NEAR(flow_over_levee(dt, 3 * cell) / critical_flow, 1.0, 0.3) << rows << " " << dt;
        }
}

// Whatever the step, the upper lake stands as high above its bank as its inflow needs.
TEST_P(Overfall, ALakeSpillsIntoALowerOne) {
    constexpr double cell = 20.0, inflow = 2.0, head = 0.0726;  // of 0.033 m2/s
    const auto depth = [](double, double y) {
        return y > 4.9 * cell && y < 6.1 * cell ? 0.0 : y < 5.0 * cell ? 4.0 : 1.0;
    };
    for (const float dt : {60.0f, 3600.0f}) {
        if (GetParam() == grid_mesh && dt > 600.0f) continue;  // these take many halved steps
        make_grid(3, 12, {.depth = depth, .cell_size = cell, .uniform = true});
        flow_run run(dt);
        timing.duration_ramp = 0.0f;
        run.add_boundary(edge::north, given_discharge(inflow));
        run.start([](double, double y) { return y < 5.5 * cell ? -3.0 : 0.0; });
        const double volume = run.volume();
        while (timing.time_hrs < 2.0f) run.step();
        EXPECT_NEAR(flow.eta(grid.ncells), head, 0.02) << dt;
        EXPECT_NEAR((run.volume() - volume) / (inflow * timing.time_sec), 1.0, 1e-3) << dt;
    }
}

// Whether the sea has fallen below its ledge or the ledge was dry from the start, small or large.
TEST_P(Overfall, ARiverOverALedgeKeepsItsDischarge) {
    constexpr double cell = 100.0;
    for (const int rows : {1, 2})
        for (const double start : {0.0, 1.0})
            for (const double discharge : {5.0, 100.0}) {
                const auto depth = [rows](double, double y) { return y > (9.9 - rows) * cell ? -0.3 : 5.0; };
                make_grid(4, 10, {.depth = depth, .cell_size = cell, .uniform = true});
                flow_run run(60.0f);
                timing.duration_ramp = 1.0f;
                run.add_boundary(edge::south, given_level(-0.5));
                run.add_boundary(edge::north, given_discharge(discharge));
                run.start([start](double, double) { return start; });
                while (timing.time_hrs < 4.0f) run.step();
                EXPECT_NEAR(outflow(1), discharge, 0.02 * discharge) << rows << " " << start;
            }
}

// How many steps a day of tide in the north takes; 150 of ten minutes are given.
int steps_of_a_tide(double amplitude, const std::string& south = "") {
    flow_run run(600.0f);
    timing.duration_ramp = 3.0f;
    brake_by_manning(0.025);
    if (!south.empty()) run.add_boundary(edge::south, south);
    run.add_boundary(edge::north,
                     "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 28.98 " +
                         std::to_string(amplitude) + " 0\nHARMONIC_END");
    run.start([](double, double) { return 0.0; });
    int steps = 0;
    for (; timing.time_hrs < 25.0f; ++steps) run.step();
    return steps;
}

// Both sides of many a face flood with their films in one step, and the tide drowns them before it ends; at
// ebb the films are left one below the other.
TEST_P(Overfall, ATideComesAndGoesOnAnUnevenBeachInLongSteps) {
    constexpr double cell = 25.0;
    const auto depth = [](double x, double y) {
        return std::min(0.008 * (y - 9.0 * cell), 1.5) + 0.5 * std::sin(x / cell) * std::cos(0.7 * y / cell);
    };
    make_grid(12, 20, {.depth = depth, .cell_size = cell, .uniform = true});
    EXPECT_LT(steps_of_a_tide(1.5), 190);
}

// The tide behind the levee stands near its crest for hours, now below and now above.
TEST_P(Overfall, ALeveeKeepsItsLongStepsWhileTheTideDrownsIt) {
    constexpr double cell = 25.0;
    const auto depth = [](double, double y) { return y > 7.9 * cell && y < 10.1 * cell ? 0.0 : 2.0; };
    make_grid(6, 18, {.depth = depth, .cell_size = cell, .uniform = true});
    EXPECT_LT(steps_of_a_tide(0.4, given_level(0.6)), 270);
}

// 2 m²/s pass a ledge under 0.7 m of sea close to their critical velocity, and must not dig it out.
TEST_P(Overfall, ARiverOverAShallowLedgeIsNoJet) {
    constexpr double cell = 100.0, bed = 0.3, sea = 1.0;
    make_grid(4, 10,
              {.depth = [](double, double y) { return y > 8.9 * cell ? -bed : 5.0; },
               .cell_size = cell,
               .uniform = true});
    flow_run run(60.0f);
    timing.duration_ramp = 1.0f;
    run.add_boundary(edge::south, given_level(sea));
    run.add_boundary(edge::north, given_discharge(800.0));
    run.start([](double, double) { return sea; });
    while (timing.time_hrs < 3.0f) run.step();
    for (int i = 1; i <= grid.ncells; ++i) EXPECT_GT(flow.eta(i), 0.8 * sea) << i;
}

// 2 m²/s down 1:50 are faster than their waves from the first cell on.
TEST_P(Overfall, ASteepRiverComesInAtItsNormalDepth) {
    constexpr double cell = 10.0, slope = 0.02, manning = 0.03, discharge = 2.0;
    make_grid(4, 30,
              {.depth = [](double, double y) { return -slope * y; }, .cell_size = cell, .uniform = true});
    flow_run run(30.0f);
    timing.duration_ramp = 0.25f;
    brake_by_manning(manning);
    run.add_boundary(edge::south, given_level(0.0));
    run.add_boundary(edge::north, given_discharge(discharge * 4 * cell));
    run.start([](double, double) { return -1.0; });
    while (timing.time_hrs < 0.6f) run.step();
    const double normal_depth = std::pow(discharge * manning / std::sqrt(slope), 0.6);
    for (int i = 1; i <= grid.ncells; ++i)
        if (grid.yrel(i) > 10 * cell) EXPECT_NEAR(flow.h(i), normal_depth, 0.02 * normal_depth) << i;
}

// 10 m²/s shoot down from a sill into deep water. The deep cells behind the hydraulic jump must not empty the
// one before it, which has some 0.9 m.
TEST_P(Overfall, AChuteStaysFullUpToItsJump) {
    constexpr double cell = 5.0;
    const auto depth = [](double, double y) { return std::clamp((120.0 - y) / 4.0, 0.0, 5.0); };
    make_grid(3, 40, {.depth = depth, .cell_size = cell, .uniform = true});
    flow_run run(2.0f);
    timing.duration_ramp = 0.05f;
    fric.wall_friction = false;
    run.add_boundary(edge::south, given_level(0.0));
    run.add_boundary(edge::north, given_discharge(10.0 * 3 * cell));
    run.start([](double, double y) { return y > 120.0 ? 2.0 : 0.0; });
    while (timing.time_hrs < 0.4f) run.step();
    for (int i = 1; i <= grid.ncells; ++i) EXPECT_GT(flow.h(i), 0.4) << grid.yrel(i);
}

// A sheet thinner than the drop from cell to cell, and a deeper stream: both faster than their waves
TEST(SteepSlope, CarriesItsNormalDepthInLongSteps) {
    constexpr double cell = 10.0, manning = 0.03;
    struct {
        double slope, discharge, error;  // a deep stream adapts over some cells
        int matrix_solver;
    } const cases[] = {
        {0.1, 0.3, 0.03, solver_gmres}, {0.03, 1.5, 0.05, solver_gmres}, {0.03, 1.5, 0.05, solver_iccg}};
    for (const auto& [slope, discharge, error, matrix_solver] : cases) {
        SCOPED_TRACE(std::to_string(slope) + " " + std::to_string(matrix_solver));
        const double normal_depth = std::pow(discharge * manning / std::sqrt(slope), 0.6);
        const double top = 17 * cell * slope;
        const auto depth = [slope, top](double, double y) {  // between two pools
            return y < 3 * cell ? 1.0 : y > 17 * cell ? 1.0 - top : -slope * y;
        };
        make_cartesian_grid(3, 20, {.depth = depth, .cell_size = cell, .uniform = true});
        flow_run run(60.0f);
        solver.solver_index = matrix_solver;
        timing.duration_ramp = 0.5f;
        flow.water_ponding = true;
        brake_by_manning(manning);
        run.add_boundary(edge::south, given_level(0.0));
        run.add_boundary(edge::north, given_discharge(discharge * 3 * cell));
        run.start([top](double, double y) { return y > 17 * cell ? top : y < 3 * cell ? 0.0 : -5.0; });
        int steps = 0;
        for (; timing.time_hrs < 1.0f; ++steps) run.step();
        for (int row = 6; row <= 14; ++row)
            EXPECT_NEAR(flow.h(3 * row - 1), normal_depth, error * normal_depth) << row;
        EXPECT_LT(steps, 300);  // of which 60 are as long as given
    }
}

// A sea 0.3 m above a dune's gap of two cells. The sheet on the lee slope is only some 6 cm thick.
TEST(SteepSlope, CarriesOnWhatPassesANarrowGap) {
    constexpr double cell = 10.0, width = 2 * cell, head = 0.3, critical_flow = 1.705;
    const auto depth = [](double x, double y) {
        if (y < 5 * cell) return 4.0;
        if (y < 12 * cell && std::abs(x - 4 * cell) > width / 2) return -5.0;
        return std::clamp(0.2 * (y - 6.5 * cell), 0.0, 5.0);
    };
    make_cartesian_grid(8, 20, {.depth = depth, .cell_size = cell, .uniform = true});
    flow_run run(60.0f);
    timing.duration_ramp = 0.5f;
    brake_by_manning(0.025);
    run.add_boundary(edge::south, given_level(head));
    run.add_boundary(edge::north, given_level(-4.7));
    run.start([](double, double) { return 0.0; });
    while (timing.time_hrs < 1.0f) run.step();
    for (int step = 0; step < 10; ++step, run.step())
        EXPECT_NEAR(-outflow(0) / (critical_flow * std::pow(head, 1.5) * width), 1.0, 0.3) << step;
}

// Hardly any water passes between the cells beside each other, now this way, now that. The depth of their
// faces must not change with it.
TEST(SteepSlope, KeepsLongStepsBetweenItsBanks) {
    constexpr double cell = 10.0, slope = 0.02, bank = 0.1, axis = 3.5 * cell;
    const auto depth = [](double x, double y) { return -slope * y - bank * std::abs(x - axis); };
    make_cartesian_grid(7, 30, {.depth = depth, .cell_size = cell, .uniform = true});
    flow_run run(10.0f);
    timing.duration_ramp = 0.25f;
    brake_by_manning(0.02);
    run.add_boundary(edge::south, given_level(0.0));
    run.add_boundary(edge::north, given_discharge(150.0));
    run.start([](double, double y) { return 0.5 + slope * y; });
    int steps = 0;
    for (; timing.time_hrs < 1.0f; ++steps) run.step();
    EXPECT_LT(steps, 1000);  // of which 360 are as long as given
}

// Half as fast as its waves
TEST(SteepSlope, ASwiftRiverKeepsItsLongSteps) {
    constexpr double cell = 100.0, slope = 0.002, depth = 0.8, manning = 0.03;
    const double discharge = std::pow(depth, 5.0 / 3.0) * std::sqrt(slope) / manning;
    const auto below_datum = [](double, double y) { return depth - slope * y; };
    make_cartesian_grid(3, 80, {.depth = below_datum, .cell_size = cell, .uniform = true});
    flow_run run(600.0f);
    timing.duration_ramp = 1.0f;
    brake_by_manning(manning);
    run.add_boundary(edge::south, given_level(-0.5 * slope * cell));  // it acts half a cell beyond the end
    run.add_boundary(edge::north, given_discharge(discharge * 3 * cell));
    run.start([](double, double y) { return slope * y; });
    int steps = 0;
    for (; timing.time_hrs < 12.0f; ++steps) run.step();
    for (int row = 10; row <= 80; ++row) EXPECT_NEAR(flow.h(3 * row - 1), depth, 0.01 * depth) << row;
    EXPECT_LT(steps, 100);  // of which 72 are as long as given
}

}  // namespace
}  // namespace kor
