// The records of the run's mode, the steering settings and the surface roller.
#pragma once

#include <string>

#include "base/array.h"

namespace kor {

// Wave fields exist on the flow grid in every mode above run_flow.
enum run_mode {
    run_wave = 1,
    run_flow = 2,
    run_steered = 3,
    run_wave_datasets = 4,
    run_constant_waves = 5,  // chosen by the sediment set-up
};

// What the wave model is given for its run at the wave time, which lies ahead of the flow time
enum wave_level_method {
    level_zero = 0,
    level_of_flow = 1,
    level_of_tide = 2,           // the boundaries' level at the wave time, everywhere
    level_of_flow_and_tide = 3,  // the flow's, plus the change of the boundaries' level until the wave time
};
enum wave_current_method { current_zero = 0, current_of_flow = 1 };
enum wave_bed_method { bed_of_wave_grid = 0, bed_of_flow = 1, bed_change_of_flow = 2 };

enum extrap_distance_mode { distance_given = 1, distance_computed = 2 };

struct steer_state {
    int steer_run_mode = run_steered;
    bool have_flow_cards = false;
    bool have_wave_sim = false;       // a wave simulation or wave datasets take part
    float steering_interval = -1.0f;  // s; -1: not given
    int wave_run_count = 0;           // wave runs begun, or records of the wave datasets read
    int wave_records = 0;             // how many the wave datasets have
    int flow_to_wave_wse = level_of_flow_and_tide;
    int flow_to_wave_vel = current_of_flow;
    int flow_to_wave_depth = bed_of_flow;
    bool temporal_wave_interp = true;  // wave forcing is interpolated in time between two wave times
    int wave_stress_smooth_iter = 1;   // smoothing passes, 0 to 10
    int wave_breaking_smooth_iter = 3;
    int wave_dissipation_smooth_iter = 3;
    int wave_period_smooth_iter = 4;
    int flow_to_wave_extrap_mode = distance_computed;
    float flow_to_wave_extrap = 0.0f;  // how far flow values reach beyond the flow grid, m
    int wave_to_flow_extrap_mode = distance_computed;
    float wave_to_flow_extrap = 0.0f;    // and wave values beyond the wave grid, m
    float wave_diss_threshold = 0.001f;  // breaking dissipation below it counts as none
    std::string wave_dir;                // folder of the wave simulation file, with its final separator
    std::string wave_sim_file;           // its name
    std::string wave_sim_base;           // and that without extension
    // Wave datasets inside the flow grid's data file
    std::string wave_height_path, wave_period_path, wave_direction_path, wave_diss_path, wave_rstress_path;
};
inline steer_state steer;

enum roller_scheme { roller_upwind1 = 1, roller_lax = 2, roller_upwind2 = 3 };

struct roller_state {
    bool calc_roller = false;
    bool roller_mass_flux = false;   // the roller adds to the wave mass flux
    float roller_diss_coef = 0.1f;   // its dissipation is this times 9.81 E / c
    float roller_eff_coef = 1.0f;    // the share of the breaking dissipation that feeds it
    float roller_norm_tol = 0.001f;  // at which its iteration ends, J/m2
    int roller_advection = roller_upwind1;

    // On the wave grid (i, j); empty unless the roller is on in a steered run
    array2<float> roller_energy;             // E, J/m2
    array2<float> roller_diss;               // W/m2
    array2<float> roller_strx, roller_stry;  // force per area and density along the wave grid's axes, m2/s2
};
inline roller_state roller;

}  // namespace kor
