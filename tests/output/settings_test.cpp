// Cards of output, hot start and statistics: what they leave in the settings.
#include <gtest/gtest.h>

#include "base/calendar.h"
#include "base/run_state.h"
#include "base/text_stream.h"
#include "output/output.h"
#include "output/output_groups.h"
#include "state/flow_state.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

struct OutputCards : testing::Test {
    OutputCards() {
        run_default();
        run.card_dir = "case/";
        timing = time_state{};
        output_default();
        hotstart_default();
        stat_default();
    }
    ~OutputCards() override {
        output_default();
        hotstart_default();
        stat_default();
        run_default();
        timing = time_state{};
    }

    // Offers every line to the readers, as the set-up does; returns the names that none of them knows.
    static std::string read(const std::string& text) {
        text_stream cards = text_stream::from_text(text);
        std::string unknown;
        std::string_view line;
        while (cards.next_line(line)) {
            const std::string name = first_word(line);
            if (!hotstart_cards(cards, name) && !output_cards(cards, name) && !stat_cards(cards, name))
                unknown += name + " ";
        }
        return unknown;
    }
    static std::string stop(const std::string& text) {
        return fatal_message([&] { read(text); });
    }
};

TEST_F(OutputCards, DefaultsStandUntilACardChangesThem) {
    EXPECT_EQ(out.output_path, "case/");
    EXPECT_EQ(out.sim_label, "Simulation");
    EXPECT_TRUE(out.vel_mag_output && out.conc_output && out.capac_output && out.morph_output);
    EXPECT_EQ(read("SIMULATION_LABEL My Run\nOUTPUT_PATH results\nVEL_MAG_OUTPUT off\n"
                   "ZELB_COMPRESSION ON\nZELB_COMPRESSION off\nPRES_COR_OUTPUT ON\n"
                   "OUTPUT_WATER_DEPTH ON\nWAVE_OUT_TIMES_LIST 2\nWAVES_OUT_TIMES_LIST 3\n"
                   "GLOBAL_WATER_LEVEL_OUTPUT other.h5\nNO_SUCH_OUTPUT ON\nSALT_OUT_TIMES_LIST 1\n"
                   "WIND_OUT_TIMES_LIST 1\n"),
              "NO_SUCH_OUTPUT SALT_OUT_TIMES_LIST WIND_OUT_TIMES_LIST ");
    EXPECT_EQ(out.sim_label, "My");
    EXPECT_EQ(out.output_path, "results");
    EXPECT_EQ(out.zelb_compression, 1);  // capitals only
    EXPECT_FALSE(out.vel_mag_output);
    EXPECT_TRUE(out.pres_cor_output && out.total_depth_output);
    EXPECT_FALSE(out.pressure_output || out.pres_cor_grad_output || out.pres_grad_output);
    EXPECT_EQ(out.groups(group_wave).list_no, 3);
    read("SIMULATION_LABEL 'My Run'\nOUTPUT_PATH \"results/new/\"\nZELB_COMPRESSION OFF\n");
    EXPECT_EQ(out.sim_label, "My Run");
    EXPECT_EQ(out.output_path, "results/new/");
    EXPECT_EQ(out.zelb_compression, 0);
    read("SIMULATION_LABEL Bay/2\n");
    EXPECT_EQ(out.sim_label, "Bay");
    read("SIMULATION_LABEL /2\n");
    EXPECT_EQ(out.sim_label, "Bay");
    EXPECT_NE(stop("SIMULATION_LABEL\nPRESSURE_OUTPUT ON\n").find("\nSIMULATION_LABEL"), std::string::npos);
    EXPECT_NE(stop("OUTPUT_PATH results/new\n").find("quotation marks"), std::string::npos);
    // The next card is not the value of one that has none.
    EXPECT_NE(stop("OUTPUT_PATH\nPRESSURE_OUTPUT ON\n").find("\nOUTPUT_PATH"), std::string::npos);
}

TEST_F(OutputCards, EverySwitchHasItsOwnCards) {
    // Each card changes one switch; the two ways of writing it change the same.
    const struct {
        const char *first, *second;
        bool out_state::*wanted;
    } cases[] = {
        {"GLOBAL_SUPER_FILES", "GLOBAL_SUPER_ASCII", &out_state::super_files_output},
        {"TOTAL_VEL_OUTPUT", "TOTAL_FLUX_VEL_OUTPUT", &out_state::total_vel_output},
        {"PRESSURE_GRADIENT_OUTPUT", "WATER_PRES_GRAD_OUTPUT", &out_state::pres_grad_output},
        {"VOL_RES_OUTPUT", "OUTPUT_VOLUME_BALANCE", &out_state::vol_res_output},
        {"VELOCITY_GRADIENT_OUTPUT", "OUTPUT_VELOCITY_GRADIENT", &out_state::velocity_gradient_output},
        {"WAVE_VELOCITY_OUTPUT", "WAVE_FLUX_VELOCITY_OUTPUT", &out_state::wave_vel_output},
        {"ATM_PRESS_GRAD_OUTPUT", "OUTPUT_ATM_PRES_GRAD", &out_state::atm_pres_grad_output},
        {"NORM_BED_ROUGH_OUTPUT", "NORMALIZED_ROUGHNESS_OUTPUT", &out_state::norm_bed_rough_output},
    };
    for (const auto& c : cases) {
        output_default();
        EXPECT_EQ(read(c.first + std::string(" ON\n")), "") << c.first;
        for (const auto& other : cases) EXPECT_EQ(out.*other.wanted, other.wanted == c.wanted) << c.first;
        EXPECT_EQ(read(c.second + std::string(" OFF\n")), "") << c.second;
        EXPECT_FALSE(out.*c.wanted) << c.second;
    }
}

TEST_F(OutputCards, TimeLists) {
    const std::vector<double> day = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    const struct {
        const char* card;
        std::vector<double> times;
    } cases[] = {
        {"TIME_LIST_1 1 0 12 1", day},
        {"TIME_LIST_1 1 0 12 1 hrs/", day},
        {"TIME_LIST_1 1 0, 43200, 3600 sec", day},
        {"TIME_LIST_1 1 0 0.5 1 days", {0}},
        {"TIME_LIST_1 1 31536002 0 0 sec", {8760 + 2 / 3600.0}},
        {"TIME_LIST_1 2 0 10 1 5 20 5", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 20}},
        {"TIME_LIST_1 2 10 20 5 0 10 5", {0, 5, 10, 15, 20}},
        {"TIME_LIST_1 1 3 9 0", {3}},
        {"TIME_LIST_1 2 5 4.5 1 7 0 1", {5}},        // the second range ends long before it starts
        {"TIME_LIST_1 1 0 0.3 0.1", {0, 0.1, 0.2}},  // 0.3 / 0.1 is just below 3
        {"TIME_LIST_1 2 4 4 0 4 4 0", {4}},
        {"TIME_LIST_1 2 4 4 -1 4 4 -1", {4, 4}},
        {"TIME_LIST_1 0", {}},
        {"TIME_SERIES_1 3 5 1.5\n 3", {5, 1.5, 3}},
        {"TIME_SERIES_1 0", {}},
    };
    for (const auto& c : cases) {
        out.time_lists(1) = {77.0};
        EXPECT_EQ(read(std::string(c.card) + "\nTIME_LIST_4 1 2 2 0\n"), "") << c.card;
        ASSERT_EQ(out.time_lists(1).size(), c.times.size()) << c.card;
        for (std::size_t i = 0; i < c.times.size(); ++i)
            EXPECT_NEAR(out.time_lists(1)[i], c.times[i], 1e-9) << c.card;
        EXPECT_EQ(out.time_lists(4), std::vector<double>{2.0});
    }
    for (const char* card : {"TIME_LIST_2 2 0 24 1 30 40", "TIME_LIST_2 1 0 24 1 parsec", "TIME_LIST_2 two",
                             "TIME_LIST_2 1 0 1e9 1e-9", "TIME_LIST_2 1 0 nan 1", "TIME_SERIES_2 3 1 2",
                             "TIME_SERIES_2 2000000000 0", "TIME_LIST_2 1 0 24 1/2", "TIME_SERIES_2 2 0 1/2",
                             "FLOW_STATISTICS 0 24 1/2"})
        EXPECT_NE(stop(std::string(card) + "\nEND_PARAMETERS\n"), "") << card;
    EXPECT_NE(stop("TIME_LIST_2 0 24 1 hrs\n").find("stands their number"), std::string::npos);
}

TEST_F(OutputCards, ColdAndHotStarts) {
    EXPECT_EQ(hotstart.hotstart_file, "case/Hot_Start.h5");
    const struct {
        const char *value, *file;
        bool cold;
    } starts[] = {
        {"run1.h5", "case/run1.h5", false},        {"'old/run1.h5'", "old/run1.h5", false},
        {"'old\\run1.h5'", "old\\run1.h5", false}, {"default", "NONE", true},
        {"NONEXISTENT.h5", "NONE", true},
    };
    for (const auto& start : starts) {
        read("INITIAL_CONDITION_FILE " + std::string(start.value) + "\n");
        EXPECT_EQ(hotstart.ic_file, start.file);
        EXPECT_EQ(hotstart.cold_start, start.cold);
    }
    const temp_folder elsewhere;
    elsewhere.write("run1.h5", "");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(elsewhere.path());
    read("INITIAL_CONDITION_FILE run1.h5\n");
    std::filesystem::current_path(before);
    EXPECT_EQ(hotstart.ic_file, "case/run1.h5") << "the other is the state of another case";
    read("INITIAL_CONDITION_FILE none\nHOT_START_FILE saved.h5\n");
    EXPECT_EQ(hotstart.hotstart_file, "case/saved.h5");
    EXPECT_FALSE(hotstart.hotstart_write_on);
    read("HOT_START_TIME 2 days\nHOT_START_INTERVAL 2\n");
    EXPECT_TRUE(hotstart.hotstart_write_on && hotstart.hotstart_once && hotstart.hotstart_recurring);
    EXPECT_FLOAT_EQ(hotstart.hotstart_out_time, 48.0f);
    EXPECT_FLOAT_EQ(hotstart.hotstart_interval, 2.0f);
    testing::internal::CaptureStdout();
    hotstart_print();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nCold Start\n  Hot Start Output Time:       48.00 hrs\n"
              "  Hot Start Recurring Interval:   2.00 hrs\n");

    timing.start_daynum = cal2realday({2014, 5, 20, 12});
    read("INITIAL_CONDITION_DATE_TIME 2014-05-21 12:30:00\n");
    EXPECT_FLOAT_EQ(hotstart.ic_time, 24.5f);
}

TEST_F(OutputCards, SeriesAndStatistics) {
    EXPECT_EQ(read("TIME_SERIES_INCREMENT 600\nELEV_OBS_CELLS_BEGIN\n120\n121 a note\nELEV_OBS_CELLS_END\n"
                   "BED_OBS_CELLS_BEGIN\nBED_OBS_CELLS_END\n"
                   "FLOW_OBS_CELLS_BEGIN\n7\nHYDRO_OUTPUT_INTERVAL 0.5\n"  // without its end card
                   "SAVE_POINT P1 120 12.5 40.0 HYDRO SALT hydro\nSAVE_POINT P2 120 12.5\n"
                   "SAVE_POINT_BEGIN\nNAME 'Outer bar'\nCOORDINATES 500 800\nGROUPS \"FLOW SED\"\nDEPTH 3\n"
                   "SAVE_POINT_END\nFLOW_STATISTICS 24 48 0.5 hrs\nSED_STATISTICS 1\n"),
              "");
    EXPECT_TRUE(out.obs_cells_on);
    EXPECT_EQ(out.obs_groups[0].cells, (std::vector<int>{120, 121}));
    EXPECT_EQ(out.obs_groups[0].increment, 600.0f);
    EXPECT_TRUE(out.obs_groups[3].on && out.obs_groups[3].cells.empty());

    const auto& hydro = out.save_groups[0];
    EXPECT_EQ(hydro.interval, 1800.0f);
    ASSERT_EQ(hydro.points.size(), 2u);
    EXPECT_EQ(hydro.points[0].name, "\"P1\"");
    EXPECT_EQ(hydro.points[1].name, "\"Outer bar\"");
    EXPECT_EQ(hydro.points[1].y, 800.0);
    EXPECT_EQ(out.save_groups[1].points.size(), 1u);
    EXPECT_EQ(out.save_groups[2].points.size(), 1u);
    EXPECT_EQ(out.save_groups[3].points.size(), 0u);

    EXPECT_TRUE(statistics.flow.on && statistics.sediment.on && !statistics.salinity.on);
    EXPECT_EQ(statistics.flow.end, 172800.0f);
    EXPECT_EQ(statistics.flow.interval, 1800.0f);
    EXPECT_EQ(statistics.sediment.end, -3600.0f);
}

}  // namespace
}  // namespace kor
