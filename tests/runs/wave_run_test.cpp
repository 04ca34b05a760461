// Whole runs of the wave model alone.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "damaged_input.h"
#include "datafile/plain_hdf5.h"
#include "state/wave_orientation.h"
#include "support/wave_case.h"

namespace kor {
namespace {

struct WaveRun : testing::Test, wave_case {
    std::string run_program(const std::string& sim_name = "case.sim") {
        const program_run run = run_kor(folder, sim_name);
        EXPECT_EQ(run.status, 0) << run.console;
        return run.console;
    }
};

// A coast of 24 by 20 cells, with a shoal and an island, laid on the file's grid in one of four ways.
struct turned_coast {
    static constexpr int columns = 24, rows = 20;
    wave_orientation turn;

    explicit turned_coast(int corner)
        : turn{corner, corner % 2 ? rows : columns, corner % 2 ? columns : rows} {}

    static double depth(int i, int j) {
        if (i >= 12 && i <= 13 && j >= 5 && j <= 7) return -2;
        return 6 - 0.2 * i - 1.5 * std::exp(-(std::pow(i - 8, 2) + std::pow(j - 14, 2)) / 8);
    }
    std::string size() const { return std::to_string(turn.ni) + " " + std::to_string(turn.nj); }
    std::string scalars(const cell_function& value) const {
        return field_rows(turn.ni, turn.nj, [&](int i, int j) {
            const wave_cell cell = turn.to_comp({i, j});
            return value(cell.i, cell.j);
        });
    }
    std::string vectors(const std::function<wave_vector(wave_cell)>& value) const {
        const auto at = [&](int i, int j) { return turn.vec_to_file(value(turn.to_comp({i, j}))); };
        return field_rows(
            turn.ni, turn.nj, [&](int i, int j) { return at(i, j).x; },
            [&](int i, int j) { return at(i, j).y; });
    }
    std::string structure(wave_cell cell, const std::string& rest) const {
        cell = turn.to_file(cell);
        return std::to_string(cell.i) + " " + std::to_string(cell.j) + " " + rest + "\n";
    }
    // Cells of 50 m, but for one column and one row.
    std::string depth_file() const {
        std::string text = size() + " 50 999\n" + scalars(depth);
        for (const bool second_axis : {false, true}) {
            for (int n = 1; n <= (second_axis ? turn.nj : turn.ni); ++n) {
                const wave_cell cell = turn.to_comp({second_axis ? 1 : n, second_axis ? n : 1});
                text += (second_axis == turn.axes_exchanged() ? cell.i == 4 : cell.j == 3) ? " 80" : " 50";
            }
            text += "\n";
        }
        return text;
    }

    struct cell_result {
        double height, period, direction, breaking;
        wave_vector force;
    };
    // The last step of the data file, turned back.
    std::vector<cell_result> results() const {
        const auto values = [](const std::string& name, int components = 1) {
            const auto all = plain_file_values("case_out.h5", "Dataset/" + name + "/Values");
            return std::vector(all.end() - columns * rows * components, all.end());
        };
        const auto height = values("Height"), period = values("Period"), direction = values("Direction"),
                   breaking = values("Breaking_Dissipation"), force = values("RadStress", 2);
        std::vector<cell_result> cells;
        for (int j = 1; j <= rows; ++j)
            for (int i = 1; i <= columns; ++i) {
                const wave_cell cell = turn.to_file({i, j});
                const int n = (cell.j - 1) * turn.ni + cell.i - 1;
                cells.push_back({height[n], period[n], direction[n] - turn.degrees(), breaking[n],
                                 turn.vec_to_comp({float(force[2 * n]), float(force[2 * n + 1])})});
            }
        return cells;
    }
};

void expect_same_waves(const std::vector<turned_coast::cell_result>& a,
                       const std::vector<turned_coast::cell_result>& b) {
    double height = 0, period = 0, direction = 0, breaking = 0, force = 0, highest = 0, strongest = 0;
    for (std::size_t n = 0; n < a.size(); ++n) {
        highest = std::max(highest, a[n].height);
        strongest = std::max<double>(strongest, std::hypot(a[n].force.x, a[n].force.y));
        height = std::max(height, std::abs(a[n].height - b[n].height));
        breaking = std::max(breaking, std::abs(a[n].breaking - b[n].breaking));
        force = std::max<double>(force, std::hypot(a[n].force.x - b[n].force.x, a[n].force.y - b[n].force.y));
        if (a[n].height < 0.01) continue;
        period = std::max(period, std::abs(a[n].period - b[n].period));
        direction = std::max(direction, std::abs(std::remainder(a[n].direction - b[n].direction, 360)));
    }
    EXPECT_GT(highest, 0.1);
    EXPECT_LT(height, 0.002);
    EXPECT_LT(period, 0.01);
    EXPECT_LT(direction, 0.3);
    EXPECT_EQ(breaking, 0);
    EXPECT_LT(force, 0.01 * strongest);
}

TEST_F(WaveRun, WindSeaIsTheSameOnACoastInFourQuarterTurns) {
    options("iprp 0 izelb 1 irs 1 ibreak 1 icur 1 ibf 2 iark 2 iarkr 2 akap 1");
    const test_sea empty{.height = 0, .frequencies = 18, .lowest = 0.12, .step = 0.03};
    std::vector<turned_coast::cell_result> unturned;
    for (int corner = 0; corner < 4; ++corner) {
        const turned_coast coast(corner);
        write("case.dep", coast.depth_file());
        const std::string wind = " 15 " + std::to_string(20 + 90 * corner) + " 0 0.2";
        write("case.eng", empty.header() + empty.record("1" + wind) + empty.record("2" + wind));
        write("case.struct", "3\n" + coast.structure({16, 12}, "3 1.0") + coast.structure({18, 16}, "4 0.5") +
                                 coast.structure({19, 9}, "6 2.0"));
        write("friction.dat", coast.size() + "\n" + coast.scalars([](int, int j) { return 0.001 * j; }));
        for (const char* name : {"forward.dat", "backward.dat"})
            write(name, coast.size() + " 50\n" + coast.scalars([](int i, int j) { return 0.03 * (i + j); }));
        write("current.in", coast.size() + "\n1\n" + coast.vectors([](wave_cell cell) {
            return wave_vector{0.1f + 0.01f * float(cell.j), 0.003f * float(cell.i)};
        }));
        run_program();
        if (corner == lower_left)
            unturned = coast.results();
        else
            expect_same_waves(unturned, coast.results());
    }
}

TEST_F(WaveRun, TwoOpposedSeasAreTheSameAfterHalfATurn) {
    const test_sea swell{.height = 1.2, .direction = 15}, sea{.height = 0.7, .peak = 0.11, .direction = -20};
    // Without a current, uniform columns are evened out. The wind's direction counts from each sea's own
    // side.
    for (const std::string forcing : {"icur 0", "icur 1", "icur 0 iprp 0"}) {
        options("iview 2 izelb 1 irs 1 ibreak 1 " + forcing);
        std::vector<turned_coast::cell_result> results[2];
        for (const int half : {0, 1}) {
            const turned_coast coast(2 * half);
            write("case.dep", coast.size() + " 50\n" + coast.scalars([](int i, int j) {
                return turned_coast::depth(i, j) < 0 ? -2 : 6 - 0.1 * i;
            }));
            write("current.in", coast.size() + "\n1\n" + coast.vectors([](wave_cell cell) {
                return wave_vector{0.02f * float(cell.j), 0};
            }));
            write(half ? "wave.spc" : "case.eng", swell.header() + swell.record("1 8 30 0 0 0 0 0"));
            write(half ? "case.eng" : "wave.spc", sea.header() + sea.record("1 8 -150 0 0 0 0 0"));
            run_program();
            results[half] = coast.results();
        }
        expect_same_waves(results[0], results[1]);
        EXPECT_NEAR(results[0][15 * 24].height, std::hypot(1.2, 0.65), 0.07);
    }
}

TEST_F(WaveRun, NestFileOfACoarseRunDrivesAFineOne) {
    depths(20, 30, 100, [](int i, int) { return 15 - 0.5 * i; });
    const test_sea sea{.height = 1.5, .direction = 20, .frequencies = 12, .lowest = 0.06};
    write("case.eng", sea.header() + sea.record("202401150600 0 0 0.1 0.3"));
    options("inest 3 16 14 16 16 16 18");
    run_program();
    const std::vector<double> nest = numbers_in(read("nest.out"));
    const double height = nest[4 + 12 + 7];
    const double direction = numbers_in(read("case.wav"))[4 + 2 * 600 + 14 * 20 + 15];
    EXPECT_GT(height, 1.55);  // the waves have shoaled

    write("case.eng", read("nest.out"));
    place_grid("1550 1350 10");
    depths(10, 20, 20, [](int, int) { return 7; });
    options("ibnd 1");
    run_program();
    const std::vector<double> fine = numbers_in(read("case.wav"));
    EXPECT_EQ(fine[3], 202401150600);
    for (int row = 0; row < 20; ++row) {
        EXPECT_NEAR(fine[4 + 10 * row] / height, 1, 0.02);
        EXPECT_NEAR(fine[4 + 2 * 200 + 10 * row], direction - 10, 1);
    }
}

TEST_F(WaveRun, UniformLongshoreCurrentLeavesLowSwellNearlyAlone) {
    constexpr int columns = 40, rows = 12, cells = columns * rows;
    depths(columns, rows, 10, [](int i, int) { return 12 - 0.2 * i; });
    const test_sea swell{.height = 0.7};
    write("case.eng", swell.header() + swell.record("1 0 0 0.1 0"));
    write("current.in",
          "40 12\n1\n" + field_rows(
                             columns, rows, [](int, int) { return 0; }, [](int, int) { return 0.5; }));
    run_program();
    const std::vector<double> still = numbers_in(read("case.wav"));
    options("icur 1");
    run_program();
    const std::vector<double> moving = numbers_in(read("case.wav"));
    for (int row = 0; row < rows; ++row) {
        const int height = 4 + row * columns + 35, direction = height + 2 * cells;
        EXPECT_NEAR(moving[height] / still[height], 1, 0.06) << row;
        EXPECT_NEAR(moving[direction], 0, 1) << row;
    }
}

TEST_F(WaveRun, AWindSeaOnALakeIsAlikeFromEveryDirection) {
    constexpr int cells = 50;
    const auto depth = [](int i, int j) {
        const double to_shore = 5000 - 200 * std::hypot(i - 25.5, j - 25.5);
        return to_shore > 0 ? std::clamp(to_shore / 200, 0.3, 5.0) : -2.0;
    };
    depths(cells, cells, 200, depth);
    const test_sea calm{.height = 0, .frequencies = 16, .lowest = 0.1, .step = 1.0 / 30};
    options("iprp 0 akap 1");
    double highest = 0, mean = 0;
    for (const int direction : {0, 44, 110, 200, 315}) {
        write("case.eng", calm.header() + calm.record("1 15 " + std::to_string(direction) + " 0 0"));
        EXPECT_EQ(count_of(run_program(), "TYPE 2"), 0) << direction;  // systems left unsolved
        const std::vector<double> values = numbers_in(read("case.wav"));
        const std::vector heights(values.begin() + 4, values.begin() + 4 + cells * cells);
        const double top = std::ranges::max(heights),
                     sum = std::accumulate(heights.begin(), heights.end(), 0.0);
        if (direction == 0) highest = top, mean = sum;
        EXPECT_NEAR(top / highest, 1, 0.08) << direction;
        EXPECT_NEAR(sum / mean, 1, 0.1) << direction;
        for (int n = 0; n < cells * cells; ++n) {  // the march begins on land
            if (depth(n % cells + 1, cells - n / cells) < 0)
                EXPECT_EQ(heights[n], 0) << direction << " " << n;
        }
    }
    EXPECT_GT(highest, 1);
}

TEST_F(WaveRun, TheFastModeStaysNearTheFullOneBehindAWall) {
    constexpr int columns = 40, rows = 30;
    depths(columns, rows, 10, [](int i, int j) { return (i == 13 || i == 14) && j <= 15 ? -2 : 8; });
    const struct {
        double direction, narrowness, most;
    } seas[] = {{-20, 10, 0.1}, {0, 10, 0.1}, {0, 200, 0.3}};
    for (const auto& sea : seas) {
        const test_sea waves{.direction = sea.direction, .narrowness = sea.narrowness};
        write("case.eng", waves.header() + waves.record("1 0 0 0.1 0"));
        const auto heights = [&](const std::string& mode) {
            options("akap 1 iprp " + mode);
            run_program();
            const std::vector<double> values = numbers_in(read("case.wav"));
            return std::vector(values.begin() + 4, values.begin() + 4 + columns * rows);
        };
        const std::vector full = heights("0"), fast = heights("-1");
        for (int n = 0; n < columns * rows; ++n) {
            ASSERT_NEAR(fast[n], full[n], sea.most) << sea.direction << " " << sea.narrowness << " " << n;
            ASSERT_LT(fast[n], 1.1) << n;
        }
    }
}

TEST_F(WaveRun, StormSeaKeepsGrowingOverDeepWater) {
    constexpr int columns = 200;
    depths(columns, 3, 500, [](int, int) { return 200; });
    const test_sea calm{.height = 0, .frequencies = 16, .lowest = 0.05, .step = 0.03};
    write("case.eng", calm.header() + calm.record("1 30 0 0 0"));
    options("iprp 0");
    run_program();
    const std::vector<double> values = numbers_in(read("case.wav"));
    const std::vector heights(values.begin() + 4 + columns, values.begin() + 4 + 2 * columns);
    EXPECT_TRUE(std::ranges::is_sorted(heights));
    EXPECT_GT(heights.back(), 1.1 * heights[columns / 2]);
    EXPECT_GT(heights.back(), 5);
}

struct linear_wave {
    double speed, group_speed;
    linear_wave(double period, double depth) {
        const double omega = 2 * M_PI / period;
        double k = omega / std::sqrt(9.806 * depth);
        for (int n = 0; n < 100; ++n) k = (k + omega * omega / (9.806 * std::tanh(k * depth))) / 2;
        speed = omega / k;
        group_speed = speed * (0.5 + k * depth / std::sinh(2 * k * depth));
    }
};

TEST_F(WaveRun, JettyExampleShoalsRefractsAndShelters) {
    copy_example(folder, "jetty");
    EXPECT_FALSE(contains(run_program("jetty.sim"), "WARNING"));
    const std::vector<double> values = numbers_in(read("jetty.wav"));
    constexpr int cells = 80 * 100, swell = 0, storm = 1, height = 0, direction = 2;
    ASSERT_EQ(values.size(), 3 + 2 * (1 + 3u * cells));
    const auto at = [&](int sea, int block, int i, int j) {
        return values[4 + sea * (1 + 3 * cells) + block * cells + (100 - j) * 80 + i - 1];
    };
    // On the open beach, before they break: shoaling from 9.44 m to 4.5 m, and Snell's law with the tide.
    // The swell's mean period is 9.2 s.
    const double shoaling = std::sqrt(linear_wave(9.2, 9.44).group_speed / linear_wave(9.2, 4.5).group_speed);
    EXPECT_NEAR(at(swell, height, 40, 45), shoaling, 0.015);
    const double refracted = std::asin(0.5 * linear_wave(8, 5.0).speed / linear_wave(8, 9.94).speed);
    EXPECT_NEAR(at(storm, direction, 40, 45), refracted * 180 / M_PI, 1.0);

    EXPECT_LT(at(swell, height, 52, 70), 0.2 * at(swell, height, 52, 45));    // behind the breakwater
    EXPECT_NEAR(at(swell, height, 58, 29), at(swell, height, 58, 22), 0.01);  // on either side of the jetty
    EXPECT_LT(at(storm, height, 54, 28), 0.75 * at(storm, height, 54, 22));
}

TEST_F(WaveRun, SimulationFileCanBeTypedAtThePrompt) {
    for (const std::string name : {"sim", "std", "dep", "eng"})
        write("bay/case." + name, read("case." + name));
    EXPECT_EQ(run_kor(folder, "", "bay/case.sim\nnone\n").status, 0);
    EXPECT_NEAR(numbers_in(read("bay/case.wav")).at(4), 1.0, 0.002);
}

TEST_F(WaveRun, SpectrumCutShortKeepsTheEarlierResults) {
    write("case.eng", read("case.eng") + "2 0 0 0.1 0\n1 2 3\n");
    const program_run run = run_kor(folder, "case.sim");
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(contains(run.console, "end of file encountered reading boundary spectrum"));
    EXPECT_EQ(numbers_in(read("case.wav")).size(), 3 + 91u);
}

TEST_F(WaveRun, RunThatWouldGiveNoFieldStops) {
    const auto expect_stop = [&](const char* message) {
        const program_run run = run_kor(folder, "case.sim");
        EXPECT_EQ(run.status, 1);
        EXPECT_TRUE(contains(run.console, message)) << run.console;
    };
    const test_sea sea;
    write("case.eng", sea.header());
    expect_stop("File: case.eng\n  It holds none");

    options("ibnd 1");
    write("case.eng", sea.header("1 0") + sea.record("1 0 0 0.1 0 0 25 1"));
    run_program();
    write("nest1.dat", "1\n");
    expect_stop("File: case.eng\n  The counter nest1.dat");
}

TEST_F(WaveRun, ANegativeFormatLeavesOutTheFieldsOfTheCaseAlone) {
    options("izelb -1 irs 1 ibreak 1 iwet -3 kout 1 2 2");
    const program_run run = run_kor(folder, "case.sim");
    EXPECT_EQ(run.status, 0);
    EXPECT_TRUE(contains(run.console, "WARNING: The wave option izelb is negative")) << run.console;
    for (const char* name : {"total.wav", "swell.wav", "sea.wav", "spec.out"})
        EXPECT_GT(read(name).size(), 100u) << name;
    for (const char* name : {"case.wav", "break", "radstress", "case_out.h5"})
        EXPECT_FALSE(std::filesystem::exists(folder.file(name))) << name;
}

TEST_F(WaveRun, DataFileThatCannotBeReplacedFailsTheRun) {
    options("izelb 1");
    write("case_out.h5/in the way", "");
    const program_run run = run_kor(folder, "case.sim");
    EXPECT_TRUE(contains(run.console, "ERROR: Could not access: case_out.h5"));
    EXPECT_TRUE(contains(run.console, "END OF SIMULATION"));
    EXPECT_EQ(run.status, 1);
}

TEST_F(WaveRun, DamagedInputIsSurvived) {
    const std::string size = "6 5", values = field_rows(6, 5, [](int i, int) { return 0.01 * i; });
    const auto vectors = [&](double u) {
        const auto component = [=](int i, int) { return u * i; };
        return size + "\n1\n" + field_rows(6, 5, component, component);
    };
    write("case.dep",
          size + " 10 999\n" + field_rows(6, 5, [](int i, int) { return 5.5 - i; }) + "6*10\n5*12\n");
    write("case.struct", "5\n2 2 3 1\n3 3 4 0.5\n3 4 6 2\n6 3 2 0.5\n4 2 1 -1\n");
    write("eta.in", "title\n1\n" + values);
    write("friction.dat", size + "\n" + values);
    for (const char* name : {"mud.dat", "forward.dat", "backward.dat"}) write(name, size + " 10\n" + values);
    write("current.in", vectors(0.05));
    write("wind.dat", vectors(3));
    write("block.dat", "1\n2 4\n");
    write("simgrid.dat", "0 0 0\n2 2 20\n");
    write("case.std", "0 1 2 2 1 0 -3 1 2 2 1.0 0.01 0.5 0.3 2 0 0 0 0 0 0 0 1 0 1\n2 3\n1\n3 2\n");
    expect_damage_is_survived("case.sim", read_files(folder));

    wave_case nested;
    const test_sea sea{.frequencies = 3};
    const std::string cycle = sea.record("1 5 10 0.1 0 0 0 1") + sea.record("1 5 10 0.1 0 0 50 1");
    nested.options("iprp 0 ibnd 2 iview 2 izelb 1 irs 2 kout 1 2 2 inest 1 3 3");
    nested.write("nest.dat", sea.header("2 5") + cycle + cycle);
    nested.write("nest1.dat", "1\n");
    nested.write("wave.spc", sea.header("2") + cycle + cycle);
    expect_damage_is_survived("case.sim", read_files(nested.folder));
}

}  // namespace
}  // namespace kor
