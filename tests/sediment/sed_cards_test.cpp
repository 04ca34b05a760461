// The sediment cards: what each sets, warns of, or refuses.
#include "bed_case.h"

namespace kor {
namespace {

#define HOLDS(condition) [] { return condition; }

TEST(SedimentCards, SetWhatTheySay) {
    const struct {
        const char* cards;
        bool (*holds)();
        const char* warning = "";
    } cases[] = {
        {"SED_TRAN_FORMULATION WATANABE",
         HOLDS(sed.sed_formulation == sed_exner && sed.sed_formula == formula_watanabe)},
        {"TRANSPORT_FORMULA WU\nSED_TRANS_FORMULATION LUND_TEKA",
         HOLDS(sed.sed_formulation == sed_exner && sed.sed_formula == formula_lund)},
        {"TRANSPORT_FORMULA VA\nSED_TRAN_FORMULATION NET\nTRANSPORT_FORMULA OTHER",
         HOLDS(sed.sed_formulation == sed_net && sed.sed_formula == formula_van_rijn), "Unknown choice"},
        {"CONCENTRATION_PROFILE VAN_RIJN",
         HOLDS(sed.tlc_method == tlc_rouse && sed.conc_profile == profile_van_rijn)},
        {"TOTAL_LOAD_CORR_FACTOR_CONSTANT 0.5\nCONCENTRATION_PROFILE LUND",
         HOLDS(sed.tlc_method == tlc_exponential)},
        {"CONCENTRATION_PROFILE ROUSE\nTOTAL_LOAD_CORRECTION_FACTOR_CONSTANT 2",
         HOLDS(sed.tlc_method == tlc_constant && sed.tlc_factor == 1.0f), "Limiting to 1.0"},
        {"MORPH_ACCEL_FACTOR 0", HOLDS(sed.morph_accel_factor == 0.0f)},
        {"MORPH_ACCEL_FACTOR 40", HOLDS(sed.morph_accel_factor == 40.0f), "recommended upper limit of 30"},
        {"SEDIMENT_POROSITY 0.2", HOLDS(sed.sed_porosity == 0.2f), "Extremely low sediment porosity"},
        {"SEDIMENT_COREY_SHAPE_FACTOR 0.05", HOLDS(sed.corey_shape_factor == 0.1f), "Relatively small Corey"},
        {"REPOSE_ANGLE 35", HOLDS(sed.use_avalanching && sed.repose_angle == 35.0f)},
        {"USE_AVALANCHING ON\nREPOSE_ANGLE 90", HOLDS(!sed.use_avalanching)},
        {"REPOSE_ANGLE 10", HOLDS(!sed.use_avalanching), "Extremely small input avalanching"},
        {"SLOPE_COEFFICIENT 0\nSLOPE_COEFFICIENT 1",
         HOLDS(!sed.bedslope_diffusion && sed.bedslope_coef == 1.0f)},
        {"BEDSLOPE_CAPACITY_FORMULATION BA\nBEDSLOPE_CAPACITY_FORMULATION DEN\nBEDSLOPE_BEDLOAD_COEFFICIENT "
         "9",
         HOLDS(sed.bedslope_formulation == bedslope_bailard && sed.bedslope_bedload_coef == 4.0f),
         "Unknown choice"},
        {"SEDIMENT_CONSTANT_MIX_COEFF 2\nSCHMIDT_NUMBER 3",
         HOLDS(!sed.const_mixing && sed.schmidt_number == 3.0f)},
        {"SEDIMENT_INFLOW_BC INFLOW_RATE\nSEDIMENT_INFLOW_BC CLEAR_WATER",
         HOLDS(sed.sed_inflow_bc == inflow_capacity && sed.sed_inflow_loading_factor == 0.0f)},
        {"MORPH_START_TIME 2\nBED_COMP_START_TIME 2 hours",
         HOLDS(sed.morph_start_time == 48.0f && sed.bed_comp_start_time == 2.0f)},
        {"MORPH_START_TIME 2\nCALC_MORPH_DURING_RAMP OFF", HOLDS(sed.morph_start_time == 7.0f)},
        {"CALC_MORPH_DURING_RAMP OFF\nMORPH_START_TIME -1", HOLDS(sed.morph_start_time == 0.0f)},
        {"HIDING_EXPOSURE_FORMULA HAYASHI\nHID_EXP_COR_MAX 7",
         HOLDS(sed.hidexp_formula == hidexp_hayashi && sed.hidexp_max == 7.0f)},
        {"HIDING_EXPOSURE_FORMULA NONE", HOLDS(sed.hidexp_formula == hidexp_none), "Invalid Sediment Hiding"},
        {"MIXING_LAYER_THICKNESS 5 cm",
         HOLDS(sed.mixing_const && std::abs(sed.mixing_layer_thickness - 0.05f) < 1e-7f)},
        {"MIXING_LAYER_THICKNESS 1\nMIXING_LAYER_FORMULATION AUTOMATIC", HOLDS(!sed.mixing_const)},
        {"ADAPTATION_LENGTH_TOTAL -1", HOLDS(sed.adapt_method_total == adapt_total_max)},
        {"ADAPTATION_LENGTH_TOTAL -2", HOLDS(sed.adapt_method_total == adapt_total_weighted)},
        {"ADAPTATION_TIME_TOTAL 3\nADAPTATION_LENGTH_TOTAL 0.05",
         HOLDS(sed.adapt_method_total == adapt_total_length && sed.adapt_length_total == 0.1f)},
        {"ADAPTATION_METHOD_TOTAL CONSTANT_TIME\nADAPTATION_METHOD_TOTAL CONSTANT",
         HOLDS(sed.adapt_method_total == adapt_total_time), "Unknown choice"},
        {"ADAPTATION_LENGTH_BED -3\nADAPTATION_LENGTH_BED 4",
         HOLDS(sed.adapt_method_bed == adapt_bed_depth && sed.adapt_depth_factor_bed == 4.0f)},
        {"ADAPTATION_COEFF_SUSPENDED 2", HOLDS(sed.adapt_method_susp == adapt_susp_armanini)},
        {"SEDIMENT_MAX_ITER 3", HOLDS(sed.sed_max_iter == 5)},
        {"CONSTANT_WAVE_PERIOD 4", HOLDS(sed.const_waves && sed.const_wave_period == 4.0f)},
        {"HARDBOTTOM_DATASET NONE", HOLDS(!sed.hardbottom)},
        {"SEDIMENT_FLUX_CELLSTRING a.h5 One\nSEDIMENT_FLUX_CELLSTRING b.h5 Two",
         HOLDS(sed.sedflux_file.ends_with("b.h5") && sed.sedflux_path.size() == 2 &&
               sed.sedflux_path[0] == "One")},

        {"TRANSPORT_GRAIN_SIZE 0.3",
         HOLDS(sed.nsed == 1 && sed.nlay == 1 && sed.variable_d50 && sed.size_class(1).diameter == 0.3f)},
        {"SEDIMENT_SIZE_CLASS_DIAMETERS 3 0.5 0.2\n0.1\nSEDIMENT_FALL_VEL_FORM WU",
         HOLDS(sed.size_class(1).diameter == 0.1f && sed.size_class(3).fall_kind == fall_wu &&
               !sed.single_grain_size)},
        {"SEDIMENT_SIZE_CLASS_LIMITS 4 1.0 0.0625 0.25 0.5",
         HOLDS(sed.nsed == 3 && sed.size_class(2).diam_lower == 0.25f &&
               sed.size_class(3).diam_upper == 1.0f)},
        {"MULTIPLE_GRAIN_SIZES 3 1 2 3\nSEDIMENT_FALL_VELOCITIES 2 0.1 0.2",
         HOLDS(sed.nsed == 2 && sed.size_class(2).diameter == 2.0f &&
               sed.size_class(2).fall_velocity == 0.2f),
         "fewer sediment size classes"},
        {"BED_LAYERS_MAX_NUMBER 2\nD50_DATASET Fine\nCUSTOM_DATASET Sand90\nD05_DATASET Dust",
         HOLDS(sed.variable_d50 && sed.bed_layer(2).pct[7].path == "Fine" && sed.bed_layer(2).pct[11].given &&
               sed.bed_layer(1).pct[0].given)},
        {"BED_LAYERS_MAX_NUMBER 0\nBED_LAYERS_NUMBER 0\nSEDIMENT_STANDARD_DEVIATION "
         "1.0\nBED_COMPOSITION_INPUT OTHER",
         HOLDS(sed.nlay == 1 && sed.bed_layer(1).sigma == 1.1f &&
               sed.bed_layer(1).comp_kind == comp_d50_sigma),
         "Unknown choice"},
        {"BED_LAYERS_THICKNESS 2 0.1 0.2\nBED_LAYER_BEGIN\nTHICKNESS 3\nWHAT 1\nBED_LAYER_END",
         HOLDS(sed.nlay == 3 && sed.bed_layer(3).thickness == 3.0f), "Found in block:"},
    };
    bed_case bed;
    timing.duration_ramp = 7.0f;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.cards);
        EXPECT_EQ(bed.read(c.cards), std::vector<std::string>{});
        EXPECT_TRUE(c.holds());
        const std::string said = bed.console();
        EXPECT_TRUE(*c.warning ? has_text(said, c.warning) : said.empty()) << said;
    }
}

TEST(SedimentCards, RefuseWhatCannotBe) {
    const std::pair<std::string, const char*> cases[] = {
        {"SED_TRAN_FORMULATION A-D", "A-D model is currently not supported"},
        {"MORPH_ACCEL_FACTOR 0.5", "Must be larger than 1.0 or equal to 0.0"},
        {"SEDIMENT_POROSITY 40", "SEDIMENT_POROSITY 40"},
        {"SEDIMENT_SIZE_CLASS_LIMITS 1 0.2", "SEDIMENT_SIZE_CLASS_LIMITS 1"},
        {"MULTIPLE_GRAIN_SIZES 2000000000 0.2", "between 1 and 99"},
        {"MULTIPLE_GRAIN_SIZES 3 0.2 0.3\nSCHMIDT_NUMBER 1", "line 1"},
        {"BED_LAYERS_THICKNESS 0", "BED_LAYERS_THICKNESS 0"},
        {"BED_LAYER_BEGIN\nLAYER 0", "LAYER 0"},
        {"D51_DATASET Sand", "D51_DATASET"},
        {"CUSTOM_DATASET Sand", "CUSTOM_DATASET"},
        {three_classes + "SEDIMENT_FALL_VELOCITY 0.1", "Use SEDIMENT_FALL_VELOCITIES"},
        {three_classes + "SEDIMENT_SIZE_CLASS_FRACTIONS 2 1 1",
         "Number of sediment classes is defined incorrectly"},
        {three_classes + "BED_LAYER_BEGIN\nFRACTIONS 4 1 1 1 1",
         "Number of sediment classes is defined incorrectly"},
        {three_classes + "BED_LAYER_BEGIN\nFRACTIONS 3 1 1\nBED_LAYER_END", "for bed layer 1"},
        {three_classes + "BED_LAYER_BEGIN\nLAYER 2\nFRACTIONS 3 0 0 0", "Bed Layer: 2"},
        {"BED_LAYER_BEGIN\nBED_LAYER_END\nBED_LAYER_BEGIN\nLAYER 1\nBED_LAYER_END",
         "Bed layer 1 already specified"},
        {"SEDIMENT_SIZE_CLASS_BEGIN\nDIAMETER_LIMITS 0.1 0.2\nSEDIMENT_SIZE_CLASS_END",
         "No characteristic grain size"},
    };
    bed_case bed;
    for (const auto& [cards, message] : cases)
        EXPECT_PRED2(has_text, fatal_message([&] { bed.read(cards); }), message) << cards;
    EXPECT_EQ(bed.read("DXY_DATASET Sand\nSALINITY_DATASET Salt").size(), 2u);
}

TEST(SedimentCards, ClassBlocksEndSortedWithTheirOwnProperties) {
    const auto block = [](const std::string& lines) {
        return "SEDIMENT_SIZE_CLASS_BEGIN\n" + lines + "\nSEDIMENT_SIZE_CLASS_END\n";
    };
    bed_case bed;
    bed.read(block("NAME \"first one\"\nDIAMETER 0.2\nFALL_VELOCITY 2 \"cm/s\"\nCRITICAL_STRESS WU") +
             block("NAME second\nDIAMETER 0.2\nFALL_VELOCITY WU\nCRITICAL_SHEAR 0.3") +
             block("DIAMETER 0.01 cm\nFALL_VELOCITY_FORMULA STOKES\nSHIELDS 0.04"));
    ASSERT_EQ(sed.nsed, 3);
    EXPECT_FLOAT_EQ(sed.size_class(1).diameter, 0.1f);
    EXPECT_EQ(sed.size_class(1).fall_kind, fall_soulsby);
    EXPECT_EQ(sed.size_class(1).crit_kind, crit_shields_given);
    EXPECT_EQ(sed.size_class(2).name, "second");
    EXPECT_EQ(sed.size_class(2).crit_stress, 0.3f);
    EXPECT_FLOAT_EQ(sed.size_class(3).fall_velocity, 0.02f);
    EXPECT_EQ(sed.size_class(3).crit_kind, crit_wu);
    EXPECT_PRED2(has_text, bed.console(), "Using SOULSBY");

    // After ten lines the block is over.
    EXPECT_EQ(bed.read(block("DIAMETER 1\n!\n!\n!\n!\n!\n!\n!\n!\n!")),
              std::vector<std::string>{"SEDIMENT_SIZE_CLASS_END"});
}

}  // namespace
}  // namespace kor
