// How discharges spread over the faces of their boundary.
#include <gtest/gtest.h>

#include "boundary/boundary_terms.h"
#include "open_basin.h"

namespace kor {
namespace {

// A discharge through the west side, whose three faces are 10, 5 and 10 m deep; the last cell is dry.
bnd_flux_rec& uneven_river(float discharge, float direction = 0.0f) {
    make_small_coast();
    fill_basin();
    auto& river = on_side(bnd.flux.emplace_back(), side_west);
    river.q_now = discharge;
    river.inflow_dir = direction;
    flow.hk(river.faces(2), river.cells(2)) = 5.0f;
    flow.iwet(river.cells(3)) = 0;
    return river;
}

float inflow(const bnd_string& boundary, int j) { return -flow.flux(boundary.faces(j), boundary.cells(j)); }

TEST(FluxBoundary, CarriesItsDischargeByConveyance) {
    // Positive: into the domain. An oblique direction changes the velocities, not the discharge.
    for (const float discharge : {80.0f, -80.0f})
        for (const float direction : {0.0f, 60.0f}) {
            const bnd_flux_rec& river = uneven_river(discharge, direction);
            testing::internal::CaptureStdout();
            flux_bnd_distrib();
            EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
            EXPECT_NEAR(inflow(river, 1) + inflow(river, 2), discharge, 1e-4f);
            EXPECT_NEAR(inflow(river, 1) / inflow(river, 2), std::pow(2.0f, 1.667f), 1e-4f);
            EXPECT_EQ(inflow(river, 3), 0.0f);
            const int g = grid.cell2cell(river.faces(1), river.cells(1));
            EXPECT_NEAR(flow.v(g), flow.u(g) * std::tan(direction * 0.0174533f), 1e-5f);
            for_each_face(river, [](int, int i, int k, int g) {
                EXPECT_EQ(flow.flux(k, i), -flow.flux(grid.cell_from_cell(k, i), g));
            });

            // After the solver has changed all fluxes, the velocities bring them back.
            const face_array<float> flux = flow.flux;
            flow.flux.fill(7.0f);
            flux_bnd_update();
            for (int j = 1; j <= 3; ++j)
                EXPECT_EQ(inflow(river, j), -flux(river.faces(j), river.cells(j))) << j;
        }
}

TEST(FluxBoundary, WarnsOfADischargeThatItCannotCarry) {
    const struct {
        float discharge, direction;
        bool dry;
        const char* warning;
    } cases[] = {
        {80.0f, 0.0f, true, "Calculated Flux: 0 m^3/s"},
        {80.0f, 90.0f, false, "Calculated Flux: 0 m^3/s"},  // along the boundary
        {80.0f, 270.0f, false, "Calculated Flux: 0 m^3/s"},
        {80.0f, 180.0f, false, "Calculated Flux: -80 m^3/s"},  // out of the domain
        {0.0f, 0.0f, true, ""},
        {0.0f, 0.0f, false, ""},
    };
    for (const auto& c : cases) {
        const bnd_flux_rec& river = uneven_river(c.discharge, c.direction);
        if (c.dry) flow.iwet.fill(0);
        testing::internal::CaptureStdout();
        flux_bnd_distrib();
        check_discharge(river);
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_NE(console.find(c.warning), std::string::npos) << console;
        EXPECT_EQ(console.empty(), *c.warning == '\0') << console;
        for_each_face(river, [](int, int, int, int g) { EXPECT_LT(std::abs(flow.v(g)), 1.0f); });
        EXPECT_EQ(c.dry && inflow(river, 1) != 0.0f, false);
    }
}

}  // namespace
}  // namespace kor
