// The drag law, and the stress of a wind that is taken relative to the current.
#include "forcing/wind_stress.h"
#include "weather_case.h"

namespace kor {
namespace {

TEST(WindDrag, HasItsValues) {
    wind_default();
    const std::pair<float, double> cases[] = {{wind_drag_cd(0.0f), 0.00028317},
                                              {wind_drag_cd(10.0f), 0.0016146},
                                              {wind_drag_cd(30.0f), 0.0026587},
                                              {wind_drag_cd(35.0f), 0.00246},
                                              {wind_drag_cd(70.0f), 0.0015},
                                              {wind_drag_cd(NAN), 0.0015},
                                              {wind_height_adjust(2.0f), 1.2585},
                                              {wind_height_adjust(0.0f), 2.6827},
                                              {wind_z0_factor(6.0f, 8.0f), 1.291e-4},
                                              {wind_z0_factor(40.0f, 0.0f), 6.03e-4},
                                              {wind_drag_cd_alt(10.0f, 1.0f), 0.0014794},
                                              {interp_clamped(3.0f, 2.0f, 6.0f, 10.0f, 30.0f), 15.0},
                                              {interp_clamped(7.0f, 2.0f, 6.0f, 10.0f, 30.0f), 30.0}};
    for (const auto& [value, expected] : cases) EXPECT_NEAR(value, expected, 6e-4 * expected);
    EXPECT_EQ(wind_height_adjust(10.0f), 1.0f);

    wind.wind_drag_coef = 0.8f;
    EXPECT_NEAR(wind_drag_cd(10.0f), 4 * 0.0016146, 1e-6);
    EXPECT_NEAR(wind_drag_cd(35.0f), 0.00246, 1e-8);
    wind_default();
}

TEST(WindDrag, FollowsTheWindRelativeToTheCurrent) {
    for (const std::string cards :
         {"WIND_INPUT_CURVE w.tsd\n", "MET_STA_BEGIN\nFILE w.tsd\nMET_STA_END\n",
          "WIND_INPUT_CURVE w.tsd\nMET_STA_BEGIN\nFILE w.tsd\nWIND_FACTOR 3\nMET_STA_END\n"}) {
        make_cartesian_grid(4, 4);
        weather_case c;
        c.folder.write("w.tsd", wind_table("0 15 216.8699\n"));  // (9, 12) m/s
        c.start(cards + "WIND_REFERENCE_FRAME LAGRANGIAN\n");
        c.go_to(1.0f);
        flow.u(1) = 9.0f, flow.v(1) = 12.0f;
        // The waves' drift is part of u and v, but no current. That leaves a relative wind of (6, 8) m/s.
        flow.u(2) = 3.5f, flow.v(2) = 5.0f;
        flow.us(2) = 0.5f, flow.vs(2) = 1.0f;
        timing.ramp = 0.5f;
        wind_lagrangian_update();
        EXPECT_NEAR(wind.windcoef(1), 0.0f, 1e-9f) << cards;
        EXPECT_NEAR(wind.windcoef(2) / grid.areap(2), 0.5 * 0.0012 * 10.0 * 0.0016146, 1e-9) << cards;
    }
}

}  // namespace
}  // namespace kor
