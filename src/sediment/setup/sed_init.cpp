// The initialisation of sediment transport: checks the settings, completes those that no card has given, and
// makes the arrays of the step.
#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/fixed_text.h"
#include "base/messages.h"
#include "sediment/sediment.h"
#include "sediment/setup/sed_setup.h"
#include "sediment/transport/transport.h"
#include "state/flow_state.h"
#include "state/steer_state.h"
#include "structures/structures.h"

namespace kor {

namespace {

void require(bool holds, const std::string& card, float value, const std::string& rule) {
    if (!holds)
        diag_print_error("Invalid value for card: ", card, "  Value: " + free_form(value),
                         "  It must be " + rule);
}
void require_positive(const std::string& card, float value) { require(value > 0.0f, card, value, "above 0"); }
void require_not_negative(const std::string& card, float value) {
    require(value >= 0.0f, card, value, "0 or more");
}

// Here rather than with the cards: a run without sediment transport need not care.
void check_settings() {
    require(sed.sed_density > flow.water_density, "SEDIMENT_DENSITY", sed.sed_density,
            "above the water's, " + free_form(flow.water_density) + " kg/m^3");
    require_not_negative("CONCENTRATION_CAPACITY_MAX", sed.conc_capacity_max);
    require_not_negative("BED_LOAD_SCALE_FACTOR", sed.bedload_scale);
    require_not_negative("SUSP_LOAD_SCALE_FACTOR", sed.suspload_scale);
    require_not_negative("A_COEFFICIENT_WATANABE", sed.watanabe_a);
    require_not_negative("SEDIMENT_INFLOW_LOADING_FACTOR", sed.sed_inflow_loading_factor);
    require_not_negative("SEDIMENT_INFLOW_TRANSPORT_RATE", sed.sed_inflow_transport_rate);
    require_positive("HIDING_EXPOSURE_MAXIMUM", sed.hidexp_max);
    require(sed.hidexp_min <= sed.hidexp_max, "HIDING_EXPOSURE_MINIMUM", sed.hidexp_min,
            "at most the maximum");
    if (sed.const_mixing)
        require_not_negative("SEDIMENT_CONSTANT_MIX_COEFF", sed.const_mix_coef);
    else
        require_positive("SCHMIDT_NUMBER", sed.schmidt_number);
    if (sed.use_avalanching) require_not_negative("AVALANCHE_RELAXATION_COEFFICIENT", sed.aval_relax);
    if (sed.use_avalanching || sed.bedslope_formulation == bedslope_dey ||
        sed.bedslope_formulation == bedslope_wu)
        require_positive("REPOSE_ANGLE", sed.repose_angle);
    if (sed.nsed > 1 || !sed.single_grain_size)
        require_positive("BED_LAYER_MIN_THICKNESS", sed.bed_layer_min_thickness);
    if (sed.const_waves) require_positive("CONSTANT_WAVE_PERIOD", sed.const_wave_period);
}

// Whoever takes the card for a load in kg/m/s gets a few thousand times less.
void warn_of_inflow_rate() {
    if (sed.sed_inflow_bc != inflow_given_rate) return;
    const float rate = sed.sed_inflow_transport_rate;
    diag_print_warning("SEDIMENT_INFLOW_BC INFLOW_RATE divides its rate by the sediment's density",
                       "  SEDIMENT_INFLOW_TRANSPORT_RATE " + free_form(rate) + " brings " +
                           free_form(rate / sed.sed_density) + " kg/s for each metre of inflowing boundary");
}

void make_arrays() {
    const int n = grid.ncells_total, classes = sed.nsed;
    for (cell_array<float>* zero :
         {&sed.Ct, &sed.Ctstar, &sed.conc_res, &sed.sed_qtx, &sed.sed_qty, &sed.dzb})
        zero->alloc(n);
    for (cell_array<float>* one : {&sed.rs, &sed.alphat, &sed.alphat_sorting}) one->alloc(n, 1.0f);
    for (array2<float>* zero : {&sed.Ctk, &sed.Ctk1, &sed.Ctkstar, &sed.CtstarP, &sed.dCtkx, &sed.dCtky,
                                &sed.Sb, &sed.sed_slope_work, &sed.sed_epsv})
        zero->alloc(n, classes);
    for (array2<float>* one : {&sed.rsk, &sed.varsigma}) one->alloc(n, classes, 1.0f);
    for (array2<float>* factor : {&sed.btk, &sed.btk1, &sed.sed_beta_s})
        factor->alloc(n, classes, sed.tlc_factor);
    if (three_level()) {
        sed.Ctk2 = sed.Ctk1;
        sed.btk2 = sed.btk1;
    }
    sed.zb1 = sed.zb0 = grid.zb;
    sed.zb_remainder.alloc(grid.ncells);
}

void adaptation_lengths_init() {
    const int n = grid.ncells_total;
    const auto dataset = [] {
        return read_bed_dataset("ADAPTATION_LENGTH_DATASET", sed.adapt_length_file, sed.adapt_length_path,
                                value_range::not_negative);
    };
    if (sed.adapt_method_total == adapt_total_spatial) sed.vLtot = dataset();
    if (sed.adapt_method_total != adapt_total_max && sed.adapt_method_total != adapt_total_weighted) return;
    sed.vLtot.alloc(n, sed.adapt_length_total);
    sed.vLsus.alloc(n, sed.adapt_length_susp);
    sed.vLbed =
        sed.adapt_method_bed == adapt_bed_spatial ? dataset() : cell_array<float>(n, sed.adapt_length_bed);
}

void settle_bed_slope() {
    constexpr float steepest = 89.99f;  // degrees: the tangent of a right angle may come out negative
    sed.repose_angle = std::tan(std::min(sed.repose_angle, steepest) * radians_per_degree);
    sed.bedslope_formulation = std::max<int>(sed.bedslope_formulation, bedslope_none);
}

void settle_hiding() {
    constexpr float usual_coefficient[] = {-1.0f, 1.0f, 0.3f, 0.5f, 0.3f, 0.6f};  // by hidexp_code
    if (sed.hidexp_formula == hidexp_unset)
        sed.hidexp_formula = sed.nsed == 1 && sed.variable_d50 ? hidexp_parker : hidexp_wu;
    if (sed.hidexp_coef < 0.0f) sed.hidexp_coef = usual_coefficient[sed.hidexp_formula];
}

void mark_lasting_beds() {
    sed.hardbottom_elev.alloc(grid.ncells_total, no_hardbottom);
    sed.fixed_bed.alloc(grid.ncells_total);
    sed.mixed_cover.alloc(grid.ncells_total);
    if (sed.hardbottom) hardbottom_read();
    struct_hardbottom();
}

void settle_iterations() {
    if (sed.sed_max_iter >= 0) return;
    constexpr float most_added = 1.0e6f;
    const float added = 0.15f * std::sqrt(float(grid.ncells) / 1000.0f) * std::pow(float(sed.nsed), 0.7f) *
                        std::pow(sed.morph_accel_factor, 0.8f);
    sed.sed_max_iter = 18 + int(std::min(added, most_added));
}

void wave_transport_init() {
    if (!sed.wave_sed_trans) return;
    if (steer.steer_run_mode <= run_flow || sed.sed_formula != formula_lund) {
        diag_print_warning("WAVE_INDUCED_SED_TRANS has no effect: ",
                           "  It needs waves and TRANSPORT_FORMULA LUND-TEKA");
        sed.wave_sed_trans = false;
        return;
    }
    sed.qs_onshore_scale = sed.roller_scale * sed.suspload_scale * sed.onshore_scale;
    sed.qb_onshore_scale = sed.wave_asym_scale * sed.onshore_scale * sed.bedload_scale;
    sed.qs_offshore_scale = sed.suspload_scale * sed.offshore_scale * sed.undertow_scale;
    sed.qb_offshore_scale = sed.offshore_scale * sed.bedload_scale * sed.undertow_scale;
    sed.sed_qwave.alloc(grid.ncells_total, sed.nsed);
    sed.sed_qwave2.alloc(grid.ncells_total, sed.nsed);
}

// One formula serves both kinds of mixing: eddy viscosity / schmidt_number + const_mix_coef.
void settle_mixing() {
    if (sed.const_mixing)
        sed.schmidt_number = 1.0e25f;
    else
        sed.const_mix_coef = 0.0f;
}

}  // namespace

void sed_init() {
    check_settings();
    warn_of_inflow_rate();
    grain_sizes_init();
    make_arrays();
    adaptation_lengths_init();
    settle_bed_slope();
    settle_hiding();
    mark_lasting_beds();
    const_waves_init();
    settle_iterations();
    wave_transport_init();
    sed_bnd_read();
    if (sed.tlc_method != tlc_constant) sedprof_tables();
    settle_mixing();
    sed.watanabe_coef = sed.watanabe_a / flow.water_density * gravinv;
    sed.conc_capacity_max = std::min(sed.conc_capacity_max, sed.one_minus_porosity * sed.sed_density);
}

}  // namespace kor
