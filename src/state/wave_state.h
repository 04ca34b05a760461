// The record of the spectral wave model: options, grid, the spectrum and fields of the pass in hand, and its
// results. The run driver fills it, the transformation works on it, and the steering writes the flow's depth,
// level and current into it and takes the results out.
//
// Fields are indexed (i, j) and are either on the file's grid (1..ni, 1..nj) or on the computational grid of
// the pass (1..ni_c, 1..nj_c; see wave_orientation.h). Computational fields have a margin of one cell all
// round (0..ni_c + 1, 0..nj_c + 1), which holds 0, and 1 in wet_mask. Corner (i, j) is the lower-left corner
// of cell (i, j).
#pragma once

#include <string>
#include <vector>

#include "base/angles.h"
#include "base/array.h"
#include "state/wave_options.h"
#include "state/wave_orientation.h"

namespace kor {

inline constexpr float g_wave = 9.806f;  // m/s2
inline constexpr float wave_pi = 3.1415927f;
inline constexpr float wave_land_depth = -2.0002f;  // tot_depth of every land cell
inline constexpr int wave_max_bins = 50;            // frequencies, and directions, of a spectrum
inline constexpr int wave_no_structure = 10000;     // struc_col_min of a grid without structures, plus 1

enum wave_pass_kind { only_pass = 0, first_pass = 1, second_pass = 2 };
enum wave_regrid { all_directions = 0, seven_directions_kept = 1, directions_merged = 2 };

// The codes of wet_mask. "Below" is row j - 1, "above" row j + 1, "behind" column i - 1.
enum wave_cell_code {
    cell_blocked = -1,
    cell_dry = 0,
    cell_wet = 1,
    cell_side = 2,  // in the first or last row, or beside a blocked cell
    cell_land_below = 4,
    cell_land_above = 5,
    cell_land_behind_below = 6,
    cell_land_behind_above = 7,
    cell_land_behind = 8,
    cell_side_land_behind = 9,
};

enum wave_structure_type {
    struc_feature = 1,
    struc_runup = 2,
    struc_floating = 3,
    struc_mound = 4,
    struc_mound_5 = 5,  // a bottom mound that lets less water over its crest
    struc_porous = 6,
    struc_permeable = 7,
};

struct wave_structure {
    wave_cell cell;  // on the file's grid
    int type = struc_feature;
    float given = 0.0f;  // the value of the structure file; below -999: none
    // For the water level of the spectrum in hand, m: depth of a feature, height of a run-up cell, draft of a
    // floating breakwater, given depth of a porous one, crest elevation of a mound.
    float value = 0.0f;
    float depth_before = 0.0f;  // types 6 and above: the cell's depth without the structure, m
};

struct wave_reflection {
    wave_cell cell;      // on the computational grid
    float coef = 0.0f;   // reflected over incident height
    float angle = 0.0f;  // degrees
};

struct wave_file_names {
    std::string opts_file = "options.std", dep_file = "dep.in", curr_file = "current.in";
    std::string spec_file = "spec.in", spec2_file = "wave.spc", struc_file = "struct.dat";
    std::string level_file = "eta.in", mud_file = "mud.dat", fric_file = "friction.dat";
    std::string fref_file = "forward.dat", bref_file = "backward.dat", wind_file = "wind.dat";
    std::string wave_file = "wavfld", obse_file = "spec.out", selht_file = "selhts.out";
    std::string nest_file = "nest.out", break_file = "break", rads_file = "radstress";
    std::string zelb_file = "kor-wave_out.h5", setup_file = "setup.wav";
};

struct map_point {
    double x = 0.0, y = 0.0;  // m
};

// What is given on the file's grid.
struct wave_grid {
    int ni = 0, nj = 0;          // never exchanged
    float dx = 0.0f;             // cell size on the depth file's first line, m
    array1<float> dx_in, dy_in;  // cell widths, m
    double wave_origin_x = 0.0, wave_origin_y = 0.0;
    float wave_grid_angle = 0.0f;  // degrees, anticlockwise
    float wave_grid_sin = 0.0f, wave_grid_cos = 1.0f;
    map_point on_map(double x, double y) const {  // from distances along the grid's axes
        return {wave_origin_x + x * wave_grid_cos - y * wave_grid_sin,
                wave_origin_y + x * wave_grid_sin + y * wave_grid_cos};
    }

    // The steering writes these five before each of its wave runs but the first.
    array2<float> depth_base;                // still-water depth, m; land is negative
    array2<float> level_base;                // water level of the spectrum in hand, m
    array2<float> curr_u_base, curr_v_base;  // the flow's current along the file's axes, m/s
    array2<int> dry_base;                    // 1: the flow has fallen dry here, the cell is land for this run
    // The shares of the current along either axis that a march along that axis meets. Beyond the flow grid
    // they fade, for the waves come from still water. The steering sets them once.
    array2<float> curr_u_share, curr_v_share;

    array2<float> depth_in;              // depth with water level and structures, m
    array2<float> fref_coef, bref_coef;  // reflection coefficients; empty without a field

    // All structures in the order in which they shape the depth; the four lists are made from it.
    std::vector<wave_structure> structures;
    std::vector<wave_structure> feature_cells, runup_cells;
    std::vector<wave_structure> barrier_cells;  // types 3, 6 and above
    std::vector<wave_structure> mound_cells;    // types 4 and 5
};

// The input spectrum of the pass. Bins count from 1.
struct wave_spectrum {
    int nf_in = 0, nd_in = 0;  // frequencies and directions of the input file
    array1<float> freq_in{wave_max_bins};
    int nf_calc = 0;                 // frequencies in use
    int dir_first = 1, nd_calc = 0;  // first and last direction bin in use
    int dir_regrid = all_directions;
    array1<float> freq_calc{wave_max_bins}, dfreq_calc{wave_max_bins};  // Hz
    float dtheta = 0.0f;                                                // width of a direction bin, radians
    array1<float> dir_angle{wave_max_bins};                             // radians from the march
    array1<float> dir_cos{wave_max_bins}, dir_sin{wave_max_bins};
    // (frequency, direction): m2/Hz/rad as read, m2 in each bin once it is prepared for the transformation
    array2<float> spec2d{wave_max_bins, wave_max_bins};

    float hs_in = 0.0f;                // significant height, m
    float href = 0.0f;                 // that of the nest points, m
    float hs_factor = 4.0f;            // height = hs_factor * sqrt(energy)
    float spec_fp = 0.0f;              // peak frequency, Hz
    int fp_bin = 1;                    // the bin nearest to it
    float wave_tp = 0.0f;              // peak period, s
    float wave_l0 = 0.0f;              // deep-water length of the significant period, m
    float principal_dir = 0.0f;        // radians
    float spec_angle = 0.0f;           // from which nested spectra count their directions, degrees
    float water_level = 0.0f;          // of the spectrum's record, m
    int spec_date = 0, spec_time = 0;  // time stamp div and mod 100000; or 0 and a plain index

    float wind_speed = 0.0f;         // m/s
    float record_wind_speed = 0.0f;  // the same before a wind field halves it
    // Where the wind blows to. It is read and turned in degrees; when the pass is prepared,
    // fix_wind_dir() gives it to the march and to the results.
    float wind_degrees = 0.0f;
    float wind_dir = 0.0f;    // radians from the march
    float wind_omega = 0.0f;  // limiting angular frequency of the wind sea, 1/s
    array1<float> wind_dir_weight{wave_max_bins};
    void fix_wind_dir() { wind_dir = wind_degrees * radians_per_degree; }

    // By row of the offshore column
    array1<float> bnd_height_factor;  // multiplies the energy
    array1<float> bnd_shift;          // turn of the spectrum, in direction bins
    array1<float> bnd_height;         // incident height, m
    array1<float> bnd_dir;            // incident direction, radians
};

// What the transformation is given on the computational grid; made afresh for every pass.
struct wave_pass_fields {
    int imod = lower_left;
    int ni_c = 0, nj_c = 0;
    array1<float> dx_c, dy_c;                // cell widths, m
    array2<float> tot_depth;                 // m
    float depth_max = 0.0f;                  // of the still water, m
    array2<int> wet_mask;                    // wave_cell_code
    array2<float> corner_depth;              // corners 1..ni_c + 1, 1..nj_c + 1
    array1<float> col_depth_min;             // (i): smallest depth of column i, and of column 2 for i = 1
    array1<int> col_varies2, col_varies3;    // (i): 1 once two, or three, columns from i on vary across
    array2<float> curr_u, curr_v;            // m/s
    array2<float> curr_u_face, curr_v_face;  // at the corners
    array2<float> wind_u, wind_v;            // m/s; 0 unless wind_found
    array2<float> bfric;                     // bottom friction coefficient
    array2<float> mud_visc;                  // mud parameter; 0 without a mud field
    float fric_max = 0.0f;

    int struc_col_min = wave_no_structure;  // the column before the first one with a structure
    // By entry of mound_cells, from 1: the water depth over the crest, m, negative for an emerged crest
    // (this, not the crest elevation, is the mound's value in the march), and 1 where the water level falls
    // behind it.
    array1<float> mound_level;
    array1<int> mound_upslope;

    bool block_on = false;  // there is a file of blocked cells
    bool fwd_refl_on = false, bwd_refl_on = false;
    std::vector<wave_reflection> fwd_refl_cells, bwd_refl_cells;
};

// Results on the computational grid. The transformation leaves directions in degrees from the march; after
// wave_postproc wv_dir, swell_dir and sea_dir count from the file's first axis. Vectors stay in computational
// axes.
struct wave_results {
    array2<float> wv_height_calc;     // significant height of the pass, m
    array2<float> wv_height;          // as reported: with reflected waves and both passes, m
    array2<float> wv_period, wv_dir;  // s, degrees
    array2<float> wv_wavenum;         // at the cell's peak, 1/m; the phase speed after the roller step
    array2<float> wv_setup;           // wave set-up, m
    array2<float> setup_level;        // highest water level that the waves reach, m
    // Reflected waves, or the first pass; these stay on the first pass's grid and in its frame, in degrees.
    array2<float> wv_height2, wv_period2, wv_dir2;
    // A second pass finds the first pass's values here, turned to its own grid and frame.
    array2<float> swell_height, swell_period, swell_dir, sea_height, sea_period, sea_dir;
    array2<int> brk_flag;               // 1: breaking
    array2<float> brk_diss;             // breaking dissipation; negative
    array2<float> rs_xx, rs_xy, rs_yy;  // radiation stresses per unit density, m3/s2
    array2<float> rs_gradx, rs_grady;   // wave forcing, m2/s2
    // (point, frequency, direction), m2/Hz/rad: at kout_cells, then at nest_cells; 0 at the start of a pass
    array3<float> spec_save;
};

// What else the first of two passes leaves for the second, on its own grid.
struct wave_first_pass {
    int stamp = 0;
    array2<float> wv_setup, setup_level, brk_diss;
    array2<int> brk_flag;
};

struct wave_model_state : wave_file_names,
                          wave_options,
                          wave_grid,
                          wave_spectrum,
                          wave_pass_fields,
                          wave_results {
    int itms = 0;  // spectra begun or skipped so far
    int wave_pass = only_pass;
    int iprp_run = waves_alone;  // iprp for this pass; wind_chooses_corner when the wind alone makes the sea
    int iwvbk_run = battjes_janssen;  // the breaking formula of this pass
    int isteer = 0, iidate = 0;       // 1 in a labelled series of runs, and the number of its cycle
    bool wind_found = false;          // a wind field is in use
    int spectra_skipped = 0;          // whole steering intervals before the flow's start time
    bool lack_of_water_told = false, opposing_wind_told = false, raised_waves_told = false;
    bool has_had_wind = false;  // a pass of this run, from a spectrum or the wind file
    double saved_hours = 0.0;   // that time, in a steered run; above 0 the run continues another
    wave_first_pass first;

    bool is_in_series() const { return isteer == 1; }
    bool continues_run() const { return saved_hours > 0.0; }
    wave_orientation orientation() const { return {imod, ni, nj}; }
};
inline wave_model_state wave;

}  // namespace kor
