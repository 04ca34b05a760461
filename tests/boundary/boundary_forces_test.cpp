// The balance of forces along open boundaries.
#include <gtest/gtest.h>

#include <map>

#include "boundary/boundary_terms.h"
#include "open_basin.h"
#include "state/wave_forcing.h"

namespace kor {
namespace {

constexpr float stress = 0.002f;  // m2/s2

void blow(float along_x, float along_y) {
    wind.wind_curve_on = true;
    wind.windstrx_curve = along_x * stress;
    wind.windstry_curve = along_y * stress;
}

float slope() { return stress / (gravity * 10.0f); }

TEST(BoundaryForces, WindRaisesTheLevelAlongTheBoundary) {
    const struct {
        face_side side;
        float along_x, along_y;
    } cases[] = {{side_south, 1.0f, 5.0f}, {side_north, 1.0f, 5.0f}, {side_west, 5.0f, 1.0f}};
    for (const auto& c : cases) {
        make_small_coast();
        fill_basin();
        blow(c.along_x, c.along_y);
        auto& boundary = on_side(bnd.wse.emplace_back(), c.side);
        boundary.wse_now.fill(1.0f);
        const auto& level = imposed_level(boundary);
        for (int j = 1; j <= boundary.ncells; ++j)
            EXPECT_NEAR(level(j), 1.0f + slope() * 100.0f * float(j - middle_cell(boundary)), 1e-6f) << j;
        boundary.fcorr = false;
        EXPECT_EQ(imposed_level(boundary)(1), 1.0f);
    }
}

TEST(BoundaryForces, TheLevelGoesOnPastLandAsItIs) {
    make_small_coast();
    fill_basin();
    blow(1.0f, 1.0f);
    const auto make_land = [](int i) {
        flow.iwet(i) = 0;
        flow.h(i) = 0.05f;
    };
    auto& side = on_side(bnd.wse.emplace_back(), side_south);  // of four cells
    make_land(side.cells(3));
    const auto& level = imposed_level(side);
    EXPECT_NEAR(level(1), -slope() * 100.0f, 1e-6f);
    for (int j = 2; j <= 4; ++j) EXPECT_EQ(level(j), 0.0f) << j;

    const auto& shore = on_side(bnd.xshore.emplace_back(), side_west);
    make_land(shore.cells(2));
    bound_xshore_wse();
    for (int j = 1; j <= 3; ++j) EXPECT_EQ(shore.xs_eta(j), 0.0f) << j;
}

// A mesh turned by 35 degrees, with the wind along its lower edge
TEST(BoundaryForces, AnObliqueBoundaryFeelsBothComponents) {
    make_mesh_grid(6, 4, on_the_map({.uniform = true}));
    fill_basin();
    blow(std::cos(0.610865f), std::sin(0.610865f));
    bnd = {};
    auto& boundary = bnd.tidal.emplace_back();
    boundary.ncells = 3;
    boundary.cells = list({1, 2, 3});
    boundary.faces.alloc(3);
    for (int j = 1; j <= 3; ++j)
        for (int k = 1; k <= grid.ncface(j); ++k)
            if (grid.cell2cell(k, j) > grid.ncells && grid.fny(k, j) < -0.7f) boundary.faces(j) = k;
    alloc_levels(boundary);
    join_levels();
    const auto& level = imposed_level(boundary);
    for (int j = 1; j <= 3; ++j) EXPECT_NEAR(level(j), slope() * 10.0f * float(j - 1), 1e-8f) << j;
}

// Wind to the north-east over a sea whose air pressure falls to the east: strings that meet lie in one plane,
// and where no coast holds the water, the wind does not tilt it.
TEST(BoundaryForces, StringsThatMeetTiltAsOneAndOutAtSeaForThePressureAlone) {
    enum { south = 1, east, north, west, all_round };
    const std::vector<std::vector<int>> strings = {
        {1, 2, 3, 4}, {4, 8, 12}, {9, 10, 11, 12}, {9, 5, 1}, {2, 3, 4, 8, 12, 11, 10, 9, 5, 1, 2}};
    const struct {
        const char* sea;
        std::vector<int> corrected, given;
        bool wind_tilts;
    } cases[] = {
        {"one side", {north}, {}, true},
        {"two sides", {east, south}, {}, true},
        {"three sides", {south, north, east}, {}, true},
        {"beside one given level", {south}, {east}, true},
        {"between two given levels", {south}, {east, west}, false},
        {"four sides", {north, south, west, east}, {}, false},
        {"one string all round", {all_round}, {}, false},
    };
    for (const auto& c : cases) {
        const temp_folder folder;
        make_small_coast();
        fill_basin();
        const std::string file = write_strings(folder, strings);
        for (const int side : c.corrected) on_string(bnd.wse.emplace_back(), file, side);
        for (const int side : c.given) on_string(bnd.wse.emplace_back(), file, side).fcorr = false;
        bound_init();
        blow(1.0f, 1.0f);
        wind.pres_field_on = true;
        wind.atm_dpx.alloc(grid.ncells_total, -1.005525f);  // Pa/m: 0.1 mm in 1 m
        wind.atm_dpy.alloc(grid.ncells_total);

        const float by_wind = c.wind_tilts ? slope() : 0.0f;
        const grid_vector tilt = {1e-4f + by_wind, by_wind};
        std::vector<float> above_plane;
        for (bnd_wse_rec& sea : bnd.wse) {
            if (!sea.fcorr) continue;
            const auto& level = imposed_level(sea);
            for_each_face(sea, [&](int j, int, int, int dummy) {
                above_plane.push_back(level(j) - tilt.dot({grid.xrel(dummy), grid.yrel(dummy)}));
            });
        }
        for (const float height : above_plane) EXPECT_NEAR(height, above_plane[0], 1e-6f) << c.sea;
    }
}

// Up to a constant, for the level holds at the middle cell. The water deepens to the east.
TEST(BoundaryForces, ASeaRoundACornerTiltsTheSameWhicheverWayItsStringRuns) {
    const temp_folder folder;
    make_small_coast();
    fill_basin();
    for (int i = 1; i <= grid.ncells; ++i) flow.h(i) = 0.1f * grid.xrel(i);
    blow(1.0f, 1.0f);
    std::vector<std::map<int, float>> levels;  // by dummy cell
    for (const std::vector<int>& cells : {std::vector{9, 5, 1, 2, 3}, std::vector{3, 2, 1, 5, 9}}) {
        bound_default();
        auto& sea = on_string(bnd.wse.emplace_back(), write_strings(folder, {cells}), 1);
        bound_init();
        const auto& level = imposed_level(sea);
        for_each_face(sea, [&, &found = levels.emplace_back()](int j, int, int, int dummy) {
            found[dummy] = level(j);
        });
    }
    const float apart = levels[0].begin()->second - levels[1].begin()->second;
    for (const auto& [dummy, level] : levels[0]) EXPECT_NEAR(level, levels[1][dummy] + apart, 1e-6f);
}

TEST(BoundaryForces, EveryForceCounts) {
    make_small_coast();
    fill_basin();
    const int n = grid.ncells_total;
    flow.u.fill(0.5f);
    flow.us.fill(0.1f);
    EXPECT_EQ(bound_force_x(1), 0.0f);
    wind.pres_field_on = true;
    wind.atm_dpx.alloc(n, 1.025f);  // Pa/m
    EXPECT_NEAR(bound_force_x(1), -0.01f, 1e-7f);
    wind.pres_field_on = false;
    wind.metsta_on = true;
    wind.windstrx.alloc(n, 0.03f);
    EXPECT_NEAR(bound_force_x(1), 0.03f, 1e-7f);
    wind.wind_lagrangian = true;
    wind.windx.alloc(n, 10.4f);
    wind.windcoef.alloc(n, 20.0f);
    EXPECT_NEAR(bound_force_x(1), 0.02f, 1e-7f);  // 10 m/s faster than the current, on 10000 m2
    wind = {};

    steer.steer_run_mode = run_steered;
    flow.wave_mass_flux = true;
    fric.cfricterm.fill(200.0f);
    wave_forcing.wavestrx.alloc(n, 0.005f);
    EXPECT_NEAR(bound_force_x(1), 0.005f + 0.002f, 1e-7f);
    wave_forcing = {};
    steer = {};
}

TEST(CrossShore, CurrentsApproachTheBalanceOfForceAndFriction) {
    make_small_coast();
    auto& boundary = on_side(bnd.xshore.emplace_back(), side_west);
    fill_basin();
    blow(1.0f, 5.0f);
    // From rest, within the sweeps of the first outer iteration
    const float balance = std::sqrt(stress / 0.02f);
    timing.flow_iter = 1;
    bound_uv_xshore();
    for (int j = 1; j <= 3; ++j) {
        EXPECT_NEAR(boundary.xs_u(j), balance, 1e-6f);
        EXPECT_EQ(boundary.xs_v(j), 0.0f);
    }

    // Mixing keeps a uniform current, and a dry cell neither moves nor takes part.
    flow.vis.fill(50.0f);
    flow.iwet(boundary.cells(1)) = 0;
    for (int iteration = 1; iteration <= 10; ++iteration) bound_uv_xshore();
    EXPECT_EQ(boundary.xs_u(1), 0.0f);
    EXPECT_NEAR(boundary.xs_u(2), balance, 1e-6f);
    EXPECT_NEAR(boundary.xs_u(3), balance, 1e-6f);
}

TEST(CrossShore, WindTurnsTheCurrentOfDeepWaterSlowly) {
    make_small_coast();
    auto& boundary = on_side(bnd.xshore.emplace_back(), side_west);
    fill_basin();
    blow(1.0f, 0.0f);
    fric.cfrict.fill(0.0f);
    flow.u1.fill(-0.3f);
    timing.dt = 600.0f;
    timing.flow_iter = 1;
    bound_uv_xshore();
    for (const float current : boundary.xs_u) EXPECT_NEAR(current, -0.3f + stress * 600.0f / 10.0f, 1e-5f);
}

// The wind blows through the boundary. Only a beach at a slant turns it, not a leaning bed, ripples or a
// bank.
TEST(CrossShore, OnlyTheSlopeOfABeachTakesForceFromTheCurrent) {
    bound_default();
    make_cartesian_grid(4, 11, {.cell_size = 100, .uniform = true});
    fill_basin();
    blow(1.0f, 0.0f);
    auto& boundary = on_side(bnd.xshore.emplace_back(), side_west);
    const struct {
        const char* bed;
        float across, along, ripples, share;
    } cases[] = {{"beach", 0.005f, 0.01f, 0.0f, 0.8f},
                 {"leaning flat", 0.0003f, 0.0f, 0.0f, 1.0f},
                 {"rippled flat", 0.0005f, 0.0f, 0.005f, 1.0f},
                 {"bank of a channel", 0.02f, 0.01f, 0.0f, 1.0f}};
    timing.flow_iter = 1;
    for (const auto& c : cases) {
        grid.dzbx.fill(c.across);
        for (int i = 1; i <= grid.ncells; ++i)
            grid.dzby(i) = c.along + ((i - 1) / 4 % 2 == 0 ? c.ripples : -c.ripples);
        bound_xshore_reset();
        bound_uv_xshore();
        const float balance = std::sqrt(c.share * stress / 0.02f);
        for (const float current : boundary.xs_u) EXPECT_NEAR(current, balance, 1e-3f * balance) << c.bed;
    }
}

// Between cross-shore boundaries the level given at sea leaves the wind along the beach its current.
TEST(CrossShore, OnlyAirPressureTiltsTheSeaAlongAnOpenBeach) {
    make_small_coast();
    fill_basin();
    blow(1.0f, 5.0f);
    wind.pres_field_on = true;
    wind.atm_dpx.alloc(grid.ncells_total, -1.005525f);  // Pa/m: 0.1 mm in 1 m
    wind.atm_dpy.alloc(grid.ncells_total);
    for (const face_side side : {side_south, side_north}) on_side(bnd.wse.emplace_back(), side);
    bnd.xshore.resize(2);
    const auto& west = on_side(bnd.xshore[0], side_west);
    on_side(bnd.xshore[1], side_east);
    for (bnd_wse_rec& sea : bnd.wse) {
        const auto& level = imposed_level(sea);
        for (int j = 1; j <= sea.ncells; ++j) EXPECT_NEAR(level(j), 0.01f * float(j - 2), 1e-6f) << j;
    }

    blow(0.0f, 0.0f);
    timing.flow_iter = 1;
    bound_uv_xshore();
    for (const float current : west.xs_u) EXPECT_EQ(current, 0.0f);
}

// The level at sea is known before the cells have taken it on.
TEST(CrossShore, LevelsRiseWithTheSea) {
    make_small_coast();
    fill_basin();
    auto& sea = on_side(bnd.wse.emplace_back(), side_south);
    const auto& west = on_side(bnd.xshore.emplace_back(), side_west);
    flow.p.fill(0.3f * gravity);
    sea.wse_now.fill(0.4f);
    bound_xshore_wse();
    for (const float level : west.xs_eta) EXPECT_NEAR(level, 0.4f, 1e-6f);
    for_each_face(sea, [](int, int, int, int dummy) { flow.p(dummy) = 0.4f * gravity; });
    bound_xshore_wse();
    for (const float level : west.xs_eta) EXPECT_NEAR(level, 0.3f, 1e-6f);
}

TEST(CrossShore, LevelsRiseFromTheFirstCellWithTheForceAlongTheBoundary) {
    make_small_coast();
    const auto& boundary = on_side(bnd.xshore.emplace_back(), side_west);
    fill_basin();
    blow(5.0f, 1.0f);
    flow.p.fill(0.3f * gravity);
    bound_xshore_wse();
    for (int j = 1; j <= 3; ++j)
        EXPECT_NEAR(boundary.xs_eta(j), 0.3f + slope() * 100.0f * float(j - 1), 1e-6f) << j;
}

}  // namespace
}  // namespace kor
