// Input with which a run goes on, though it is most likely not what was meant: the log must say so.
#include <gtest/gtest.h>

#include "channel_grids.h"
#include "support/program_run.h"

namespace kor {
namespace {

struct DoubtfulInput : testing::Test {
    std::string log_of(
        const std::string& cards, const channel_grid& channel = channel_grids()[1],
        const channel_grid::profile& depth = [](double) { return 2.0; }) {
        const temp_folder folder;
        channel.write(folder, depth);
        folder.write("case.korcards", channel.cards +
                                          ("HYDRO_TIMESTEP 1 min\nDURATION_RUN 0\nNUM_THREADS 1\n"
                                           "MANNINGS_N_CONSTANT 0.02\n" +
                                           cards) +
                                          "END_PARAMETERS\n");
        const program_run run = run_kor(folder, "case.korcards");
        EXPECT_EQ(run.status, 0) << run.console;
        return read_text_file(folder.file("KOR_DIAG.txt"));
    }
    static std::string gate(const std::string& schedule) {
        return "TIDE_GATE_BEGIN\nCELLSTRING ends.bid 2\nORIENTATION WEST\nBOTTOM_ELEVATION -1\n" + schedule +
               "\nTIDE_GATE_END";
    }
    static int count(const std::string& log, const std::string& text) {
        int n = 0;
        for (std::size_t at = 0; (at = log.find(text, at)) != log.npos; ++at) ++n;
        return n;
    }
};

TEST_F(DoubtfulInput, AnUnknownChoiceWordIsNamedWithItsCardAndTheChoiceInForce) {
    struct block {
        std::string begin, end;
    };
    const block projection = {"HORIZ_PROJ_BEGIN\n", "HORIZ_PROJ_END\n"},
                layer = {"BED_LAYER_BEGIN\n", "BED_LAYER_END\n"},
                grains = {"SEDIMENT_SIZE_CLASS_BEGIN\nDIAMETER 0.2\n", "SEDIMENT_SIZE_CLASS_END\n"},
                point = {"SAVE_POINT_BEGIN\nNAME a\nCOORDINATES 50 50\n", "SAVE_POINT_END\n"};
    // Each card stands twice: with a word that it knows, and then with one that it does not.
    const struct {
        std::string card, known, unknown, in_force;
        block around = {};
    } cases[] = {
        {"ADVECTION_SCHEME", "GAMMA", "HPLA", "GAMMA"},
        {"TURBULENCE_MODEL", "PARABOLIC", "subgrid", "PARABOLIC"},
        {"RIEMANN_SOLVER", "ROE", "HHL", "ROE"},
        {"SOLUTION_SCHEME", "IMPLICIT", "explicit", "IMPLICIT"},
        {"TEMPORAL_SCHEME", "THREE-LEVEL", "THREE_LEVEL", "TWO-LEVEL"},
        {"CORIOLIS_PLANE", "f-plane", "SPHERE", "F-PLANE"},
        {"USE_ADVECTION_TERMS", "ON", "off", "ON"},
        {"USE_MIXING_TERMS", "on", "NO", "ON"},
        {"MAKE_FLOW_1D", "1", "7", "0"},
        {"WATER_PONDING", "on", "maybe", "ON"},
        {"MATRIX_SOLVER", "BICGSTAB", "GMRS", "BICGSTAB"},
        {"SLOPE_LIMITER", "MINMOD", "VANLEER", "MINMOD"},
        {"BED_FRICTION_COEF", "2", "9", "no measure of friction"},
        {"BOTTOM_FRICTION_INPUT", "MANNING_COEF", "DRAG", "MANNING_COEF"},
        {"WAVE_CURRENT_MEAN_STRESS", "F84", "GM97", "F84"},
        {"WIND_REFERENCE_FRAME", "EULERIAN", "lagrangian", "EULERIAN"},
        {"ZELB_COMPRESSION", "OFF", "on", "OFF"},
        {"ROLLER_SCHEME", "UPWIND1", "lax", "UPWIND1"},
        {"WAVE_WATER_LEVEL", "TIDAL_PLUS_VARIATION", "last", "TIDAL"},
        {"WAVE_CURRENT_VELOCITY", "none", "OFF", "LAST"},
        {"WAVE_BED_ELEVATION", "2", "FIXED", "CHANGE"},
        {"TEMPORAL_WAVE_INTERPOLATION", "OFF", "YES", "OFF"},
        {"TRANSPORT_FORMULA", "SOULSBY", "van_rijn", "SOULSBY"},
        {"SED_TRAN_FORMULATION", "EXNER", "net", "EXNER"},
        {"CONCENTRATION_PROFILE", "ROUSE", "rouse", "EXPONENTIAL"},
        {"BEDSLOPE_CAPACITY_FORMULATION", "NONE", "DEAN", "NONE"},
        {"SEDIMENT_INFLOW_BC", "CLEAR_WATER", "RATE", "CLEAR_WATER"},
        {"HIDING_EXPOSURE_FORMULA", "WU", "parker", "NONE"},
        {"MIXING_LAYER_FORMULATION", "AUTOMATIC", "CONST", "AUTOMATIC"},
        {"ADAPTATION_METHOD_BED", "CONSTANT_TIME", "DEPTH_DEPENDENT", "CONSTANT_TIME"},
        {"ADAPTATION_COEFF_SUSPENDED", "1", "3", "LIN"},
        {"CRITICAL_SHEAR_FORMULA", "WU", "SHIELDS", "SOULSBY", grains},
        {"SEDIMENT_FALL_VELOCITY_FORMULA", "WU", "STOKES", "WU"},
        {"COMPOSITION", "D50_SIGMA", "SIGMA", "D50_SIGMA", layer},
        {"BED_COMPOSITION_INPUT", "PERCENTILES", "LIST", "PERCENTILES"},
        {"BED_LAYER_THICKNESS_INPUT", "CONSTANT", "DATASET", "what the cards of thickness say"},
        {"DATUM", "NAD83", "WGS84", "NAD83", projection},
        {"GROUPS", "HYDRO", "hydro", "the point's other groups, if it has any", point},
    };
    std::string cards;
    for (const auto& c : cases)
        cards +=
            c.around.begin + c.card + " " + c.known + "\n" + c.card + " " + c.unknown + "\n" + c.around.end;
    const std::string log = log_of(cards);
    EXPECT_EQ(count(log, "WARNING"), std::ssize(cases)) << log;
    for (const auto& c : cases) {
        const std::size_t at = log.find('"' + c.unknown + "\" is not known; the choice in force is " +
                                        c.in_force + "\n  case.korcards, line");
        ASSERT_NE(at, log.npos) << c.card << log;
        EXPECT_LT(log.find(c.card + "\n", log.rfind("WARNING", at)), at) << c.card;
    }
}

TEST_F(DoubtfulInput, WhatStandsBehindAValueIsNamedUnlessItIsTheCardsOwnUnit) {
    const std::string ignored[] = {
        "SEDIMENT_SIZE_CLASS_DIAMETERS 3 150 250 500 um",
        "BED_LAYERS_CONSTANT_THICKNESS 50 cm",
        "CONSTANT_WAVE_HEIGHT 3 ft ! high",
        "WATER_SALINITY 3.5 '%'",
        "HOT_START_INTERVAL 30 min",
        "TIME_SERIES_2 2 0 60 min",
        "FLOW_STATISTICS 0 2 days",
        "MANNINGS_N_CONSTANT 0,03",  // and not a decimal either
        "MANNINGS_N_CONSTANT 0.02 m/s",
        "STARTING_DATE_TIME 2014-05-20 12:00:00 EST",
        "STARTING_DATE_TIME 2014-05-20 12:00:00+02:00",
        "INITIAL_SALINITY_DATASET Salt kg/kg",
    };
    std::string cards =
        "CONSTANT_WAVE_HEIGHT 3 m\nCONSTANT_WAVE_PERIOD 5 in storms\nHOT_START_INTERVAL 2 hrs\n"
        "STARTING_DATE_TIME 2014-05-20 12:00:00 UTC ! summer\nSTARTING_DATE_TIME '2014-05-20 12:00'\n"
        "BOUNDARY_VELOCITY_DAMPING 1 'm/s'\nCAPACITY_MAX_TOTAL 100 'kg/m^3'\n"
        "TIME_SERIES_INCREMENT 600 s # ten minutes\nBED_LAYERS_CONSTANT_THICKNESS 0.5 / m or ft\n"
        "SEDIMENT_SIZE_CLASS_FRACTIONS 3 25 50 25 '%'\nFLOW_STATISTICS 0 2 1 days\n"
        "TIME_SERIES_3 3 0 1 2 ! every 0,5 hours\n";
    for (const std::string& card : ignored) cards += card + "\n";
    const std::string log = log_of(cards);
    EXPECT_EQ(count(log, "WARNING"), std::ssize(ignored)) << log;
    for (const std::string& card : ignored) EXPECT_EQ(count(log, ": " + card + "\n"), 1) << card << log;
}

TEST_F(DoubtfulInput, ABoundaryWithoutWaterOrASavePointFarAwayIsNamed) {
    for (const channel_grid& channel : channel_grids()) {
        const std::string cards = boundary_cards(channel.lower, "WSE_BEGIN\nVALUE 0\nWSE_END");
        const auto beach = [](double s) { return 0.004 * s - 1.0; };
        EXPECT_EQ(count(log_of(cards, channel, beach), "WARNING"), 0) << channel.name;
        const std::string log = log_of(cards + "SAVE_POINT degrees 0 -7500 37 HYDRO FLOW ! its comment\n",
                                       channel, [&](double s) { return -beach(s); });
        EXPECT_EQ(count(log, "WARNING: No wet cell is connected to an open boundary"), 1) << log;
        EXPECT_EQ(count(log, "WARNING: Save point far outside the grid: \"degrees\""), 1) << log;
        EXPECT_EQ(count(log, "WARNING"), 2) << log;
    }
    EXPECT_EQ(count(log_of("SAVE_POINT shore 0 -100 150 HYDRO\n"), "WARNING"), 0);
}

TEST_F(DoubtfulInput, ASettingThatLiesBeyondTheRunIsNamedWithItsTime) {
    const std::string sand = "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2\n";
    const struct {
        std::string cards, line;
    } cases[] = {
        {"DURATION_RAMP 3", "DURATION_RAMP: 72 hrs"},
        {sand + "MORPH_START_TIME 1", "MORPH_START_TIME: 24 hrs"},
        {"HOT_START_TIME 2.5", "HOT_START_TIME: 2.5 hrs"},
        {"HOT_START_TIME 1.3", "HOT_START_TIME: 1.3 hrs"},
        {"HOT_START_INTERVAL 3", "HOT_START_INTERVAL: 3 hrs"},
        {"HOT_START_INTERVAL 1e-30", "HOT_START_INTERVAL: 1e-30 hrs"},
        {"HYDRO_TIMESTEP 10 min\nHOT_START_INTERVAL 0.1667", "HOT_START_INTERVAL: 0.1667 hrs"},
        {"FLOW_STATISTICS 0 4 1", "End of the flow's statistics: 4 hrs"},
        {"HYDRO_TIMESTEP 3 hrs", "HYDRO_TIMESTEP: 3 hrs"},
        {gate("OPEN_REGULAR 3 1 2"), "First opening: 3 hrs"},
        {gate("OPEN_REGULAR 0 0.25 1"), "Shortest opening or closure: 0.25 hrs"},
        {gate("OPEN_BETWEEN 0 1\nOPEN_BETWEEN 1.25 1.5"), "Shortest opening or closure: 0.25 hrs"},
        {gate("OPEN_REGULAR 0 0.5 1"), ""},
        {"TIME_LIST_1 1 3 4 1", "See the cards TIME_LIST_1 and WSE_OUT_TIMES_LIST"},
        {"WSE_OUT_TIMES_LIST 0", "See the cards TIME_LIST_1 and WSE_OUT_TIMES_LIST"},
        {"TIME_LIST_1 1 0 7200 1800", "Second time of TIME_LIST_1: 1800 hrs"},
        {"SAVE_POINT a 0 50 50 HYDRO\nHYDRO_OUTPUT_INTERVAL 1800", "Interval of save points: 1800 hrs"},
        {"SAVE_POINT a 0 50 50 HYDRO\nHYDRO_OUTPUT_INTERVAL 1800 !sec", "Interval of save points: 1800 hrs"},
        {"TIME_LIST_1 1 0 48 24 ! days", ""},
        {"TIME_LIST_1 1 0 8760 720 hrs\nSAVE_POINT a 0 50 50 HYDRO\nHYDRO_OUTPUT_INTERVAL 720 hrs", ""},
        // up to the very end is soon enough, and so is the end of the last step
        {sand + "DURATION_RAMP 2 hrs\nMORPH_START_TIME 2 hrs\nHOT_START_TIME 2\nHOT_START_INTERVAL 2\n"
                "GLOBAL_STATISTICS 0 2 0.5\nTIME_LIST_1 1 2 2 0",
         ""},
        {"HYDRO_TIMESTEP 50 min\nHOT_START_TIME 2.5", ""},
        {"HYDRO_TIMESTEP 6 min\nHOT_START_INTERVAL 0.1", ""},
        {"DURATION_RUN 0\nDURATION_RAMP 1\nHOT_START_TIME 1", ""},
    };
    for (const auto& c : cases) {
        const std::string log =
            log_of("DURATION_RUN 2 hrs\nHYDRO_TIMESTEP 30 min\nTIME_LIST_1 1 0 2 1\nWSE_OUT_TIMES_LIST 1\n" +
                   c.cards + "\n");
        EXPECT_EQ(count(log, "WARNING"), c.line.empty() ? 0 : 1) << c.cards << log;
        if (!c.line.empty()) EXPECT_EQ(count(log, "  " + c.line), 1) << c.cards << log;
        if (!c.line.empty()) EXPECT_EQ(count(log, "\n  DURATION_RUN: 2 hrs\n"), 1) << c.cards << log;
    }
}

TEST_F(DoubtfulInput, AnUnknownCardInABlockIsNamed) {
    const std::string string = "CELLSTRING ends.bid 1\nWSE_BEGIN\nVALUE 0\nWSE_END\n";
    for (const auto& [block, cards] : {std::pair<std::string, std::string>{"BOUNDARY", string},
                                       {"HORIZ_PROJ", "ZONE 18\n"},
                                       {"VERT_PROJ", "DATUM MSL\n"}}) {
        const std::string log = log_of(block + "_BEGIN\n" + cards + "UNIT FEET\n" + block + "_END\n");
        EXPECT_EQ(count(log, " not found"), 1) << block << log;
        EXPECT_EQ(count(log, "UNIT not found"), 1) << block << log;
    }
}

TEST_F(DoubtfulInput, AGateThatNeverClosesIsNamed) {
    EXPECT_EQ(count(log_of(gate("OPEN_REGULAR 0 9 10") + "\n"), "WARNING"), 0);
    for (const char* schedule : {"OPEN_REGULAR 0 6 1", "OPEN_REGULAR 0 1 1"}) {
        const std::string log = log_of(gate(schedule) + "\n");
        EXPECT_EQ(count(log, "WARNING"), 1) << log;
        EXPECT_EQ(count(log, "WARNING: A tide gate never closes"), 1) << log;
        EXPECT_EQ(count(log, std::string(": ") + schedule + "\n"), 1) << log;
    }
}

TEST_F(DoubtfulInput, AValueInAnotherUnitIsNamed) {
    EXPECT_EQ(count(log_of("WATER_DENSITY 1.025 'g/cm^3'\nRAIN_VALUE 0.01\nEVAPORATION_VALUE 0.1 'mm/s'\n"),
                    "WARNING"),
              0);
    EXPECT_EQ(count(log_of("WATER_DENSITY 1.025\n"), "WARNING: No density of water: 1.025 kg/m^3"), 1);
    EXPECT_EQ(count(log_of("RAIN_VALUE 10\n"), "WARNING: More than a metre of water in an hour: 10 m/hr"), 1);
}

TEST_F(DoubtfulInput, AGridBesideATelescopingGridOfTheCaseIsNamed) {
    for (const char* file : {"other.2dm", "other.tel"})
        EXPECT_EQ(count(log_of(std::string("GRID_FILE ") + file + "\n"),
                        "WARNING: A telescoping grid takes the place"),
                  1);
    for (const char* same : {"case.tel", "'./case.tel'"})
        EXPECT_EQ(count(log_of(std::string("GRID_FILE ") + same + "\n"), "WARNING"), 0);
}

TEST_F(DoubtfulInput, OfTwoFilesOfOneNameBothAreNamed) {
    const channel_grid& channel = channel_grids()[1];
    const temp_folder folder;
    channel.write(folder, [](double) { return 2.0; });
    for (const char* file : {"met/wind.tsd", "calm/met/wind.tsd", "met/air.tsd"})
        folder.write(file, "wind wind 3 1 '03/01/2020 00:00:00'\n0 5 180\n");
    const auto log_of_wind = [&](const std::string& file) {
        folder.write("case.korcards",
                     "HYDRO_TIMESTEP 1 min\nDURATION_RUN 0\nMANNINGS_N_CONSTANT 0.02\n"
                     "STARTING_DATE_TIME 2020-03-01 00:00:00\nWIND_INPUT_CURVE '" +
                         file + "'\nEND_PARAMETERS\n");
        EXPECT_EQ(run_kor(folder, "../case.korcards", "", "cd calm && ").status, 0);
        return read_text_file(folder.file("KOR_DIAG.txt"));
    };
    const std::string log = log_of_wind("met/wind.tsd");
    EXPECT_EQ(count(log, "WARNING: Two files have the name of an input: met/wind.tsd"), 1) << log;
    EXPECT_LT(log.find("/calm/met/wind.tsd\n"), log.find("Not read")) << log;
    for (const char* sound : {"../met/wind.tsd", "met/air.tsd"})
        EXPECT_EQ(count(log_of_wind(sound), "WARNING"), 0) << sound;

    // Below the case lies a copy of it.
    const std::string name = folder.path().filename().string(), cards = name + "/case.korcards";
    for (const char* file : {"case.korcards", "case.tel", "met/air.tsd"})
        folder.write(name + "/" + file, read_text_file(folder.file(file)));
    EXPECT_EQ(run_kor(folder, cards, "", "cd .. && ").status, 0);
    EXPECT_EQ(count(read_text_file(folder.file("KOR_DIAG.txt")), "WARNING"), 0);
}

TEST_F(DoubtfulInput, ASwitchThatLacksWhatItNeedsIsNamed) {
    const std::string sand =
        "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2\nCONSTANT_WAVE_HEIGHT 1\nCONSTANT_WAVE_PERIOD "
        "6\n";
    EXPECT_EQ(count(log_of("CALC_ROLLER ON\n"), "WARNING: CALC_ROLLER has no effect"), 1);
    for (const bool lund : {true, false}) {
        const std::string log = log_of(sand + "WAVE_INDUCED_SED_TRANS ON\nTRANSPORT_FORMULA " +
                                       (lund ? "LUND-TEKA\n" : "SOULSBY\n"));
        EXPECT_EQ(count(log, "WARNING: WAVE_INDUCED_SED_TRANS has no effect"), lund ? 0 : 1) << log;
    }
}

TEST_F(DoubtfulInput, AnInflowRateIsReportedAsTheLoadThatItBrings) {
    const std::string sand =
        "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2\nSEDIMENT_DENSITY "
        "2000\nSEDIMENT_INFLOW_TRANSPORT_RATE 500\n";
    EXPECT_EQ(count(log_of(sand), "kg/s for each metre"), 0);
    EXPECT_EQ(count(log_of(sand + "SEDIMENT_INFLOW_BC INFLOW_RATE\n"), "brings 0.25 kg/s for each metre"), 1);
}

}  // namespace
}  // namespace kor
