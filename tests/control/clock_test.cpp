// The model clock: its steps, their halving and recovery, and the time scheme that follows.
#include <gtest/gtest.h>

#include <cmath>

#include "base/clocks.h"
#include "base/messages.h"
#include "control/control.h"
#include "flow/flow.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"

namespace kor {
namespace {

class Clock : public testing::Test {
  protected:
    Clock() {
        diag_file.clear();
        grid = grid_def{};
        flow_default();
        solver_names();
        timing.dt = timing.dt_prev = 60.0f;
        timing.dt_base = timing.dt_dp = 60.0;
        timing.time_end = 1.0e6f;
        clock_init();
        run_clock_start = wall_seconds();
    }

    // One step after a solution of that status and residual; returns the time that it reaches.
    static double step(int status, float residual) {
        solver.solver_status = status;
        solver.resid[eq_pressure] = residual;
        flow_time_advance();
        timing.dt_prev = timing.dt;
        return timing.time_sec_dp;
    }
    static constexpr float poor = 1.0f, good = 1.0e-7f, fair = 5.0e-6f;  // against a target of 1e-4
};

TEST_F(Clock, ReachesTheRightTimesInEmptySteps) {
    for (int n = 1; n <= 1000; ++n) ASSERT_EQ(step(2, poor), 60.0 * n);
    EXPECT_EQ(timing.ntime, 1000);
    EXPECT_EQ(timing.time_sec, 60000.0f);
    EXPECT_EQ(timing.time_hrs, 60000.0f / 3600.0f);
}

TEST_F(Clock, HalvesAfterAPoorStepAndDoublesAtAMultipleOfTheLargerStep) {
    step(2, good);
    EXPECT_EQ(step(2, good), 120);
    EXPECT_EQ(step(3, good), 150);
    EXPECT_EQ(step(2, good), 180);  // only one step was made at the new size
    EXPECT_EQ(step(2, good), 240);
    EXPECT_EQ(timing.halving_count, 0);

    EXPECT_EQ(step(3, good), 270);
    EXPECT_EQ(step(2, good), 300);
    EXPECT_EQ(step(2, poor), 330);
    EXPECT_EQ(step(2, good), 360);  // 330 is no multiple of 60
    EXPECT_EQ(step(2, fair), 420);  // after four steps a fair residual is enough

    EXPECT_EQ(step(3, good), 450);
    EXPECT_EQ(step(2, fair), 480);
    EXPECT_EQ(step(2, fair), 510);  // after two it is not
}

// Its levels have a last digit of 5e-4 m2/s2.
TEST_F(Clock, TheRoundingOfAHighLakeDoesNotKeepTheStepShort) {
    const float rounding = 2.0e-4f;
    grid.ncells = 1;
    flow.iwet1.alloc(1);
    flow.p1.alloc(1);
    flow.iwet1(1) = 1;
    for (const float level : {0.0f, 640.0f}) {
        flow.p1(1) = gravity * level;
        step(3, rounding);
        for (int n = 0; n < 20; ++n) step(2, rounding);
        EXPECT_EQ(timing.halving_count, level > 0.0f ? 0 : 1);
    }
}

TEST_F(Clock, HalvesAtMostToASixteenth) {
    double time = 0.0;
    for (double dt : {30.0, 15.0, 7.5, 3.75, 3.75, 3.75}) EXPECT_EQ(step(3, poor), time += dt);
    EXPECT_EQ(timing.halving_count, 4);
    // Recovery passes through every size and ends on the base steps again.
    while (timing.halving_count > 0) step(2, good);
    EXPECT_EQ(std::fmod(timing.time_sec_dp, 60.0), 0.0);
}

TEST_F(Clock, UsesThreeLevelsOnlyBetweenEqualSteps) {
    timing.implicit_weight = 0.5f;
    const int scheme_after[] = {1, 2, 1, 2, 1, 2};
    const int status[] = {2, 2, 3, 2, 2, 2};
    for (int n = 0; n < 6; ++n) {
        step(status[n], good);
        EXPECT_EQ(timing.temporal_scheme, scheme_after[n]) << n;
    }
    timing.solution_scheme = scheme_explicit;
    step(2, good);
    EXPECT_EQ(timing.temporal_scheme, 1);
}

TEST_F(Clock, AYearEndsWithItsLastSecond) {
    constexpr double year = 365.0 * 86400.0;
    timing.dt = 1.0f;
    timing.dt_base = timing.dt_dp = 1.0;
    for (const double end : {year, year + 1.0}) {
        timing.time_end = end;
        timing.time_sec_dp = end - 5.0;
        int steps = 0;
        for (; before_end(); ++steps) step(2, good);
        EXPECT_EQ(steps, 5) << end;
    }
}

TEST_F(Clock, RampsUpOverItsDuration) {
    timing.duration_ramp = 0.1f;  // six steps
    for (int n = 1; n <= 3; ++n) step(2, good);
    EXPECT_FLOAT_EQ(timing.ramp, 0.5f);
    for (int n = 4; n <= 7; ++n) step(2, good);
    EXPECT_EQ(timing.ramp, 1.0f);
}

}  // namespace
}  // namespace kor
