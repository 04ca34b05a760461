// The records of output, hot start and statistics.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/array.h"
#include "base/text_output.h"

namespace kor {

// Datasets that are written together, at the same times and into one file.
enum output_group_number {
    group_wse = 1,
    group_vel,
    group_eddy,
    group_sed,
    group_morph,
    group_salt,
    group_wave,
    group_met,
    group_trans,  // only lends its times and file to sediment and salinity
    group_bedcomp,
    group_sedfrac,
    group_waveadv,  // wave details; no datasets of its own
    group_fric,
    output_group_count = group_fric
};

struct output_group {
    bool on = false;                 // written at its times
    int list_no = 0;                 // the time list that it follows; 0 none
    std::vector<double> times;       // its own copy, h, ascending
    std::size_t next_index = 0;      // the first of its times that the clock has not left behind
    std::optional<double> met_time;  // the last of its times that was due, h
    double met_clock = 0.0;          // the model time at which it was, s
    std::string file;
};

inline constexpr int time_list_count = 4;

// Cells whose values go into text series, one file for each dataset.
enum obs_cell_group_number { obs_time_series, obs_flow_rate, obs_transport, obs_bed };
inline constexpr int series_group_count = 4;
struct obs_cell_group {
    std::string name;
    bool on = false;              // its cards are given
    float increment = 0.0f;       // s between two lines
    std::vector<int> cells = {};  // as the cards number them; active cells from the set-up on
};

// The same for points.
enum save_point_group_number { points_hydro, points_sediment, points_salinity, points_waves };
struct save_point_group {
    struct point {
        std::string name;         // in quotation marks
        int cell = 0;             // as the card numbers it; the nearest active cell from the set-up on
        double x = 0.0, y = 0.0;  // on the map, m
    };
    std::string name;
    float interval = 0.0f;           // s between two lines
    bool interval_has_unit = false;  // its card names one
    std::vector<point> points = {};

    bool has_points() const { return !points.empty(); }
};

struct out_state {
    std::string sim_label = "Simulation";            // the group that holds all datasets of a file
    std::string output_path;                         // begins the name of every output file
    std::string tecplot_dat_file, tecplot_his_file;  // latest state, and every zone of the run
    std::string sol_file, diag_file;                 // datasets without a group; fields of a failed step
    int repeated_steps = 0;                          // failures that the run could recover from, so far
    int zelb_compression = 0;                        // of datasets in data files

    array1<output_group> groups{output_group_count};
    array1<std::vector<double>> time_lists{time_list_count};  // h
    array1<bool> time_list_has_unit{time_list_count};         // its card names one
    std::vector<std::string> ascii_files;  // text datasets that this run has begun; kept by their writer
    std::optional<text_output> tecplot_history;  // open from the first output to the end of the run

    // Kinds of files
    bool super_files_output = false;  // datasets as text, listed in a super file
    bool tecplot_files_output = false;
    // Datasets beyond those that a group always has
    bool cell_area_output = false;
    bool vel_mag_output = true;
    bool total_vel_output = false, total_vel_mag_output = false;  // with the wave flux
    bool pressure_output = false, total_depth_output = false;
    bool pred_water_depth_output = false, pred_water_level_output = false, pred_cur_vel_output = false;
    bool velocity_gradient_output = false, velocity_curvature_output = false;
    bool water_level_gradient_output = false, streamwise_curvature_output = false;
    bool pres_grad_output = false, pres_cor_output = false, pres_cor_grad_output = false;
    bool pressure_residuals_output = false, velocity_residuals_output = false, vol_res_output = false;
    bool conc_output = true, capac_output = true, frac_susp_output = false, morph_output = true;
    bool wave_details_output = false;  // switches the wave datasets on together
    bool wave_break_index_output = false, wave_diss_output = false, wave_rad_output = false;
    bool wave_orb_vel_output = false, wave_length_output = false;
    bool wave_vel_output = false, wave_vel_mag_output = false;  // wave flux velocity
    bool roller_energy_output = false, roller_stress_output = false, roller_diss_output = false;
    bool wind_mag_output = false, wind_stress_output = false, wind_stress_mag_output = false;
    bool atm_pres_output = false, atm_pres_grad_output = false;
    bool mean_bed_shear_output = false, norm_bed_rough_output = false, norm_bed_app_rough_output = false;

    bool obs_cells_on = false;
    std::array<obs_cell_group, series_group_count> obs_groups = {
        {{"Time_Series"}, {"Flow_Rate"}, {"Transport"}, {"Bed_Composition"}}};
    bool save_points_on = false;
    std::array<save_point_group, series_group_count> save_groups = {
        {{"HYDRO"}, {"SEDIMENT"}, {"SALINITY"}, {"WAVES"}}};
    std::string save_point_label;
};
inline out_state out;

struct hotstart_state {
    // The state that the run starts from
    bool cold_start = true;  // no initial-condition file is read
    std::string ic_file = "Initial_Cond_File.h5", ic_folder = "Datasets/";
    double ic_time = -999.0;     // h; negative: not given
    float hotstart_time = 0.0f;  // start of a run that goes on from a file, h

    // The states that it saves
    bool hotstart_write_on = false;
    std::string hotstart_file, hotstart_folder = "Datasets/";
    bool hotstart_once = false, hotstart_recurring = false;
    float hotstart_out_time = 0.0f, hotstart_interval = 0.0f;  // h

    double last_output_time = -1.0;  // h; output acts only after it

    // What the initial-condition file gave
    bool wse_read = false, pres_read = false, flux_read = false, bed_read = false;
    bool conc_to_equilibrium = false;  // no concentrations: they start in equilibrium
};
inline hotstart_state hotstart;

struct stat_group {
    bool on = false;
    int count = 0;                                       // samples taken
    float start = -1.0f, end = -1.0f, interval = -1.0f;  // of the sampled time, s; negative: not given
    float first_sample = 0.0f, last_sample = 0.0f;       // their times, s
    bool shortened = false;                              // a hot start has moved the start
};
struct stat_state {
    stat_group global;  // the times of the groups that have none
    stat_group flow, sediment, salinity, wave;
    std::string stat_file, stat_group_path;  // the path ends with "/"

    // Cells (i), for the groups that are on. Means are sums until the window ends.
    cell_array<float> cur_max_u, cur_max_v, cur_max_mag;  // each component of largest size, and speed, m/s
    cell_array<float> cur_res_u, cur_res_v, cur_res_mag;  // mean current and its speed, m/s
    cell_array<float> wl_max, wl_grad_max;                // water level, m, and its slope
    cell_array<float> hydroperiod;                        // share of the samples in which the cell is wet
    cell_array<float> flow_curv;                          // mean curvature of the streamlines, 1/m
    cell_array<float> cur_grad_max;                       // gradient of u or v, 1/s
    cell_array<float> dudx_max, dudy_max, dvdx_max, dvdy_max;    // second derivatives, 1/(m s)
    cell_array<float> pres_res_avg, velx_res_avg, vely_res_avg;  // normalised residuals
    cell_array<float> pres_res_max, velx_res_max, vely_res_max;
    cell_array<float> courant_max_x, courant_max_y, froude_max_x, froude_max_y;  // not on a mesh
    cell_array<float> gq_courant_x, gq_courant_y, gq_froude_x, gq_froude_y;  // grid quality; not on a mesh

    cell_array<float> sed_max_x, sed_max_y, sed_max_mag;  // transport, kg/m/s
    cell_array<float> sed_net_x, sed_net_y, sed_net_mag;  // its mean
    cell_array<float> sed_gross;                          // the mean of its size
    cell_array<float> conc_res_avg;

    cell_array<float> sal_avg, sal_res_avg;  // ppt, and residual

    cell_array<float> wave_height_max, ursell_max;  // m, and Ursell number
    cell_array<float> wave_breaking_max;            // dissipation, W/m2
};
inline stat_state statistics;

}  // namespace kor
