// What a step leaves for the output and tells the user, against values worked out by hand.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <utility>

#include "base/messages.h"
#include "flow/flow.h"
#include "flow/flow_step.h"
#include "solvers/solver_def.h"
#include "state/grid_def.h"
#include "state/wind_state.h"
#include "support/flow_run.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// 3 x 3 cells of 100 m2 and 5 m deep, at rest, with steps of 6 minutes
class StepEnd : public testing::Test {
  protected:
    StepEnd() {
        make_cartesian_grid(3, 3, {.uniform = true});
        run_.start([](double, double) { return 0.0; });
    }

    std::string log_of(const std::function<void()>& report) const {
        diag_file = folder_.write("log.txt", "");
        report();
        log_flush();
        diag_file.clear();
        return read_text_file(folder_.file("log.txt"));
    }

  private:
    temp_folder folder_;
    flow_run run_{360.0f};
};

TEST_F(StepEnd, VelocitiesStayNearThoseOfTheFacesAndDryCellsAreStill) {
    const int middle = 5, shallow = 1, film = 2, dry = 9;
    flow.u.fill(2.0f);
    flow.v.fill(-1.0f);
    flow.p.fill(0.5f * gravity);
    flow.flux(side_east, middle) = 15.0f;   // 0.3 m/s
    flow.flux(side_west, middle) = -10.0f;  // 0.2 m/s
    flow.flux(side_south, middle) = 20.0f;  // -0.4 m/s
    flow.h(shallow) = flow.min_depth;
    flow.h(film) = 1.01f * flow.min_depth;
    flow.iwet(dry) = 0;
    flow.visk.fill(3.0f);
    const float crossing = 10.0f / std::sqrt(5.0f * gravity);  // of a wave through a cell, s
    for (const auto& [crossed, room] :
         {std::pair(0.5f, 1.2f), std::pair(1.0f, 1.1f), std::pair(10.0f, 1.001f)}) {
        timing.dt = crossed * crossing;
        velface_eta();
        EXPECT_FLOAT_EQ(flow.u(middle), room * 0.3f);
        EXPECT_FLOAT_EQ(flow.v(middle), room * -0.4f);
        EXPECT_FLOAT_EQ(flow.uv(middle), room * 0.5f);
    }
    EXPECT_FLOAT_EQ(flow.eta(middle), 0.5f);
    EXPECT_EQ(flow.viskt(side_north, middle), 3.0f);
    for (const int i : {shallow, dry}) {
        EXPECT_EQ(flow.eta(i), -999.0f);
        EXPECT_EQ(flow.u(i), 0.0f);
    }
    EXPECT_EQ(flow.eta(film), -999.0f);
    EXPECT_EQ(flow.h(dry), 5.0f);
}

// The same current passes all faces of a mesh.
TEST(StepEndOnAMesh, CellsFlowAtMostHalfAsFastAgainAsTheirFacesCarry) {
    make_mesh_grid(6, 5);
    flow_run run{60.0f};
    run.start([](double, double) { return 0.0; });
    for (int i = 1; i <= grid.ncells; ++i)
        for (int k = 1; k <= grid.ncface(i); ++k)
            flow.flux(k, i) = (0.3f * grid.fnx(k, i) - 0.4f * grid.fny(k, i)) * flow.hk(k, i) * grid.ds(k, i);
    const struct {
        float u, v, kept;
    } cases[] = {{0.42f, -0.56f, 1.0f}, {0.0f, 0.0f, 1.0f}, {1.2f, -1.6f, 0.375f}, {0.8f, 0.6f, 0.75f}};
    for (const auto& c : cases) {
        flow.u.fill(c.u);
        flow.v.fill(c.v);
        velface_eta();
        for (int i = 1; i <= grid.ncells; ++i) {
            if (flow.iwet(i) != 1) continue;
            EXPECT_NEAR(flow.u(i), c.kept * c.u, 1e-5) << i;
            EXPECT_NEAR(flow.v(i), c.kept * c.v, 1e-5) << i;
            EXPECT_NEAR(flow.uv(i), c.kept * std::hypot(c.u, c.v), 1e-5) << i;
        }
    }
}

TEST_F(StepEnd, TheLargestValuesOfWetCellsKeepTheirSigns) {
    flow.p(2) = 1.0f * gravity;
    flow.p(3) = -1.5f * gravity;
    flow.u(4) = flow.u(6) = -0.25f;
    flow.v(7) = 0.5f;
    flow.v(8) = 9.0f;
    flow.iwet(8) = 0;
    EXPECT_EQ(log_of([] { flow_step_stat(true); }),
              "  WSE(     3)=  -1.5000, U(     4)= -0.250, V(     7)=  0.500\n");
    EXPECT_FLOAT_EQ(step_stat.stat_cr.value, 36.0f * (0.5f + std::sqrt(5.0f * gravity)));
}

// 450 m3 of rain and 225 m3 of evaporation, of which the basin keeps half
TEST_F(StepEnd, TheBalanceShowsWaterThatIsMissing) {
    wind.rainevap_on = true;
    wind.rain_rate = 5.0f;
    wind.evap_rate = 2.5f;
    flow.h.fill(5.125f);
    EXPECT_EQ(log_of(flow_vol_balance), R"(
 Current     1.125E+02   0.000E+00  -2.250E+02     4.500E+02  -1.125E+02
 Current     1.125E+02   0.000E+00  -2.250E+02     4.500E+02  -1.125E+02
 Cumulative  1.125E+02   0.000E+00  -2.250E+02     4.500E+02  -1.125E+02
 Cumulative  1.125E+02   0.000E+00  -2.250E+02     4.500E+02  -1.125E+02
 Current Water Percent Mass Error:  -1.429E+01
 Cumulative Water Percent Mass Error:  -1.000E+02
)");
}

TEST_F(StepEnd, DebugChecksNameWhatIsWrongWithTheMomentumEquations) {
    EXPECT_EQ(log_of(check_uv_coefs), "");
    EXPECT_EQ(solver.solver_status, 1);
    flow.sv(5) = NAN;
    flow.flux(side_west, 1) = 1.0f;
    const std::string log = log_of(check_uv_coefs);
    EXPECT_EQ(solver.solver_status, 0);
    for (const char* line : {"Source term sv(i) = NaN\nfor V velocity component", "Cell ID: 5",
                             "Non-zero flux between at dry boundary", "Cell ID: 1"})
        EXPECT_NE(log.find(line), std::string::npos) << line;
}

}  // namespace
}  // namespace kor
