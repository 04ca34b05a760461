// From the cards to the classes, the layers, the hard bottom and the settings of a run, and their summary.
#include <cmath>

#include "bed_case.h"
#include "sediment/bed/bed.h"
#include "state/wave_forcing.h"

namespace kor {
namespace {

float median(int i) { return 0.2f + 0.01f * float(i); }  // mm

// Percentiles of log-normal distributions with a geometric standard deviation of 1.5, and other fields.
void write_bed(const bed_case& bed) {
    const std::pair<const char*, float> deviations[] = {{"D10", -1.2816f}, {"D16", -1.0f}, {"D35", -0.3853f},
                                                        {"D50", 0.0f},     {"D84", 1.0f},  {"D90", 1.2816f}};
    for (const auto& [name, z] : deviations)
        bed.write_dataset(name, [z](int i) { return median(i) * std::pow(1.5f, z); });
    for (int layer = 1; layer <= 4; ++layer)
        for (int k = 1; k <= 3; ++k)
            bed.write_dataset("Share " + std::to_string(k) + " (" + std::to_string(layer) + ")", [=](int i) {
                return k == 1 ? float(10 * layer) : k == 2 ? float(i - 1) : 50.0f;
            });
    bed.write_dataset("Thick", [](int i) { return 0.1f * float(i); });
    bed.write_dataset("Holed", [](int i) { return i == 7 ? -999.0f : 0.2f; });
    bed.write_dataset("Zero", [](int i) { return i == 7 ? 0.0f : 0.2f; });
}

std::string datasets(std::initializer_list<int> percentiles) {
    std::string cards;
    for (int p : percentiles)
        cards += "D" + std::to_string(p) + "_DATASET bed.h5 D" + std::to_string(p) + "\n";
    return cards;
}
std::string layer_block(const std::string& lines) { return "BED_LAYER_BEGIN\n" + lines + "BED_LAYER_END\n"; }

const std::string wide_classes = "SEDIMENT_SIZE_CLASS_LIMITS 5 0.05 0.15 0.25 0.4 1.2\n";
const std::string fraction_datasets = three_classes + "BED_FRACTIONAL_COMPOSITION_DATASET bed.h5 Share\n";

TEST(SedimentSetup, OneSizeFromACardOrFromADataset) {
    bed_case bed;
    write_bed(bed);
    bed.set_up("TRANSPORT_GRAIN_SIZE 0.2");
    EXPECT_PRED2(has_text, bed.console(), "Missing D50 dataset for variable D50");
    EXPECT_FLOAT_EQ(sed.d50(5), 0.0002f);
    EXPECT_FLOAT_EQ(sed.d90(5), 0.0005f);
    EXPECT_NEAR(sed.dstar(1), 4.467f, 0.01f);
    EXPECT_NEAR(sed.wsfall(1), 0.0225f, 0.0002f);

    bed.set_up("SEDIMENT_FALL_VELOCITY 0.03\n" + datasets({50}));
    EXPECT_FLOAT_EQ(sed.sed_diam(1), 0.000265f);
    EXPECT_FLOAT_EQ(sed.d90(3), 2.5f * median(3) / 1000.0f);
    EXPECT_EQ(sed.wsfall(1), 0.03f);
    EXPECT_EQ(sed.hidexp_formula, hidexp_parker);
    EXPECT_EQ(sed.hidexp_coef, 0.3f);

    bed.set_up("CONSTANT_GRAIN_SIZE 0.4\nD50_DATASET bed.h5 Holed");
    EXPECT_FLOAT_EQ(sed.d50(7), 0.0004f);
}

TEST(SedimentSetup, ClassesFromLimitsAndDiameters) {
    bed_case bed;
    bed.set_up(
        "SEDIMENT_SIZE_CLASS_BEGIN\nDIAMETER 0.3\nSHIELDS 0.05\nSEDIMENT_SIZE_CLASS_END\n"
        "SEDIMENT_SIZE_CLASS_BEGIN\nDIAMETER 0.15\nDIAMETER_LIMITS 0.1 0.2\nCRITICAL_STRESS "
        "0.2\nSEDIMENT_SIZE_CLASS_END\n"
        "SEDIMENT_SIZE_CLASS_FRACTIONS 2 0 4");
    const float submerged = (2650.0f - flow.water_density) * 9.81f;
    EXPECT_FLOAT_EQ(sed.sed_diam(1), std::sqrt(0.02f) / 1000.0f);
    EXPECT_FLOAT_EQ(sed.sed_bounds(2), 0.0002f);
    EXPECT_FLOAT_EQ(sed.sed_bounds(3), 0.00045f);
    EXPECT_FLOAT_EQ(sed.sed_shields(1), 0.2f / (submerged * sed.sed_diam(1)));
    EXPECT_FLOAT_EQ(sed.sed_taucrit(2), 0.05f * submerged * 0.0003f);
    EXPECT_NEAR(sed.d50(1), 0.0003f, 1e-9f);
    EXPECT_NEAR(sed.d90(1), 0.0002f * std::pow(2.25f, 0.9f), 1e-9f);
}

TEST(SedimentSetup, EveryDescriptionOfABedGivesWholeLayers) {
    const struct {
        std::string cards;
        int kind;
        float d50_tolerance = 0.0f;  // where the datasets' medians must come back
    } cases[] = {
        {mixed_bed, comp_class_fractions},
        {"BED_LAYERS_MAX_NUMBER 7\nMULTIPLE_GRAIN_SIZES 2 0.3 0.1\nSEDIMENT_SIZE_CLASS_FRACTIONS 2 1 0\n",
         comp_class_fractions},
        {three_classes + layer_block("FRACTIONS 3 2 2 2\nTHICKNESS_DATASET bed.h5 Thick\n"),
         comp_class_fractions},
        {datasets({50}) + "SEDIMENT_STANDARD_DEVIATION 1.5\nBED_COMPOSITION_INPUT D50_SIGMA\n",
         comp_d50_sigma, 0.04f},
        {"SEDIMENT_SIZE_CLASS_NUMBER 24\n" + datasets({16, 50, 84}), comp_d16_d50_d84, 0.02f},
        {"SEDIMENT_SIZE_CLASS_NUMBER 9\n" + layer_block(datasets({35, 50, 90})), comp_d35_d50_d90, 0.02f},
        {wide_classes + layer_block("SIGMA 1.5\n" + datasets({50})), comp_d50_sigma, 0.1f},
        {wide_classes + datasets({10, 50, 90}) + "BED_LAYER_THICKNESS_INPUT LAYER_THICKNESS\n",
         comp_percentiles, 0.1f},
        {wide_classes + datasets({10, 16, 35, 50, 84, 90}) + "BED_LAYER_THICKNESS_DATASET bed.h5 Thick\n",
         comp_percentiles, 0.1f},
        {fraction_datasets, comp_fractions_dataset},
        {"BED_LAYERS_MAX_NUMBER 5\n" + fraction_datasets + "BED_LAYERS_CONSTANT_THICKNESS -1\n",
         comp_fractions_dataset},
    };
    bed_case bed;
    write_bed(bed);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.cards);
        ASSERT_EQ(bed.set_up_error(c.cards), "");
        ASSERT_GE(sed.nlay, 5);
        EXPECT_EQ(sed.bed_layer(sed.nlay).comp_kind, c.kind);
        for (int i = 1; i <= grid.ncells_total; ++i) {
            for (int layer = 1; layer <= sed.nlay; ++layer) {
                double sum = 0.0;
                for (int k = 1; k <= sed.nsed; ++k) sum += sed.pbk(i, k, layer);
                ASSERT_NEAR(sum, 1.0, 1e-5);
                ASSERT_GT(sed.db1(i, layer), 0.0f);
            }
            if (c.d50_tolerance > 0.0f && i <= grid.ncells)
                EXPECT_NEAR(1000.0f * sed.d50(i) / median(i), 1.0f, c.d50_tolerance);
        }
        EXPECT_EQ(fatal_message(sed_print), "");
    }
}

TEST(SedimentSetup, FractionsFromPercentilesAndDatasets) {
    bed_case bed;
    write_bed(bed);
    bed.write_dataset("Fine", [](int) { return 0.1f; });
    bed.write_dataset("Coarse", [](int) { return 0.4f; });
    bed.set_up(
        "SEDIMENT_SIZE_CLASS_LIMITS 5 0.05 0.1 0.2 0.4 0.8\nD16_DATASET bed.h5 Fine\nD84_DATASET bed.h5 "
        "Coarse\n"
        "BED_COMPOSITION_INPUT PERCENTILES");
    const float expected[] = {0.0f, 0.38667f, 0.45333f, 0.16f};
    for (int k = 1; k <= 4; ++k) EXPECT_NEAR(sed.pbk(2, k, 3), expected[k - 1], 1e-5f);
    EXPECT_TRUE(sed.pct_used[pct_slot(84)] && !sed.pct_used[pct_slot(50)]);

    // The three log-normal descriptions of one bed agree.
    bed.set_up(wide_classes + datasets({50}) + "SEDIMENT_STANDARD_DEVIATION 1.5");
    const array2<float> from_sigma = sed.pbk1;
    for (const std::string& percentiles : {datasets({16, 50, 84}), datasets({35, 50, 90})}) {
        bed.set_up(wide_classes + percentiles);
        for (int k = 1; k <= 4; ++k) EXPECT_NEAR(sed.pbk1(6, k), from_sigma(6, k), 0.01f);
    }

    bed.set_up(fraction_datasets);
    EXPECT_FLOAT_EQ(sed.pbk(1, 1, 2), 20.0f / 70.0f);
    EXPECT_FLOAT_EQ(sed.pbk(11, 2, 5), 0.1f);  // the last layer repeats the fourth
}

TEST(SedimentSetup, CompositionFillsDownFromTheNearestLayerAndThicknessFromTheFirst) {
    bed_case bed;
    const std::string third = layer_block("LAYER 3\nFRACTIONS 3 0 0 1\nTHICKNESS 0.2\n");
    const auto column = [](const auto& value) {
        return std::vector<float>{value(1), value(2), value(3), value(4), value(5)};
    };
    const auto thickness = [](int layer) { return sed.db(2, layer); };
    bed.set_up(three_classes + layer_block("FRACTIONS 3 2 1 1\n") + third);
    EXPECT_EQ(column([](int layer) { return sed.pbk(2, 3, layer); }),
              (std::vector{0.25f, 0.25f, 1.0f, 1.0f, 1.0f}));
    EXPECT_EQ(column(thickness), (std::vector{0.5f, 0.5f, 0.2f, 0.5f, 0.5f}));
    bed.set_up(three_classes + layer_block("FRACTIONS 3 2 1 1\nTHICKNESS 0.1\n") + third);
    EXPECT_EQ(column(thickness), (std::vector{0.1f, 0.1f, 0.2f, 0.1f, 0.1f}));
    bed.set_up(mixed_bed +
               "BED_LAYERS_MAX_NUMBER 5\nBED_LAYERS_THICKNESS 2 0.1 0.3\nBED_LAYER_MIN_THICKNESS 0.3");
    EXPECT_EQ(column(thickness), (std::vector{0.1f, 0.3f, 0.3f, 0.3f, 0.3f}));
    EXPECT_FLOAT_EQ(sed.bed_layer_max_thickness, 0.6f);
    EXPECT_FLOAT_EQ(sed.layer_ref_thickness, 0.75f);

    hotstart.cold_start = false;
    bed.set_up(three_classes);
    EXPECT_FLOAT_EQ(sed.pbk(2, 3, 5), 1.0f / 3.0f);
}

TEST(SedimentSetup, WhatCannotBeStopsTheRunWithItsName) {
    const std::string one_size = "SEDIMENT_GRAIN_SIZE 0.2\n";
    const std::pair<std::string, const char*> cases[] = {
        {"", "Missing grain size for"},
        {"SEDIMENT_GRAIN_SIZE 0", "SEDIMENT_GRAIN_SIZE 0"},
        {"SEDIMENT_SIZE_CLASS_LIMITS 3 0 0.0625 0.1", "SEDIMENT_SIZE_CLASS_LIMITS"},
        {"MULTIPLE_GRAIN_SIZES 2 0.2 -0.1\n" + datasets({16, 50, 84}), "MULTIPLE_GRAIN_SIZES"},
        {"SEDIMENT_SIZE_CLASS_DIAMETERS 1 0.2", "use the card SEDIMENT_GRAIN_SIZE"},
        {"MULTIPLE_GRAIN_SIZES 1 0.2", "use the card SEDIMENT_GRAIN_SIZE"},
        {"SEDIMENT_SIZE_CLASS_FRACTIONS 2 1 1", "Cannot determine sediment size class diameters"},
        {"SEDIMENT_SIZE_CLASS_NUMBER 3\nD16_DATASET bed.h5 D84\nD84_DATASET bed.h5 D16\n" + datasets({50}),
         "must ascend"},
        {one_size + "SEDIMENT_DENSITY 2.65", "SEDIMENT_DENSITY"},
        {one_size + "SCHMIDT_NUMBER 0", "SCHMIDT_NUMBER"},
        {one_size + "CONSTANT_WAVE_PERIOD 0", "CONSTANT_WAVE_PERIOD"},
        {one_size + "SEDIMENT_FALL_VELOCITY -0.01", "Problem specifying sediment fall velocity"},
        {"SEDIMENT_SIZE_CLASS_BEGIN\nDIAMETER 1\nSHIELDS -1\nSEDIMENT_SIZE_CLASS_END",
         "Problem specifying incipient motion"},
        {one_size + "ADAPTATION_METHOD_TOTAL SPATIAL_LENGTH", "ADAPTATION_LENGTH_DATASET"},
        {"D50_DATASET bed.h5 Holed", "Path: Holed\n  Cell: 7"},
        {"D50_DATASET bed.h5 Zero", "D50_DATASET"},
        {three_classes, "Bed composition for first layer must be specified"},
        {three_classes + "BED_COMPOSITION_INPUT SIZE_CLASS_FRACTIONS", "Bed composition for first layer"},
        {three_classes + "SEDIMENT_SIZE_CLASS_FRACTIONS 3 1 -1 1", "SEDIMENT_SIZE_CLASS_FRACTIONS"},
        {mixed_bed + "MULTIPLE_GRAIN_SIZES 4 1 2 3 4", "one for each of the 4 classes"},
        {mixed_bed + "BED_LAYER_MIN_THICKNESS 0", "BED_LAYER_MIN_THICKNESS"},
        {mixed_bed + "BED_LAYER_THICKNESS_DATASET bed.h5 Holed", "BED_LAYER_THICKNESS_DATASET"},
        {mixed_bed + "BED_LAYER_THICKNESS_INPUT LAYER_DATASET",
         "Problem reading bed layer thickness dataset"},
        {three_classes + datasets({50}), "Could not determine bed layer composition mode"},
        {datasets({50}) + "BED_COMPOSITION_INPUT D50_SIGMA",
         "Could not determine bed layer composition mode"},
        {three_classes + "BED_COMPOSITION_INPUT PERCENTILES",
         "Could not determine bed layer composition mode"},
        {three_classes + datasets({16, 50}), "Invalid number of input percentile diameter datasets"},
        {three_classes + datasets({16, 84, 90}), "needs the card D50_DATASET"},
        {"SEDIMENT_SIZE_CLASS_LIMITS 3 0.2 0.25 0.3\n" + datasets({10, 50, 90}),
         "do not cover the percentile datasets"},
        {"BED_LAYERS_MAX_NUMBER 6\n" + fraction_datasets, "Share 1 (5)"},
    };
    bed_case bed;
    write_bed(bed);
    for (const auto& [cards, message] : cases)
        EXPECT_PRED2(has_text, bed.set_up_error(cards), message) << cards;
}

TEST(SedimentSetup, SizesInOtherUnitsGetAWarning) {
    bed_case bed;
    write_bed(bed);
    bed.write_dataset("Metres", [](int i) { return median(i) / 1000.0f; });
    const std::string finer_than_sand = "The coarsest grain is finer than any sand",
                      deviation = "SEDIMENT_STANDARD_DEVIATION ";
    const struct {
        std::string cards, warning;
    } cases[] = {
        {"SEDIMENT_GRAIN_SIZE 0.2\nD50_DATASET bed.h5 Metres", finer_than_sand},
        {three_classes + "D50_DATASET bed.h5 Metres\n" + deviation + "1.5", finer_than_sand},
        {"SEDIMENT_GRAIN_SIZE 0.0002", finer_than_sand},
        {three_classes + datasets({50}) + deviation + "0.6",
         "A geometric standard deviation cannot be below 1"},
        {three_classes + datasets({50}) + deviation + "1", ""},
    };
    for (const auto& c : cases) {
        bed.set_up(c.cards);
        const std::string said = bed.console();
        EXPECT_TRUE(c.warning.empty() ? !has_text(said, "WARNING") : has_text(said, c.warning)) << said;
    }
}

TEST(SedimentSetup, HardBottomIsNeverAboveTheBed) {
    bed_case bed;
    const auto depth = [](int i) { return i == 2 ? 3.0f : i == 5 ? 1.5f : i == 6 ? 1.9995f : -999.0f; };
    bed.write_dataset("Rock", depth);
    bed.write_dataset("Nothing", [](int) { return -999.0f; });
    bed.write_dataset("Abyss", [](int) { return 950.0f; });
    const std::string card = "SEDIMENT_GRAIN_SIZE 0.2\nHARDBOTTOM_DATASET bed.h5 ";
    bed.set_up(card + "Rock");
    EXPECT_EQ(std::vector(sed.hardbottom_cells.begin(), sed.hardbottom_cells.end()), (std::vector{2, 5, 6}));
    EXPECT_EQ(std::vector(&sed.hardbottom_elev(1), &sed.hardbottom_elev(7)),
              (std::vector<float>{-999, -3, -999, -999, -2, -2}));
    const std::string said = bed.console();
    EXPECT_TRUE(has_text(said, "Cell: 5") && !has_text(said, "Cell: 6")) << said;

    // Saved states bring other beds.
    grid.zb.fill(-2.5f);
    hardbottom_lower_to_bed();
    EXPECT_EQ(std::vector(&sed.hardbottom_elev(1), &sed.hardbottom_elev(7)),
              (std::vector<float>{-999, -3, -999, -999, -2.5f, -2.5f}));
    EXPECT_PRED2(has_text, bed.console(), "Cells: 2, by up to 0.5 m");
    grid.zb.fill(-2.0f);

    bed.set_up(card + "Nothing");
    EXPECT_FALSE(sed.hardbottom);
    EXPECT_PRED2(has_text, bed.set_up_error(card + "Abyss"), "Could not calculate hard bottom ID");
}

TEST(SedimentSetup, DerivedSettings) {
    bed_case bed(40, 25);
    bed.write_dataset("Length", [](int i) { return float(i); });
    bed.set_up(mixed_bed +
               "CONCENTRATION_CAPACITY_MAX 2000\nSEDIMENT_CONSTANT_MIX_COEFF 1\nWAVE_INDUCED_SED_TRANS "
               "ON\nMORPH_ACCEL_FACTOR 30\n"
               "ADAPTATION_LENGTH_TOTAL -1\nADAPTATION_METHOD_BED SPATIAL_LENGTH\nADAPTATION_LENGTH_DATASET "
               "bed.h5 Length");
    EXPECT_NEAR(sed.repose_angle, 0.6249f, 1e-4f);
    EXPECT_FLOAT_EQ(sed.conc_capacity_max, 1590.0f);
    EXPECT_EQ(sed.schmidt_number, 1e25f);
    EXPECT_EQ(sed.sed_max_iter, 18 + 4);  // 0.15 * 3^0.7 * 30^0.8 = 4.9
    EXPECT_TRUE(sed.hidexp_formula == hidexp_wu && sed.hidexp_coef == 0.5f);
    EXPECT_FALSE(sed.wave_sed_trans);
    EXPECT_EQ(sed.vLbed(17), 17.0f);

    bed.set_up(
        mixed_bed +
        "REPOSE_ANGLE 90\nCONSTANT_WAVE_HEIGHT 0.5\nCONSTANT_WAVE_PERIOD 8\nCONSTANT_WAVE_DIRECTION 90\n"
        "WAVE_INDUCED_SED_TRANS ON\nROLLER_SED_TRANS_SCALE_FACTOR 2\nSUSP_LOAD_SCALE_FACTOR 3");
    EXPECT_GT(sed.repose_angle, 1000.0f);
    EXPECT_EQ(steer.steer_run_mode, run_constant_waves);
    EXPECT_TRUE(sed.wave_sed_trans && sed.qs_onshore_scale == 6.0f && sed.qb_onshore_scale == 1.0f);
    EXPECT_FLOAT_EQ(wave_forcing.wunity(3), 1.0f);
    // In 2 m of water linear theory gives a length of 34.69 m and 0.530 m/s.
    EXPECT_NEAR(wave_forcing.Wlen(3), 34.69f, 0.3f);
    EXPECT_NEAR(wave_forcing.Worb(3), 0.530f, 0.01f);
    flow.h(3) = 0.5f;  // where the waves are 0.39 m high
    const_wave_update();
    EXPECT_NEAR(wave_forcing.Worb(3), 0.855f, 0.015f);
}

// ---- Summary

std::string summary_of(bed_case& bed, const std::string& cards) {
    bed.set_up(cards);
    bed.console();
    sed_print();
    return bed.console();
}

TEST(SedimentSummary, OffAndOneSize) {
    bed_case bed;
    sed_print();
    EXPECT_EQ(bed.console(), "\nSediment Transport:             OFF\n");
    EXPECT_EQ(
        summary_of(
            bed,
            "CONSTANT_GRAIN_SIZE 0.2\nD50_DATASET Sand\nREPOSE_ANGLE 30\nADAPTATION_LENGTH_TOTAL -2\n"
            "ADAPTATION_LENGTH_BED -7\nBEDSLOPE_CAPACITY_FORMULATION BAILARD\nAVALANCHE_MAX_ITERATIONS 1000\n"
            "SEDIMENT_FALL_VELOCITY 0.02\n"),
        "\nSediment Transport:             ON\n"
        "  Transport Model:              NET\n"
        "  Max Total-load Conc. Capacity:   200.00 kg/m^3\n"
        "  Transport Capacity Formula:   LUND-TEKA\n"
        "  Timing\n"
        "    Transport Time Step:         100.00 sec\n"
        "    Morphologic Time Step:       100.00 sec\n"
        "    Morphology Starting Time:      0.00 hrs\n"
        "  Sediment Properties\n"
        "    Density:                    2650.00 kg/m^3\n"
        "    Porosity:                   0.40 \n"
        "    Charactestic Diameter:       0.200   mm\n"
        "    Fall Velocity:              0.0200 m/s\n"
        "    Corey Shape Factor:         0.7000\n"
        "    Shields Parameter:          0.0519\n"
        "    Critical Shear Stress:      0.1653 Pa\n"
        "    Constant Grain Size Specified\n"
        "    WARNING: D50 Dataset will be Ignored\n"
        "  Total-load Adaptation Coefficient\n"
        "    Method:                     WGHT_AVG_BED_SUSP_LENGTH\n"
        "  Bed-load Adaptation Coefficient\n"
        "    Method:                     DEPTH_DEPENDANT\n"
        "    Depth dependant factor:      7.00\n"
        "  Suspended-load Adaptation Coefficient \n"
        "    Method:                     CONSTANT_LENGTH\n"
        "    Adaptation length:          10.00 m\n"
        "  Hardbottom:                   OFF\n"
        "  Avalanching:                  ON\n"
        "    Repose angle:                30.00 deg\n"
        "    Relaxation coefficient:       0.10\n"
        "    Maximum iterations:         ***\n"
        "  Scaling factors \n"
        "    Suspended Load:             1.00\n"
        "    Bed Load:                   1.00\n"
        "    Morphologic:                1.00\n"
        "  Bed slope effects\n"
        "    Diffusion coefficient:      0.10\n"
        "    Transport Correction:       BAILARD\n"
        "    Bed-load coefficient:       1.60\n"
        "    Susp-load coefficient:      0.02\n"
        "  Schmidt Number:                 1.00\n"
        "  Inflow Loading Factor:        1.00\n"
        "  Concentration profile:        EXPONENTIAL\n"
        "   Note: Used for Total Load Correction Factor\n"
        "  Variable D50:                 OFF\n"
        "  Global Sediment Balance Log:  OFF\n"
        "  Numerical Methods\n"
        "    Matrix Solver:              GMRES\n"
        "    Temporal Scheme:            TWO-LEVEL\n"
        "    Advection Scheme:           EXPONENTIAL\n"
        "    Spatial Derivative Scheme:  CBGG\n"
        "    Maximum transport iterations: 18\n");
}

TEST(SedimentSummary, ClassesAndLayers) {
    bed_case bed;
    bed.write_dataset("D50", [](int i) { return i <= 3 ? 0.1f : 0.4f; });
    const std::string summary =
        summary_of(bed,
                   "SED_TRAN_FORMULATION EXNER\nTRANSPORT_FORMULA WU\nMULTIPLE_GRAIN_SIZES 2 0.1 "
                   "0.4\nSEDIMENT_FALL_VELOCITIES 2 0.01 0.05\n" +
                       layer_block("FRACTIONS 2 1 3\n") +
                       layer_block("THICKNESS 0.25\nCOMPOSITION PERCENTILES\nD05_DATASET bed.h5 D50\n"));
    EXPECT_PRED2(has_text, summary,
                 "    Class   Diameter,mm   Velocity,m/s   Factor\n"
                 "     1        0.1000       0.0100       0.7000\n");
    EXPECT_PRED2(has_text, summary,
                 "  Hiding and Exposure\n"
                 "    Formulation                 WU\n"
                 "    Coefficient:                0.50\n"
                 "  Inflow Loading Factor:        1.00\n"
                 "  Mixing Layer\n"
                 "    Formulation:                AUTOMATIC\n"
                 "  Minimum Layer Thickness:      0.01\n"
                 "  Maximum Layer Thickness:      0.50\n"
                 "  Number of Bed Layers:          5\n"
                 "   Bed Layer:  1\n"
                 "    Layer Thickness Method:     NONE\n"
                 "    Layer Thickness:            0.50 m\n"
                 "    Composition Method:         SIZE_CLASS_FRACTIONS\n"
                 "            Lower     Upper  Characteristic  Size Class\n"
                 "    Class  bound,mm  bound,mm  diameter,mm   Fraction,% \n"
                 "       1     0.050     0.200     0.100          25.00\n"
                 "       2     0.200     0.800     0.400          75.00\n"
                 "   Bed Layer:  2\n"
                 "    Layer Thickness Method:     CONSTANT\n"
                 "    Layer Thickness:            0.25 m\n"
                 "    Composition Method:         PERCENTILES\n"
                 "    D 5 Dataset File:            " +
                     bed.folder.file("bed.h5") +
                     "\n"
                     "    D 5 Dataset Path:            D50\n"
                     "    Layer grain size distribution summary (all cells)\n"
                     "            Lower     Upper  Characteristic   Minimum    Maximum     Mean\n"
                     "    Class  bound,mm  bound,mm  diameter,mm   fraction,% fraction,% fraction,%\n"
                     "       1     0.050     0.200     0.100           0.00     100.00      25.00\n"
                     "       2     0.200     0.800     0.400           0.00     100.00      75.00\n"
                     "   Bed Layer:  3\n");
    EXPECT_TRUE(summary.ends_with("    Maximum bed iterations:     10\n"));
}

}  // namespace
}  // namespace kor
