// How the flow model and the wave model meet: the run's mode, the steering settings and the surface roller.
#pragma once

#include <string>

#include "base/text_stream.h"

namespace kor {

enum run_mode { run_wave = 1, run_flow = 2, run_steered = 3, run_wave_datasets = 4 };

struct steer_state {
    int steer_run_mode = run_steered;
    bool have_flow_cards = false;
    bool have_wave_sim = false;       // a wave simulation or wave datasets take part
    float steering_interval = -1.0f;  // s; -1: not given
    int flow_to_wave_wse = 3;         // methods for the water level, current and bed on the wave grid
    int flow_to_wave_vel = 1;
    int flow_to_wave_depth = 1;
    std::string wave_dir;       // folder of the wave simulation file, with its final separator
    std::string wave_sim_file;  // its name
    std::string wave_sim_base;  // and that without extension
};
extern steer_state steer;

void steer_default();
bool steering_cards(text_stream& cards, const std::string& card);
void steer_first_wave_run();
void wave_eval();  // wave forcing at the current time

void roller_default();
bool roller_cards(text_stream& cards, const std::string& card);
void roller_print();

}  // namespace kor
