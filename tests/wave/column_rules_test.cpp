// The empirical rules that follow the solve of a column, each on a column set up by hand: corrections,
// breakwaters, the cells' fields, set-up, run-up and mounds.
#include <gtest/gtest.h>

#include <cmath>

#include "base/fixed_text.h"
#include "support/wave_basin.h"
#include "wave/pass/pass_storage.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

// Leaves the offshore spectrum, wave numbers included, as if it were that of any column; lists are empty.
void start_column(
    const wave_basin& basin, const std::function<void()>& options = [] {}) {
    lay_wave_basin(basin);
    options();
    start_basin_march();
    for (cells_by_column* list : {&march.points, &march.bwd_reflections, &march.runups, &march.mounds})
        list->alloc(basin.ni);
    wave_column(1, 1);
}

float spectrum_height(int j) {
    float energy = 0;
    for (int k = 1; k <= wave.nf_calc; ++k) energy += sum_of_bins(march.spec(j, k), march.lanes);
    return 4 * std::sqrt(energy);
}

void column_fields(int c) {
    console_of([c] { wave_column_fields(c); });
}

void fill_column(array2<float>& field, int c, float value) {
    for (int j = 1; j <= wave.nj_c; ++j) field(c, j) = value;
}

TEST(column_rules, heights_grow_only_so_much_from_column_to_column) {
    // The ebb begins within the column; at 3.9 m/s it would block these waves. Waves in another row before
    // may come in from the side, but not across land.
    const struct {
        float wind, depth_before, before, solved, limited, ebb = 0, before_row_8 = 0, depth_row_7 = 10;
    } cases[] = {
        {0, 10, 1, 1.2f, 1.149f},        {0, 10, 1, 1.1f, 1.1f},          {0, 10, 0.3f, 0.9f, 0.9f},
        {5, 10, 1, 1.4f, 1.4f},          {5, 10, 1, 1.6f, 1.414f},        {5, -1, 0, 0.8f, 0.707f},
        {5, 10, 0.001f, 0.1f, 0.017f},   {0, 10, 1, 1.4f, 1.4f, 1.0f},    {0, 10, 1, 1.4f, 1.149f, 3.5f},
        {0, 10, 1, 1.4f, 1.149f, 0.01f}, {0, 10, 1, 1.4f, 1.149f, -1.0f}, {0, 10, 0.6f, 2, 2, 0, 2},
        {5, -1, 0, 2, 2, 0, 2},          {5, 10, 0.1f, 2, 2, 0, 2},       {5, -1, 0, 2, 0.707f, 0, 2, -1}};
    for (const auto& c : cases) {
        start_column({.hs = c.solved}, [&] { wave.wind_speed = c.wind; });
        wave.tot_depth(4, 5) = c.depth_before;
        wave.tot_depth(5, 7) = c.depth_row_7;
        wave.wv_height_calc(4, 5) = c.before;
        wave.wv_height_calc(4, 8) = c.before_row_8;
        wave.curr_u_face(6, 5) = wave.curr_u_face(6, 6) = -c.ebb;
        correct_column(5, 1);
        EXPECT_NEAR(spectrum_height(5), c.limited, 5e-4) << c.solved;
        EXPECT_NEAR(height_of(march.e_col(5)), c.limited, 5e-4);
    }
}

TEST(column_rules, a_first_row_apart_is_replaced) {
    start_column({});
    scale_row_to(1, energy_of(3));
    march.kwave(1, 1)[0] *= 4;
    correct_column(5, 2);
    EXPECT_NEAR(spectrum_height(1), 1, 1e-5);

    scale_row_to(1, 0);
    march.kwave(1, 1)[0] *= 4;
    wave.tot_depth(5, 1) = -1;  // land takes no waves
    correct_column(5, 2);
    EXPECT_EQ(spectrum_height(1), 0);
}

TEST(column_rules, breakwaters_transmit_what_their_formulas_say) {
    const float k = wave_dispersion_current(0, 10, 0, 0, 0.2f * wave_pi).k;
    const struct {
        int type;
        float hs, draft;
        double transmitted;
    } cases[] = {
        {struc_floating, 1, 3, 1 / std::hypot(1, 10 * k * std::sinh(10 * k) / std::cosh(7 * k))},
        {struc_porous, 1, 0, 1.01 / std::sqrt(1.25)},  // the waves arrive at their full height
        {struc_permeable, 1, 0, 0.64 * std::pow(0.1, 0.31) + 0.4 * 0.5 / 1.01},
        {struc_porous, 0.05f, 0, 0.05 * 0.99},
    };
    for (const auto& c : cases)
        for (int corner : {lower_left, lower_right, upper_right, upper_left}) {
            lay_wave_basin({.ni = 9, .nj = 9, .hs = c.hs});
            const bool along_y = corner == lower_right || corner == upper_left;
            (along_y ? wave.dx_in : wave.dy_in).fill(25);  // the width is the 10 m along the march
            wave_alloc_pass(corner);
            wave.tot_depth.fill(10);
            wave.barrier_cells = {{.cell = wave.orientation().to_file({4, 3}),
                                   .type = c.type,
                                   .value = c.draft,
                                   .depth_before = 0.5f}};
            march_basin();
            EXPECT_NEAR(wave.wv_height_calc(4, 3), c.transmitted, 1e-4) << c.type << " " << corner;
            EXPECT_NEAR(wave.wv_height_calc(4, 7), c.hs, 1e-4);
        }
}

TEST(column_rules, a_breakwater_behind_land_passes_waves_from_the_side) {
    for (const int type : {struc_floating, struc_porous, struc_permeable}) {
        const auto height_at = [type](int row) {
            start_column({}, [&] { wave.barrier_cells = {{.cell = {5, row}, .type = type, .value = 3}}; });
            fill_column(wave.wv_height_calc, 4, 1);
            fill_column(wave.wv_period, 4, 10);
            wave.tot_depth(4, 5) = -1;
            wave.wv_height_calc(4, 5) = wave.wv_period(4, 5) = 0;
            march.barriers.alloc(wave.ni_c);
            march.barriers(5) = {{.row = row, .entry = 0}};
            transmit_through_barriers(5);
            return spectrum_height(row);
        };
        EXPECT_NEAR(height_at(5), height_at(6), 0.01) << type;
    }
}

TEST(column_rules, a_spectrum_gives_height_period_direction_swell_and_sea) {
    start_column({.hs = 0, .frequencies = {0.03f, 0.08f, 0.12f, 0.2f}},
                 [] { wave.iwet = -1, wave.hs_in = 1; });
    march.spec(5, 1)[17] = 0.09f;  // the largest, but too long to be the peak
    march.spec(5, 2)[17] = 0.07f;
    march.spec(5, 4)[23] = 0.04f;
    march.e_col(5) = 0.2f;
    column_fields(3);
    EXPECT_FLOAT_EQ(wave.wv_height_calc(3, 5), 4 * std::sqrt(0.2f));
    EXPECT_FLOAT_EQ(wave.wv_period(3, 5), 12.5f);
    EXPECT_NEAR(wave.wv_dir(3, 5), std::atan2(0.02, 0.16 + 0.04 * std::sqrt(0.75)) * 180 / M_PI, 1e-3);
    EXPECT_FLOAT_EQ(wave.swell_height(3, 5), 1.6f);
    EXPECT_FLOAT_EQ(wave.swell_period(3, 5), 0.16f / 0.0083f);
    EXPECT_FLOAT_EQ(wave.sea_height(3, 5), 0.8f);
    EXPECT_NEAR(wave.sea_dir(3, 5), 30, 1e-3);
    EXPECT_EQ(wave.wv_height2(3, 5), 0);
    EXPECT_FLOAT_EQ(wave.wv_period(3, 4), 5);  // no waves

    wave.wave_pass = first_pass;
    column_fields(3);
    EXPECT_EQ(wave.wv_height2(3, 5), wave.wv_height_calc(3, 5));
    EXPECT_EQ(wave.wv_dir2(3, 5), wave.wv_dir(3, 5));
    wave.wave_pass = second_pass;
    wave.sea_dir(3, 5) = 90;
    wave.sea_period(3, 5) = 3;
    column_fields(3);
    EXPECT_FLOAT_EQ(wave.sea_period(3, 5), 4);
    EXPECT_FLOAT_EQ(wave.sea_height(3, 5), 0.8f * std::sqrt(2.0f));
    EXPECT_NEAR(wave.sea_dir(3, 5), 60, 1e-3);
}

TEST(column_rules, the_depth_caps_the_height_and_land_nearby_counts_as_breaking) {
    for (const int c : {1, 2}) {
        start_column({.depth = everywhere(1), .hs = 2}, [] { wave.nest_cells = {{1, 5}}; });
        march.points(c) = {{.row = 5, .entry = 0}};
        column_fields(c);
        const float cap = std::sqrt(2.0f) * wave_hmax(1, wave.wv_wavenum(c, 5));
        EXPECT_FLOAT_EQ(wave.wv_height_calc(c, 5), cap);
        EXPECT_NEAR(spectrum_height(5), cap, 1e-5);
        EXPECT_NEAR(height_of(wave.spec_save(1, 1, 18) * wave.dfreq_calc(1) * wave.dtheta), cap, 1e-5);
        EXPECT_EQ(wave.brk_flag(c, 5), 1);
    }

    for (const auto& [hs, flag] : {std::pair{8.9f, 0}, {9.0f, 1}}) {
        start_column({.depth = [](int i, int j) { return i == 5 && j == 7 ? -1.0f : 24.0f; }, .hs = hs});
        column_fields(3);
        EXPECT_EQ(wave.brk_flag(3, 5), flag);
    }
}

TEST(column_rules, the_set_up_follows_stresses_surf_zone_and_shore) {
    const struct {
        float depth_before, depth, depth_ahead, stress_rise;
        int breaking;
        float unsmoothed;      // the column before has 0.004 m
        float shear_rise = 0;  // of Sxy from row to row
    } cases[] = {
        {5, 5, 5, 0, 0, 0.004f},
        {5, 5, 5, 0.0025f, 0, 0.0035f},
        // h d(eta)/dx = -dSxx/dx - dSxy/dy: 0.005 in a row of 20 m acts like 0.0025 in a column of 10 m
        {5, 5, 5, 0, 0, 0.0035f, 0.005f},
        {5, 5, 5, -1, 0, 0.005f},
        {2, 1.5f, 0.04f, 0, 1, 0.104f},
        {3, 2.5f, 2, 0, 1, 0.01f},
        {1, 0.5f, -1, 0, 0, 0.087f}};
    for (const auto& c : cases) {
        start_column({});
        wave.wv_height_calc.fill(1);
        wave.brk_flag.fill(c.breaking);
        fill_column(wave.wv_setup, 4, 0.004f);
        fill_column(wave.rs_xx, 5, c.stress_rise);
        wave.dy_c.fill(20);
        for (int j = 1; j <= wave.nj_c; ++j) wave.rs_xy(5, j) = c.shear_rise * float(j);
        for (const auto& [i, depth] : {std::pair{4, c.depth_before}, {5, c.depth}, {6, c.depth_ahead}})
            fill_column(wave.tot_depth, i, depth);
        wave_setup_column(5);
        EXPECT_NEAR(wave.wv_setup(5, 5), (c.unsmoothed + 0.004f) / 2, 1e-6) << c.depth;
    }
}

TEST(column_rules, run_up_wets_the_cell_ahead_and_floods_level_ground) {
    const struct {
        float height, ground;
        int last_wet;
        float water_level = 0;
    } cases[] = {{0.1f, -0.1f, 36},        // the mean level overflows
                 {0.7f, -0.1f, 36, 0.6f},  // the same with land and sea 0.6 m higher
                 {0.1f, wave_land_depth, 6},
                 {0.9f, -0.9f, 6},  // it does not, but its waves do
                 {-0.2f, 0.2f, 6},  // the tide has been here
                 {3.7f, -3.7f, 5}};
    for (const auto& c : cases) {
        start_column({.ni = 50, .hs = 2});
        wave.wv_height_calc.fill(2);
        wave.wv_period.fill(10);
        wave.water_level = c.water_level;
        for (int i = 4; i <= 50; ++i)
            fill_column(wave.tot_depth, i, i == 4 ? 1.4f : i == 5 ? 0.7f : c.ground);
        fill_column(wave.tot_depth, 3, -1);
        for (int j = 1; j <= 9; ++j) {
            wave.runup_cells.push_back({.cell = {6, j}, .type = struc_runup, .value = c.height});
            march.runups(6).push_back({j, j - 1});
        }
        wave_runup(5);
        const float ground = std::max(c.height - c.water_level, 0.0f), slope = (ground + 0.7f) / 10;
        const float on_beach =
            1.1f * (0.35f * slope + std::sqrt(0.563f * slope * slope + 0.004f) / 2) * 17.67f;
        const float highest = std::min(on_beach, 1.8f * 2);
        EXPECT_EQ(ground<highest, c.last_wet> 5) << c.height;
        if (c.last_wet > 5) EXPECT_NEAR(wave.tot_depth(6, 5), 0.3f * (highest - ground), 2e-3) << c.height;
        EXPECT_GT(wave.tot_depth(c.last_wet, 5), 0);
        EXPECT_EQ(wave.tot_depth(c.last_wet + 1, 5), c.ground);
    }
}

// The published formulas: Stockdon et al. (2006) on beaches; behind a flat the set-up over it, a fifth of the
// depth lost since the breaking began, with their swash of the waves that cross it; EurOtop (2018) for what
// reaches the toe of dikes and walls, with the mean slope where low land lies behind a quay. On narrow and
// wide cells, wherever in its cell the shore lies.
TEST(column_rules, run_up_follows_the_formulas_on_every_kind_of_shore) {
    const auto beach = [](float slope) { return [=](float x) { return x * slope; }; };
    const auto before_flat = [](float width) {
        return [=](float x) { return std::min(x / 10, 0.9f) + std::max(x - 9 - width, 0.0f) / 20; };
    };
    const auto dike = [](float toe) {
        return [=](float x) { return std::min(x / 4, toe) + std::max(x - 4 * toe, 0.0f) / 40; };
    };
    const auto wall = [](float top) { return [=](float x) { return x < 0 ? -top : 1.5f + x / 40; }; };
    const auto quay = [](float x) { return x < 0 ? x / 33 : 3 + std::max(x - 200, 0.0f) / 20; };
    const auto before_bar = [](float x) { return x / 20 - 4 * std::exp(-((x - 100) * (x - 100) / 400)); };
    const struct {
        const char* shore;
        std::function<float(float x)> depth;  // x m from the still water's edge
        float formulas[3];                    // for the seas below, m
        float widest = 20;                    // cells, m
    } cases[] = {{"beach 1:5", beach(0.2f), {1.5f, 2.6f, 3.6f}},
                 {"beach 1:10", beach(0.1f), {0.8f, 1.5f, 2.0f}},
                 {"beach 1:20", beach(0.05f), {0.5f, 0.9f, 1.3f}},
                 {"beach 1:40", beach(0.025f), {0.4f, 0.7f, 1.0f}},
                 {"narrow flat", before_flat(80), {0.5f, 1.0f, 1.4f}},
                 {"wide flat", before_flat(400), {0.5f, 1.0f, 1.4f}},
                 {"bar", before_bar, {0.5f, 0.9f, 1.3f}},
                 {"dike in 0.8 m", dike(0.8f), {1.4f, 1.4f, 1.5f}},
                 {"dike in 1.5 m", dike(1.5f), {2.5f, 2.6f, 2.7f}, 10},  // its face is 16 m wide
                 {"wall in 1.5 m", wall(6), {1.6f, 1.6f, 1.6f}},
                 {"high wall", wall(30), {1.6f, 1.6f, 1.6f}},
                 {"low land behind a quay", quay, {1.1f, 1.3f, 1.4f}}};
    const std::pair<float, float> seas[] = {{1.0f, 7.0f}, {2.0f, 9.0f}, {3.0f, 10.0f}};
    for (const auto& c : cases)
        for (const float cell : {2.0f, 5.0f, 10.0f, c.widest})
            for (const float shift : {0.0f, 0.3f, 0.6f}) {
                int shore = 3;  // the last column of water
                while (c.depth(float(shore) * cell) < 12) ++shore;
                const auto depth = [&](int i, int) {
                    return c.depth((float(shore - i) + 0.5f + shift) * cell);
                };
                float before = 0;
                for (int n = 0; n < 3; ++n) {
                    const auto [hs, period] = seas[n];
                    lay_wave_basin({.ni = shore + 3 + int(80 / cell),
                                    .cell = cell,
                                    .depth = depth,
                                    .hs = hs,
                                    .frequencies = {1 / period}});
                    wave.irs = 2;
                    for (int i = shore; i <= wave.ni_c; ++i)
                        for (int j = 1; j <= wave.nj_c; ++j)
                            wave.runup_cells.push_back(
                                {.cell = {i, j}, .type = struc_runup, .value = -depth(i, j)});
                    march_basin();
                    float highest = 0;
                    for (int i = shore; i <= wave.ni_c; ++i)
                        highest = std::max(highest, 2.5f * wave.wv_setup(i, 5));
                    const std::string at =
                        c.shore + free_form(hs) + " m, cells" + free_form(cell) + free_form(shift);
                    EXPECT_GT(highest, c.formulas[n] / 2) << at;
                    EXPECT_LT(highest, c.formulas[n] * 2) << at;
                    EXPECT_GT(highest, 0.95f * before) << at;  // longer waves are a little lower at the toe
                    before = highest;
                }
            }
}

TEST(column_rules, waves_run_up_a_listed_beach) {
    for (const bool listed : {false, true}) {
        lay_wave_basin(
            {.ni = 60, .cell = 2, .depth = [](int i, int) { return 4.95f - 0.1f * float(i); }, .hs = 1.5f});
        wave.irs = 2;
        for (int i = 50; listed && i <= 60; ++i)
            for (int j = 1; j <= 9; ++j)
                wave.runup_cells.push_back(
                    {.cell = {i, j}, .type = struc_runup, .value = 0.1f * float(i) - 4.95f});
        march_basin();
        EXPECT_EQ(wave.wv_height_calc(50, 5) > 0.005f, listed);
        EXPECT_EQ(wave.wv_height_calc(60, 5), 0);
    }
}

TEST(column_rules, the_beach_behind_a_reef_has_the_run_up_of_its_own_waves) {
    const auto depth = [](int i, int) { return i >= 30 && i <= 32 ? -0.3f : 4.05f - 0.1f * float(i); };
    lay_wave_basin({.ni = 50, .cell = 5, .depth = depth, .hs = 1});
    wave.irs = 2;
    for (int i = 25; i <= 50; ++i)
        for (int j = 1; j <= wave.nj_c; ++j)
            wave.runup_cells.push_back({.cell = {i, j}, .type = struc_runup, .value = -depth(i, j)});
    march_basin();
    const auto highest = [](int first, int last) {
        float level = 0;
        for (int i = first; i <= last; ++i) level = std::max(level, wave.wv_setup(i, 5));
        return level;
    };
    EXPECT_GT(highest(25, 32), 0.3f);
    EXPECT_LT(wave.wv_height_calc(38, 5), 0.2f);
    EXPECT_LT(highest(36, 50), 0.1f);
}

// Of 5 m outside 0.3 m are left there.
TEST(column_rules, the_shore_of_a_wide_bay_has_the_run_up_of_its_own_waves) {
    const auto depth = [](int i, int) { return i < 10 ? 8.0f : std::min(1.0f, float(150 - i) + 0.5f); };
    lay_wave_basin({.ni = 155, .cell = 40, .depth = depth, .hs = 5});
    wave.irs = 2;
    for (int i = 151; i <= 155; ++i)
        for (int j = 1; j <= wave.nj_c; ++j)
            wave.runup_cells.push_back({.cell = {i, j}, .type = struc_runup, .value = -depth(i, j)});
    march_basin();
    EXPECT_NEAR(wave.wv_height_calc(149, 5), 0.3f, 0.1f);
    EXPECT_LT(2.5f * wave.wv_setup(150, 5), 0.5f);
}

// A tide may rise to the end of the listed cells. The beach goes on behind them, and is no wall.
TEST(column_rules, waves_run_up_no_higher_where_the_listed_cells_end_at_the_shore) {
    const auto highest = [](int last_listed) {
        const auto depth = [](int i, int) { return float(30 - i) - 0.3f; };  // the sea ends with column 29
        lay_wave_basin({.ni = 60, .depth = depth, .hs = 2});
        wave.irs = 2;
        for (int i = 25; i <= last_listed; ++i)
            for (int j = 1; j <= wave.nj_c; ++j)
                wave.runup_cells.push_back({.cell = {i, j}, .type = struc_runup, .value = -depth(i, j)});
        march_basin();
        return 2.5f * std::ranges::max(wave.wv_setup);
    };
    const float on_beach = highest(60);
    for (const int last : {29, 30, 31}) EXPECT_NEAR(highest(last), on_beach, 0.1f) << last;
}

// Waves of 1 m over a level sea, and from column 20 on a coast 0.5 m high, whose cells are listed.
void run_up_coast(float sea, const std::function<bool(int j)>& on_coast, const cell_values& depth_beside) {
    lay_wave_basin({.ni = 30, .nj = 20, .depth = [&](int i, int j) {
                        return i < 20 ? sea : on_coast(j) ? -0.5f : depth_beside(i, j);
                    }});
    wave.irs = 2;
    for (int i = 20; i <= 30; ++i)
        for (int j = 1; j <= 20; ++j)
            if (on_coast(j)) wave.runup_cells.push_back({.cell = {i, j}, .type = struc_runup, .value = 0.5f});
    march_basin();
}

TEST(column_rules, run_up_changes_no_depth_but_the_coast_s) {
    run_up_coast(
        5, [](int j) { return j <= 8; }, [](int, int j) { return j == 15   ? 0.8f
                                                                 : j == 18 ? -1.0f
                                                                           : 5.0f; });
    EXPECT_GT(wave.tot_depth(20, 4), 0.1f);
    EXPECT_LE(wave.tot_depth(20, 8), 1.2f);  // not half of the sea's depth beside it
    EXPECT_EQ(wave.tot_depth(20, 15), 0.8f);
    EXPECT_EQ(wave.tot_depth(20, 18), wave_land_depth);
}

TEST(column_rules, waves_feel_no_more_than_the_top_of_a_steep_coast) {
    for (const float sea : {8.0f, 50.0f, 200.0f}) {
        run_up_coast(
            sea, [](int) { return true; }, everywhere(0));
        EXPECT_NEAR(wave.wv_setup(19, 10), 0.54, 0.01) << sea;
        EXPECT_LE(wave.tot_depth(20, 10), 1.2f) << sea;
        run_up_coast(
            sea, [](int) { return false; }, everywhere(1));  // a flat before the coast
        EXPECT_LE(wave.wv_setup(20, 10), 1) << sea;
    }
}

TEST(column_rules, mounds_raise_the_water_over_their_crest_and_lee) {
    const struct {
        int type;
        float hs, level, depth, depth_behind, raised, raised_behind;
    } cases[] = {{struc_mound, 1, 1, 1, 0.5f, 1.25f, 1.25f},
                 {struc_mound, 1, -1.2f, 0.01f, 0.01f, 0.1683f, 0.1683f},
                 {struc_mound, 1, -0.2f, 0.01f, 0.01f, 0.69f, 0.38f},
                 {struc_mound_5, 1, -0.2f, 0.01f, 0.01f, 0.53f, 0.27f},
                 {struc_mound_5, 1, -1.2f, 0.01f, 3, 0.0421f, 3},
                 {struc_mound, 1, -0.88f, 0.01f, 3, 0.2295f, 3},  // no less than over the higher one above
                 {struc_mound, 0, 0, 0, 3, 0, 3}};
    for (const auto& c : cases) {
        start_column({}, [&] { wave.mound_cells = {{.cell = {6, 5}, .type = c.type, .value = -c.level}}; });
        march.mounds(6).push_back({5, 0});
        wave.wv_height_calc(5, 5) = c.hs;
        wave.tot_depth(6, 5) = c.depth;
        wave.tot_depth(7, 5) = c.depth_behind;
        raise_water_on_mounds(5);
        EXPECT_NEAR(wave.tot_depth(6, 5), c.raised, 1e-4) << c.level;
        EXPECT_NEAR(wave.tot_depth(7, 5), c.raised_behind, 1e-4) << c.level;
    }
}

TEST(march, waves_behind_a_mound_fall_steadily_as_its_crest_rises_through_the_water) {
    const auto height_behind = [](int type, int columns, float crest) {
        lay_wave_basin({.ni = 20, .nj = 9, .hs = 1});
        for (int i = 8; i < 8 + columns; ++i)
            for (int j = 1; j <= wave.nj; ++j)
                wave.mound_cells.push_back({.cell = {i, j}, .type = type, .value = crest});
        march_basin();
        return wave.wv_height_calc(15, 5);
    };
    for (int type : {struc_mound, struc_mound_5})
        for (int columns : {1, 2, 3}) {
            float lower = height_behind(type, columns, -0.65f);
            for (float crest = -0.6f; crest < 1.5f; crest += 0.05f) {
                const float higher = height_behind(type, columns, crest);
                EXPECT_LT(higher, lower + 0.02f) << type << " " << columns << " " << crest;
                EXPECT_GT(higher, lower - 0.1f) << type << " " << columns << " " << crest;
                lower = higher;
            }
        }
}

}  // namespace
}  // namespace kor
