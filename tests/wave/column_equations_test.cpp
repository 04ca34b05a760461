// The segments of a column and the coefficients of its equations.
#include <gtest/gtest.h>

#include <cmath>

#include "support/wave_basin.h"
#include "wave/transform/assembly.h"
#include "wave/transform/kinematics.h"
#include "wave/transform/march_state.h"
#include "wave/transform/stages.h"

namespace kor {
namespace {

column_geometry column_at(int i) {
    column_geometry column;
    column.alloc(wave.nj_c);
    column.gather(i);
    return column;
}

TEST(column_equations, cell_codes_divide_a_column_into_segments) {
    const struct {
        std::vector<int> codes, settled;
        std::vector<std::pair<int, int>> segments;
    } cases[] = {
        {{1, 1, 8, 1, 1, 1, 1}, {2, 1, 1, 1, 1, 1, 2}, {{1, 7}}},
        {{2, 1, 5, 0, 4, 1, 2}, {2, 1, 5, 0, 4, 1, 2}, {{1, 3}, {5, 7}}},  // an island
        {{0, 0, 1, 1, 1, 0, 0}, {0, 0, 4, 1, 5, 0, 0}, {{3, 5}}},          // land on both sides
        {{2, 5, 0, 5, 0, 4, 2}, {2, 5, 0, 5, 0, 4, 2}, {{1, 2}, {4, 6}}},  // a channel of one cell
        {{0, -1, 2, 1, 1, 1, 9}, {0, -1, 2, 1, 1, 1, 2}, {{3, 7}}},        // a blocked cell stays one
        {{0, 0, 0, 0, 0, 0, 0}, {0, 0, 0, 0, 0, 0, 0}, {}},
    };
    for (const auto& c : cases) {
        lay_wave_basin({.nj = 7});
        start_basin_march();
        for (int j = 1; j <= 7; ++j) wave.wet_mask(3, j) = c.codes[j - 1];
        std::vector<std::pair<int, int>> segments;
        for (const column_segment& segment : column_at(3).segments)
            segments.push_back({segment.js, segment.je});
        EXPECT_EQ(segments, c.segments);
        for (int j = 1; j <= 7; ++j) EXPECT_EQ(wave.wet_mask(3, j), c.settled[j - 1]) << j;
    }
}

TEST(column_equations, a_plane_bed_gives_its_slope_along_the_waves) {
    lay_wave_basin(
        {.depth = [](int i, int j) { return 10 - 0.2f * float(i) - 0.1f * float(j); }, .degrees = 30});
    start_basin_march();
    wave.wv_period.fill(8);
    const mean_wave mean = wave_kin_row(column_at(5), 4);
    EXPECT_NEAR(mean.h, 8.6, 1e-5);
    EXPECT_NEAR(mean.slope, 0.02 * std::cos(M_PI / 6) + 0.01 * std::sin(M_PI / 6), 1e-6);
    EXPECT_NEAR(mean.length / mean.c, 8, 0.05);
    EXPECT_TRUE(std::isfinite(wave_kin_row(column_at(wave.ni_c), wave.nj_c).slope));
}

// The equations of column 3 for the second frequency, with an upstream action that differs from bin to bin.
struct assembled_column {
    bin_table act;
    column_system system;

    explicit assembled_column(const column_geometry& column, float action = 1e-4f) {
        const column_segment& segment = column.segments.at(0);
        act.alloc(march.bins, 0, segment.rows() - 1);
        system.alloc(system.rows = segment.rows(), march.bins);
        for (int r = 0; r < system.rows; ++r)
            for (int m = 0; m < march.bins; ++m) act[r][m] = action * squared(float(wave.dir_first + m - 17));
        wave_dissipation(column, segment, frequency_terms(3, 2, 1), segment.js, segment.je, act, system);
    }
};

const std::vector<float> three_frequencies{0.1f, 0.15f, 0.2f};

TEST(column_equations, every_term_has_its_hand_value) {
    const auto plane = [](float centre, float along, float across) -> cell_values {
        return [=](int i, int j) { return centre + along * float(i - 3) + across * float(j - 3); };
    };
    const cell_values flat = everywhere(4), none = everywhere(0);
    const struct {
        const char* name;
        cell_values depth, u, v;
        std::function<void()> options;
        std::array<double, 6> expected;  // of row 3 and the bin at 20 degrees
        float action = 1e-4f;
    } cases[] = {
        {"transport", flat, none, none, [] {}, {0.6693643, -0.1786173, 0, -0, 0, 0.001226867}},
        {"refraction and diffraction",
         plane(4, -0.2f, 0.3f),
         none,
         none,
         [] { wave.akap = 4; },
         {0.9152255, -0.176462, -3.44482e-05, -0.0109023, -0.2417559, 0.001236115}},
        {"weakened refraction",
         plane(4, -0.2f, 0),
         none,
         none,
         [] { wave.igrav = 2; },
         {0.6903451, -0.1785945, 0, 0, -0.03172826, 0.001236374}},
        {"shear",
         flat,
         plane(0, 0.004f, -0.008f),
         plane(0, 0.006f, -0.002f),
         [] {},
         {0.6807268, -0.1787173, 0, -0.0109319, 0, 0.001226367}},
        {"friction",
         flat,
         none,
         none,
         [] { wave.bfric.fill(0.2f), wave.wv_height_calc.fill(1.2f); },
         {0.6951554, -0.1786173, 0, -0, 0, 0.001226867}},
        {"mud",
         flat,
         none,
         none,
         [] { wave.mud_visc.fill(0.1f); },
         {0.6719198, -0.1786173, 0, -0, 0, 0.001226867}},
        {"mud layer",
         flat,
         none,
         none,
         [] { wave.mud_visc.fill(0.1f), wave.imud = -1; },
         {0.6745653, -0.1786173, 0, -0, 0, 0.001226867}},
        {"wind",
         flat,
         none,
         none,
         [] { set_basin_wind(15, 40); },
         {0.669755, -0.1786173, 0, -0, 0, 0.001226867}},
        {"transfer",
         everywhere(15),
         none,
         none,
         [] { set_basin_wind(15, 40), wave.nonln = 1; },
         {0.7805532, -0.2083422, 0, -0, 0, 0.001431038}},
        {"transfer in bins",
         everywhere(15),
         none,
         none,
         [] { wave.nonln = 1; },
         {0.7672947, -0.2083422, 0, -0, 0, 7.155192},
         0.5f},
    };
    for (const auto& c : cases) {
        lay_wave_basin({.ni = 5,
                        .nj = 5,
                        .depth = c.depth,
                        .u = c.u,
                        .v = c.v,
                        .frequencies = three_frequencies,
                        .peak = 2});
        wave.wv_height_calc.fill(1);
        wave.wv_period.fill(5);
        c.options();
        start_basin_march();
        wave.col_varies2.fill(0);  // which holds the diffraction factor at 1
        for (int k = 1; k <= 3; ++k) std::fill_n(march.spec(3, k), march.bins, 0.3f * float(k));
        const assembled_column assembled(column_at(3), c.action);
        const column_system& s = assembled.system;
        int slot = 0;
        for (const bin_table* table : {&s.diagonal, &s.below, &s.above, &s.lower, &s.upper, &s.rhs}) {
            const double expected = c.expected[slot++];
            EXPECT_NEAR((*table)[2][21], expected, 2e-5 * std::abs(expected) + 2e-8)
                << c.name << ", " << slot;
        }
    }
}

TEST(column_equations, wind_raises_empty_bins_to_the_floor_of_its_sea) {
    lay_wave_basin({.ni = 5, .nj = 5, .depth = everywhere(4), .frequencies = three_frequencies});
    set_basin_wind(15, 40);
    wave.wind_found = true;  // each row has its own wind, and row 2 none
    for (int j : {1, 3, 4, 5}) {
        wave.wind_u(3, j) = 15 * std::cos(wave.wind_dir);
        wave.wind_v(3, j) = 15 * std::sin(wave.wind_dir);
    }
    start_basin_march();
    const assembled_column assembled(column_at(3), 0);
    EXPECT_NEAR(assembled.act[2][17], 5.2313e-07, 1e-11);
    EXPECT_EQ(assembled.act[1][17], 0);
}

TEST(column_equations, a_wall_couples_a_bin_to_its_mirror_image) {
    const struct {
        int first, last;
        float degrees;
        int bin, image;  // 0: none
    } cases[] = {{1, 35, 0, 24, 12}, {1, 35, 0, 12, 0},   {1, 35, 30, 28, 20}, {1, 35, -30, 30, 0},
                 {1, 35, 30, 22, 0}, {15, 21, 0, 20, 16}, {17, 23, 0, 22, 0}};
    for (const auto& c : cases) {
        lay_wave_basin(
            {.depth = [](int, int j) { return j == 1 ? -1.0f : 5.0f; }, .frequencies = three_frequencies});
        wave.dir_first = c.first;
        wave.nd_calc = c.last;
        start_basin_march();
        column_geometry column = column_at(3);
        column.rows(2).refl_coef = 0.5f;
        column.rows(2).refl_angle = c.degrees;
        const assembled_column assembled(column);
        const int m = c.bin - c.first;
        EXPECT_EQ(assembled.system.first_mirror[m],
                  c.image > 0 ? c.image - c.first : column_system::no_mirror)
            << c.bin;
        const float cg = wave_dispersion_current(0, (5 + wave_land_depth) / 2, 0, 0, 0.3f * wave_pi).cg;
        EXPECT_NEAR(assembled.system.below[0][m], c.image > 0 ? -0.25f * wave.dir_sin(c.bin) * cg / 10 : 0,
                    1e-6);
    }
}

TEST(column_equations, the_input_spectrum_is_scaled_and_turned_row_by_row) {
    lay_wave_basin({.hs = 4, .degrees = 80});  // 1 m2 in bin 34
    wave.ibnd = 2;
    wave.bnd_height_factor(1) = 0.5f;
    wave.bnd_shift(2) = 3;
    wave.bnd_shift(3) = 1.25f;
    wave.bnd_shift(4) = -2.3f;
    start_basin_march();
    EXPECT_FLOAT_EQ(march.spec(1, 1)[33], 0.5f);
    EXPECT_FLOAT_EQ(march.spec(2, 1)[34], 1);      // whole bins pile up
    EXPECT_FLOAT_EQ(march.spec(3, 1)[34], 0.75f);  // a fraction is lost
    EXPECT_NEAR(march.spec(4, 1)[31], 0.7f, 1e-6);
    EXPECT_NEAR(march.spec(4, 1)[30], 0.3f, 1e-6);
}

TEST(column_equations, diffraction_seeds_the_directions_beside_a_shadow) {
    // Rows 1 to 3 of column 2 are land; the bins of row 4 that lead there get 150 n / (17 18 35) of the peak.
    lay_wave_basin({.nj = 9, .depth = [](int i, int j) { return i == 2 && j <= 3 ? -1.0f : 10.0f; }});
    for (const auto& [akap, seeded] : {std::pair{0.0f, false}, {1.0f, true}}) {
        wave.akap = akap;
        start_basin_march();
        wave.wv_period.fill(10);
        wave.isolv = -1;  // no solve: what is left is the seed, smoothed over three rows
        wave_column(3, 1);
        const float peak = 1.0f / 16;
        EXPECT_NEAR(march.spec(5, 1)[12], seeded ? 150 * 5 * peak / (17 * 18 * 35) / 3 : 0, 1e-6);
        EXPECT_NEAR(march.spec(5, 1)[19], seeded ? 100 * 3 * peak / (18 * 19 * 37) / 1.5 / 3 : 0, 1e-6);
    }
}

}  // namespace
}  // namespace kor
