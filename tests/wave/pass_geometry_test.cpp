// The computational grid of a wave pass: its orientation, corner depths, cell codes and reflecting cells.
#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "expectations.h"
#include "support/wave_case.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave_cells.h"

namespace kor {
namespace {

struct WaveGeometry : testing::Test, wave_case {
    // "#" is land; the top row first.
    void draw(const std::vector<std::string>& map) {
        const int nj = int(map.size());
        depths(int(map[0].size()), nj, 10, [&](int i, int j) { return map[nj - j][i - 1] == '#' ? -1 : 4; });
    }
    static std::vector<std::string> codes() {
        std::vector<std::string> map(wave.nj_c);
        for_each_wave_cell(
            [&](int i, int j) { map[wave.nj_c - j] += "B0123456789"[wave.wet_mask(i, j) + 1]; });
        return map;
    }
    static std::string listed(const std::vector<wave_reflection>& cells) {
        std::ostringstream text;
        for (const auto& [cell, coef, angle] : cells)
            text << cell.i << cell.j << ":" << angle << "," << coef << " ";
        return text.str();
    }
};

TEST(WaveOrientation, CellsAndVectorsTurnAlike) {
    const wave_cell origins[] = {{1, 1}, {3, 1}, {3, 5}, {1, 5}};
    for (int imod = 0; imod < 4; ++imod) {
        const wave_orientation turn{imod, 3, 5};
        EXPECT_EQ(turn.to_file({1, 1}), origins[imod]);
        const wave_cell step = turn.to_file({3, 2});
        const wave_vector along = turn.vec_to_file({2, 1}), back = turn.vec_to_comp(along);
        EXPECT_EQ(step, (wave_cell{origins[imod].i + int(along.x), origins[imod].j + int(along.y)}));
        EXPECT_EQ(turn.to_comp(step), (wave_cell{3, 2}));
        EXPECT_EQ(std::pair(back.x, back.y), std::pair(2.0f, 1.0f));
    }
}

TEST_F(WaveGeometry, WindChoosesTheCornerAndTakesTheSpectrumAlong) {
    options("iprp 2");
    const std::tuple<int, int, int, bool> cases[] = {
        {45, lower_left, 45, true},     {90, lower_right, 0, true},   {-100, upper_left, -10, false},
        {135, upper_right, -45, false}, {300, upper_left, 30, false}, {-170, upper_right, 10, false}};
    const test_sea sea{.direction = 45, .narrowness = 200};
    const auto field = [](double speed, double degrees) {
        const double angle = degrees * radians_per_degree;
        return "1\n" + field_rows(
                           6, 5, [=](int, int) { return speed * std::cos(angle); },
                           [=](int, int) { return speed * std::sin(angle); });
    };
    // A stronger wind from ahead goes before.
    for (const bool by_field : {false, true})
        for (const auto& [wind, corner, turned, enters] : cases) {
            SCOPED_TRACE(std::to_string(wind) + (by_field ? " by the wind file" : ""));
            if (by_field) write("wind.dat", "6 5\n" + field(9, 0) + field(4, wind));
            std::filesystem::remove("wind1.dat");
            const auto line = [&](const std::string& of_spectrum) {
                return sea.record(by_field ? "1 0 0 0.1 0" : of_spectrum);
            };
            write("case.eng",
                  sea.header() + line("1 9 0 0.1 0") + line("2 4 " + std::to_string(wind) + " 0.1 0"));
            run();
            EXPECT_EQ(wave.imod, corner);
            EXPECT_NEAR(wave.wind_dir / radians_per_degree, turned, 1e-3);
            EXPECT_EQ(wave.hs_in > 0.9f, enters);
            if (enters) EXPECT_NEAR(wave.wv_dir(1, 3), 45, 1);
        }
}

TEST_F(WaveGeometry, CornersOfAPlaneLieOnIt) {
    depths(6, 5, 10, [](int i, int j) { return 10 - 0.5 * i + 0.25 * j; });
    run();
    for (int j = 1; j <= 6; ++j)
        for (int i = 1; i <= 7; ++i)
            EXPECT_FLOAT_EQ(wave.corner_depth(i, j), 10 - 0.5f * std::clamp(i - 0.5f, 1.0f, 6.0f) +
                                                         0.25f * std::clamp(j - 0.5f, 1.0f, 5.0f));
    expect_values(wave.col_depth_min, {9.25, 9.25, 8.75, 8.25, 7.75, 7.25, 999});
}

TEST_F(WaveGeometry, ColumnsAreFlaggedFromTheFirstVariationOn) {
    depths(10, 7, 10, [](int i, int j) { return 100.1 - 0.7 * i + (i == 8 && j == 2); });
    run();
    for (int i = 1; i <= 10; ++i) {
        EXPECT_EQ(wave.col_varies2(i), i >= 7) << i;
        EXPECT_EQ(wave.col_varies3(i), i >= 6) << i;
    }
}

TEST_F(WaveGeometry, CodesAndReflectionsAroundLand) {
    draw({"........",  //
          "........",  //
          "....#...",  //
          "...##...",  //
          "........",  //
          "........",  //
          "......#.",  //
          "......#."});
    write("block.dat", "3\n2 4\n1 7\n9 9\n");
    write("forward.dat", "8 8 10\n" + field_rows(8, 8, [](int i, int) { return i == 4 ? 1.2 : 0.1 * i; }));
    options("iark 2 ark 0.9 iarkr 1");
    EXPECT_CONTAINS(run(), "Total forward reflection cells  = 5\n");
    const std::vector<std::string> expected = {"22222222",  //
                                               "B1114111",  //
                                               "11140811",  //
                                               "12100811",  //
                                               "1B855111",  //
                                               "12111141",  //
                                               "11111108",  //
                                               "22222209"};
    EXPECT_EQ(codes(), expected);
    EXPECT_EQ(listed(wave.fwd_refl_cells), "73:-45,0.7 44:0,0.9 54:30,0.5 46:45,0.9 57:0,0.5 ");
    EXPECT_EQ(listed(wave.bwd_refl_cells), "61:0,0.3 62:-30,0.3 35:0,0.3 46:-45,0.3 ");
    EXPECT_EQ(wave.wv_height(1, 7), 0.0f);
    EXPECT_EQ(wave_march_start(), 1);
}

TEST_F(WaveGeometry, ChannelsOfOneCellAreClosed) {
    draw({"......", "......", "...#..", "......", "...#..", "......"});
    run();
    EXPECT_EQ(wave.tot_depth(4, 3), 0.0f);
    EXPECT_EQ(wave.tot_depth(4, 1), 0.0f);
    EXPECT_EQ(wave.tot_depth(4, 2), wave_land_depth);
    EXPECT_EQ(wave_march_start(), 3);
}

TEST_F(WaveGeometry, TooManyReflectingCellsStopOnlyARunThatUsesThem) {
    depths(150, 150, 10, [](int i, int j) { return i > 1 && j % 3 == 0 ? -1 : 4; });
    options("iark 1");
    EXPECT_CONTAINS(run(),
                    "Total forward reflection cells  = 10001\n\nERROR: Total forward "
                    "reflection cells > 10000\nNeed to increase total reflection cells");
    wave.fwd_refl_on = false;
    wave_list_reflections();
    EXPECT_EQ(wave.fwd_refl_cells.size(), 10000u);
}

TEST_F(WaveGeometry, SmallestGridsRunWithEveryOption) {
    options("iprp 0 iview 1 irs 2 ibreak 2 iroll 1 iark 1 iarkr 1 iwet -3 kout 1 1 1");
    write("case.eng", test_sea().header() + test_sea().record("1 5 80 0.1 0"));
    for (const auto& [ni, nj] : {std::pair{1, 1}, {5, 1}, {1, 5}, {2, 2}, {3, 3}}) {
        depths(ni, nj, 10, [](int, int) { return 5; });
        const std::string console = run();
        ASSERT_FALSE(stopped) << console;
        // The march needs two rows to carry waves.
        EXPECT_NEAR(wave.wv_height(ni, 1), nj == 1 ? 0.0 : 1.0, 0.2) << ni << " " << nj;
    }
}

}  // namespace
}  // namespace kor
