// Tides over flats and cliffs keep their water where it is: in the whole model, in every cell, and as the
// equations of salt and sand see it.
#include "control/control.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "solvers/solver_def.h"
#include "state/wind_state.h"
#include "support/every_grid.h"
#include "support/flow_run.h"

namespace kor {
namespace {

class Drying : public every_grid_test {
  protected:
    // A deep sea in the south and a basin in the north. Between them lie flats that end in cliffs on both
    // sides, and a channel whose sill falls dry at low water.
    void make_coast() const {
        const auto depth = [](double x, double y) {
            if (y < 1600.0 + 300.0 * std::sin(x / 700.0)) return 12.0;
            if (y > 4000.0) return 6.0;
            return x < 1200.0 ? 1.0 : 0.7 * std::sin(x / 310.0) * std::cos(y / 270.0);
        };
        make_grid(10, 14, {.depth = depth, .cell_size = 400.0});
    }
};
INSTANTIATE_TEST_SUITE_P(EveryGrid, Drying, every_grid_kind(), grid_kind_name);

constexpr const char* tide_of_2_m =
    "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 30 2 0\nHARMONIC_END";

// What a tide of 2 m has done in 15 hours, with low water after 6
struct tide_record {
    double balance_error = 0.0;  // the largest, of the largest change of volume
    double cell_error = 0.0;     // in one step, of the volume of a cell that never dries
    double tracer_error = 0.0;   // in one step, of any wet cell
    double basin_level = 0.0;    // mean, m
    double deepest_dip = 0.0;    // of the sea under its boundary, m
    int drained = 0;             // times that a cell ran empty within a step
};

// A tracer that is 1 everywhere, after a step of its conservative equation in cell i alone
double uniform_tracer(int i, double volume_residual) {
    double leaving = new_level_weight() * flow.h(i) * grid.areap(i);
    for (int k = 1; k <= grid.ncface(i); ++k) leaving += std::max(flow.flux(k, i), 0.0f) * timing.dt;
    return 1.0 - volume_residual / leaving;
}

tide_record run_tide(float dt, float implicit_weight, int iterations = 0) {
    flow_run run(dt);
    timing.implicit_weight = implicit_weight;
    timing.duration_ramp = 3.0f;
    flow.water_balance = true;
    solver.outer_maxit = solver.outer_maxit_base = iterations;
    run.add_boundary(flow_run::edge::south, tide_of_2_m);
    run.start([](double, double) { return 0.0; });

    tide_record record;
    cell_array<float> residual(grid.ncells_total);
    while (timing.time_hrs < 15.0f) {
        flow_time_advance();
        flow_imp();
        flow_volres(residual);
        const double tide = 2.0 * timing.ramp * std::cos(timing.time_hrs * 0.5235988);
        double basin_volume = 0.0, basin_area = 0.0;
        for (int i = 1; i <= grid.ncells; ++i) {
            const double area = grid.areap(i), level = flow.h(i) + grid.zb(i);
            if (flow.iwet(i) == 1) {
                record.tracer_error =
                    std::max(record.tracer_error, std::abs(uniform_tracer(i, residual(i)) - 1.0));
                record.drained += flow.h(i) == flow.min_depth;
            }
            if (grid.zb(i) > -5.0f) continue;
            record.cell_error = std::max(record.cell_error, std::abs(residual(i)) / (flow.h(i) * area));
            if (grid.yrel(i) < 3000.0f) {
                record.deepest_dip = std::max(record.deepest_dip, tide - level);
            } else {
                basin_volume += level * area;
                basin_area += area;
            }
        }
        record.basin_level += basin_volume / basin_area * timing.dt / (15.0 * 3600.0);
        record.balance_error = std::max(record.balance_error, std::abs(flow.wb_dv + flow.wb_qbnd));
        EXPECT_TRUE(dry_cells_are_closed());
        flow_update();
    }
    record.balance_error /= flow.wb_dvmax;
    return record;
}

void expect_balanced_cells(const tide_record& record) {
    EXPECT_LT(record.cell_error, 1e-5);
    EXPECT_LT(record.tracer_error, 5e-4);
}

TEST_P(Drying, WaterStaysWhereItIsWithLongAndShortSteps) {
    // Skewed triangles across a cliff converge slowly: they need short steps and more iterations.
    const bool mesh = GetParam() == grid_mesh;
    for (const float weight : {0.0f, 1.0f}) {
        SCOPED_TRACE(weight);
        make_coast();
        const tide_record long_steps = run_tide(600.0f, weight);
        make_coast();
        const tide_record short_steps = run_tide(150.0f, weight, mesh ? 60 : 0);
        for (const tide_record& record : {long_steps, short_steps}) {
            EXPECT_GT(record.drained, 20);
            EXPECT_LT(record.balance_error, mesh ? 1e-3 : 1e-5);
            EXPECT_LT(record.deepest_dip, 0.2);
        }
        expect_balanced_cells(short_steps);
        if (!mesh) expect_balanced_cells(long_steps);
        EXPECT_NEAR(long_steps.basin_level, short_steps.basin_level, mesh ? 0.05 : 0.02);
    }
}

// At low water all of a creek is dry, its boundary too.
TEST_P(Drying, ASeaThatHasLeftItsBoundaryComesBack) {
    for (const float weight : {0.0f, 1.0f}) {
        make_grid(4, 20, {.depth = [](double, double y) { return 0.2 - y / 1500.0; }, .cell_size = 50.0});
        flow_run run(300.0f);
        timing.implicit_weight = weight;
        flow.water_balance = true;
        run.add_boundary(flow_run::edge::south,
                         "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 30 1 0\n"
                         "HARMONIC_END");
        run.start([](double, double) { return 1.0; });
        run.step(72);
        for (int i = 1; i <= grid.ncells; ++i) EXPECT_EQ(flow.iwet(i), 0) << i;
        run.step(72);
        for (int i = 1; i <= grid.ncells; ++i) EXPECT_NEAR(flow.eta(i), 1.0, 0.02) << i;
        EXPECT_LT(std::abs(flow.wb_dv + flow.wb_qbnd), 1e-3 * flow.wb_dvmax);
    }
}

// Behind a dike lies a pond on sloping land below the river, far above the datum. Nothing reaches it.
TEST_P(Drying, APolderInTheMountainsGainsNoWater) {
    constexpr double datum = 500.0, cell = 20.0;
    make_grid(12, 12,
              {.depth =
                   [](double x, double y) {
                       return -datum - (y < 3 * cell ? 0.0 : y < 5 * cell ? 4.0 : 2.0 - 0.005 * x);
                   },
               .cell_size = cell,
               .uniform = true});
    flow_run run(60.0f);
    flow.water_ponding = true;
    run.add_boundary(flow_run::edge::south, "WSE_BEGIN\nWSE_CONSTANT 503\nWSE_END");
    run.start([](double x, double y) {
        return y < 3 * cell ? datum + 3.0 : y > 5 * cell && x > 9 * cell ? datum + 1.3 : 0.0;
    });
    const double volume = run.volume();
    while (timing.time_hrs < 12.0f) run.step();
    EXPECT_NEAR(run.volume(), volume, 0.001 * grid.ncells * cell * cell);
}

// The tide falls off the flats and comes back within 6 hours.
TEST_P(Drying, FlatsFloodAgainUnderEvaporation) {
    for (const float weight : {0.0f, 1.0f}) {
        make_grid(6, 12,
                  {.depth = [](double, double y) { return y < 400.0 ? 3.0 : 0.5 - y / 2000.0; },
                   .cell_size = 100.0});
        flow_run run(600.0f);
        timing.implicit_weight = weight;
        flow.water_balance = true;
        wind.rainevap_on = true;
        wind.evap_rate = 0.0002f;
        run.add_boundary(flow_run::edge::south,
                         "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 60 0.6 0\n"
                         "HARMONIC_END");
        run.start([](double, double) { return 0.0; });
        const auto wet_cells = [] {
            return std::count(flow.iwet.begin(), flow.iwet.begin() + grid.ncells, 1);
        };
        const auto run_to = [&](float hours) {
            while (timing.time_hrs < hours) run.step();
        };
        run_to(3.0f);
        EXPECT_LT(wet_cells(), 0.9 * grid.ncells);
        run_to(6.0f);
        EXPECT_EQ(wet_cells(), grid.ncells);
        EXPECT_LT(std::abs(flow.wb_dv + flow.wb_qbnd - flow.wb_evap), 1e-4 * flow.wb_dvmax);
    }
}

TEST_P(Drying, TheBalanceShowsStepsThatHaveNotConverged) {
    make_coast();
    EXPECT_GT(run_tide(600.0f, 0.0f, 1).balance_error, 0.002);
}

// The rows of dry cells make the matrix of the pressure correction unsymmetric.
TEST(DryingBeach, ConjugateGradientsGiveTheLevelsOfGmres) {
    const auto level_after_ebb = [](int matrix_solver) {
        const auto beach = [](double x, double y) { return 2.0 - y / 250.0 + 0.3 * std::sin(x / 60.0); };
        make_cartesian_grid(10, 16, {.depth = beach, .cell_size = 50.0});
        flow_run run(600.0f);
        solver.solver_index = matrix_solver;
        timing.duration_ramp = 3.0f;
        run.add_boundary(flow_run::edge::south, tide_of_2_m);
        run.start([](double, double) { return 0.0; });
        while (timing.time_hrs < 4.0f) run.step();
        return flow.eta(25);
    };
    const float expected = level_after_ebb(solver_gmres);
    EXPECT_LT(expected, -0.9f);
    for (const int matrix_solver : {solver_iccg, solver_iccgstab})
        EXPECT_NEAR(level_after_ebb(matrix_solver), expected, 2e-4) << matrix_solver;
}

}  // namespace
}  // namespace kor
