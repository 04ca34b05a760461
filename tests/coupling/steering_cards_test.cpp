#include <gtest/gtest.h>

#include "coupling/steering.h"
#include "support/take_cards.h"

namespace kor {
namespace {

void read_card(const std::string& line) { EXPECT_TRUE(take_cards(steering_cards, line).empty()) << line; }

TEST(SteeringCards, ChooseMethodsByTheFirstLetters) {
    const struct {
        const char* word;
        int wse, vel, depth;
    } cases[] = {
        {"1", 0, 0, 0}, {"NONE", 0, 0, 0},        {"none", 0, 0, 0},  {"LAST", 1, 1, 1}, {"last", 2, 1, 1},
        {"3", 3, 1, 2}, {"TIDAL_LEVEL", 3, 1, 2}, {"TIDAL", 2, 1, 2}, {"0", 2, 1, 2},    {"2", 2, 1, 2},
    };
    for (const auto& c : cases) {
        steer_default();
        read_card(std::string("WAVE_WATER_LEVEL ") + c.word);
        read_card(std::string("FLOW-TO-WAVE_CURRENT_VELOCITY ") + c.word);
        read_card(std::string("FLOW_TO_WAVE_DEPTH ") + c.word);
        EXPECT_EQ(steer.flow_to_wave_wse, c.wse) << c.word;
        EXPECT_EQ(steer.flow_to_wave_vel, c.vel) << c.word;
        EXPECT_EQ(steer.flow_to_wave_depth, c.depth) << c.word;
    }
}

TEST(SteeringCards, SettleFilesIntervalAndSmoothing) {
    steer_default();
    read_card("KOR-WAVE_SIM_FILE C:\\runs\\bay.dat");
    EXPECT_EQ(steer.wave_dir, "C:\\runs\\");
    EXPECT_EQ(steer.wave_sim_file, "bay.sim");
    EXPECT_EQ(steer.steer_run_mode, run_steered);
    read_card("STEERING_INTERVAL 3");
    EXPECT_EQ(steer.steering_interval, 10800.0f);
    read_card("WAVE_PERIOD_SMOOTHING_ITERATIONS 25");
    read_card("WAVE_STRESS_SMOOTH_ITER -3");
    EXPECT_EQ(steer.wave_period_smooth_iter, 10);
    EXPECT_EQ(steer.wave_stress_smooth_iter, 0);
    read_card("WAVE_EXTRAPOLATION_DISTANCE 2 km");
    EXPECT_EQ(steer.wave_to_flow_extrap, 2000.0f);
    EXPECT_EQ(steer.wave_to_flow_extrap_mode, 1);
    EXPECT_EQ(steer.flow_to_wave_extrap_mode, 2);
    read_card("WAVE_DISS_DATASET any.h5 'Waves/Dissipation'");
    EXPECT_EQ(steer.wave_diss_path, "Waves/Dissipation");
    EXPECT_EQ(steer.steer_run_mode, run_wave_datasets);
    EXPECT_FALSE(is_steering_card("GRID_FILE"));
    steer_default();
}

}  // namespace
}  // namespace kor
