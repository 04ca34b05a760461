// What the wave model gets from the flow, and the flow from the wave model.
#include <numeric>

#include "grid/local_frame.h"
#include "two_grids.h"

namespace kor {
namespace {

// ---- Grids that lie differently on the map: a small wave grid, turned by 30 degrees against the flow grid

struct TurnedGrids : every_grid_test, two_grids {
    void SetUp() override {
        make_grid(18, 18, place);
        start_flow();
    }
    // Its origin lies at (x, y) of the flow grid's frame.
    void couple_turned(int ni, int nj, double x, double y, float depth = 5.0f) {
        const double c = std::cos(place.angle * degree), s = std::sin(place.angle * degree);
        lay_wave_grid({.ni = ni,
                       .nj = nj,
                       .depth = depth,
                       .x0 = place.x0 + c * x - s * y,
                       .y0 = place.y0 + s * x + c * y,
                       .angle = place.angle + 30.0});
        couple();
    }
    static bnd_cellstring_rec all_cells() {
        bnd_cellstring_rec string;
        string.ncells = grid.ncells;
        string.cells.alloc(grid.ncells);
        std::iota(string.cells.begin(), string.cells.end(), 1);
        return string;
    }
    // Of the axes along which the flow has its vectors
    double flow_angle() const { return GetParam() == grid_mesh ? 0.0 : place.angle; }

    const test_grid_options place = on_the_map({.uniform = true});
};
INSTANTIATE_TEST_SUITE_P(Grids, TurnedGrids, every_grid_kind(), grid_kind_name);

TEST_P(TurnedGrids, AUniformLevelAndCurrentArriveUnchanged) {
    couple_turned(10, 8, 70.0, 25.0);
    const double towards = 75.0;  // degrees on the map, at 0.8 m/s
    flow.p.fill(0.4f * gravity);
    flow.us.fill(0.1f);  // the waves' own transport is no current for them
    flow.u.fill(float(0.1 + 0.8 * std::cos((towards - flow_angle()) * degree)));
    flow.v.fill(float(0.8 * std::sin((towards - flow_angle()) * degree)));
    steer.flow_to_wave_wse = level_of_flow;
    for (int cycle = 1; cycle <= 2; ++cycle) setwave();
    const double relative = (towards - wave.wave_grid_angle) * degree;
    for (int j = 1; j <= wave.nj; ++j) {
        for (int i = 1; i <= wave.ni; ++i) {
            ASSERT_NEAR(wave.level_base(i, j), 0.4f, 1e-6f) << i << " " << j;
            ASSERT_NEAR(wave.curr_u_base(i, j), 0.8 * std::cos(relative), 1e-6);
            ASSERT_NEAR(wave.curr_v_base(i, j), 0.8 * std::sin(relative), 1e-6);
            ASSERT_NEAR(exchange.wg_depth(i, j), 5.4f, 1e-6f);
        }
    }
}

TEST_P(TurnedGrids, TheSeaGoesOnAroundTheFlowGrid) {
    couple_turned(40, 40, 20.0, -180.0);
    flow.p.fill(0.4f * gravity);
    flow.u.fill(0.8f);
    setwave();
    EXPECT_EQ(std::count(wave.dry_base.begin(), wave.dry_base.end(), 1), 0);
    for (const float u : wave.curr_u_base)
        ASSERT_NEAR(u, 0.8 * std::cos((wave.wave_grid_angle - flow_angle()) * degree), 1e-6);
    for (const float level : wave.level_base) ASSERT_NEAR(level, 0.4f, 1e-6f);
}

// The flow grid is a square of 180 m, and 5 m deep; the depth file has 8 m around it. The bed sinks, ever
// more along x.
TEST_P(TurnedGrids, TheBedBeyondOpenBoundariesSinksWithTheNearestFlowCell) {
    sed.zb0 = grid.zb;
    bnd.cellstrings = {all_cells()};
    couple_turned(40, 40, 20.0, -180.0);
    const local_frame wave_axes(20.0, -180.0, 30.0), on_map(place.x0, place.y0, place.angle),
        flow_axes(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    const auto place_of = [&](int i, int j) { return wave_axes.to_map({10.0 * i - 5.0, 10.0 * j - 5.0}); };
    const auto outside = [](plane_point p) {
        return std::max(std::abs(p.x - 90.0), std::abs(p.y - 90.0)) - 90.0;
    };
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i)
            if (outside(place_of(i, j)) > 0.0) wave.depth_base(i, j) = 8.0f;
    couple();
    bnd.cellstrings.clear();
    const auto eroded = [](double x) { return float(std::clamp(x, 5.0, 175.0) / 60.0); };
    for (int c = 1; c <= grid.ncells; ++c)
        grid.zb(c) -= eroded(on_map.from_map(flow_axes.to_map({grid.x(c), grid.y(c)})).x);
    setwave();
    for (int j = 1; j <= wave.nj; ++j) {
        for (int i = 1; i <= wave.ni; ++i) {
            const plane_point p = place_of(i, j);
            if (std::abs(outside(p)) < 0.5) continue;
            const float depth = outside(p) > 0.0 ? 8.0f : 5.0f;
            ASSERT_NEAR(wave.depth_base(i, j), depth + eroded(p.x), 0.15) << i << " " << j;
        }
    }
}

// Waves come in from still water: beyond open boundaries of the flow grid's square of 180 m, the current
// along a march fades within the extrapolation distance. Beyond walls it stays.
TEST_P(TurnedGrids, ACurrentAlongTheMarchFadesBeyondOpenBoundaries) {
    for (const bool open : {true, false}) {
        if (open) bnd.cellstrings = {all_cells()};
        couple_turned(40, 40, 20.0, -180.0);
        bnd.cellstrings.clear();
        const local_frame wave_axes(20.0, -180.0, 30.0), turn(0.0, 0.0, 30.0);
        const auto share = [=](double distance) {
            const double far = std::min(std::abs(distance) / steer.flow_to_wave_extrap, 1.0);
            return open ? 0.5 + 0.5 * std::cos(std::numbers::pi * far) : 1.0;
        };
        for (int j = 1; j <= wave.nj; ++j) {
            for (int i = 1; i <= wave.ni; ++i) {
                const plane_point p = wave_axes.to_map({10.0 * i - 5.0, 10.0 * j - 5.0});
                const plane_point edge{std::clamp(p.x, 0.0, 180.0), std::clamp(p.y, 0.0, 180.0)};
                const plane_point way = turn.from_map(p - edge);
                ASSERT_NEAR(wave.curr_u_share(i, j), share(way.x), 0.005) << i << " " << j;
                ASSERT_NEAR(wave.curr_v_share(i, j), share(way.y), 0.005) << i << " " << j;
            }
        }
    }
}

// The flow grid is a square of 180 m, and 5 m deep. The depth file has land around it, and a wall across it
// until some 3 m are eroded, ever more along x: without steps from flow cell to flow cell.
TEST_P(TurnedGrids, LandOfTheDepthFileKeepsItsHeight) {
    sed.zb0 = grid.zb;
    couple_turned(40, 40, 20.0, -180.0);
    const local_frame wave_axes(20.0, -180.0, 30.0);
    const auto place_of = [&](int i, int j) { return wave_axes.to_map({10.0 * i - 5.0, 10.0 * j - 5.0}); };
    const auto outside = [](plane_point p) {
        return std::max(std::abs(p.x - 90.0), std::abs(p.y - 90.0)) - 90.0;
    };
    const auto at_wall = [&](plane_point p) { return outside(p) < 0.0 && std::abs(p.x - 90.0) < 8.0; };
    for (int j = 1; j <= wave.nj; ++j)
        for (int i = 1; i <= wave.ni; ++i)
            if (outside(place_of(i, j)) > 0.0 || at_wall(place_of(i, j))) wave.depth_base(i, j) = -2.0f;
    couple();
    const local_frame on_map(place.x0, place.y0, place.angle),
        flow_axes(grid.grid_x0, grid.grid_y0, grid.grid_angle);
    for (const float most_eroded : {0.0f, 6.0f}) {
        const auto eroded = [=](plane_point p) { return most_eroded * float(p.x / 180.0); };
        for (int c = 1; c <= grid.ncells_total; ++c)
            grid.zb(c) -= eroded(on_map.from_map(flow_axes.to_map({grid.x(c), grid.y(c)})));
        setwave();
        int count[3] = {};
        for (int j = 1; j <= wave.nj; ++j) {
            for (int i = 1; i <= wave.ni; ++i) {
                const plane_point p = place_of(i, j);
                if (std::abs(outside(p)) < 0.5) continue;
                const int kind = outside(p) > 0.0 ? 0 : at_wall(p) ? 1 : 2;
                const float depths[] = {-2.0f, -2.0f + eroded(p), 5.0f + eroded(p)};
                ++count[kind];
                // Steps from cell to cell would be 0.028 of it, and only the edge may have them.
                const bool at_edge = outside(p) < 0.0 && outside(p) > -5.5;
                const double most_apart = 1e-5 + most_eroded * (at_edge ? 0.03 : 0.01);
                ASSERT_NEAR(wave.depth_base(i, j), depths[kind], most_apart) << i << " " << j;
            }
        }
        EXPECT_GT(*std::min_element(count, count + 3), 20);
    }
}

// Two mirrored beaches on both sides of an island, from 32 m to 128 m. The wave cells are twice as wide as
// the flow's, with their centres on the water's edge, or on the outer walls.
struct MirroredBeaches : every_grid_test, two_grids {};
INSTANTIATE_TEST_SUITE_P(Grids, MirroredBeaches, every_grid_kind(), grid_kind_name);

TEST_P(MirroredBeaches, HaveTheDepthFilesBedAtTheWatersEdge) {
    const auto depth = [](double x) { return float((std::abs(x - 80.0) - 48.0) / 5.0); };
    make_grid(16, 16, {.depth = [&](double x, double) { return depth(x); }, .uniform = true});
    start_flow();
    for (int c = 1; c <= grid.ncells; ++c) flow.iwet(c) = grid.zb(c) < 0.0f;
    const cell_array<float> bed = grid.zb;
    for (const double first_centre : {10.0, 0.0}) {
        const auto x = [=](int i) { return first_centre + 20.0 * (i - 1); };
        sed.zb0 = bed;
        lay_wave_grid({.ni = 8 + (first_centre == 0.0), .nj = 8, .cell_size = 20.0f, .x0 = x(1) - 10.0});
        for (int j = 1; j <= wave.nj; ++j)
            for (int i = 1; i <= wave.ni; ++i) wave.depth_base(i, j) = depth(x(i));
        couple();
        for (const float eroded : {0.0f, 0.5f}) {
            for (int c = 1; c <= grid.ncells_total; ++c) grid.zb(c) = bed(c) - eroded * float(flow.iwet(c));
            setwave();
            for (int j = 2; j <= 7; ++j)
                for (int i = 1; i <= wave.ni; ++i)
                    ASSERT_NEAR(exchange.wg_depth_start(i, j),
                                depth(x(i)) + (depth(x(i)) > 0.0f ? eroded : 0.0f), 1e-4)
                        << x(i) << " " << j;
        }
    }
}

// It lies across the flow grid, 60 to 70 m from its edge, in 5 m of water.
TEST_P(TurnedGrids, ABreakwaterOneFlowCellWideStandsInTheWaves) {
    test_grid_options with_breakwater = place;
    with_breakwater.depth = [](double x, double) { return x > 59.0 && x < 71.0 ? -3.0 : 5.0; };
    make_grid(18, 18, with_breakwater);
    start_flow();
    for (int c = 1; c <= grid.ncells; ++c) flow.iwet(c) = grid.zb(c) < 0.0f;
    sed.zb0 = grid.zb;
    couple_turned(10, 8, 70.0, 25.0);
    setwave();
    const local_frame wave_axes(70.0, 25.0, 30.0);
    for (int j = 1; j <= wave.nj; ++j) {
        for (int i = 1; i <= wave.ni; ++i) {
            const double x = wave_axes.to_map({10.0 * i - 5.0, 10.0 * j - 5.0}).x;
            ASSERT_EQ(wave.dry_base(i, j), x > 60.0 && x < 70.0) << i << " " << j;
        }
    }
}

// A reef or a groyne, 60 to 70 m from the edge in 5 m of water. On the mesh its nodes are raised, so that the
// elements beside it are half as high.
TEST_P(TurnedGrids, WhatIsAsNarrowAsAFlowCellKeepsTheDepthFilesEdges) {
    for (const float crest : {0.6f, -3.0f}) {
        if (GetParam() == grid_mesh && crest > 0.0f) continue;  // there a reef has flanks
        test_grid_options options = place;
        options.depth = [=](double x, double) { return x > 59.0 && x < 71.0 ? crest : 5.0; };
        make_grid(18, 18, options);
        start_flow();
        for (int c = 1; c <= grid.ncells; ++c) flow.iwet(c) = grid.zb(c) < 0.0f;
        sed.zb0 = grid.zb;
        couple_turned(10, 8, 70.0, 25.0);
        const local_frame wave_axes(70.0, 25.0, 30.0);
        for (int j = 1; j <= wave.nj; ++j)
            for (int i = 1; i <= wave.ni; ++i) {
                const double x = wave_axes.to_map({10.0 * i - 5.0, 10.0 * j - 5.0}).x;
                wave.depth_base(i, j) = x > 60.0 && x < 70.0 ? crest : 5.0f;
            }
        const array2<float> depth_file = wave.depth_base;
        couple();
        setwave();
        for (int j = 1; j <= wave.nj; ++j)
            for (int i = 1; i <= wave.ni; ++i)
                ASSERT_NEAR(wave.depth_base(i, j), depth_file(i, j), 1e-5) << crest << " " << i << " " << j;
    }
}

TEST_P(TurnedGrids, WavesArriveAlikeFromEveryCorner) {
    couple_turned(40, 36, 20.0, -180.0);
    steer.wave_stress_smooth_iter = steer.wave_breaking_smooth_iter = steer.wave_dissipation_smooth_iter = 2;
    flow.wave_mass_flux = true;
    const auto deliver = [](int corner) {
        begin_pass(corner);
        for (int j = 1; j <= wave.nj; ++j) {
            for (int i = 1; i <= wave.ni; ++i) {
                // Spelled out, so that a fault of the orientation's own tables shows.
                const int k[] = {i, j, wave.ni + 1 - i, wave.nj + 1 - j};
                const int l[] = {j, wave.ni + 1 - i, wave.nj + 1 - j, i};
                const float fx = 0.01f, fy = 0.002f, along[] = {fx, fy, -fx, -fy};
                const auto at = [&](auto& field) -> auto& { return field(k[corner], l[corner]); };
                at(wave.wv_height) = 1.0f + 0.01f * float(i) + 0.003f * float(j);
                at(wave.wv_period) = 8.0f - 0.02f * float(j);
                at(wave.wv_dir) = 20.0f;
                at(wave.brk_flag) = i > 18;
                at(wave.brk_diss) = -1e-3f * float(i);
                at(wave.rs_gradx) = along[corner];
                at(wave.rs_grady) = along[(corner + 1) % 4];
            }
        }
        getwave();
        return wave_forcing.next;
    };
    const interpolated_waves first = deliver(lower_left);
    for (int corner : {lower_right, upper_right, upper_left}) {
        const interpolated_waves waves = deliver(corner);
        for (auto field : interpolated_fields)
            EXPECT_TRUE(std::ranges::equal(waves.*field, first.*field)) << corner;
    }

    const double turn = place.angle + 30.0 - flow_angle();
    int breaking = 0, calm = 0;
    for (int c = 1; c <= grid.ncells; ++c) {
        ASSERT_NEAR(std::atan2(first.wunity(c), first.wunitx(c)), (20.0 + turn) * degree, 1e-5);
        if (first.wbreak(c) == 0.0f) ++calm;
        if (first.wbreak(c) == 0.0f) ASSERT_EQ(first.wavestrx(c), 0.0f);
        if (first.wbreak(c) < 0.9999f) continue;
        ++breaking;
        ASSERT_NEAR(std::atan2(first.wavestry(c), first.wavestrx(c)), std::atan(0.2) + turn * degree, 0.002);
        ASSERT_NEAR(std::hypot(first.wavestry(c), first.wavestrx(c)), 0.0102, 1e-4);
    }
    EXPECT_GT(std::min(breaking, calm), 50);
}

// A calm's period and direction are defaults: 1 s and, here, the opposite way.
TEST_P(TurnedGrids, BesideACalmASwellKeepsItsPeriodAndDirection) {
    couple_turned(40, 36, 20.0, -180.0);
    steer.wave_period_smooth_iter = 4;
    for (int j = 1; j <= wave.nj; ++j) {
        for (int i = 1; i <= wave.ni; ++i) {
            const bool calm = i > 20;
            wave.wv_height(i, j) = calm ? 0.01f : 1.0f;
            wave.wv_period(i, j) = calm ? 1.0f : 12.5f;
            wave.wv_dir(i, j) = calm ? 180.0f : 0.0f;
        }
    }
    getwave();
    const interpolated_waves& waves = wave_forcing.next;
    const double direction = (place.angle + 30.0 - flow_angle()) * degree;
    int between = 0;
    for (int c = 1; c <= grid.ncells; ++c) {
        if (waves.Whgt(c) < 0.1f) continue;
        between += waves.Whgt(c) < 0.9f;
        ASSERT_NEAR(waves.Wper(c), 12.5f, 0.1f) << c;
        ASSERT_NEAR(std::atan2(waves.wunity(c), waves.wunitx(c)), direction, 1e-3) << c;
    }
    EXPECT_GT(between, 5);
}

// ---- A hole of one cell in the flow grid, under finer wave cells

struct AroundAHole : testing::Test, two_grids {};

TEST_F(AroundAHole, EverySideKeepsItsOwnWater) {
    make_cartesian_grid(5, 5);
    start_flow();
    lay_wave_grid({.ni = 25, .nj = 25, .cell_size = 2.0f});
    couple();
    steer.flow_to_wave_wse = level_of_flow;
    for (int c = 1; c <= grid.ncells; ++c) {
        flow.p(c) = 0.01f * float(c) * gravity;
        flow.u(c) = 0.1f * float(c);
    }
    // Flow cells west, east, south and north of the hole, and a wave cell in each, next to the wall
    const struct { int cell, i, j; } sides[] = {{12, 10, 13}, {13, 16, 13}, {8, 13, 10}, {17, 13, 16}};
    for (const auto& [cell, i, j] : sides) {
        setwave();
        EXPECT_NEAR(wave.level_base(i, j), 0.01 * cell, 1e-6) << cell;
        EXPECT_NEAR(wave.curr_u_base(i, j), 0.1 * cell, 1e-6) << cell;
        flow.iwet(cell) = 0;
        setwave();
        EXPECT_EQ(wave.dry_base(i, j), 1) << cell;
        flow.iwet(cell) = 1;
    }
}

// ---- Equal grids

struct EqualGrids : testing::Test, two_grids {};

// The sea in the west, and behind the third column, which is dry or has only a film left, a basin.
TEST_F(EqualGrids, TheWaterLevelFollowsItsMethod) {
    couple_equal_grids(4, 3);
    bnd.wse.resize(1);
    bnd.wse[0].ncells = 1;
    bnd.wse[0].cells.alloc(1, 1);
    bnd.wse[0].faces.alloc(1, 4);
    flow.h.fill(2.0f);
    flow.p.fill(0.3f * gravity);
    flow.u.fill(0.5f);
    wave_forcing.tide_prev = 0.25f;
    wave_forcing.tide_next = 0.75f;
    wave_forcing.tide_rise = {0.5f};
    const float expected[] = {0.0f, 0.3f, 0.75f, 0.8f};
    for (int with_film : {0, 1}) {
        for (int cell : {3, 7, 11}) {
            flow.iwet(cell) = with_film;
            flow.h(cell) = flow.min_depth;
        }
        for (int method : {3, 2, 1, 0}) {
            steer.flow_to_wave_wse = method;
            steer.flow_to_wave_vel = method % 2;
            setwave();
            EXPECT_NEAR(wave.level_base(2, 2), expected[method], 1e-6f) << method;
            EXPECT_NEAR(wave.level_base(4, 2), method == 3 ? 0.3f : expected[method], 1e-6f) << method;
            if (with_film) EXPECT_NEAR(wave.level_base(3, 2), expected[method], 1e-6f) << method;
            EXPECT_EQ(wave.curr_u_base(2, 2), method % 2 == 1 ? 0.5f : 0.0f);
        }
    }
    bnd.wse.clear();
}

// A sea in the west and a bay in the east, each with a boundary, and the third column a barrier between them
TEST_F(EqualGrids, WatersThatLandPartsFollowTheirOwnBoundaries) {
    couple_equal_grids(4, 3);
    bnd.wse.resize(2);
    for (bnd_wse_rec& boundary : bnd.wse) boundary.ncells = 1;
    bnd.wse[0].cells.alloc(1, 5);
    bnd.wse[0].faces.alloc(1, 4);
    bnd.wse[1].cells.alloc(1, 8);
    bnd.wse[1].faces.alloc(1, 2);
    wave_forcing.tide_rise = {0.5f, -0.25f};
    steer.flow_to_wave_wse = level_of_flow_and_tide;
    flow.h.fill(2.0f);
    flow.p.fill(0.25f * gravity);
    for (const bool flooded : {false, true}) {
        for (int cell : {3, 7, 11}) flow.iwet(cell) = flooded;
        setwave();
        EXPECT_NEAR(wave.level_base(1, 2), flooded ? 0.375f : 0.75f, 1e-6f);
        EXPECT_NEAR(wave.level_base(4, 2), flooded ? 0.375f : 0.0f, 1e-6f);
    }
    bnd.wse.clear();
}

TEST_F(EqualGrids, TheBedMovesOnlyWhereItMayDifferFromTheGrid) {
    const struct {
        bool may_differ;
        int method;
        float depth;
    } cases[] = {{false, 1, 6.0f}, {false, 2, 6.0f}, {true, 0, 6.0f},
                 {true, 1, 4.5f},  {true, -1, 4.5f}, {true, 2, 5.5f}};
    for (const float level : {0.0f, 180.0f})  // that of a lake above its datum
        for (const auto& c : cases) {
            make_cartesian_grid(4, 3,
                                {.depth = [=](double, double) { return 5.0 - level; }, .uniform = true});
            start_flow();
            flow.p.fill(level * gravity);
            flow.iwet.fill(1);
            lay_wave_grid({.ni = 4, .nj = 3, .depth = 6.0f - level});
            sed.zb0 = c.may_differ ? grid.zb : cell_array<float>();
            steer.flow_to_wave_depth = c.method;
            couple();
            grid.zb.fill(level - 4.5f);  // risen by half a metre
            flow.iwet(1) = 0;
            for (int cycle = 1; cycle <= 2; ++cycle) setwave();
            EXPECT_FLOAT_EQ(wave.depth_base(2, 2), c.depth - level) << c.may_differ << c.method;
            EXPECT_EQ(wave.depth_base(1, 1), 6.0f - level) << "a dry cell takes no new depth";
        }
}

TEST_F(EqualGrids, DryCellsAreLandForOneWaveRun) {
    couple_equal_grids(4, 3);
    flow.p.fill(-1.0f * gravity);
    flow.u.fill(0.5f);
    steer.flow_to_wave_wse = level_of_flow;
    exchange.wg_depth_start(1, 1) = 200.0f;  // fallen dry in the flow, however deep in the wave model
    flow.iwet(1) = 0;
    exchange.wg_depth_start(2, 1) = 1.04f;  // less than the drying depth
    wave_forcing.wave_wet_hist(3) = 0.0f;   // never wet so far
    setwave();
    for (int i = 1; i <= 4; ++i) {
        const bool dry = i <= 3;
        EXPECT_EQ(wave.dry_base(i, 1), dry) << i;
        EXPECT_FLOAT_EQ(wave.level_base(i, 1), -1.0f);  // a dry cell's structures stand in the water around
        EXPECT_EQ(wave.curr_u_base(i, 1), dry ? 0.0f : 0.5f);
        EXPECT_FLOAT_EQ(exchange.wg_depth(i, 1), dry ? 1e-5f : 4.0f);
    }
    flow.iwet(1) = 1;
    setwave();
    EXPECT_EQ(wave.dry_base(1, 1), 0);
}

// Rip currents and the waves that they raise would swing each other up from one wave run to the next. Tides
// turn as often if the interval is half their period, but not only where waves break.
TEST_F(EqualGrids, WhereWavesBreakTheyGetHalfOfTheSecondChangeThatTakesBackTheLast) {
    constexpr float dry = -1.0f;
    const struct {
        std::vector<float> flow, waves;
        bool broke = true;
    } cases[] = {{{0.0f, 0.8f, 0.0f, 0.6f, 0.5f}, {0.0f, 0.8f, 0.0f, 0.3f, 0.5f}},
                 {{0.0f, 0.8f, 0.0f, 0.8f, 0.0f}, {0.0f, 0.8f, 0.0f, 0.4f, 0.2f}},
                 {{0.0f, 0.8f, 0.0f, 0.8f, 0.0f}, {0.0f, 0.8f, 0.0f, 0.8f, 0.0f}, false},
                 {{0.3f, 0.8f, 0.3f, 0.0f, 0.4f}, {0.3f, 0.8f, 0.3f, 0.0f, 0.4f}},
                 {{0.0f, 0.8f, 0.2f, dry, 0.8f}, {0.0f, 0.8f, 0.2f, 0.0f, 0.8f}}};
    for (const auto& c : cases) {
        couple_equal_grids(4, 3);
        exchange.wg_break.fill(c.broke ? 1.0f : 0.0f);
        for (std::size_t run = 0; run < c.flow.size(); ++run) {
            flow.iwet(6) = c.flow[run] != dry;
            flow.v(6) = c.flow[run];  // in column 2 and row 2
            setwave();
            EXPECT_NEAR(wave.curr_v_base(2, 2), c.waves[run], 1e-6f) << run;
        }
    }
}

TEST_F(EqualGrids, ForcingActsWhereWavesBreak) {
    couple_equal_grids(9, 3);
    wave.rs_gradx.fill(0.06f);
    wave.wv_period.fill(0.5f);
    for (int j = 1; j <= 3; ++j) {
        wave.brk_flag(2, j) = wave.brk_flag(5, j) = 1;
        wave.brk_diss(1, j) = wave.brk_diss(5, j) = -0.01f;  // the first does not break,
        wave.brk_diss(2, j) = -9e-7f;                        // the second too little
        wave.tot_depth(7, j) = 0.0f;
    }
    steer.wave_breaking_smooth_iter = 1;
    getwave();
    const interpolated_waves& waves = wave_forcing.next;
    const float forcing[] = {0.0f, 0.0f, 0.0f, 0.01f, 0.04f, 0.01f, 0.0f, 0.0f, 0.0f};
    for (int i = 1; i <= 9; ++i) EXPECT_NEAR(waves.wavestrx(i), forcing[i - 1], 1e-7f) << i;
    EXPECT_EQ(waves.wdiss(1), 0.0f);
    EXPECT_FLOAT_EQ(waves.wdiss(5), 0.01f * flow.water_density);
    EXPECT_FLOAT_EQ(waves.Wper(1), 0.5f) << "waves of a laboratory";
}

// 5 m of water under the waves, 1 m above the datum
TEST_F(EqualGrids, AShallowerFlowCellTakesItsShareOfTheForce) {
    couple_equal_grids(4, 3);
    wave.level_base.fill(1.0f);
    wave.rs_gradx.fill(0.06f);
    wave.brk_flag.fill(1);
    wave.brk_diss.fill(-0.01f);
    const float bed[] = {-4.0f, -9.0f, -1.5f, 2.0f}, forcing[] = {0.06f, 0.06f, 0.03f, 0.0f};
    std::copy(bed, bed + 4, &grid.zb(1));
    getwave();
    for (int i = 1; i <= 4; ++i) EXPECT_NEAR(wave_forcing.next.wavestrx(i), forcing[i - 1], 1e-7f) << i;
}

TEST_F(EqualGrids, UnequalWidthsGiveCentresAndSpans) {
    make_cartesian_grid(4, 3, {.uniform = true});
    start_flow();
    lay_wave_grid({.ni = 3, .nj = 1});
    wave.dx_in(2) = 20.0f;
    wave.dx_in(3) = 4.0f;
    couple();
    const auto values = [](const array1<float>& a) { return std::vector<float>(a.begin(), a.end()); };
    EXPECT_EQ(values(exchange.wx), (std::vector{5.0f, 20.0f, 32.0f}));
    EXPECT_EQ(values(exchange.wdxc), (std::vector{15.0f, 27.0f, 12.0f}));
    EXPECT_EQ(values(exchange.wdxp), (std::vector{15.0f, 12.0f, 12.0f}));
    EXPECT_EQ(exchange.wdyc(1), 10.0f);
    EXPECT_EQ(steer.wave_to_flow_extrap, 40.0f);
    EXPECT_EQ(steer.flow_to_wave_extrap, 20.0f);
}

}  // namespace
}  // namespace kor
