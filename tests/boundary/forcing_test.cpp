// What every kind of boundary imposes at a given time.
#include <gtest/gtest.h>

#include "open_basin.h"

namespace kor {
namespace {

constexpr float m2_speed = 0.50586805f;  // rad/h

// The levels at the time of tides_on_the_west_side(), worked out by hand
constexpr float tide_level = -0.646994f;      // 0.1 + 0.97 * 0.8 cos(speed * 4005 + 1.2 - 0.6)
constexpr float harmonic_level = -0.180729f;  // 0.1 + 0.8 cos(speed * 5 - 0.6)

void set_m2(bnd_constituents& tide) {
    tide.ncons = 1;
    tide.speed = list({m2_speed});
    tide.nodal_f = list({0.97f});
    tide.eq_arg = list({1.2f});
}

void fill_table(array2<float>& table, const bnd_string& boundary, float value) {
    table.alloc(boundary.ncells, 1, value);
}

// Records of all kinds with the same tide: as constituents, as a harmonic, and from a database
struct tides {
    bnd_tidal_rec& constituents;
    bnd_tidal_rec& harmonic;
    bnd_tdb_wse_rec& database;
};
tides tides_on_the_west_side() {
    make_small_coast();
    fill_basin();
    timing.time_hrs = 5.0f;
    timing.start_yhours = 4000.0f;
    bnd.tidal.resize(2);
    for (bnd_tidal_rec& tide : bnd.tidal) {
        on_side(tide, side_west);
        set_m2(tide);
        tide.amp = list({0.8f});
        tide.phase = list({0.6f});
        tide.offset = 0.1f;
        fill_table(tide.cell_phase, tide, 0.0f);
    }
    bnd.tidal[1].tidal = false;
    bnd_tdb_wse_rec& database = on_side(bnd.tdb_wse.emplace_back(), side_west);
    set_m2(database);
    database.offset = 0.1f;
    fill_table(database.amp, database, 0.8f);
    fill_table(database.phase, database, 0.6f);
    return {bnd.tidal[0], bnd.tidal[1], database};
}

TEST(BoundaryForcing, TidesFollowTheCalendarAndHarmonicsTheRun) {
    const tides tide = tides_on_the_west_side();
    bound_eval();
    for (int j = 1; j <= 3; ++j) {
        EXPECT_NEAR(tide.constituents.wse_now(j), tide_level, 1e-4f);
        EXPECT_NEAR(tide.database.wse_now(j), tide_level, 1e-4f);
        EXPECT_NEAR(tide.harmonic.wse_now(j), harmonic_level, 1e-5f);
    }
}

TEST(BoundaryForcing, TheRampLeadsFromTheInitialState) {
    const tides tide = tides_on_the_west_side();
    tide.harmonic.wse_init.fill(0.3f);
    auto& discharge = on_side(bnd.flux.emplace_back(), side_east);
    discharge.flux_kind = flux_constant;
    discharge.q_const = 50.0f;
    for (const float ramp : {0.0f, 0.5f, 1.0f}) {
        timing.ramp = ramp;
        bound_eval();
        EXPECT_NEAR(tide.harmonic.wse_now(2), 0.3f + ramp * (harmonic_level - 0.3f), 1e-5f) << ramp;
        EXPECT_FLOAT_EQ(discharge.q_now, ramp * 50.0f) << ramp;
    }
}

TEST(BoundaryForcing, TheLevelOfAnotherTimeIsTheMeanOfAllAndLeavesTheRecordsAlone) {
    tides_on_the_west_side();
    auto& curve = on_side(bnd.wse.emplace_back(), side_north);
    curve.npts = 3;
    curve.torder = 1;
    curve.times = list({0.0f, 4.0f, 6.0f});
    curve.values = list({0.0f, 1.0f, 3.0f});
    curve.offset = 0.5f;
    curve.wse_init.fill(0.8f);
    on_side(bnd.flux.emplace_back(), side_east).flux_kind = flux_constant;
    timing.time_hrs = 1.0f;
    bound_eval();

    const float mean = (2.0f * tide_level + harmonic_level + 2.5f) / 4.0f;
    EXPECT_NEAR(bound_wse_at_time(5.0 * 3600.0), mean, 1e-4f);
    EXPECT_EQ(curve.itime, 1);
    EXPECT_FLOAT_EQ(curve.wse_now(1), 0.75f);
    timing.ramp = 0.25f;  // that of the flow's time counts
    EXPECT_NEAR(bound_wse_at_time(5.0 * 3600.0), 0.25f * mean + 0.75f * 0.8f / 4.0f, 1e-4f);
    timing.ramp = 1.0f;

    // A storm raises the levels that follow the pressure curve, and not that of the database.
    wind.pres_curve_on = true;
    wind.pres_curve_t = list({0.0f, 4.0f, 6.0f});
    wind.pres_curve_p = list({101325.0f, 101325.0f, 95325.0f});
    flow.water_density = 1025.0f;
    const float rise = 3000.0f / (1025.0f * 9.81f);
    EXPECT_NEAR(bound_wse_at_time(5.0 * 3600.0), mean + 0.75f * rise, 1e-4f);
    EXPECT_EQ(wind.pres_curve_start, 1);

    bnd.tidal.clear();
    bnd.tdb_wse.clear();
    bnd.wse.clear();
    EXPECT_EQ(bound_wse_at_time(0.0), 0.0f);
}

TEST(BoundaryForcing, TidesReachCellsTowardsTheirOriginFirst) {
    const tides tide = tides_on_the_west_side();
    tide.harmonic.cell_phase(3, 1) = 0.5f;  // the third cell lies towards the place from which the tide comes
    bound_eval();
    const float there = tide.harmonic.wse_now(3);
    timing.time_hrs += 0.5f / m2_speed;
    bound_eval();
    EXPECT_NEAR(tide.harmonic.wse_now(1), there, 1e-5f);
}

TEST(BoundaryForcing, DatabaseCurrentsTurnIntoTheGridsAxes) {
    make_small_coast();
    fill_basin();
    auto& tide = on_side(bnd.tdb_wsevel.emplace_back(), side_west);
    set_m2(tide);
    tide.eq_arg(1) = 0.0f;
    for (auto* table : {&tide.amp, &tide.phase, &tide.u_phase, &tide.v_phase, &tide.v_amp})
        fill_table(*table, tide, 0.0f);
    fill_table(tide.u_amp, tide, 2.0f);  // eastward at time 0
    const struct {
        float angle, u, v;
    } grids[] = {{0.0f, 1.94f, 0.0f}, {90.0f, 0.0f, -1.94f}, {270.0f, 0.0f, 1.94f}};
    for (const auto& expected : grids) {
        tide.vel_angle = expected.angle;
        bound_eval();
        EXPECT_NEAR(tide.u_now(2), expected.u, 1e-5f) << expected.angle;
        EXPECT_NEAR(tide.v_now(2), expected.v, 1e-5f) << expected.angle;
    }
}

// A series of levels linear in time, and one of currents quadratic in time at other times
TEST(BoundaryForcing, SeriesAreInterpolatedForEachCellAndHeldAtTheirEnds) {
    make_small_coast();
    fill_basin();
    auto& boundary = on_side(bnd.mwsevel.emplace_back(), side_south);
    boundary.offset = 0.5f;
    boundary.npts = 3;
    boundary.times = list({0.0f, 1.0f, 3.0f});
    boundary.vel.npts = 4;
    boundary.vel.times = list({1.0f, 2.0f, 4.0f, 5.0f});
    const auto table = [&](const bnd_curve& series, auto value) {
        array2<float> values(series.npts, boundary.ncells);
        for (int j = 1; j <= boundary.ncells; ++j)
            for (int t = 1; t <= series.npts; ++t) values(t, j) = float(j) * value(series.times(t));
        return values;
    };
    const auto level = [](float t) { return 0.1f * t; };
    const auto u = [](float t) { return t * t; };
    const auto v = [](float t) { return 1.0f - t; };
    boundary.values = table(boundary, level);
    boundary.u_values = table(boundary.vel, u);
    boundary.v_values = table(boundary.vel, v);
    const struct {
        float time, level_time, vel_time;
    } cases[] = {
        {-1.0f, 0.0f, 1.0f}, {0.5f, 0.5f, 1.0f}, {2.5f, 2.5f, 2.5f}, {4.5f, 3.0f, 4.5f}, {9.0f, 3.0f, 5.0f}};
    for (const auto& c : cases) {
        timing.time_hrs = c.time;
        bound_eval();
        for (int j : {1, 4}) {
            EXPECT_NEAR(boundary.wse_now(j), 0.5f + float(j) * level(c.level_time), 1e-5f) << c.time;
            EXPECT_NEAR(boundary.u_now(j), float(j) * u(c.vel_time), 1e-4f) << c.time;
            EXPECT_NEAR(boundary.v_now(j), float(j) * v(c.vel_time), 1e-5f) << c.time;
        }
    }
}

TEST(BoundaryForcing, OneLevelForTheWholeBoundary) {
    make_small_coast();
    fill_basin();
    auto& boundary = on_side(bnd.wse.emplace_back(), side_south);
    boundary.wse_const = 1.0f;
    boundary.offset = 0.2f;
    boundary.wse_base(3) = 0.05f;
    bound_eval();
    EXPECT_FLOAT_EQ(boundary.wse_now(1), 1.2f);
    EXPECT_FLOAT_EQ(boundary.wse_now(3), 1.25f);
    boundary.npts = 2;
    boundary.torder = 1;
    boundary.times = list({0.0f, 2.0f});
    boundary.values = list({3.0f, 4.0f});
    timing.time_hrs = 0.5f;
    bound_eval();
    EXPECT_FLOAT_EQ(boundary.wse_now(1), 3.45f);
}

}  // namespace
}  // namespace kor
