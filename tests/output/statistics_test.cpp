// Statistics: their windows, what they gather, and the file.
#include "output/statistics/statistics.h"

#include "output_fixture.h"

namespace kor {
namespace {

struct Statistics : output_test {
    Statistics() {
        make_flow();
        make_stencils();
        timing.dt_base = timing.dt = 360.0f;
    }
    void start(const std::string& cards) {
        stat_default();
        take_cards(stat_cards, cards);
        stat_init();
        output_begin();
    }
    // Calls set(step) and the statistics at the start and after each step; returns the console.
    template <class Set>
    std::string run_steps(int steps, Set set) {
        return console_of([&] {
            for (int step = 0; step <= steps; ++step) {
                timing.time_sec_dp = 360.0 * step;
                timing.time_hrs = 0.1f * float(step);
                set(step);
                if (statistics.flow.on) flow_stat();
                if (statistics.sediment.on) sed_stat();
                if (statistics.salinity.on) sal_stat();
                if (statistics.wave.on) wave_stat();
            }
        });
    }
    // At the end of the window, in the first cells
    float result(const std::string& name, int index = 0) const {
        const std::vector<double> both = values("bay_stat.h5", name + "/Values");
        return float(both.at(both.size() / 2 + index));
    }
};

TEST_F(Statistics, WindowsAreSampledAtMultiplesOfTheirInterval) {
    const struct {
        const char* cards;
        int samples;
        bool written;
    } cases[] = {
        {"FLOW_STATISTICS 0 8.4 0.1", 85, true},
        {"FLOW_STATISTICS 0.3 1.2", 10, true},  // every step
        {"FLOW_STATISTICS 30 120 60 min", 2, true},
        {"FLOW_STATISTICS 0 5 2", 3, true},    // its end is no sampling time
        {"FLOW_STATISTICS 0 9.5 3", 4, true},  // nor does the run reach it
        {"FLOW_STATISTICS 0 12 3", 4, false},
        {"FLOW_STATISTICS 2.5 3 2", 0, false},
        {"FLOW_STATISTICS", 0, false},
        {"GLOBAL_STATISTICS 1 2 0.01", 11, true},
        {"GLOBAL_STATISTICS 1 2 0.5\nFLOW_STATISTICS 3 3 1", 1, true},
        {"SEDIMENT_STATISTICS 0 1 1", 0, false},
    };
    for (const auto& c : cases) {
        start(c.cards);
        run_steps(90, [](int) {});
        EXPECT_EQ(statistics.flow.count, c.samples) << c.cards;
        EXPECT_EQ(exists("bay_stat.h5"), c.written) << c.cards;
    }
    start("GLOBAL_STATISTICS 1 24");
    EXPECT_EQ(console_of(stat_print),
              "Flow Statistics:                ON\n  Starting at:                   1.00 hrs\n"
              "  Ending at:                    24.00 hrs\n  Interval:                      0.10 hrs\n");
}

TEST_F(Statistics, OfTheFlow) {
    flow.h.fill(10.0f / 9.81f * 10.0f);  // waves of 10 m/s
    flow.h(3) = 1.01f * flow.min_depth;  // a film
    flow.u.fill(0.0f), flow.v.fill(0.0f);
    grid.cell_dy(1) = 20.0f;  // and 10 m along x
    start("FLOW_STATISTICS 0.1 0.4");
    const std::string console = run_steps(5, [](int step) {
        const float u[] = {9, 1, -3, 2, 2, 9}, v[] = {9, -4, -4, -1, -3, 9};
        flow.u(1) = u[step], flow.v(1) = v[step], flow.uv(1) = std::hypot(u[step], v[step]);
        flow.eta(1) = float(step), flow.pres_res(1) = float(step), flow.iwet(1) = step != 2;
        for (int i = 1; i <= grid.ncells_total; ++i) flow.dvy(i) = 0.5f * grid.y(i);
    });
    EXPECT_EQ(console, "\nWriting Flow Statistics at:    0.40 hrs\n\n");
    EXPECT_EQ(datasets("bay_stat.h5").size(), 28u);
    const std::vector<double> times = values("bay_stat.h5", "Hydroperiod/Times");
    EXPECT_EQ(times, (std::vector<double>{0.1f, 0.4f}));
    EXPECT_EQ(values("bay_stat.h5", "Current_Max_Mag/Values").at(0), 0.0);

    const struct {
        const char* name;
        int index;
        double expected;
    } results[] = {
        {"Current_Max", 0, -3},
        {"Current_Max", 1, -4},
        {"Current_Max_Mag", 0, 5},
        {"Current_Residual", 0, 0.5},
        {"Current_Residual_Mag", 0, std::hypot(0.5, 3.0)},
        {"Water_Level_Max", 0, 4},
        {"Water_Level_Max", 1, 0},  // always dry
        {"Hydroperiod", 0, 0.75},
        {"Hydroperiod", 1, 0},
        {"Hydroperiod", 2, 0},
        {"Pres_Norm_Res_Avg", 0, 2.5},
        {"Pres_Norm_Res_Max", 0, 4},
        {"Water_Level_Grad_Max_Mag", 0, 1},
        {"Cur_Grad_Max_Mag", 0, std::hypot(2.5, turn)},
        {"dvdy_Max", 15, 0.5},
        {"dvdx_Max", 15, 0},
        {"Froude_Max_X", 0, 0.2},
        {"Froude_Max_Y", 0, 0},  // of the signed component
        {"Courant_Max_X", 0, 360 * 13.0 / 10},
        {"Courant_Max_Y", 0, 360 * 14.0 / 20},
        {"Grid_Qual_Courant_X", 0, 10.0 / 360 / 10},  // of the still water at the start
        {"Grid_Qual_Courant_Y", 0, 20.0 / 360 / 10},
        {"Grid_Qual_Froude_X", 0, 10.0 / 360 * 3 / 10},
        {"Grid_Qual_Froude_Y", 0, 20.0 / 360 * 4 / 10},
    };
    for (const auto& r : results)
        EXPECT_NEAR(result(r.name, r.index), r.expected, 1e-5 * (1 + r.expected * r.expected)) << r.name;
}

TEST_F(Statistics, OfSedimentSalinityAndWaves) {
    make_sediment(1, 1);
    make_waves();
    salinity.calc_salinity = true;
    salinity.sal.alloc(grid.ncells_total), salinity.sal_res.alloc(grid.ncells_total);
    const auto set = [](int step) {
        sed.sed_qtx.fill(3.0f), sed.sed_qty.fill(step % 2 == 0 ? -4.0f : 4.0f);
        salinity.sal.fill(float(step));
        wave_forcing.Whgt.fill(float(step % 3));
    };
    start("GLOBAL_STATISTICS 0 0.3");
    run_steps(3, set);
    EXPECT_FLOAT_EQ(result("Sed_Transp_Net", 0), 4 * 3.0f / 3);  // four samples for three intervals
    EXPECT_EQ(result("Sed_Transp_Net", 1), 0.0f);
    EXPECT_FLOAT_EQ(result("Sed_Transp_Gross_Mag"), 4 * 5.0f / 3);
    EXPECT_EQ(result("Sed_Transp_Max", 1), -4.0f);
    EXPECT_EQ(result("Sed_Transp_Max_Mag"), 5.0f);
    EXPECT_EQ(values("bay_stat.h5", "Ones/Values").at(0), 1.0);
    EXPECT_EQ(result("Salinity_Avg"), 1.5f);
    EXPECT_FLOAT_EQ(result("Ursell_Max"), 60.0f * 60.0f * 2.0f / 216.0f);

    start("SED_STATISTICS 0.2 0.2");
    run_steps(3, set);
    EXPECT_EQ(result("Sed_Transp_Net_Mag"), 5.0f);
}

// Of a steady transport of 1 kg/m/s
TEST_F(Statistics, AreStampedAndScaledWithTheTimeSampled) {
    make_sediment(1, 1);
    sed.sed_qtx.fill(1.0f), sed.sed_qty.fill(0.0f);
    const struct {
        const char* window;
        float saved, last_output;  // h; negative: a cold start
        std::vector<double> times;
        float net;
        const char* warning;
    } cases[] = {
        {"0 5 2", -1, -1, {0, 4}, 3.0f / 2, ""},  // as 0 4 2
        {"0 6 0.25", -1, -1, {0, 6}, 13.0f / 12, "no whole number of time steps"},
        {"0 3.3 0.25", -1, -1, {0, 3}, 7.0f / 6, "no whole number of time steps"},
        {"2.5 3 2", -1, -1, {}, 0, "no sample was taken"},
        {"0 8 1", 6, 6, {6, 8}, 1, "only the rest of their window"},
        {"0 8 1", 6, -1, {6, 8}, 1, "only the rest of their window"},
        {"0 8", 3, 4.5f, {4.5, 8}, 1, "only the rest of their window"},
        {"6 8 1", 6, 6, {6, 8}, 1, ""},
        {"0 6", 6, -1, {}, 0, ""},  // these had closed
        {"0 6", 3, 7, {}, 0, ""},
        {"0 5 2", 4.5f, 4.5f, {}, 0, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.window) + " from " + std::to_string(c.saved));
        const std::string console = console_of([&] {
            start(std::string("SED_STATISTICS ") + c.window);
            hotstart.last_output_time = c.last_output;
            timing.time_sec_dp = 3600.0 * std::max(c.saved, 0.0f);
            if (c.saved >= 0.0f) stat_resume();
            for (; statistics.sediment.on; timing.time_sec_dp += 360.0)
                if (timing.time_sec_dp > 3600.0 * c.last_output) sed_stat();
        });
        EXPECT_EQ(has(console, "WARNING"), *c.warning != 0) << console;
        EXPECT_TRUE(has(console, c.warning)) << console;
        ASSERT_EQ(exists("bay_stat.h5"), !c.times.empty());
        if (c.times.empty()) continue;
        EXPECT_EQ(values("bay_stat.h5", "Sed_Transp_Net/Times"), c.times);
        EXPECT_FLOAT_EQ(result("Sed_Transp_Net"), c.net);
    }
}

TEST_F(Statistics, SmoothnessIsTheLargestOfAllPairsOfCells) {
    const auto roughness = [](int i, int j) {
        const double a = grid.areap(i), b = grid.areap(j);
        if (a == b || std::min(a, b) <= 0) return 0.0;
        return std::abs(a - b) / std::sqrt(std::min(a, b)) /
               std::hypot(grid.x(i) - grid.x(j), grid.y(i) - grid.y(j));
    };
    for (const auto make : {make_cartesian_grid, make_telescoping_grid}) {
        make(17, 12, {});
        const cell_array<float> smoothness = grid_smoothness();
        for (int i = 1; i <= grid.ncells; ++i) {
            std::vector<int> around = {i};
            for (int k = 1; k <= grid.ncface(i); ++k) around.push_back(grid.cell2cell(k, i));
            const auto smaller = [](int a, int b) { return grid.areap(a) < grid.areap(b); };
            double expected = roughness(*std::min_element(around.begin(), around.end(), smaller),
                                        *std::max_element(around.begin(), around.end(), smaller));
            for (int j = 1; j <= grid.ncells; ++j) expected = std::max(expected, roughness(i, j));
            ASSERT_NEAR(smoothness(i), expected, 1e-5) << i;
        }
    }
}

}  // namespace
}  // namespace kor
