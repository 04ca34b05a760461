// Whole marches against linear wave theory: flat beds, slopes, currents, a beach, walls, deep water.
#include <gtest/gtest.h>
#include <omp.h>

#include <cmath>

#include "support/wave_basin.h"
#include "wave/transform/breaking.h"
#include "wave/transform/column_system.h"
#include "wave/transform/march_state.h"
#include "wave/transform/transform.h"

namespace kor {
namespace {

struct linear_wave {
    double k, c, cg, sigma;

    linear_wave(double h, double period, double u = 0) {
        const double omega = 2 * M_PI / period;
        k = omega / std::sqrt(g_wave * h);
        for (int n = 0; n < 60; ++n) {
            sigma = std::sqrt(g_wave * k * std::tanh(k * h));
            c = sigma / k;
            cg = c * (0.5 + k * h / std::sinh(2 * k * h));
            k -= (sigma + k * u - omega) / (cg + u);
        }
    }
};

float height(int i, int j) { return wave.wv_height_calc(i, j); }

// A cell's results belong to its shoreward face.
double face_depth(int i) { return wave.corner_depth(i + 1, wave.nj_c / 2); }

cell_values slope(float offshore, float fall_per_cell) {
    return [=](int i, int) { return offshore - fall_per_cell * float(i - 1); };
}

TEST(march, a_flat_bed_keeps_every_bin) {
    lay_wave_basin(
        {.ni = 100, .degrees = 15, .spreading = 4, .frequencies = {0.08f, 0.12f, 0.2f}, .peak = 2});
    wave.isolv = solver_adi;
    wave.nest_cells = {{100, 5}};
    const std::string console = march_basin();
    double worst = 0;
    for (int k = 1; k <= 3; ++k)
        for (int m = 5; m <= 35; ++m)
            worst = std::max(worst,
                             std::abs(wave.spec_save(1, k, m) * 0.02 * wave.dtheta / wave.spec2d(k, m) - 1));
    EXPECT_LT(worst, 0.001);
    EXPECT_FLOAT_EQ(wave.wv_period(100, 5), 1 / 0.12f);
    EXPECT_NEAR(wave.wv_wavenum(100, 5), linear_wave(10, 1 / 0.12).k, 0.001);
    EXPECT_TRUE(console.ends_with("Column 100\nAverage wave height =     1.0000\n")) << console;
}

TEST(march, waves_shoal_and_refract_on_a_slope) {
    for (int isolv : {solver_gsr, solver_adi})
        for (float degrees : {0.0f, 30.0f, -30.0f}) {
            lay_wave_basin({.ni = 90, .nj = 21, .depth = slope(20, 0.2f), .hs = 0.3f, .degrees = degrees});
            wave.isolv = isolv;
            march_basin();
            const linear_wave offshore(face_depth(1), 10);
            const double incident = degrees * M_PI / 180;
            double worst_height = 0, worst_degrees = 0;
            for (int i = 2; i < 90; ++i) {
                const linear_wave here(face_depth(i), 10);
                const double theta = std::asin(std::sin(incident) * here.c / offshore.c);
                const double expected =
                    0.3 * std::sqrt(offshore.cg * std::cos(incident) / (here.cg * std::cos(theta)));
                worst_height = std::max(worst_height, std::abs(height(i, 11) / expected - 1));
                worst_degrees = std::max(worst_degrees, std::abs(wave.wv_dir(i, 11) - theta * 180 / M_PI));
            }
            EXPECT_LT(worst_height, 0.015) << degrees;
            EXPECT_LT(worst_degrees, 2) << degrees;
        }
}

cell_values current_rising_to(float speed) {
    return [=](int i, int) { return speed * std::clamp(float(i - 5) / 40, 0.0f, 1.0f); };
}

TEST(march, currents_conserve_wave_action) {
    for (const auto& [depth, period] : {std::pair{24.0f, 5.0f}, {3.0f, 8.0f}})
        for (float u : {1.0f, -1.0f}) {
            lay_wave_basin({.ni = 60,
                            .depth = everywhere(depth),
                            .u = current_rising_to(u),
                            .hs = 0.3f,
                            .frequencies = {1 / period}});
            march_basin();
            const linear_wave still(depth, period), moving(depth, period, u);
            const double expected = 0.3 * std::sqrt(still.cg / still.sigma * moving.sigma / (moving.cg + u));
            EXPECT_NEAR(height(55, 5) / expected, 1, 0.02) << depth << " " << u;
        }
}

TEST(march, a_blocking_current_gives_finite_heights) {
    lay_wave_basin({.ni = 60, .u = current_rising_to(-5), .spreading = 4, .frequencies = {0.15f, 0.25f}});
    march_basin();
    for (float hs : wave.wv_height_calc) ASSERT_TRUE(hs >= 0 && hs < 15) << hs;
}

TEST(march, a_beach_follows_the_energy_balance_of_its_breaking_formula) {
    for (int formula : {2, 4}) {
        lay_wave_basin({.ni = 170, .cell = 2.5f, .depth = slope(8, 0.05f), .hs = 1.5f});
        wave.iwvbk_run = formula;
        wave.irs = 2;
        march_basin();

        // d(E Cg)/dx = -rate E under the cap, and the set-up that balances dSxx/dx, in steps of 0.125 m
        double hs = 1.5, setup = 0, model_setup = 0, worst = 0;
        const auto sxx = [](double height, const linear_wave& w) {
            return g_wave * height * height / 16 * (2 * w.cg / w.c - 0.5);
        };
        int i = 2;
        for (; face_depth(i) >= 1; ++i) {
            for (int n = 0; n < 20; ++n) {
                const double h = face_depth(i - 1) - 0.0025 * n, before = hs;
                const linear_wave from(h, 10), to(h - 0.0025, 10);
                const float hmax = wave_hmax(float(h), float(from.k)), hrms = float(hs / M_SQRT2);
                const float rate =
                    (formula == 2 ? brk_frac_bj(hmax, hrms, 0.1f) : brk_frac_jb(float(h), hmax, hrms, 0.1f))
                        .rate;
                hs = std::min(hs * std::sqrt((from.cg - rate * 0.125) / to.cg), M_SQRT2 * hmax);
                setup -= (sxx(hs, to) - sxx(before, from)) / (g_wave * h);
            }
            model_setup -= (wave.rs_xx(i, 5) - wave.rs_xx(i - 1, 5)) / (g_wave * wave.tot_depth(i, 5));
            worst = std::max(worst, std::abs(height(i, 5) / hs - 1));
            EXPECT_LE(height(i, 5), 1.01 * M_SQRT2 * wave_hmax(wave.tot_depth(i, 5), wave.wv_wavenum(i, 5)));
        }
        EXPECT_LT(worst, 0.05) << formula;
        EXPECT_NEAR(model_setup / setup, 1, 0.1) << formula;
        EXPECT_EQ(wave.brk_flag(5, 5), 0);
        EXPECT_EQ(wave.brk_flag(i, 5), 1);
        EXPECT_LT(wave.brk_diss(i, 5), 0);
        EXPECT_EQ(height(165, 5), 0);
    }
}

TEST(march, stresses_and_energy_flux_are_those_of_linear_theory) {
    lay_wave_basin({.depth = everywhere(5), .degrees = 30});
    wave.irs = 1;
    wave.ibk = 2;
    march_basin();
    const linear_wave w(5, 10);
    const double energy = g_wave * squared(height(10, 5)) / 16, n = w.cg / w.c;
    for (int j : {1, 5}) {
        EXPECT_NEAR(wave.rs_xx(10, j), energy * (1.75 * n - 0.5), 0.003);
        EXPECT_NEAR(wave.rs_yy(10, j), energy * (1.25 * n - 0.5), 0.003);
        EXPECT_NEAR(wave.rs_xy(10, j), energy * n * std::sqrt(0.75) / 2, 0.003);
    }
    EXPECT_NEAR(march.flux_x(10, 5), energy * w.cg * std::sqrt(0.75), 0.03);
    EXPECT_NEAR(march.flux_y(10, 5), energy * w.cg / 2, 0.03);
}

TEST(march, a_side_wall_feeds_the_mirrored_bin) {
    for (int side : {-1, 1})
        for (float ark : {0.0f, 0.5f, 1.0f}) {
            const int wall = side < 0 ? 1 : 30, beside = wall - 3 * side, incident = 18 + 6 * side;
            lay_wave_basin({.ni = 80,
                            .nj = 30,
                            .depth = [=](int, int j) { return j == wall ? -1.0f : 20.0f; },
                            .degrees = 30.0f * float(side),
                            .frequencies = {0.25f}});
            wave.fwd_refl_on = true;
            wave.ark = ark;
            wave.nest_cells = {{75, beside}};
            march_basin();
            const float ratio = wave.spec_save(1, 1, 36 - incident) / wave.spec_save(1, 1, incident);
            EXPECT_NEAR(ratio, ark * ark, 0.005) << side;
        }
}

// Refraction turns the waves to the side until they hardly advance.
TEST(march, a_bed_that_slopes_to_the_side_does_not_swell_the_waves) {
    for (const int rows : {2, 24}) {
        lay_wave_basin({.ni = 300,
                        .nj = rows,
                        .depth = [&](int, int j) { return 2 + 10 * float(j) / float(rows); },
                        .frequencies = {0.08f}});
        march_basin();
        EXPECT_LT(std::ranges::max(wave.wv_height_calc), 2.5f) << rows;
    }
}

// Where a current stops the shortest waves, their equations are all but singular.
TEST(march, short_waves_that_a_current_stops_do_not_take_the_swell_with_them) {
    wave_basin basin{.ni = 20,
                     .nj = 8,
                     .cell = 5,
                     .depth = everywhere(20),
                     .hs = 2,
                     .spreading = 10,
                     .frequencies = {},
                     .peak = 2};
    basin.u = [](int i, int j) {
        return -1.6f - 0.8f * std::sin(0.5f * float(j - 1)) * std::cos(float(i - 1));
    };
    for (int k = 0; k < 15; ++k) basin.frequencies.push_back(0.1f + 0.05f * float(k));
    lay_wave_basin(basin);
    set_basin_wind(8, 80);
    march_basin();
    for (int i = 1; i <= 20; ++i) EXPECT_GT(height(i, 5), 1) << i;
}

TEST(march, a_wall_ahead_sends_waves_back_and_leaves_the_forward_results) {
    const wave_basin basin{.ni = 41,
                           .depth = [](int i, int) { return i > 35 ? -1.0f : 10.0f; },
                           .v = everywhere(0.2f),
                           .degrees = 10};
    lay_wave_basin(basin);
    wave.irs = 1;
    wave.bwd_refl_on = true;
    wave.arkr = 0;
    march_basin();
    const wave_model_state before = wave;
    lay_wave_basin(basin);
    wave.irs = 1;
    wave.bwd_refl_on = true;
    wave.arkr = 0.5f;
    EXPECT_NE(march_basin().find(
                  "Calculation ***\n\nCalc. Backward Reflection at 1\nCalc. Backward Reflection at 26\n"),
              std::string::npos);

    for (int i : {2, 20, 34}) EXPECT_NEAR(wave.wv_height2(i, 5) / height(35, 5), 0.5, 0.015) << i;
    EXPECT_NEAR(wave.wv_dir2(20, 5), 180 - wave.wv_dir(35, 5), 1);
    EXPECT_FLOAT_EQ(wave.wv_period2(20, 5), 10);
    EXPECT_EQ(wave.wv_height2(38, 5), 0);
    const float share = squared(wave.wv_height2(20, 5) / height(20, 5));
    EXPECT_NEAR(wave.rs_xx(20, 5) / before.rs_xx(20, 5), 1 + share, 0.02);
    EXPECT_LT(wave.rs_xy(20, 5), before.rs_xy(20, 5));
    EXPECT_TRUE(std::ranges::equal(wave.wv_height_calc, before.wv_height_calc));
    EXPECT_TRUE(std::ranges::equal(wave.brk_flag, before.brk_flag));
    EXPECT_TRUE(std::ranges::equal(wave.wet_mask, before.wet_mask));
}

TEST(march, reflected_waves_do_not_pile_up_before_an_island) {
    lay_wave_basin({.ni = 40, .nj = 15, .depth = [](int i, int j) {
                        return i > 35 || (i >= 10 && i <= 13 && j >= 6 && j <= 10) ? -1.0f : 6.0f;
                    }});
    wave.bwd_refl_on = true;
    wave.arkr = 0.5f;
    march_basin();
    for (int j = 1; j <= 15; ++j) EXPECT_NEAR(wave.wv_height2(14, j), wave.wv_height2(15, j), 0.03) << j;
}

TEST(march, reflected_waves_join_their_own_one_of_two_passes) {
    for (const int pass : {first_pass, second_pass}) {
        lay_wave_basin({.ni = 41, .depth = [](int i, int) { return i > 35 ? -1.0f : 10.0f; }});
        wave.wave_pass = pass;
        wave.bwd_refl_on = true;
        wave.arkr = 0.5f;
        wave.wv_height2.fill(0.7f);  // the first pass clears it, the second has it from the first
        march_basin();
        EXPECT_NEAR(wave.wv_height2(20, 5), pass == first_pass ? 1.5f : 0.7f, 0.01) << pass;
        EXPECT_NEAR(wave.wv_height_calc(20, 5), pass == first_pass ? 1 : 1.5f, 0.01) << pass;
    }
}

// Neither the depth nor the current of land counts: waves would turn into a wall, or shoal before it.
TEST(march, waves_keep_their_height_beside_and_before_walls) {
    const auto is_wall = [](int i, int j) { return i > 45 || (i > 5 && j < 4) || (i > 20 && j > 9); };
    for (const float hs : {0.1f, 0.6f})
        for (const float current : {0.0f, 1.0f}) {
            lay_wave_basin({.ni = 50,
                            .nj = 12,
                            .depth = [&](int i, int j) { return is_wall(i, j) ? -2.0f : 8.0f; },
                            .u = [&](int i, int j) { return is_wall(i, j) ? 0.0f : current; },
                            .hs = hs});
            march_basin();
            for (int i = 1; i <= 45; ++i)
                for (int j = 4; j <= 9; ++j)
                    ASSERT_NEAR(height(i, j) / hs, 1, 1e-3) << hs << " " << current << " " << i << " " << j;
        }
}

TEST(march, waves_break_alike_beside_land_and_beside_walls_that_reflect_nothing) {
    const auto heights = [](bool walls) {
        lay_wave_basin(
            {.ni = 40,
             .depth = [](int i, int j) { return i > 35 || (i > 9 && j < 4) ? -2 : 8 - 0.2f * float(i); },
             .hs = 5});
        wave.fwd_refl_on = wave.bwd_refl_on = walls;
        wave.ark = wave.arkr = 0;
        march_basin();
        return wave.wv_height_calc;
    };
    EXPECT_TRUE(std::ranges::equal(heights(false), heights(true)));
}

TEST(march, reflected_waves_meet_the_friction_of_the_cells_that_they_cross) {
    lay_wave_basin({.ni = 40, .depth = [](int i, int) { return i == 40 ? -1.0f : 5.0f; }});
    wave.bwd_refl_on = true;
    for (int i = 5; i <= 10; ++i)
        for (int j = 1; j <= 9; ++j) wave.bfric(i, j) = 0.5f;
    march_basin();
    EXPECT_GT(wave.wv_height2(11, 5) / wave.wv_height2(36, 5), 0.97);
    EXPECT_LT(wave.wv_height2(4, 5) / wave.wv_height2(11, 5), 0.85);
}

TEST(march, deep_water_is_crossed_in_long_steps) {
    lay_wave_basin({.ni = 30, .cell = 30, .depth = slope(60, 1), .frequencies = {0.05f}});
    march_basin();
    // Eight widths make 240 m: columns 9, 17 and 25 are solved, and the energy in between is interpolated.
    const auto energy = [](int i) { return squared(height(i, 5)); };
    for (int i = 2; i <= 24; ++i) {
        const float bend = energy(i - 1) - 2 * energy(i) + energy(i + 1);
        if (i == 9 || i == 17)
            EXPECT_GT(std::abs(bend), 1e-5) << i;
        else
            EXPECT_NEAR(bend, 0, 2e-6) << i;
    }
    EXPECT_NEAR(height(25, 5),
                std::sqrt(linear_wave(face_depth(1), 20).cg / linear_wave(face_depth(25), 20).cg), 0.002);
}

TEST(march, long_steps_give_what_single_columns_give) {
    const auto reef_in = [](int column) -> cell_values {
        return [=](int i, int) { return i == column ? 1.0f : 26.0f; };
    };
    const struct {
        const char* name;
        cell_values depth, u = everywhere(0);
        float degrees = 0, friction = 0, wind = 0;
        int rows = 3;
    } cases[] = {
        {.name = "refraction", .depth = slope(60, 0.7f), .degrees = 45},
        {.name = "current", .depth = everywhere(40), .u = current_rising_to(-1.5f)},
        {.name = "friction", .depth = everywhere(26), .friction = 0.08f},
        {.name = "reef just after a solved column", .depth = reef_in(10)},
        {.name = "reef within the two columns of a fresh wind", .depth = reef_in(31), .wind = 12},
        {.name = "reef on a grid of side rows alone", .depth = reef_in(12), .rows = 2},
    };
    for (const auto& c : cases) {
        const auto at_the_end = [&](bool every_column) {
            lay_wave_basin({.ni = 48,
                            .nj = c.rows,
                            .cell = 30,
                            .depth = c.depth,
                            .u = c.u,
                            .hs = 3,
                            .degrees = c.degrees,
                            .frequencies = {0.08f}});
            wave.bfric.fill(c.friction);
            if (c.wind > 0) set_basin_wind(c.wind, 0);
            if (every_column) wave.struc_col_min = 1;
            march_basin();
            return std::pair{height(48, 2), wave.wv_dir(48, 2)};
        };
        const auto long_steps = at_the_end(false), single_columns = at_the_end(true);
        EXPECT_NEAR(long_steps.first / single_columns.first, 1, 0.01) << c.name;
        EXPECT_NEAR(long_steps.second, single_columns.second, 1) << c.name;
    }

    // Steps of two columns would end on one of these reefs and pass over the other.
    const auto behind_reef = [&](int column) {
        lay_wave_basin(
            {.ni = 48, .nj = 3, .cell = 30, .depth = reef_in(column), .hs = 3, .frequencies = {0.08f}});
        set_basin_wind(12, 0);
        march_basin();
        return height(48, 2);
    };
    EXPECT_NEAR(behind_reef(31), behind_reef(32), 0.01);
}

TEST(march, long_steps_see_an_ebb) {
    const auto ebb = [](float speed, int first, int last, int rise) -> cell_values {
        return [=](int i, int) {
            return i > last ? 0.0f : -speed * std::clamp(float(i - first + 1) / float(rise), 0.0f, 1.0f);
        };
    };
    const struct {
        const char* name;
        cell_values u;
    } cases[] = {{"100 m wide", ebb(0.8f, 33, 34, 1)},
                 {"as wide, elsewhere", ebb(0.8f, 35, 36, 1)},
                 {"that blocks the waves", ebb(3, 12, 60, 20)}};
    for (const auto& c : cases) {
        const auto heights = [&](bool every_column) {
            lay_wave_basin({.ni = 60,
                            .nj = 3,
                            .cell = 50,
                            .depth = everywhere(30),
                            .u = c.u,
                            .hs = 1.5f,
                            .frequencies = {0.25f}});
            if (every_column) wave.struc_col_min = 1;
            march_basin();
            return wave.wv_height_calc;
        };
        const array2<float> long_steps = heights(false), single_columns = heights(true);
        for (int i = 1; i <= 60; ++i)
            EXPECT_NEAR(long_steps(i, 2), single_columns(i, 2), 0.03) << c.name << " " << i;
    }
}

TEST(march, the_sharp_edge_of_an_ebb_raises_waves_as_action_is_conserved) {
    const float blocking = g_wave * 8 / (8 * wave_pi);
    for (float share : {0.4f, 0.8f}) {
        const float speed = share * blocking;
        lay_wave_basin({.depth = everywhere(10),
                        .u = [=](int i, int) { return i < 10 ? 0 : -speed; },
                        .hs = 0.5f,
                        .frequencies = {0.125f}});
        march_basin();
        const linear_wave still(10, 8), moving(10, 8, -speed);
        const double expected = 0.5 * std::sqrt(still.cg / still.sigma * moving.sigma / (moving.cg - speed));
        EXPECT_NEAR(height(15, 5) / expected, 1, 0.02) << share;
    }
}

// Land in a side row does not end the long steps, so the march back follows straight on one.
TEST(march, reflected_waves_take_single_steps_after_long_ones) {
    const auto reflected_share = [](bool every_column) {
        lay_wave_basin({.ni = 33,
                        .nj = 5,
                        .cell = 30,
                        .depth = [](int i, int j) { return i > 30 && j == 1 ? -1.0f : 60.0f - float(i); },
                        .frequencies = {0.05f}});
        wave.bwd_refl_on = true;
        if (every_column) wave.struc_col_min = 1;
        march_basin();
        return wave.wv_height2(10, 1) / wave.wv_height2(25, 1);
    };
    // The waves that reach the land differ a little; a long step back would leave 0.56 for 0.74.
    EXPECT_NEAR(reflected_share(false), reflected_share(true), 0.03);
}

TEST(march, under_wind_only_the_depth_breaks_a_young_sea) {
    const struct {
        float depth, hs, period, wind;
        bool breaks;
    } cases[] = {{22, 5, 5, 0, true}, {22, 5, 5, 10, false}, {3, 1, 2, 10, false}, {3, 1.5f, 2, 10, true}};
    for (const auto& c : cases) {
        lay_wave_basin(
            {.ni = 2, .nj = 3, .depth = everywhere(c.depth), .hs = c.hs, .frequencies = {1 / c.period}});
        wave.dfreq_calc(1) = 0.2f;  // a wide bin has little whitecapping
        if (c.wind > 0) set_basin_wind(c.wind, 0);
        march_basin();
        EXPECT_EQ(wave.brk_diss(2, 2) != 0, c.breaks) << c.depth << " " << c.hs << " " << c.wind;
    }
}

double breaking_onset(int formula, float depth, float period) {
    const float hmax = wave_hmax(depth, float(linear_wave(depth, period).k)), high = 2 * hmax;
    const wave_breaking breaking =
        formula == battjes_janssen ? brk_frac_bj(hmax, high, 1) : brk_frac_jb(depth, hmax, high, 1);
    return M_SQRT2 * breaking.onset;
}

TEST(march, a_long_cell_breaks_waves_down_to_their_onset) {
    for (int formula : {battjes_janssen, janssen_battjes})
        for (const auto& [wind, current] : {std::pair{0.0f, 0.0f}, {5.0f, 0.0f}, {0.0f, 0.05f}}) {
            lay_wave_basin({.ni = 2,
                            .nj = 3,
                            .cell = 500,
                            .depth = everywhere(5),
                            .u = everywhere(current),
                            .hs = 2.8f,
                            .frequencies = {0.125f}});
            wave.iwvbk_run = formula;
            wave.dfreq_calc(1) = 0.2f;  // a wide bin has little whitecapping
            if (wind > 0) set_basin_wind(wind, 0);
            march_basin();
            EXPECT_NEAR(height(2, 2) / breaking_onset(formula, 5, 8), 1, 0.02) << wind << " " << current;
        }
}

TEST(march, waves_that_cross_onto_a_bank_from_the_row_beside_break_there) {
    lay_wave_basin({.ni = 30,
                    .nj = 24,
                    .cell = 50,
                    .depth = [](int, int j) { return j > 12 ? 3.0f : 20.0f; },
                    .hs = 3,
                    .degrees = 70});
    march_basin();
    EXPECT_NEAR(height(25, 10), 3, 0.15);
    EXPECT_NEAR(height(25, 18) / breaking_onset(battjes_janssen, 3, 10), 1, 0.05);
}

// The sea comes into a lee from the side, whatever the limits on its growth under wind.
TEST(march, a_light_wind_leaves_a_swell_as_it_is_around_land_and_reefs) {
    const auto aslant = [](float depth) -> cell_values {
        return [=](int i, int j) { return std::abs(i - j) < 2 && i > 8 && i < 30 ? depth : 12.0f; };
    };
    const struct {
        const char* name;
        cell_values depth;
        float degrees;
    } cases[] = {
        {"wall", aslant(-1), 45},
        {"wall, waves from the side", aslant(-1), 65},
        {"reef", aslant(1.5f), 50},
        {"tidal flat at the side",
         [](int i, int j) { return i > 8 && i < 30 && j > 1 && j < 12 ? 0.05f : 12; }, 30},
        {"island", [](int i, int j) { return std::hypot(i - 12, j - 12) < 5 ? -1.0f : 12.0f; }, -60},
    };
    for (const auto& c : cases) {
        const auto heights = [&](float wind) {
            lay_wave_basin({.ni = 40,
                            .nj = 32,
                            .cell = 25,
                            .depth = c.depth,
                            .hs = 2,
                            .degrees = c.degrees,
                            .spreading = 10,
                            .frequencies = {0.08f}});
            if (wind > 0) set_basin_wind(wind, c.degrees);
            march_basin();
            return wave.wv_height_calc;
        };
        const array2<float> calm = heights(0), light_wind = heights(1);
        for (int i = 1; i <= 40; ++i)
            for (int j = 1; j <= 32; ++j)
                ASSERT_NEAR(light_wind(i, j), calm(i, j), 0.15) << c.name << " " << i << " " << j;
    }
}

TEST(march, waves_break_on_a_reef_beside_their_path_just_behind_an_island_too) {
    lay_wave_basin({.ni = 40,
                    .nj = 30,
                    .cell = 50,
                    .depth =
                        [](int i, int j) {
                            if (i >= 8 && i <= 12 && j > 10) return -1.0f;
                            return j <= 10 ? 10.0f : j <= 20 ? 0.5f : 3.0f;
                        },
                    .hs = 2.5f,
                    .degrees = 20,
                    .spreading = 10});
    march_basin();
    const float in_lagoon = height(38, 22);
    EXPECT_NEAR(in_lagoon, 0.1, 0.05);
    for (int i = 13; i < 38; ++i) EXPECT_LT(height(i, 22), in_lagoon + 0.05f) << i;
    EXPECT_GT(height(13, 22), 0.2f * in_lagoon);  // but what is left comes round
}

TEST(march, nothing_breaks_in_the_calm_behind_land) {
    lay_wave_basin({.ni = 15,
                    .nj = 20,
                    .depth = [](int i, int j) { return i > 5 && i < 10 && j > 8 ? -1.0f : 1.5f; },
                    .hs = 1.5f});
    march_basin();
    EXPECT_LT(height(10, 16), 0.02f);
    EXPECT_LT(wave.brk_diss(4, 16), -1e-3f);  // m3/s3
    EXPECT_NEAR(wave.brk_diss(10, 16), 0, 1e-6);
}

TEST(march, offshore_rows_beyond_an_island_have_waves_and_land_ends_the_march) {
    lay_wave_basin({.ni = 30, .nj = 12, .depth = [](int i, int j) {
                        return (i <= 2 && j == 6) || i == 20 ? -1.0f : 10.0f;
                    }});
    const std::string console = march_basin();
    EXPECT_NEAR(height(1, 3), 1, 1e-5);
    EXPECT_NEAR(height(1, 10), 1, 1e-5);
    EXPECT_TRUE(console.ends_with("Column 20\nAverage wave height =     0.0000\n"));
    EXPECT_EQ(height(25, 3), 0);
}

TEST(march, a_wind_over_some_rows_acts_alike_from_either_side) {
    const auto heights = [](bool over_first_rows) {
        lay_wave_basin({.ni = 60,
                        .nj = 20,
                        .cell = 30,
                        .depth = everywhere(30),
                        .hs = 0.2f,
                        .spreading = 4,
                        .frequencies = {0.15f, 0.25f, 0.35f}});
        set_basin_wind(20, 0);
        wave.wind_found = true;
        for (int i = 1; i <= 60; ++i)
            for (int j = 1; j <= 12; ++j) wave.wind_u(i, over_first_rows ? j : 21 - j) = 20;
        march_basin();
        return wave.wv_height_calc;
    };
    const array2<float> first = heights(true), last = heights(false);
    EXPECT_GT(first(60, 6), 0.25f);
    for (int i = 1; i <= 60; ++i)
        for (int j = 1; j <= 20; ++j) ASSERT_NEAR(first(i, j), last(i, 21 - j), 0.001) << i << " " << j;
}

TEST(march, a_wind_sea_beside_an_island_is_alike_in_the_mirror) {
    constexpr int columns = 30, rows = 21;
    const auto depth = [](int i, int j) {  // of a bank with an island
        const bool island = std::abs(i - 14) <= 2 && std::abs(j - 8) <= 2;
        return island ? -1.0f : 12 - 0.6f * float(std::clamp(j - 4, 0, 14));
    };
    array2<float> heights[2] = {{columns, rows}, {columns, rows}};
    for (const int mirrored : {0, 1}) {
        const auto row = [=](int j) { return mirrored ? rows + 1 - j : j; };
        lay_wave_basin({.ni = columns,
                        .nj = rows,
                        .cell = 250,
                        .depth = [=](int i, int j) { return depth(i, row(j)); },
                        .hs = 0.1f,
                        .spreading = 4,
                        .frequencies = {0.15f, 0.25f, 0.35f, 0.45f}});
        set_basin_wind(20, mirrored ? -30 : 30);
        march_basin();
        for (int j = 1; j <= rows; ++j)
            for (int i = 1; i <= columns; ++i) heights[mirrored](i, row(j)) = height(i, j);
    }
    for (int j = 2; j < rows; ++j)
        for (int i = 1; i <= columns; ++i)
            EXPECT_NEAR(heights[0](i, j), heights[1](i, j), 0.002) << i << " " << j;
}

TEST(march, a_wind_sea_over_flats_changes_smoothly_along_the_march) {
    for (const float wind : {10, 22}) {
        lay_wave_basin({.ni = 80,
                        .nj = 28,
                        .cell = 100,
                        .depth = [](int, int j) { return 0.4f + 0.05f * float(j); },
                        .hs = 0.5f,
                        .frequencies = {0.2f, 0.3f, 0.4f, 0.5f, 0.6f, 0.7f, 0.8f}});
        set_basin_wind(wind, 30);
        march_basin();
        for (int j = 2; j < 28; ++j)
            for (int i = 60; i < 80; ++i)
                ASSERT_NEAR(height(i + 1, j) / height(i, j), 1, 0.03) << wind << " " << i << " " << j;
    }
}

TEST(march, a_wind_raises_waves_behind_a_dike_across_the_grid) {
    lay_wave_basin({.ni = 40,
                    .nj = 5,
                    .cell = 200,
                    .depth = [](int i, int) { return i == 25 ? -1.0f : 5.0f; },
                    .frequencies = {0.2f, 0.3f, 0.4f}});
    set_basin_wind(15, 0);
    march_basin();
    EXPECT_GT(height(40, 3), 0.05f);
}

TEST(march, a_solver_that_reaches_its_limit_says_so) {
    // Between two close walls the waves are reflected thousands of times within the column, once in a sweep.
    lay_wave_basin({.ni = 3,
                    .nj = 6,
                    .depth = [](int, int j) { return j == 1 || j == 6 ? -1.0f : 10.0f; },
                    .hs = 0.1f,
                    .degrees = -85});
    wave.dy_c.fill(wave.dx = 0.01f);
    wave.fwd_refl_on = true;
    wave.ark = 1;
    start_basin_march();
    const std::string console = console_of([] { wave_transform(1); });
    EXPECT_NE(console.find(" GSR TYPE 2: 2 10000 "), std::string::npos) << console;
    EXPECT_NEAR(height(2, 4), 0.1, 1e-4);  // the upstream spectrum stays
}

TEST(march, tiny_grids_stay_within_their_fields) {
    for (int ni : {1, 2, 3})
        for (int nj : {1, 2, 3}) {
            lay_wave_basin({.ni = ni, .nj = nj, .depth = slope(1, 0.6f)});
            set_basin_wind(12, 0);
            wave.irs = wave.ibk = 2;
            wave.bwd_refl_on = wave.fwd_refl_on = true;
            wave.runup_cells = {{.cell = {ni, nj}, .type = struc_runup}};
            wave.mound_cells = {{.cell = {ni, 1}, .type = struc_mound}};
            wave.barrier_cells = {{.cell = {1, 1}, .type = struc_porous}};
            march_basin();
            for (const auto* field : {&wave.wv_height_calc, &wave.wv_setup, &wave.rs_xx, &wave.tot_depth})
                for (float value : *field) ASSERT_TRUE(std::isfinite(value)) << ni << " " << nj;
        }
}

TEST(march, results_are_the_same_with_any_number_of_threads) {
    const auto results = [](int nonln, int threads) {
        lay_wave_basin({.ni = 12,
                        .nj = 80,
                        .depth =
                            [](int i, int j) {
                                return i == 12 || (i == 5 && j > 70) ? -1
                                                                     : 14 - float(i) + std::sin(float(j) / 5);
                            },
                        .v = [](int i, int) { return 0.05f * float(i); },
                        .hs = 2,
                        .spreading = 4,
                        .frequencies = {0.1f, 0.15f, 0.2f, 0.25f},
                        .peak = 2});
        set_basin_wind(15, 20);
        wave.nonln = nonln;
        omp_set_num_threads(threads);
        wave.akap = 2;
        wave.irs = 2;
        wave.bwd_refl_on = wave.fwd_refl_on = true;
        march_basin();
        std::vector<float> all;
        for (const auto* field :
             {&wave.wv_height_calc, &wave.wv_dir, &wave.wv_height2, &wave.rs_xy, &wave.wv_setup})
            all.insert(all.end(), field->begin(), field->end());
        return all;
    };
    const int threads_before = omp_get_max_threads();
    for (int nonln : {0, 1}) {
        const std::vector<float> alone = results(nonln, 1);
        for (int threads : {2, 3}) EXPECT_TRUE(results(nonln, threads) == alone) << nonln << " " << threads;
    }
    omp_set_num_threads(threads_before);
}

}  // namespace
}  // namespace kor
