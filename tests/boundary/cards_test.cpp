// Boundary cards, blocks and tables of constituents.
#include <gtest/gtest.h>

#include "base/run_state.h"
#include "boundary/boundary.h"
#include "state/boundary_state.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

// A folder with a card file's neighbours; boundaries, grid and clock start afresh.
struct BoundaryCards : testing::Test {
    BoundaryCards() {
        run.card_dir = folder.path().string() + "/";
        run.mp_file = folder.file("case_mp.h5");
        for (const char* name : {"strings.bid", "strings.h5", "curve.xys", "cells.tsd", "parent_grid.h5"})
            folder.write(name, "");
        restart();
    }
    void restart() {
        bound_default();
        grid = {};
        timing = {};
    }
    // Offers each line's card to the boundaries, as the set-up does; returns the cards that they do not know.
    std::vector<std::string> take(const std::string& text) {
        text_stream cards = text_stream::from_text(text, "case.korcards");
        std::vector<std::string> unknown;
        std::string_view line;
        while (cards.next_line(line))
            if (const std::string card = first_word(line); !bound_cards(cards, card)) unknown.push_back(card);
        return unknown;
    }
    // A block on string 3 with these sub-blocks.
    void take_block(const std::string& sub_blocks) {
        EXPECT_EQ(take("BOUNDARY_BEGIN\n CELLSTRING strings.bid 3\n" + sub_blocks + "BOUNDARY_END\n"),
                  std::vector<std::string>{});
    }
    std::vector<int> kinds() {
        std::vector<int> found;
        for_each_boundary([&](int kind, auto&) { found.push_back(kind); });
        return found;
    }
    temp_folder folder;
};

TEST_F(BoundaryCards, SubBlocksDecideTheKindOfBoundary) {
    const std::string flux = "FLUX_BEGIN\nVALUE 10\nFLUX_END\n", harmonic = "HARMONIC_BEGIN\nHARMONIC_END\n",
                      value = "WSE_BEGIN\nWSE_VALUE 1\nWSE_END\n",
                      curve = "WSE_BEGIN\nWSE_CURVE curve.xys\nWSE_END\n",
                      cells = "WSE_BEGIN\nWSE_DATA cells.tsd\nWSE_END\n",
                      currents = "VEL_BEGIN\nVEL_DATA cells.tsd\nVEL_END\n",
                      nested = "WSE_BEGIN\nWSE_NEST\nWSE_END\n",
                      nested_currents = "VEL_BEGIN\nVEL_NEST\nVEL_END\n",
                      offset = "WSE_BEGIN\nOFFSET 1\nWSE_END\n",
                      parent = "PARENT_BEGIN\nGRID_FILE parent.14\nPARENT_END\n",
                      in_database = "WSE_BEGIN\nWSE_CONSTITUENTS TIDAL_DATABASE\nWSE_END\n",
                      database = "DATABASE_BEGIN\nNAME EC2001\nDATABASE_END\n";
    struct {
        std::string sub_blocks;
        std::vector<int> kinds;
    } const cases[] = {
        {"", {}},
        {flux, {1}},
        {harmonic, {2}},
        {offset + harmonic, {2}},
        {harmonic + "WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n", {2}},
        {harmonic + offset, {}},
        {value, {3}},
        {curve, {3}},
        {cells, {4}},
        {cells + currents, {5}},
        {currents, {5}},
        {currents + cells, {4}},
        {nested + parent, {7}},
        {offset + parent, {7}},
        {nested + nested_currents + parent, {8}},
        {nested_currents + parent + offset, {8}},
        {in_database + database, {9}},
        {in_database + currents + database, {10}},
    };
    for (const auto& c : cases) {
        restart();
        take_block(c.sub_blocks);
        EXPECT_EQ(kinds(), c.kinds) << c.sub_blocks;
    }

    struct {
        std::string sub_blocks, message;
    } const contradictions[] = {
        {flux + value, "Invalid boundary specification\n  Cannot specify both flux and wse/vel conditions"},
        {value + flux, "Invalid boundary specification\n  Cannot specify both flux and wse/vel conditions"},
        {curve + parent, "Found conflicing boundary specifications\n"},
        {parent, "Found conflicing boundary specifications\n"},
        {nested, "Nested boundary without a parent simulation\n"},
        {"FLUX_BEGIN\nCONVEYANCE 1\nFLUX_END\n", "Input flux data must be specified for flux block"},
        {"FLUX_BEGIN\nVALUE 1 gallons\nFLUX_END\n", "Unrecognized Flux Units\n"},
        {"WSE_BEGIN\nDATA cells.tsd\nWSE_GRADIENTS 1 1\nWSE_END\n", "Cannot specify wse gradients for\n"},
        {"WSE_BEGIN\nWSE_CONSTITUENTS M2\nWSE_END\n", "Invalid value for card WSE_CONSTITUENTS\n"},
        {"VEL_BEGIN\nVEL_CONSTITUENTS TIDAL\nVEL_END\n", "Invalid value for card VEL_CONSTITUENTS\n"},
        {offset + "PARENT_BEGIN\nPARENT_END\n", "Must specify at the parent grid or control file"},
        {offset + "PARENT_BEGIN\nCTL_FILE a.txt\nPARENT_END\n", "Invalid Parent Control File Name:\na.txt"},
        {offset + "PARENT_BEGIN\nCTL_FILE a.15\nPARENT_END\n", "Could not find Parent Grid File:\na.grd"},
        {offset + "PARENT_BEGIN\nGRID_FILE a.h5\nPARENT_END\n", "Could not find Parent Grid File:\na.h5"},
    };
    for (const auto& c : contradictions) {
        restart();
        std::string message = fatal_message([&] { take_block(c.sub_blocks); });
        if (const std::size_t at = message.find(run.card_dir); at != message.npos)
            message.erase(at, run.card_dir.size());
        EXPECT_EQ(message.substr(0, c.message.size()), c.message);
    }
    EXPECT_EQ(fatal_message([&] { take("BOUNDARY_BEGIN\n" + value + "BOUNDARY_END\n"); }),
              "Missing Boundary ID file\n  case.korcards, line 5\n");
}

TEST_F(BoundaryCards, BlocksFillTheirRecord) {
    grid.grid_angle = 90.0f;
    take_block(R"(FLUX_BEGIN
  FLUX_UNITS "ft^3/s/boundary"
  FLUX_VALUE 250.5 ! spring
  INFLOW_DIRECTION 30
  CONVEYANCE 2
  ORDER 7
  TIME_SMOOTH_ITER 7
FLUX_END
)");
    take_block(R"(WSE_BEGIN
  WSE_CURVE curve.xys
  OFFSET 10 cm
  WSE_GRADIENTS 0.001 0.002
  ADJUSTMENT OFF
  OUTPUT_FILE levels.tsd
  TIME_SMOOTH_ITER 7
WSE_END
)");
    take_block(R"(WSE_BEGIN
  DATA strings.h5 "Levels"
  SMOOTHING_WIDTH 5
  SMOOTHING_ITER 2
WSE_END
VEL_BEGIN
  ORDER 1
  SMOOTHING_WIDTH 6
  DATA cells.tsd
VEL_END
)");
    const auto& flux = bnd.flux.at(0);
    EXPECT_EQ(flux.bid_file, folder.file("strings.bid"));
    EXPECT_EQ(flux.bid, 3);
    EXPECT_EQ(flux.bid_kind, 1);
    EXPECT_EQ(flux.flux_kind, flux_constant);
    EXPECT_EQ(flux.q_const, 250.5f);
    EXPECT_EQ(flux.units, 2);  // the comment is no unit
    EXPECT_EQ(flux.inflow_dir, 330.0f);
    EXPECT_EQ(flux.conveyance, 1.0f);
    EXPECT_EQ(flux.torder, 3);
    EXPECT_EQ(flux.tsmooth_iter, 3);

    const auto& level = bnd.wse.at(0);
    EXPECT_EQ(level.data_file, folder.file("curve.xys"));
    EXPECT_FLOAT_EQ(level.offset, 0.1f);
    EXPECT_NEAR(level.grad_x, 0.002f, 1e-9f);  // the grid's x axis points north
    EXPECT_NEAR(level.grad_y, -0.001f, 1e-9f);
    EXPECT_FALSE(level.fcorr);
    EXPECT_EQ(level.torder, 2);
    EXPECT_EQ(level.tsmooth_iter, 7);

    const auto& both = bnd.mwsevel.at(0);
    EXPECT_EQ(both.data_path, "Levels");
    EXPECT_EQ(both.vel.data_file, folder.file("cells.tsd"));
    EXPECT_EQ(both.ssmooth_width, 6);
    EXPECT_EQ(both.ssmooth_iter, 2);
    EXPECT_EQ(both.vel_ssmooth_width, 6);
    EXPECT_EQ(both.torder, 2);
    EXPECT_EQ(both.vel.torder, 2);
}

TEST_F(BoundaryCards, AUnitBehindASeriesOfDischargesIsNamedUnlessItHolds) {
    const struct {
        std::string behind, units;
        bool named;
    } cases[] = {{"'m^3/s'", "", true},
                 {"cfs ! gauged", "", true},
                 {"'ft^3/s'", "'m^3/s'", true},
                 {"m^3/s", "'m^3/s'", false},
                 {"cms", "'m^3/s'", false},
                 {"CFS", "'ft^3/s'", false},
                 {"", "", false},
                 {"! in m^3/s", "", false},
                 {"'m^3/s/cell'", "", false}};
    for (const auto& c : cases) {
        restart();
        testing::internal::CaptureStdout();
        take_block("FLUX_BEGIN\nFLUX_CURVE curve.xys " + c.behind + "\n" +
                   (c.units.empty() ? "" : "FLUX_UNITS " + c.units + "\n") + "FLUX_END\n");
        EXPECT_EQ(testing::internal::GetCapturedStdout().find("FLUX_UNITS") != std::string::npos, c.named)
            << c.behind;
    }
}

TEST_F(BoundaryCards, LinesBehindTheEndOfASubBlockAreNotCards) {
    std::string lines = "FLUX_BEGIN\nVALUE 1\n";
    for (int i = 2; i <= 10; ++i) lines += "! a comment\n";
    testing::internal::CaptureStdout();
    take_block(lines + "CONVEYANCE 0.9\nFLUX_END\n");
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Only the first 10 lines"), std::string::npos);
    EXPECT_EQ(bnd.flux.at(0).conveyance, 0.667f);

    testing::internal::CaptureStdout();
    take_block(lines + "FLUX_END\n");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

TEST_F(BoundaryCards, ASubBlockWithoutItsEndEndsWithTheBoundary) {
    testing::internal::CaptureStdout();
    EXPECT_EQ(take("BOUNDARY_BEGIN\nCELLSTRING strings.bid 1\nWSE_BEGIN\nWSE_VALU 2\nWSE_VALUE 1\n"
                   "BOUNDARY_END\nNEXT_CARD\n"),
              std::vector<std::string>{"NEXT_CARD"});
    const std::string console = testing::internal::GetCapturedStdout();
    EXPECT_NE(console.find(" WSE_VALU not found"), std::string::npos) << console;
    EXPECT_NE(console.find("Missing WSE_BOUNDARY_END"), std::string::npos) << console;
    EXPECT_EQ(bnd.wse.at(0).wse_const, 1.0f);
}

TEST_F(BoundaryCards, ShortFormsReadTheirSeriesFromTheFileOfTheString) {
    EXPECT_EQ(take(R"(QDRIVER_CELLSTRING strings.h5 "River/Inflow #2"
HDRIVER_CELLSTRING strings.h5 Sea(4)
MULTI_HDRIVER_CELLSTRING strings.h5 Shelf
MULTI_VDRIVER_CELLSTRING strings.h5 Shelf
CROSS-SHORE_CELLSTRING strings.bid 5
VELOCITY_DAMPING 250
SOMETHING_ELSE
)"),
              std::vector<std::string>{"SOMETHING_ELSE"});
    EXPECT_EQ(kinds(), (std::vector<int>{1, 3, 4, 5, 6}));
    EXPECT_EQ(bnd.flux[0].bid, 2);
    EXPECT_EQ(bnd.flux[0].data_file, folder.file("strings.h5"));
    EXPECT_EQ(bnd.flux[0].data_path, "River/Inflow #2");
    EXPECT_EQ(bnd.wse[0].bid, 4);
    EXPECT_EQ(bnd.mwsevel[0].vel.data_path, "Shelf");
    EXPECT_EQ(bnd.xshore[0].bid, 5);
    EXPECT_EQ(bnd.vel_damping, 100.0f);
}

// The same semi-diurnal tide in all forms of the cards: 1.5 m, 28.984 degrees an hour, 90 degrees.
TEST_F(BoundaryCards, ConstituentsReadAlikeInAllForms) {
    const std::string string = "TIDAL_CELLSTRING strings.bid 3\n",
                      harmonic_string = "HARMONIC_CELLSTRING strings.bid 3\n",
                      table =
                          "TIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_XX 9 9\n"
                          "TIDAL_CONSTITUENT_M2 1.5 90\nTIDAL_CONSTITUENTS_END\n",
                      harmonics =
                          "HARMONIC_BEGIN\n! name speed amplitude phase\nM2 28.984104 1.5 90\nHARMONIC_END\n";
    struct {
        bool tidal;
        std::string cards;
    } const cases[] = {
        {true, string + table},
        {true, table + string},
        {false, harmonic_string + table},
        {true, harmonic_string + table + "TIDAL_CORRECTIONS ON\n"},
        {false, harmonic_string + harmonics},
        {false, harmonics + harmonic_string},
        {true, string + "TIDAL_CONSTITUENTS_BEGIN\nAMPLITUDE_UNITS cm\nTIDAL_CONSTITUENT_M2 150 1.5707963\n"
                        "PHASE_UNITS rad\nTIDAL_CONSTITUENTS_END\n"},
        {false, harmonic_string + "HARMONIC_BEGIN\nAMPLITUDE_UNITS cm\nM2 28.984104 150 90\nHARMONIC_END\n"},
        {false, harmonic_string + "HARMONIC_BEGIN\nHARMONIC 1.5 90 0.161022802\nHARMONIC_END\n"},
        {true,
         "BOUNDARY_BEGIN\nCELLSTRING strings.bid 3\nTIDAL_BEGIN\nCONSTITUENT M2 150 1.5707963\n"
         "CONSTITUENT XX 9 9\nAMPLITUDE_UNITS cm\nPHASE_UNITS rad\nTIDAL_END\nBOUNDARY_END\n"},
        {false,
         "BOUNDARY_BEGIN\nCELLSTRING strings.bid 3\nHARMONIC_BEGIN\nSPEED_UNITS rad\n"
         "HARMONIC 0.50586805 1.5 90\nHARMONIC_END\nBOUNDARY_END\n"},
    };
    for (const auto& c : cases) {
        restart();
        EXPECT_EQ(take(c.cards), std::vector<std::string>{}) << c.cards;
        ASSERT_EQ(bnd.tidal.size(), 1u) << c.cards;
        const auto& tide = bnd.tidal[0];
        EXPECT_EQ(tide.bid, 3);
        EXPECT_EQ(tide.bid_kind, 1);
        EXPECT_EQ(tide.tidal, c.tidal) << c.cards;
        ASSERT_EQ(tide.ncons, 1) << c.cards;
        EXPECT_NEAR(tide.amp(1), 1.5f, 1e-6f);
        EXPECT_NEAR(tide.speed(1), 0.50586805f, 1e-6f) << c.cards;
        EXPECT_NEAR(tide.phase(1), 1.5707963f, 1e-6f);
        EXPECT_EQ(bnd.tidal_string_pending + bnd.tidal_block_pending, 0);
    }
}

TEST_F(BoundaryCards, AUnitBehindAPhaseMustBeTheOneInForce) {
    const auto block = [](const std::string& cards) {
        return "BOUNDARY_BEGIN\nCELLSTRING strings.bid 3\n" + cards + "BOUNDARY_END\n";
    };
    const std::pair<std::string, std::string> cases[] = {
        {block("HARMONIC_BEGIN\nHARMONIC 30 1 1.57 rad\nHARMONIC_END\n"), "deg"},
        {block("HARMONIC_BEGIN\nHARMONIC 30 1 1.57 rad\nPHASE_UNITS rad\nHARMONIC_END\n"), ""},
        {block("HARMONIC_BEGIN\nPHASE_UNITS rad\nHARMONIC 30 1 90 deg\nHARMONIC_END\n"), "rad"},
        {block("TIDAL_BEGIN\nCONSTITUENT M2 1 1.57 rad\nTIDAL_END\n"), "deg"},
        {block("TIDAL_BEGIN\nCONSTITUENT M2 1 90 deg\nTIDAL_END\n"), ""},
        {"TIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_M2 1 1.57 rad\nTIDAL_CONSTITUENTS_END\n", "deg"},
        {"HARMONIC_BEGIN\nM2 30 1 1.57 rad\nHARMONIC_END\n", "deg"},
    };
    for (const auto& [cards, unit] : cases) {
        restart();
        testing::internal::CaptureStdout();
        EXPECT_EQ(take(cards), std::vector<std::string>{}) << cards;
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(console.find("A unit is not read") != console.npos, !unit.empty()) << cards << console;
        if (!unit.empty()) EXPECT_NE(console.find("The card counts in " + unit), console.npos) << cards;
    }
}

TEST_F(BoundaryCards, ADecimalCommaInAConstituentIsNamed) {
    for (const bool comma : {false, true}) {
        restart();
        testing::internal::CaptureStdout();
        take(std::string("TIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_M2 1") + (comma ? "," : ".") +
             "5 40\nTIDAL_CONSTITUENTS_END\n");
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(console.find("M2 1,5 40") != console.npos, comma) << console;
    }
}

TEST_F(BoundaryCards, WhatHasNoEffectIsNamed) {
    const auto levels = [](const std::string& cards) {
        return "BOUNDARY_BEGIN\nCELLSTRING strings.bid 3\nWSE_BEGIN\n" + cards + "WSE_END\nBOUNDARY_END\n";
    };
    const auto table = [](const std::string& line) {
        return "TIDAL_CONSTITUENTS_BEGIN\n" + line + "\nTIDAL_CONSTITUENTS_END\n";
    };
    const std::string no_replacement = "A constant level does not replace the series";
    const std::pair<std::string, std::string> cases[] = {
        {levels("WSE_CURVE curve.xys\nWSE_VALUE 1\n"), no_replacement},
        {levels("WSE_DATA cells.tsd\nWSE_VALUE 1\n"), no_replacement},
        {levels("WSE_VALUE 1\nWSE_CURVE curve.xys\n"), ""},
        {table("CONSTITUENT K1 0.1 175"), " CONSTITUENT not found"},
        {table("INCIDENT_ANGLE 270"), " INCIDENT_ANGLE not found"},
        {table("! the main ones"), ""},
    };
    timing.start_date[0] = 2014;
    for (const auto& [cards, message] : cases) {
        testing::internal::CaptureStdout();
        take(cards);
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_NE(console.find(message), console.npos) << cards << console;
        if (message.empty()) EXPECT_EQ(console.find("not "), console.npos) << cards << console;
    }
}

TEST_F(BoundaryCards, TidalHalvesFindEachOtherAcrossBlocks) {
    take("TIDAL_CELLSTRING strings.bid 1\n");
    take_block("HARMONIC_BEGIN\nHARMONIC 30 1 0\nHARMONIC_END\n");
    take("TIDAL_CONSTITUENTS_BEGIN\nTIDAL_CONSTITUENT_S2 2 0\nTIDAL_CONSTITUENTS_END\n");
    ASSERT_EQ(bnd.tidal.size(), 2u);
    EXPECT_EQ(bnd.tidal[0].bid, 1);
    EXPECT_EQ(bnd.tidal[0].amp(1), 2.0f);
    EXPECT_EQ(bnd.tidal[1].bid, 3);
    EXPECT_EQ(bnd.tidal[1].amp(1), 1.0f);
}

TEST_F(BoundaryCards, NestedBoundariesShareTheirParent) {
    folder.write("coarse.14", "");
    take_block(
        "WSE_BEGIN\nOUTPUT ON\nWSE_END\nPARENT_BEGIN\nGRID_FILE coarse.14\nWSE_FILE fort.63\n"
        "RELATIVE_START_TIME -2 days\nPARENT_END\n");
    take_block(
        "WSE_BEGIN\nTIME_INTERP_ORDER 3\nWSE_END\nVEL_BEGIN\nOUTPUT_FILE '/tmp/currents.tsd'\nVEL_END\n"
        "PARENT_BEGIN\nGRID_FILE coarse.14\nVEL_FILE fort.64\nPARENT_END\n");
    take_block(
        "WSE_BEGIN\nWSE_END\nPARENT_BEGIN\nCONTROL_FILE other.korcards\nWSE_DATASET Levels\n"
        "PARENT_END\n");
    ASSERT_EQ(bnd.parents.size(), 2u);
    const auto& parent = bnd.parents[0];
    EXPECT_EQ(bnd.nest_wse.at(0).parent, 1);
    EXPECT_EQ(bnd.nest_wsevel.at(0).parent, 1);
    EXPECT_EQ(bnd.nest_wse.at(1).parent, 2);
    EXPECT_EQ(parent.torder, 3);
    EXPECT_TRUE(parent.need_vel);
    EXPECT_EQ(parent.time_offset, -48.0f);  // the second block does not say otherwise
    EXPECT_EQ(parent.wse_sol_file, run.card_dir + "fort.63");
    EXPECT_EQ(parent.vel_sol_file, run.card_dir + "fort.64");
    EXPECT_EQ(bnd.parents[1].grid_file, run.card_dir + "other_grid.h5");
    EXPECT_EQ(bnd.parents[1].wse_sol_path, "Levels");
    EXPECT_EQ(bnd.nest_wse[0].torder, 2);
    EXPECT_EQ(bnd.nest_wse[0].wse_out_file, folder.file("Nest_bnd_wse3.tsd"));
    EXPECT_EQ(bnd.nest_wsevel[0].vel_out_file, "/tmp/currents.tsd");
    EXPECT_EQ(bnd.nest_wsevel[0].wse_out_file, "");
}

TEST_F(BoundaryCards, OnlyTheFirstParentsMeshMayHaveAnyName) {
    const auto nest_in = [&](const std::string& mesh) {
        take_block("WSE_BEGIN\nWSE_END\nPARENT_BEGIN\nGRID_FILE " + mesh + "\nPARENT_END\n");
    };
    nest_in("coast.mesh");
    nest_in("coast.mesh");
    EXPECT_EQ(bnd.parents.size(), 1u);
    EXPECT_TRUE(fatal_message([&] { nest_in("shelf.mesh"); }).starts_with("Invalid Parent Grid File Name"));
}

TEST_F(BoundaryCards, ABlockWithAStringAloneIsPassedOver) {
    testing::internal::CaptureStdout();
    take_block("NAME Sea\n! later\n");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_TRUE(kinds().empty());
}

TEST_F(BoundaryCards, TidalDatabasesTakeNamesOverSeveralLines) {
    take_block(
        "WSE_BEGIN\nWSE_CONSTITUENTS TIDAL_DATABASE\nOFFSET 0.5\nWSE_END\nDATABASE_BEGIN\nNAME EC2001\n"
        "PATH \"C:\\tides\"\nCONSTITUENTS 3 M2 S2\n O1\nSMOOTHING_WIDTH 3\nDATABASE_END\n");
    const auto& tide = bnd.tdb_wse.at(0);
    EXPECT_EQ(tide.cons_req, (std::vector<std::string>{"M2", "S2", "O1"}));
    EXPECT_EQ(tide.db_path, "C:\\tides\\");
    EXPECT_EQ(tide.db_name, "EC2001");
    EXPECT_EQ(tide.ssmooth_width, 4);
    EXPECT_EQ(tide.offset, 0.5f);
    EXPECT_TRUE(tide.fcorr);
    const std::string without_names = "DATABASE_BEGIN\nCONSTITUENTS 2 ! the main ones\nDATABASE_END\n";
    EXPECT_NE(fatal_message([&] { take_block(without_names); }).find("names must follow"), std::string::npos);
}

}  // namespace
}  // namespace kor
