#include <gtest/gtest.h>
#include <omp.h>

#include <functional>

#include "base/messages.h"
#include "base/run_state.h"
#include "flow/flow.h"
#include "solvers/solver_def.h"
#include "support/take_cards.h"

namespace kor {
namespace {

TEST(FlowCards, TakeTheirValues) {
    diag_file.clear();
    const time_state& t = timing;
    const flow_state& f = flow;
    const struct {
        const char* line;
        std::function<double()> value;
        double expected;
    } cases[] = {
        {"HYDRO_TIMESTEP 10 min", [&] { return t.dt_base; }, 600},
        {"HYDRO_TIMESTEP 0.1", [&] { return t.dt_dp; }, 0.1f},
        {"DURATION_RUN 2 days", [&] { return t.time_end; }, 172800},
        {"DURATION_RUN 31536001 sec", [&] { return t.time_end; }, 31536001},
        {"DURATION_RAMP 1", [&] { return t.duration_ramp; }, 24},
        {"RAMP_DURATION 6 hrs", [&] { return t.duration_ramp; }, 6},
        {"WATER_LEVEL_MAXIMUM -3 m", [&] { return t.water_level_max; }, 29.43f},
        {"VELOCITY_MAX -2 'm/s'", [&] { return t.velocity_max; }, 2},
        {"SOLUTION_SCHEME EXPLICIT", [&] { return t.solution_scheme; }, 1},
        {"SOLUTION_SCHEME implicit", [&] { return t.solution_scheme; }, 0},
        {"TEMPORAL_SCHEME THREE-LEVEL", [&] { return t.implicit_weight; }, 1},
        {"TEMPORAL_SCHEME TWO-LEVEL", [&] { return t.implicit_weight; }, 0},
        {"IMPLICIT_WEIGHTING_FACTOR 1.5", [&] { return t.implicit_weight; }, 1},
        {"IMPLICIT_WEIGHTING_FACTOR -0.5", [&] { return t.implicit_weight; }, 0},
        {"EXPLICIT_ORDER 5", [&] { return t.explicit_order; }, 2},
        {"SPINUP_ITERATIONS -3", [&] { return t.spinup_iterations; }, 0},
        {"RIEMANN_SOLVER HLLC", [&] { return t.riemann_solver; }, 3},
        {"ADVECTION_SCHEME HLPA", [&] { return t.adv_scheme; }, 5},
        {"ADVECTION_SCHEME hlpa", [&] { return t.adv_scheme; }, 4},
        {"USE_ADVECTION_TERMS OFF", [&] { return t.adv_scheme; }, 0},
        {"TURBULENCE_MODEL MIXING-LENGTH", [&] { return f.turbulence_model; }, 4},
        {"USE_MIXING_TERMS OFF", [&] { return f.turbulence_model + f.eddy_constant; }, 0},
        {"CORIOLIS_PLANE Beta", [&] { return f.coriolis_plane; }, 2},
        {"WATER_DENSITY 1000", [&] { return f.water_density + f.density_formula; }, 1000},
        {"WATER_KINMATIC_VISCOSITY 1e-6", [&] { return f.viscosity_formula; }, 0},
        {"STOKES_VELOCITIES ON", [&] { return f.wave_mass_flux; }, 1},
        {"MATRIX_SOLVER SIP", [&] { return solver.solver_index; }, solver_sip},
        {"VEL_ITER 9", [&] { return solver.maxit_base[eq_v]; }, 9},
        {"2D_MODE", [&] { return t.omp_threads; }, 1},
        {"NUM_THREADS 100000", [&] { return t.omp_threads - t.omp_threads_max; }, 0},
        {"NUM_THREADS 0", [&] { return t.omp_threads - omp_get_max_threads(); }, 0},
    };
    const std::vector<std::string> next_card = {"NEXT_CARD"};
    for (const auto& c : cases) {
        flow_default();
        solver_names();
        // The card behind it is still there: none has read beyond its line.
        EXPECT_EQ(take_cards(flow_cards, std::string(c.line) + "\nNEXT_CARD 7"), next_card) << c.line;
        EXPECT_EQ(c.value(), c.expected) << c.line;
    }
    for (const char* line : {"HYDRO_TIMESTEP 0", "HYDRO_TIMESTEP -5", "MAKE_FLOW_1D one", "STARTING_JDATE 14",
                             "STARTING_JDATE 14366", "STARTING_JDATE 2024367", "STARTING_JDATE 2024000",
                             "STARTING_JDATE 202460", "VELOCITY_RELAXATION -0.8", "PRESSURE_RELAXATION 0",
                             "SOR_CONSTANT 2", "VELOCITY_ITERATIONS -1", "HYDRO_MAX_ITERATIONS -1"})
        EXPECT_THROW(take_cards(flow_cards, line), fatal_stop) << line;
    flow_default();
}

TEST(FlowCards, DatesGiveTheStartInEveryForm) {
    flow_default();
    take_cards(flow_cards, "STARTING_DATE_TIME 2014-02-01 06:00:00");
    EXPECT_EQ(timing.start_daynum, 41671.25);
    EXPECT_EQ(timing.start_yhours, 31 * 24 + 6);
    EXPECT_EQ(timing.start_yday, 31);

    flow_default();
    take_cards(flow_cards, "STARTING_JDATE 14032");  // without a card for the hour, too
    EXPECT_EQ(timing.start_daynum, 41671.0);
    EXPECT_EQ(timing.start_yday, 32);
    take_cards(flow_cards, "STARTING_JDATE_HOUR 6");
    EXPECT_EQ(timing.start_daynum, 41671.25);
    EXPECT_EQ(timing.start_yhours, 31 * 24 + 6);
    take_cards(flow_cards, "STARTING_JDATE 99032");
    EXPECT_EQ(timing.start_date[0], 1999);
    take_cards(flow_cards, "STARTING_JDATE 2024060");
    EXPECT_EQ((std::vector{timing.start_date[0], timing.start_date[1], timing.start_date[2]}),
              (std::vector{2024, 2, 29}));
    flow_default();
}

}  // namespace
}  // namespace kor
