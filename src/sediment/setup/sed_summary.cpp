// The sediment's block in the summary of the set-up.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "numerics/advection/advection.h"
#include "numerics/gradients/derivatives.h"
#include "sediment/sediment.h"
#include "sediment/setup/sed_keywords.h"
#include "sediment/setup/sed_setup.h"
#include "solvers/solver_def.h"
#include "state/flow_state.h"

namespace kor {

namespace {

struct summary {
    message_lines lines;

    void line(std::string text) { lines.push_back(std::move(text)); }
    // Words, switches and names stand in one column.
    void word(std::string_view label, std::string_view value) { line(left(label, 32) + trimmed(value)); }
    void on_off(std::string_view label, bool on) { word(label, on ? "ON" : "OFF"); }
    void number(std::string label, float value, const char* unit = "") {
        line(label + fixed(value, 6, 2) + unit);
    }
};

float in_mm(float diameter) { return mm_per_m * diameter; }

// The other formulas have thresholds of their own.
bool formula_uses_threshold() {
    return sed.sed_formula == formula_lund || sed.sed_formula == formula_watanabe;
}

void add_model_and_timing(summary& s) {
    s.word("  Transport Model:", sed_formulation_names.name(sed.sed_formulation));
    if (sed.sed_formulation == sed_net)
        s.line("  Max Total-load Conc. Capacity: " + fixed(sed.conc_capacity_max, 8, 2) + " kg/m^3");
    s.word("  Transport Capacity Formula:", sed_formula_names.name(sed.sed_formula));
    s.line("  Timing");
    s.line("    Transport Time Step:       " + fixed(timing.dt, 8, 2) + " sec");
    s.line("    Morphologic Time Step:     " + fixed(timing.dt, 8, 2) + " sec");
    s.line("    Morphology Starting Time:  " + fixed(sed.morph_start_time, 8, 2) + " hrs");
    if (sed.nsed > 1)
        s.line("    Composition Starting Time: " + fixed(sed.bed_comp_start_time, 8, 2) + " hrs");
}

void add_single_size(summary& s) {
    s.line("    Charactestic Diameter:    " + fixed(in_mm(sed.sed_diam(1)), 8, 3) + "   mm");
    s.line("    Fall Velocity:          " + fixed(sed.wsfall(1), 10, 4) + " m/s");
    s.line("    Corey Shape Factor:     " + fixed(sed.sed_corey(1), 10, 4));
    if (formula_uses_threshold()) {
        s.line("    Shields Parameter:      " + fixed(sed.sed_shields(1), 10, 4));
        s.line("    Critical Shear Stress:  " + fixed(sed.sed_taucrit(1), 10, 4) + " Pa");
    }
    if (sed.d50_grain_size) {
        s.line("    Grain Size Determined from D50 Dataset");
    } else if (sed.transport_grain_given) {
        s.line("    Transport Grain Size Specified");
    } else if (sed.const_grain_given) {
        s.line("    Constant Grain Size Specified");
        // The initialisation has switched the variable D50 off by now; the dataset is still on record.
        if (sed.bed_layer(1).pct[pct_slot(50)].given) s.line("    WARNING: D50 Dataset will be Ignored");
    }
}

void add_size_classes(summary& s) {
    const bool threshold = formula_uses_threshold();
    if (threshold) {
        s.line("    Size   Characteristic    Fall        Shields    Critical   Corey Shape");
        s.line("    Class   Diameter,mm   Velocity,m/s  Parameter   Stress,Pa     Factor");
    } else {
        s.line("    Size   Characteristic    Fall      Corey Shape");
        s.line("    Class   Diameter,mm   Velocity,m/s   Factor");
    }
    const auto column = [](float value) { return "   " + fixed(value, 10, 4); };
    for (int k = 1; k <= sed.nsed; ++k) {
        const std::string row =
            "   " + integer(k, 3) + " " + column(in_mm(sed.sed_diam(k))) + column(sed.wsfall(k));
        if (threshold)
            s.line(row + column(sed.sed_shields(k)) + column(sed.sed_taucrit(k)) + "  " +
                   fixed(sed.sed_corey(k), 10, 3));
        else
            s.line(row + column(sed.sed_corey(k)));
    }
}

void add_grains(summary& s) {
    s.line("  Sediment Properties");
    s.line("    Density:                   " + fixed(sed.sed_density, 8, 2) + " kg/m^3");
    s.number("    Porosity:                 ", sed.sed_porosity, " ");
    if (sed.single_grain_size)
        add_single_size(s);
    else
        add_size_classes(s);
}

void add_adaptation(summary& s) {
    const auto length = [&](float value) { s.number("    Adaptation length:         ", value, " m"); };
    const auto time = [&](float value) { s.number("    Adaptation time:           ", value, " sec"); };
    const int total = sed.adapt_method_total, bed = sed.adapt_method_bed, suspended = sed.adapt_method_susp;

    s.line("  Total-load Adaptation Coefficient");
    s.word("    Method:", adapt_total_names.name(total));
    if (total == adapt_total_length) length(sed.adapt_length_total);
    if (total == adapt_total_time) time(sed.adapt_time_total);
    if (total == adapt_total_spatial) {
        s.word("    Adaptation length file:", sed.adapt_length_file);
        s.word("    Adaptation length path:", sed.adapt_length_path);
    }
    if (total == adapt_total_eros_depo) {
        s.number("    Erosion length:            ", sed.adapt_eros_length_total, " m");
        s.number("    Deposition length:         ", sed.adapt_depo_length_total, " m");
    }
    if (total != adapt_total_max && total != adapt_total_weighted) return;

    s.line("  Bed-load Adaptation Coefficient");
    s.word("    Method:", adapt_bed_names.name(bed));
    if (bed == adapt_bed_length) length(sed.adapt_length_bed);
    if (bed == adapt_bed_time) time(sed.adapt_time_bed);
    if (bed == adapt_bed_depth) s.number("    Depth dependant factor:    ", sed.adapt_depth_factor_bed);

    s.line("  Suspended-load Adaptation Coefficient ");
    s.word("    Method:", adapt_susp_names.name(suspended));
    if (suspended == adapt_susp_length) length(sed.adapt_length_susp);
    if (suspended == adapt_susp_time) time(sed.adapt_time_susp);
    if (suspended == adapt_susp_alpha) s.number("    Adaptation coefficient:    ", sed.adapt_coef_susp);
}

void add_bed_change(summary& s) {
    s.on_off("  Hardbottom:", sed.hardbottom);
    if (sed.hardbottom) {
        s.line("    Hardbottom file:           " + trimmed(sed.hardbottom_file));
        if (!trimmed(sed.hardbottom_path).empty())
            s.line("    Hardbottom path:           " + trimmed(sed.hardbottom_path));
    }
    s.on_off("  Avalanching:", sed.use_avalanching);
    if (sed.use_avalanching) {
        s.number("    Repose angle:               ", std::atan(sed.repose_angle) / radians_per_degree,
                 " deg");
        s.number("    Relaxation coefficient:     ", sed.aval_relax);
        s.word("    Maximum iterations:", integer(sed.aval_max_iter, 3));
    }
    s.line("  Scaling factors ");
    s.number("    Suspended Load:           ", sed.suspload_scale);
    s.number("    Bed Load:                 ", sed.bedload_scale);
    s.number("    Morphologic:              ", sed.morph_accel_factor);
    s.line("  Bed slope effects");
    s.number("    Diffusion coefficient:    ", sed.bedslope_coef);
    s.word("    Transport Correction:", bedslope_names.name(sed.bedslope_formulation));
    if (sed.bedslope_formulation == bedslope_bailard) {
        s.number("    Bed-load coefficient:     ", sed.bedslope_bedload_coef);
        s.number("    Susp-load coefficient:    ", sed.bedslope_susp_coef);
    }
}

void add_hiding(summary& s) {
    s.line("  Hiding and Exposure");
    s.word("    Formulation", hidexp_names.name(sed.hidexp_formula));
    if (sed.hidexp_formula == hidexp_parker || sed.hidexp_formula == hidexp_wu)
        s.number("    Coefficient:              ", sed.hidexp_coef);
}

void add_water_column(summary& s) {
    const bool solved = sed.sed_formulation != sed_exner;
    if (solved && sed.const_mixing) s.number("  Constant Mixing Coefficient:", sed.const_mix_coef);
    if (solved && !sed.const_mixing)
        s.line("  Schmidt Number:             " + fixed(sed.schmidt_number, 8, 2));
    s.number("  Inflow Loading Factor:      ", sed.sed_inflow_loading_factor);
    if (!solved) return;
    if (sed.tlc_method == tlc_constant)
        return s.number("  Constant Total Load Correction Factor: ", sed.tlc_factor);
    s.word("  Concentration profile:", sed.tlc_method == tlc_exponential ? "EXPONENTIAL" : "ROUSE");
    s.line("   Note: Used for Total Load Correction Factor");
}

// ---- The bed

void add_percentile_datasets(summary& s, const sed_bed_layer& layer, std::initializer_list<int> percentiles) {
    for (int percentile : percentiles) {
        const sed_percentile_dataset& dataset = layer.pct[pct_slot(percentile)];
        s.word("    D" + integer(percentile, 2) + " Dataset File:", dataset.file);
        s.word("    D" + integer(percentile, 2) + " Dataset Path:", dataset.path);
    }
}

// One column further to the right than those
void add_all_given_percentiles(summary& s, const sed_bed_layer& layer) {
    for (int slot = 0; slot < npercentiles; ++slot) {
        if (!layer.pct[slot].given) continue;
        const std::string label = "    D" + integer(sed_percentiles[slot], 2) + " Dataset";
        s.line(label + " File:            " + trimmed(layer.pct[slot].file));
        s.line(label + " Path:            " + trimmed(layer.pct[slot].path));
    }
}

std::string class_sizes(int k) {
    std::string row = "   " + integer(k, 5);
    for (float size : {sed.sed_bounds(k), sed.sed_bounds(k + 1), sed.sed_diam(k)})
        row += "  " + fixed(in_mm(size), 8, 3);
    return row + "    ";
}

std::string percent(double fraction) { return "   " + fixed(100.0 * fraction, 8, 2); }

void add_listed_fractions(summary& s, const sed_bed_layer& layer) {
    s.line("            Lower     Upper  Characteristic  Size Class");
    s.line("    Class  bound,mm  bound,mm  diameter,mm   Fraction,% ");
    for (int k = 1; k <= sed.nsed; ++k) s.line(class_sizes(k) + percent(layer.fractions[k - 1]));
}

void add_fraction_statistics(summary& s, int number) {
    s.line("    Layer grain size distribution summary (all cells)");
    s.line("            Lower     Upper  Characteristic   Minimum    Maximum     Mean");
    s.line("    Class  bound,mm  bound,mm  diameter,mm   fraction,% fraction,% fraction,%");
    for (int k = 1; k <= sed.nsed; ++k) {
        const float *first = &sed.pbk(1, k, number), *end = first + grid.ncells;
        const auto [least, most] = std::minmax_element(first, end);
        s.line(class_sizes(k) + percent(*least) + percent(*most) +
               percent(std::accumulate(first, end, 0.0) / grid.ncells));
    }
}

void add_composition(summary& s, int number) {
    const sed_bed_layer& layer = sed.bed_layer(number);
    s.word("    Composition Method:", comp_kind_names.name(layer.comp_kind));
    if (layer.comp_kind == comp_class_fractions) return add_listed_fractions(s, layer);
    if (layer.comp_kind == comp_fractions_dataset) return;
    if (layer.comp_kind == comp_d50_sigma) {
        add_percentile_datasets(s, layer, {50});
        s.line("    Geometric standard deviation:" + fixed(layer.sigma, 6, 3) + " mm");
    }
    if (layer.comp_kind == comp_d16_d50_d84) add_percentile_datasets(s, layer, {16, 50, 84});
    if (layer.comp_kind == comp_d35_d50_d90) add_percentile_datasets(s, layer, {35, 50, 90});
    if (layer.comp_kind == comp_percentiles) add_all_given_percentiles(s, layer);
    add_fraction_statistics(s, number);
}

// The layers below it that have no composition of their own are listed with it.
void add_layer(summary& s, int number) {
    const sed_bed_layer& layer = sed.bed_layer(number);
    int last = number;
    while (last < sed.nlay && sed.bed_layer(last + 1).comp_kind == comp_none) ++last;
    s.line(last == number ? "   Bed Layer: " + integer(number, 2)
                          : "   Bed Layers: " + integer(number, 2) + " - " + integer(last, 2));
    s.word("    Layer Thickness Method:", thick_kind_names.name(layer.thick_kind));
    if (layer.thick_kind == thick_dataset) {
        s.line("    Layer Thickness Dataset File:   " + trimmed(layer.thick_file));
        s.line("    Layer Thickness Dataset Path:   " + trimmed(layer.thick_path));
    } else {
        s.number("    Layer Thickness:          ", layer.thickness, " m");
    }
    add_composition(s, number);
}

void add_bed(summary& s) {
    if (sed.single_grain_size) {
        s.on_off("  Variable D50:", sed.variable_d50);
        if (sed.variable_d50) add_percentile_datasets(s, sed.bed_layer(1), {50});
        return;
    }
    s.line("  Mixing Layer");
    s.word("    Formulation:", sed.mixing_const ? "CONSTANT" : "AUTOMATIC");
    if (sed.mixing_const) s.number("    Thickness:                 ", sed.mixing_layer_thickness);
    s.number("  Minimum Layer Thickness:    ", sed.bed_layer_min_thickness);
    s.number("  Maximum Layer Thickness:    ", sed.bed_layer_max_thickness);
    s.word("  Number of Bed Layers:", integer(sed.nlay, 2));
    for (int number = 1; number <= sed.nlay; ++number)
        if (sed.bed_layer(number).comp_kind != comp_none) add_layer(s, number);
}

void add_numerical_methods(summary& s) {
    const bool two_level = timing.temporal_scheme == scheme_two_level;
    s.line("  Numerical Methods");
    s.word("    Matrix Solver:", solver_name[solver.solver_index]);
    s.word("    Temporal Scheme:", two_level ? "TWO-LEVEL" : "THREE-LEVEL");
    if (!two_level) s.number("    Implicit Weighting Factor:  ", timing.implicit_weight);
    s.word("    Advection Scheme:", adv_scheme_names[timing.adv_scheme]);
    s.word("    Spatial Derivative Scheme:", der_method_names[der.der_method]);
    s.line("    Maximum transport iterations:" + integer(sed.sed_max_iter, 3));
    if (!sed.single_grain_size) s.line("    Maximum bed iterations:    " + integer(sed.bed_max_iter, 3));
}

}  // namespace

void sed_print() {
    summary s;
    s.line("");
    s.on_off("Sediment Transport:", sed.calc_sedtrans);
    if (sed.calc_sedtrans) {
        add_model_and_timing(s);
        add_grains(s);
        add_adaptation(s);
        add_bed_change(s);
        if (sed.variable_d50 || !sed.single_grain_size) add_hiding(s);
        add_water_column(s);
        add_bed(s);
        s.on_off("  Global Sediment Balance Log:", sed.calc_sed_budget);
        add_numerical_methods(s);
    }
    diag_print_report(s.lines);
}

}  // namespace kor
