#include <gtest/gtest.h>

#include "base/messages.h"
#include "base/run_state.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

TEST(SteeringSummary, ShowsTheFilesAndMethodsOfEachMode) {
    const temp_folder folder;
    run_default();
    run.card_dir = "runs/";
    run.card_file = "runs/a.korcards";
    run.input_version = 4.1f;
    const auto summary = [&](int mode) {
        steer.steer_run_mode = mode;
        diag_file = folder.file("log.txt");
        log_restart();
        steering_print();
        return read_text_file(diag_file);
    };
    steer_default();
    steer.wave_dir = "waves/";
    steer.wave_sim_file = "b.sim";
    steer.steering_interval = 5400.0f;
    steer.flow_to_wave_wse = 7;  // no method
    steer.flow_to_wave_depth = 2;
    steer.wave_height_path = "Waves/Height";

    const std::string flow_block =
        "\n"
        "KOR-Flow Path:                  runs/\n"
        "KOR-Flow Card File:             a.korcards\n"
        "Input Version:                  4.10\n";
    EXPECT_EQ(summary(run_flow), flow_block);
    EXPECT_EQ(summary(run_steered), flow_block +
                                        "\n"
                                        "KOR-Wave Path:                  waves/\n"
                                        "KOR-Wave Sim File:              b.sim\n"
                                        "\n"
                                        "Steering Mode:                  ON\n"
                                        "Steering Interval:              1.500 hrs\n"
                                        "Wave-to-Flow Coupling:\n"
                                        "  Temporal Interpolation:       LINEAR\n"
                                        "\n"
                                        "Wave-to-Flow Coupling:\n"
                                        "  Temporal Extrapolation: \n"
                                        "    Water Level: \n"
                                        "    Current Velocities:\n"
                                        "      vel(wave_time,wave_grid) = vel(flow_time,flow_grid)\n"
                                        "    Bed Elevation: \n"
                                        "      zb(wave_time,wave_grid) = zb(start_time,wave_grid) \n"
                                        "           + zb(flow_time,flow_grid) - zb(start_time,flow_grid)\n");
    EXPECT_EQ(summary(run_wave_datasets), flow_block +
                                              "Wave Height Dataset:            Waves/Height\n"
                                              "Wave Period Dataset:            \n"
                                              "Wave Direction Dataset:         \n"
                                              "Wave Dissipation Dataset:       \n"
                                              "Radiation Stress Dataset:       \n");
    diag_file.clear();
    run_default();
    steer_default();
}

}  // namespace
}  // namespace kor
