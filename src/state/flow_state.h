// The records that the whole flow model shares: the fields of the flow and of the equations being assembled,
// the settings of the physics, and the clock with the settings of the solution.
//
// Suffix 1 marks the previous time level, suffix 2 the one before it. Values are in SI units.
#pragma once

#include <string>
#include <string_view>

#include "base/array.h"

namespace kor {

inline constexpr float gravity = 9.81f;
inline constexpr float gravinv = 0.101936795f;  // water level = pressure variable p times this

enum turbulence_code {
    turbulence_constant,
    turbulence_falconer,
    turbulence_parabolic,
    turbulence_subgrid_wu,
    turbulence_mixing_length,
    turbulence_subgrid,
};

enum density_formula_code { density_given, density_eckart, density_eos80, density_unesco };
enum viscosity_formula_code {
    viscosity_given,
    viscosity_of_temperature,
    viscosity_of_temperature_and_salinity,
};
enum coriolis_plane_code { f_plane = 1, beta_plane = 2 };

struct flow_state {
    // The state (cells: i; faces: k, i)
    cell_array<int> iwet, iwet1;    // 1 wet, 0 dry
    cell_array<int> inarrow;        // 1: a wet cell with at least two dry neighbours
    face_array<float> flux, flux1;  // volume flux out of cell i through its face k, m3/s
    face_array<float> flux_moved;   // three levels only: with the share of earlier steps; it takes h1 to h
    cell_array<float> p, p1, p2;    // 9.81 times water level, m2/s2
    face_array<float> pk;           // p on the faces
    cell_array<float> dpx, dpy;     // its gradient, m/s2
    cell_array<float> eta;          // water level, m; -999 where a cell has none
    cell_array<float> uv;           // current speed, m/s
    cell_array<float> h, h1, h2;    // total water depth, m
    cell_array<float> flood_depth;  // of a dry cell, were it filled to the level of its neighbours, m
    face_array<float> hk;           // depth on the faces, m
    cell_array<float> u, u1, u2;    // depth-averaged velocity, m/s
    cell_array<float> v, v1, v2;
    cell_array<float> dux, duy, dvx, dvy;  // its gradients, 1/s
    cell_array<float> vis;                 // eddy viscosity, m2/s
    face_array<float> visk;                // on the faces, for the momentum equations
    face_array<float> viskt;               // on the faces, as the transport equations use it
    cell_array<float> dwall;   // distance to the nearest wall or dry cell, m (mixing-length model only)
    cell_array<float> us, vs;  // wave flux velocity, m/s
    cell_array<float> fcor;    // Coriolis parameter, 1/s
    cell_array<float> h0;      // initial depth, m (water balance only)

    // The equation being assembled
    face_array<float> acoef;                // neighbour coefficients
    cell_array<float> su, sv, sp;           // source of u (or of a scalar), source of v, linearised sink
    cell_array<float> spu, spv;             // sinks of the momentum equations as solved
    cell_array<float> su_st, sv_st, sp_st;  // parts of the momentum terms that stay constant within a step
    cell_array<float> sup_st, spp_st;       // of the pressure correction: the previous levels' p as the time
                                            // scheme weighs them, m2/s2, and its sink
    cell_array<float> pp, dppx, dppy;       // pressure correction and its gradient, m2/s2
    cell_array<float> anbsum, dcoef;  // sum of neighbour coefficients and velocity-correction coefficient
    cell_array<float> ddcoefx, ddcoefy;
    cell_array<float> uhat, vhat;  // pseudo-velocities of the face-flux interpolation
    cell_array<float> duhatx, duhaty, dvhatx, dvhaty;
    cell_array<float> pres_res, velx_res, vely_res;  // normalised residuals
    cell_array<float> detax, detay;                  // water-level gradient of the explicit schemes

    // Water
    float water_density = 1025.0f;       // kg/m3
    float water_temperature = 15.0f;     // deg C
    float water_salinity = 35.0f;        // ppt
    float water_viscosity = 1.1812e-6f;  // m2/s
    int density_formula = density_eos80;
    int viscosity_formula = viscosity_of_temperature_and_salinity;

    // Wetting and drying, m
    float min_depth = 0.05f;
    float drying_depth = 0.05f;
    float drying_depth_one_cell = 0.25f;  // in channels one cell wide
    float drying_depth_two_cell = 0.1f;   // in channels two cells wide
    bool water_ponding = false;           // wet areas without a connection to a boundary stay wet
    bool cut_off_reported = false;        // that no water at all has one
    bool narrow_channels = false;

    int coriolis_plane = f_plane;
    float coriolis_f0 = 0.0f;  // at the grid's latitude, 1/s
    bool wave_mass_flux = false;

    // Eddy viscosity
    int turbulence_model = turbulence_subgrid;
    float eddy_constant = 1.0e-6f;  // m2/s
    float eddy_bottom = 0.0667f, eddy_horiz = 0.2f, eddy_wave = 0.5f, eddy_wave_breaking = 0.1f;
    float eddy_max = 20.0f;  // m2/s

    // Kept with their cards; no computation reads them
    bool cross_diffusion = false, volume_correction = false;

    // Water balance, summed over the run, m3
    bool water_balance = false;
    double wb_dv = 0, wb_qbnd = 0, wb_qnet = 0, wb_rain = 0, wb_evap = 0, wb_dvmax = 0;
};
inline flow_state flow;

enum solution_scheme_code { scheme_implicit, scheme_explicit, scheme_semi_implicit };
inline constexpr std::string_view solution_scheme_names[] = {"IMPLICIT", "EXPLICIT", "SEMI-IMPLICIT"};
enum temporal_scheme_code { scheme_two_level = 1, scheme_three_level };
enum advection_scheme {
    adv_scheme_none = 0,
    adv_scheme_upwind,
    adv_scheme_hybrid,
    adv_scheme_powerlaw,
    adv_scheme_exponential,
    adv_scheme_hlpa,
    adv_scheme_gamma,
    adv_scheme_cubista,
    adv_scheme_alvsmart,
    adv_scheme_hoab  // the schemes behind it run as upwind
};

struct time_state {
    int ntime = 0;               // steps taken
    int nramp = 0;               // steps in the ramp
    int spinup_iterations = 0;   // kept with its card; no computation reads it
    int progress_interval = 20;  // steps between progress reports
    float dt = 0, dt_prev = 0;   // time step and the one before it, s
    double dt_base = 0;          // as given, s; the step in force is dt_base / 2^halving_count
    double dt_dp = 0;            // dt in double precision; advances the clock
    double time_start = 0;       // s
    float time_sec = 0;          // current model time, s
    double time_sec_dp = 0;      // the clock itself
    float time_hrs = 0;          // h
    double time_end = 0;         // s
    double duration_run = 0;     // h
    bool duration_given = false;
    float ramp = 0;           // start-up factor, 0 to 1
    float duration_ramp = 0;  // h
    int start_date[6] = {};   // year, month, day, hour, minute, second
    int start_yday = 0;       // day of the year
    double start_daynum = 0;  // day number, from 1899-12-30, with the fraction of the day
    double start_hours = 0;   // the same in hours
    double year_hours = 0;    // hours at 1 January of the start year
    float start_yhours = 0;   // from there to the start, h
    double ref_julian = 0;    // Julian day of the start, from which the times in output files count

    int steps_since_dt_change = 0;
    int halving_count = 0;
    bool variable_timestep = true;  // a diverging step is repeated with half the time step

    int solution_scheme = scheme_implicit;
    int temporal_scheme = scheme_two_level;  // of the current step
    float implicit_weight = -1.0f;           // weight w of the three-level scheme
    float tl_c1 = 0, tl_c2 = 0, tl_c3 = 0;   // its coefficients 1 + w/2, 1 + w, w/2
    int explicit_order = 1;
    int riemann_solver = 2;
    bool predictor_corrector = false;
    int adv_scheme = adv_scheme_exponential;
    bool skewness_correction = true;
    int iter_print_interval = 10;  // outer iterations between two residual lines
    float pres_max_res = 1.0e-3f, pres_target_res = 1.0e-4f, pres_min_res = 1.0e-8f, pres_ratio_max = 0.5f;
    float vel_max_res = 0.01f, vel_target_res = 1.0e-3f, vel_min_res = 1.0e-7f, vel_ratio_max = 1.0f;
    float pres_cor_fac = 0.2f;       // damping of the pressure correction
    float water_level_max = 196.2f;  // 9.81 times the limit of the water level, m2/s2
    float velocity_max = 10.0f;      // m/s
    int make_flow_1d = 0;
    int omp_threads = 1;      // the most that the run takes
    int omp_threads_max = 0;  // processors of this computer
    int flow_iter = 0;        // outer iteration of the current step
};
inline time_state timing;

// Whether the three-level scheme is in use, and with it the arrays with suffix 2.
inline bool three_level() {
    return timing.implicit_weight > 1e-4f && timing.solution_scheme == scheme_implicit;
}

}  // namespace kor
