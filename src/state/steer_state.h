// The records of the run's mode, the steering settings and the surface roller.
#pragma once

#include <string>

namespace kor {

enum run_mode { run_wave = 1, run_flow = 2, run_steered = 3, run_wave_datasets = 4 };

struct steer_state {
    int steer_run_mode = run_steered;
    bool have_flow_cards = false;
    bool have_wave_sim = false;       // a wave simulation or wave datasets take part
    float steering_interval = -1.0f;  // s; -1: not given
    int wave_run_count = 0;           // wave runs made, or wave dataset times read
    int flow_to_wave_wse = 3;         // methods for the water level, current and bed on the wave grid
    int flow_to_wave_vel = 1;
    int flow_to_wave_depth = 1;
    bool temporal_wave_interp = true;  // wave forcing is interpolated in time between two wave times
    int wave_stress_smooth_iter = 1;   // smoothing passes, 0 to 10
    int wave_breaking_smooth_iter = 3;
    int wave_dissipation_smooth_iter = 3;
    int wave_period_smooth_iter = 4;
    int flow_to_wave_extrap_mode = 2;    // 1 the distance is given, 2 it is computed
    float flow_to_wave_extrap = 0.0f;    // how far flow values reach beyond the flow grid, m
    int wave_to_flow_extrap_mode = 2;    // the same for wave values beyond the wave grid
    float wave_to_flow_extrap = 0.0f;    // m
    float wave_diss_threshold = 0.001f;  // breaking dissipation below it counts as none
    std::string wave_dir;                // folder of the wave simulation file, with its final separator
    std::string wave_sim_file;           // its name
    std::string wave_sim_base;           // and that without extension
    // Wave datasets inside the flow grid's data file
    std::string wave_height_path, wave_period_path, wave_direction_path, wave_diss_path, wave_rstress_path;
};
inline steer_state steer;

struct roller_state {
    bool calc_roller = false;
    bool roller_mass_flux = false;  // the roller adds to the wave mass flux
};
inline roller_state roller;

}  // namespace kor
