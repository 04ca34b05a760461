// The record of sediment transport: its settings, the size classes and bed layers as the cards describe them,
// and the arrays that the initialisation makes of them.
//
// Suffix 1 marks the previous time level, suffix 2 the one before it. Classes count from fine to coarse,
// layers from the top; layer 1 is the mixing layer.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/array.h"

namespace kor {

// ---- Choices

enum sed_formulation_code { sed_net = 1, sed_advection_diffusion, sed_exner };
enum sed_formula_code { formula_lund = 1, formula_van_rijn, formula_watanabe, formula_soulsby, formula_wu };
enum tlc_method_code { tlc_constant, tlc_exponential, tlc_rouse };
enum conc_profile_code { profile_exponential = 1, profile_rouse, profile_lund, profile_van_rijn };
enum bedslope_code { bedslope_unset = -1, bedslope_none, bedslope_dey, bedslope_bailard, bedslope_wu };
enum hidexp_code {
    hidexp_unset = -1,
    hidexp_none,
    hidexp_egiazaroff,
    hidexp_parker,
    hidexp_wu,
    hidexp_ashida_michiue,
    hidexp_hayashi
};
enum sed_inflow_code { inflow_capacity = 1, inflow_given_rate };
enum adapt_total_code {
    adapt_total_length = 1,
    adapt_total_time,
    adapt_total_spatial,
    adapt_total_eros_depo,
    adapt_total_max,       // the larger of the bed-load and suspended-load lengths
    adapt_total_weighted,  // their mean, weighted by the loads
};
enum adapt_susp_code {
    adapt_susp_length = 1,
    adapt_susp_time,
    adapt_susp_alpha,
    adapt_susp_eros_depo,
    adapt_susp_armanini,
    adapt_susp_lin,
    adapt_susp_gallappatti,
    adapt_susp_xbeach
};
enum adapt_bed_code {
    adapt_bed_length = 1,
    adapt_bed_time,
    adapt_bed_spatial,
    adapt_bed_eros_depo,
    adapt_bed_depth
};

// ---- Size classes and bed layers as they are given; a negative value: not given

enum diam_kind_code { diam_not_given, diam_characteristic, diam_limits };
enum fall_kind_code { fall_not_given, fall_given, fall_soulsby, fall_wu };
enum crit_kind_code { crit_not_given, crit_shields_given, crit_stress_given, crit_soulsby, crit_wu };

struct sed_size_class {
    std::string name;
    int diam_kind = diam_not_given;
    float diameter = -1.0f, diam_lower = -1.0f, diam_upper = -1.0f;  // mm
    std::string size_card;  // the card that gave them, with its place, for messages
    int fall_kind = fall_not_given;
    float fall_velocity = -1.0f;  // m/s
    int crit_kind = crit_not_given;
    float crit_shields = -1.0f;
    float crit_stress = -1.0f;  // Pa
    float corey = 0.7f;         // shape factor
};

// The percentiles by which a bed can be described. Their slots count from 0.
inline constexpr std::array<int, 13> sed_percentiles = {5, 10, 16, 20, 30, 35, 40, 50, 65, 75, 84, 90, 95};
inline constexpr int npercentiles = int(sed_percentiles.size());
inline constexpr int no_pct_slot = -1;
constexpr int pct_slot(int percentile) {
    for (int slot = 0; slot < npercentiles; ++slot)
        if (sed_percentiles[slot] == percentile) return slot;
    return no_pct_slot;
}

struct sed_percentile_dataset {  // of diameters in mm
    std::string file, path;
    bool given = false;
};

enum thick_kind_code { thick_none, thick_constant, thick_listed, thick_dataset };
enum comp_kind_code {
    comp_none,
    comp_d50_sigma,
    comp_d16_d50_d84,
    comp_d35_d50_d90,
    comp_class_fractions,
    comp_fractions_dataset,
    comp_percentiles
};

struct sed_bed_layer {
    int thick_kind = thick_none;
    float thickness = -999.0f;  // m
    std::string thick_file, thick_path;
    bool specified = false;  // by its own block, or by a card for the composition of all layers
    int comp_kind = comp_none;
    std::vector<float> fractions;                          // of the classes; empty: not given
    float sigma = -999.0f;                                 // geometric standard deviation of the grain sizes
    std::array<sed_percentile_dataset, npercentiles> pct;  // by slot
};

// ---- A series of sediment inflow

enum sed_series_kind { series_none, series_total, series_by_class };

struct sed_bnd {
    int ncells = 0;
    array1<int> cells, faces;  // (j) boundary cell and its face to the ghost cell; a source has no faces
    int ntimes = 0;
    int itime = 0;  // the last time that the run has reached; 0 before the first
    int kind = series_none;
    array1<float> times;  // hours of the run
    array2<float> rates;  // (time, class) kg/s; a total series has one column
};

inline constexpr int most_size_classes = 99, most_bed_layers = 999;
inline constexpr float least_fraction = 1e-20f;  // the trace of a class that the mixing layer keeps
inline constexpr float no_hardbottom = -999.0f;

struct sed_state {
    // Model
    bool calc_sedtrans = false;
    int sed_formulation = sed_net;
    int sed_formula = formula_lund;    // of the transport capacity
    float conc_capacity_max = 200.0f;  // kg/m3
    float bedload_scale = 1.0f, suspload_scale = 1.0f;
    float watanabe_a = 0.5f;
    float watanabe_coef = 0.0f;  // watanabe_a / (water density g)
    bool calc_sed_budget = false;
    double budget_accum = 0.0;  // what has left through the boundaries so far, m3 of grains
    // When the budget began: in the first step of this run in which the bed could change
    cell_array<float> budget_first_bed;  // m; empty before that step
    double budget_first_storage = 0.0;   // m3 of grains in the water

    // Grains
    float sed_density = 2650.0f;  // kg/m3
    float sed_porosity = 0.4f;
    float corey_shape_factor = 0.7f;  // kept with its card; each class has its own
    float one_minus_porosity = 0.6f;
    float reduced_gravity = 0.0f;  // (grain density / water density - 1) g, m/s2
    float dstar_factor = 0.0f;     // dimensionless grain size over diameter, 1/m

    // When the bed changes. It may also differ from the grid file's without sediment transport, once it has
    // been read from a saved state.
    bool bed_may_differ_from_grid() const { return !zb0.empty(); }
    float morph_accel_factor = 1.0f;
    bool morph_during_ramp = false;  // as on its card
    float morph_start_time = 0.0f;   // h
    bool calc_bed_composition = true;
    float bed_comp_start_time = 0.0f;  // h

    // Total-load correction and mixing
    int tlc_method = tlc_exponential;
    float tlc_factor = 0.3f;
    int conc_profile = profile_exponential;
    float schmidt_number = 1.0f;  // 1e25 after the initialisation when const_mixing is on
    bool const_mixing = false;
    float const_mix_coef = 0.0f;  // m2/s; 0 after the initialisation when const_mixing is off

    // Bed slope
    bool use_avalanching = false;
    float repose_angle = 32.0f;  // degrees; the initialisation replaces it by its tangent
    int aval_max_iter = 200;
    float aval_relax = 0.1f;
    bool bedslope_diffusion = true;
    float bedslope_coef = 0.1f;
    int bedslope_formulation = bedslope_unset;
    float bedslope_bedload_coef = 1.6f, bedslope_susp_coef = 0.02f;

    // Hiding and exposure
    int hidexp_formula = hidexp_unset;
    float hidexp_coef = -1.0f;  // negative: that of the formula
    float hidexp_min = 0.01f, hidexp_max = 100.0f;

    // Adaptation: lengths in m, times in s
    int adapt_method_total = adapt_total_length;
    float adapt_length_total = 10.0f, adapt_time_total = 2.0f;
    float adapt_eros_length_total = 10.0f, adapt_depo_length_total = 5.0f;
    std::string adapt_length_file, adapt_length_path;
    int adapt_method_susp = adapt_susp_length;
    float adapt_length_susp = 10.0f, adapt_time_susp = 2.0f, adapt_coef_susp = 2.0f;
    float adapt_eros_length_susp = 10.0f, adapt_depo_length_susp = 5.0f;
    int adapt_method_bed = adapt_bed_length;
    float adapt_length_bed = 10.0f, adapt_time_bed = 2.0f, adapt_depth_factor_bed = 10.0f;
    float adapt_eros_length_bed = 10.0f, adapt_depo_length_bed = 5.0f;

    // Waves
    bool wave_sed_trans = false;
    float onshore_scale = 1.0f, offshore_scale = 1.0f;
    float roller_scale = 1.0f, undertow_scale = 1.0f, wave_asym_scale = 1.0f;
    float qb_onshore_scale = 0.0f, qs_onshore_scale = 0.0f;  // their products for bed and suspended load
    float qb_offshore_scale = 0.0f, qs_offshore_scale = 0.0f;
    bool const_waves = false;
    float const_wave_height = 0.08f, const_wave_period = 1.5f, const_wave_dir = 0.0f;  // m, s, degrees

    // Iterations
    int sed_max_iter = -1;                                // negative: by the size of the problem
    int bed_max_iter = 10;                                // shown in the summary; no computation reads it
    bool sed_coupling = true;                             // a sorted bed reports its iterations
    float conc_tolerance = 1e-8f, bed_tolerance = 1e-8f;  // of the residuals
    int sed_iter = 0;                                     // the current iteration; after a step its last one
    int steps_made = 0;                                   // sediment steps of this run
    float bed_comp_resid = 0.0f;                          // largest change of a fraction in an iteration

    // Size classes
    int nsed = 0;
    bool single_grain_size = true;                                  // no bed layers, no sorting
    bool const_grain_given = false, transport_grain_given = false;  // by which card the single size came
    bool variable_d50 = false;                                      // d50 comes from a dataset
    bool d50_grain_size = false;                                    // the single size is its mean
    std::vector<sed_size_class> size_classes;
    sed_size_class& size_class(int k) { return size_classes[k - 1]; }

    // Bed layers; thicknesses in m
    int nlay = 0;
    int nlay_read = 0;  // layers that the cards have numbered so far
    std::vector<sed_bed_layer> bed_layers;
    sed_bed_layer& bed_layer(int layer) { return bed_layers[layer - 1]; }
    std::string bed_frac_file, bed_frac_path;      // datasets of class fractions
    std::array<bool, npercentiles> pct_used = {};  // by slot: the percentiles that the output shows
    bool mixing_const = false;
    float mixing_layer_thickness = 0.01f;
    float bed_layer_min_thickness = 0.01f, bed_layer_max_thickness = 0.5f;
    float layer_ref_thickness = 0.025f;  // a thicker deposit of one step can become a layer of its own
    float dry_erosion_fraction = 0.5f;

    // Hard bottom
    bool hardbottom = false;  // a dataset is given; after the initialisation: some cell has a hard bottom
    std::string hardbottom_file, hardbottom_path;
    int nhardbottom = 0;
    array1<int> hardbottom_cells;       // (1..nhardbottom) ascending
    cell_array<float> hardbottom_elev;  // m, or no_hardbottom; that of gates too, which are not listed
    cell_array<bool> mixed_cover;       // the mixing layer reaches down to the hard bottom
    cell_array<bool> fixed_bed;         // under gates and weirs, which neither take sand nor give it

    // Boundaries
    int sed_inflow_bc = inflow_capacity;
    float sed_inflow_transport_rate = 0.0f;
    float sed_inflow_loading_factor = 1.0f;
    std::string sedflux_file, sedsrc_file;               // of the cell strings that cards name
    std::vector<std::string> sedflux_path, sedsrc_path;  // one for each card
    std::vector<sed_bnd> sedflux_bnd;                    // those of the cards, then those of flow boundaries
    std::vector<sed_bnd> sedsrc_bnd;                     // read and checked; no computation uses them
    array2<float> sedbnd_rate;                           // (record of sedflux_bnd, class) at present, kg/s

    // Classes (class)
    array1<float> sed_diam;  // m
    // (1..nsed + 1) limits, m, and their logarithms; sorted bed only
    array1<float> sed_bounds, sed_bounds_ln;
    array1<float> wsfall;                    // fall velocity, m/s
    array1<float> dstar;                     // dimensionless grain size
    array1<float> sed_shields, sed_taucrit;  // critical Shields parameter, and stress, Pa
    array1<float> sed_corey;

    // Cells (i), ghost cells included
    cell_array<float> d50, d90;          // grain sizes of the top layer, m
    cell_array<float> Ct, Ctstar;        // total concentration and capacity, kg/m3
    cell_array<float> rs;                // suspended fraction of the total load
    cell_array<float> sed_qtx, sed_qty;  // total transport, kg/m/s
    cell_array<float> conc_res;          // residual of the last concentration equation
    cell_array<float> dzb;               // bed change of the step, m, positive for deposition
    cell_array<float> zb1, zb0;          // bed elevation at the start of the step and in the grid file, m
    cell_array<float> zb_remainder;      // bed change that is still too small to show in zb, m
    cell_array<float> h2;      // the depth that held Ctk2, m; the flow changes its own where cells fall dry
    cell_array<float> alphat;  // total-load adaptation coefficient; 0 in the equilibrium model
    // The coefficient with which the exchange follows the new fractions of a sorted bed; above 0 in either
    // model
    cell_array<float> alphat_sorting;
    cell_array<float> vLtot;         // adaptation length, m: total methods spatial, max and weighted
    cell_array<float> vLbed, vLsus;  // of bed and suspended load: total methods max and weighted

    // Cells and classes (i, class)
    array2<float> Ctk, Ctk1, Ctk2;   // concentration, kg/m3; level 2 with the three-level scheme only
    array2<float> dCtkx, dCtky;      // its gradient, kg/m4
    array2<float> CtstarP, Ctkstar;  // capacity of a bed of this class alone, and times its fraction, kg/m3
    array2<float> rsk;               // suspended fraction
    array2<float> btk, btk1, btk2;   // total-load correction factor; level 2 as for Ctk
    bool btk_read = false;           // the state from which the run starts holds btk
    array2<float> sed_beta_s;        // that of the suspended load
    array2<float> sed_epsv;          // vertical mixing coefficient, m2/s
    array2<float> varsigma;          // hiding and exposure correction; 1 without a formula for it
    array2<float> Sb;                // deposition by bed slope and waves, kg/m2/s
    array2<float> sed_slope_work;    // bed load, h |U| (1 - rsk) Ctk, kg/m/s; 0 without bed-slope diffusion
    array2<float> sed_qwave2;        // wave-induced transport over a bed of this class alone, kg/m/s
    array2<float> sed_qwave;         // times its fraction; both only with wave_sed_trans

    // The bed. With a single grain size only pbk exists, with one class and one layer.
    array3<float> pbk;      // (i, class, layer) fractions
    array2<float> pbk1;     // (i, class) of the mixing layer
    array2<float> pbkx;     // (i, class) of what crosses its lower boundary
    array2<float> dzbk;     // (i, class) bed change, m
    array2<float> db, db1;  // (i, layer) thickness, m
};
inline sed_state sed;

// The bed changes in this step; the sediment step decides it.
inline bool morph_active = false;
// The composition of its layers too
inline bool sorting_active = false;

// The number of a class or layer in the names of datasets: "01", "02", ...
inline std::string sed_layer_label(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }

}  // namespace kor
