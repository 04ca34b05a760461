// Sediment at the boundaries, the terms of bed slope and waves, and what a step reports.
#include <algorithm>
#include <map>

#include "bed_case.h"
#include "boundary/boundary_faces.h"
#include "sediment/bed/bed.h"
#include "sediment/transport/sed_step.h"
#include "state/wave_forcing.h"

namespace kor {
namespace {

const std::string one_size = "SEDIMENT_GRAIN_SIZE 0.2\n";
const std::string series_card = "SEDIMENT_FLUX_CELLSTRING sand.h5 String\n";
const std::vector<int> south_row = {1, 2, 3, 4};

int south_ghost(int i) { return grid.cell2cell(side_south, i); }

// Water comes in through the first two cells of the southern edge, at 1 and 2 m2/s, and leaves through the
// others. It joins a current along the edge.
void open_half_the_edge() {
    timing.ramp = 1.0f;
    for (int i : south_row) {
        flow.uv(i) = 3.0f;
        flow.flux(side_south, i) = (i <= 2 ? -10.0f : 10.0f) * float(i);
        for (int k = 1; k <= sed.nsed; ++k) sed.CtstarP(i, k) = float(k);
    }
}

double inflow_of_class(int k) {
    double sum = 0.0;
    for (int i : {1, 2})
        sum -= flow.flux(side_south, i) * sed.CtstarP(south_ghost(i), k) *
               std::max(sed.pbk(i, k, 1), least_fraction);
    return sum;
}

TEST(SedimentInflow, ByTheInflowCondition) {
    bed_case bed(4, 3, true);
    bed.set_up(mixed_bed + "SEDIMENT_INFLOW_LOADING_FACTOR 1.5");
    open_half_the_edge();
    sed_inflow_rate();
    EXPECT_EQ(sed.CtstarP(south_ghost(2), 2), 3.0f);
    EXPECT_EQ(sed.CtstarP(south_ghost(3), 2), 0.0f);

    bed.set_up(one_size + "SEDIMENT_INFLOW_BC INFLOW_RATE\nSEDIMENT_INFLOW_TRANSPORT_RATE 530");
    flow.flux(side_south, 1) = -1e-6f;
    sed_inflow_rate();
    EXPECT_EQ(sed.CtstarP(south_ghost(1), 1), 0.0f);
    EXPECT_FLOAT_EQ(sed.CtstarP(south_ghost(2), 1), 0.1f);

    grid.zb(3) = -1.5f;
    sed.dzb(3) = 0.5f;
    sed_bnd_ghost();
    EXPECT_TRUE(grid.zb(south_ghost(3)) == -1.5f && sed.dzb(south_ghost(3)) == 0.5f);
}

TEST(SedimentInflow, ATotalSeriesIsDeliveredInFullAndHeldBeyondItsEnds) {
    bed_case bed(4, 3, true);
    bed.write_string("sand.h5", south_row,
                     {{"Sed_Times", {1, 2, 4}}, {"Sediment", {10, 20, 40}}, {"Sediment_1", {0, 0, 0}}});
    for (const std::string& grains : {one_size, mixed_bed}) {
        bed.set_up(grains + series_card);
        open_half_the_edge();
        for (const auto& [hours, rate] : {std::pair{0.5f, 10.0}, {2.0f, 20.0}, {3.5f, 35.0}, {9.0f, 40.0}}) {
            timing.time_hrs = hours;
            sed_inflow_rate();
            double brought = 0.0;
            for (int k = 1; k <= sed.nsed; ++k) brought += inflow_of_class(k);
            EXPECT_NEAR(brought, rate, 1e-4) << hours;
        }
        EXPECT_EQ(sed.CtstarP(south_ghost(4), 1), 1.0f);
    }
    bed.set_up(one_size + series_card);
    EXPECT_PRED2(has_text, bed.console(), "A series ends before the run does");
    timing.ramp = 0.5f;
    sed_inflow_rate();
    EXPECT_EQ(bed.console(),
              " Specified Total Inflow Sediment Transport Rate: 20 kg/sec\n"
              " Calculated Total Inflow Sediment Transport Rate: 20 kg/sec\n");
}

TEST(SedimentInflow, TheEnteringWaterSharesASeriesByWhatItCanCarry) {
    bed_case bed(4, 3, true);
    const std::pair<std::string, std::vector<float>> times = {"Sed_Times", {0, 2}};
    bed.write_string("sand.h5", south_row, {times, {"Sediment", {24, 24}}});
    bed.write_string("classes.h5", south_row,
                     {times, {"Sediment_1", {14, 14}}, {"Sediment_2", {10, 10}}, {"Sediment_3", {6, 6}}});
    const auto expect_inflow = [&](const std::string& file, const std::vector<float>& capacities,
                                   const std::vector<float>& concentrations) {
        bed.set_up(mixed_bed + "SEDIMENT_FLUX_CELLSTRING " + file + " String");
        open_half_the_edge();  // 10 and 20 m3/s enter
        for (const int i : {1, 2})
            for (int k = 1; k <= 3; ++k) sed.CtstarP(i, k) = capacities[3 * (i - 1) + k - 1];
        sed_inflow_rate();
        for (const int i : {1, 2})
            for (int k = 1; k <= 3; ++k)
                EXPECT_NEAR(sed.Ctkstar(south_ghost(i), k), concentrations[3 * (i - 1) + k - 1], 1e-5)
                    << file << i << k;
    };
    // Off this bed it could carry 0.2 (10 * 1 + 20 * 3) = 14 kg/s of the first class and 10 of the second.
    expect_inflow("sand.h5", {1, 2, 0, 3, 0, 0}, {0.2f, 1.0f, 0.0f, 0.6f, 0.0f, 0.0f});
    // What cannot be carried is spread evenly.
    expect_inflow("classes.h5", {1, 2, 0, 3, 0, 0}, {0.2f, 1.0f, 0.3f, 0.6f, 0.0f, 0.15f});
    expect_inflow("sand.h5", {0, 0, 0, 0, 0, 0}, {0.24f, 0.6f, 0.36f, 0.12f, 0.3f, 0.18f});
}

TEST(SedimentInflow, SeriesOfCardsAndOfFlowBoundaries) {
    bed_case bed(4, 3, true);
    const std::pair<std::string, std::vector<float>> times = {"Sed_Times", {0, 2}};
    bed.write_string("sand.h5", {9, 10}, {times, {"Sediment", {1, 1}}});
    bed.write_string("river.h5", south_row,
                     {times, {"Sediment", {7}}, {"Sediment_1", {2, 4}}, {"Sediment_2", {6, 6}}});
    bed.write_string("backwards.h5", south_row, {{"Sed_Times", {2, 0}}, {"Sediment", {1, 1}}});
    bed.write_string("timeless.h5", south_row, {{"Times", {0, 2}}, {"Sediment", {1, 1}}});
    bnd.wse[0].bid_file = bed.folder.file("river.h5");
    bnd.wse[0].bid_path = "String";

    // The bed has none of the first class.
    const std::string two_classes = "MULTIPLE_GRAIN_SIZES 2 0.1 0.2\nSEDIMENT_SIZE_CLASS_FRACTIONS 2 0 1\n";
    bed.set_up(two_classes + series_card +
               "SEDIMENT_FLUX_CELLSTRING sand.h5 Absent\nSEDIMENT_SOURCE_CELLSTRING sand.h5 String");
    EXPECT_PRED2(has_text, bed.console(), "Path: Absent");
    ASSERT_EQ(sed.sedflux_bnd.size(), 2u);
    EXPECT_EQ(sed.sedflux_bnd[0].faces(2), side_north);
    EXPECT_EQ(sed.sedsrc_bnd.at(0).cells(2), 10);
    open_half_the_edge();
    timing.time_hrs = 1.0f;
    sed_inflow_rate();
    EXPECT_NEAR(inflow_of_class(1), 3.0, 1e-5);
    EXPECT_NEAR(inflow_of_class(2), 6.0, 1e-5);

    const std::pair<std::string, const char*> refused[] = {
        {mixed_bed, "Invalid input format for sediment boundary condition\n  Sediment_3"},
        {one_size + "SEDIMENT_SOURCE_CELLSTRING backwards.h5 String",
         "Invalid input format for sediment source"},
        {one_size + "SEDIMENT_FLUX_CELLSTRING none.h5 String", "Could not find sediment boundary flux file"},
        {one_size + "SEDIMENT_FLUX_CELLSTRING timeless.h5 String", "Sed_Times is missing"},
    };
    for (const auto& [cards, message] : refused) EXPECT_PRED2(has_text, bed.set_up_error(cards), message);
}

TEST(SedimentInflow, OfTwoSeriesForTheSameCellsTheLaterHolds) {
    bed_case bed(4, 3, true);
    const std::pair<std::string, std::vector<float>> times = {"Sed_Times", {0, 2}};
    bed.write_string("river.h5", south_row, {times, {"Sediment", {2, 2}}});
    bed.write_string("other.h5", {4, 3, 2, 1}, {times, {"Sediment", {5, 5}}});
    bnd.wse[0].bid_file = bed.folder.file("river.h5");
    bnd.wse[0].bid_path = "String";
    for (const std::string file : {"river.h5", "other.h5"}) {
        bed.set_up(one_size + "SEDIMENT_FLUX_CELLSTRING " + file + " String");
        EXPECT_EQ(has_text(bed.console(), "this one replaces the earlier one"), file == "other.h5");
        ASSERT_EQ(sed.sedflux_bnd.size(), 1u) << file;
        EXPECT_EQ(sed.sedflux_bnd[0].rates(1, 1), 2.0f) << file;
    }
}

// Cell 6 stands 0.5 m above its neighbours. Its bed load is 2 m * 0.5 m/s * (1 - 0.25) * 4 kg/m3 = 3 kg/m/s,
// so each face of 10 m passes 2 * 3 * 0.05 * 10 = 3 kg/s down the slope of 0.05: 0.03 kg/m2/s of a cell.
TEST(BedSlope, TheBedLoadOfTheHigherCellRollsDownhill) {
    bed_case bed;
    bed.set_up(mixed_bed + "SLOPE_COEFFICIENT 2");
    for (int i = 1; i <= grid.ncells; ++i)
        flow.uv(i) = 0.5f, sed.rsk(i, 2) = 0.25f, sed.Ctk(i, 2) = i == 6 ? 4.0f : 1.0f;
    grid.zb(6) += 0.5f;
    const auto expect_deposition = [](const std::map<int, float>& expected) {
        sed_slope_diffusion();
        for (int i = 1; i <= grid.ncells; ++i)
            EXPECT_NEAR(sed.Sb(i, 2), expected.contains(i) ? expected.at(i) : 0.0f, 1e-6f) << i;
    };
    expect_deposition({{6, -0.12f}, {2, 0.03f}, {5, 0.03f}, {7, 0.03f}, {10, 0.03f}});
    flow.iwet(10) = 0;
    expect_deposition({{6, -0.09f}, {2, 0.03f}, {5, 0.03f}, {7, 0.03f}});
    sed.hardbottom_elev(6) = grid.zb(6);  // bare rock has nothing to give
    expect_deposition({});
}

TEST(WaveTransport, SandStaysWhereTheTransportFalls) {
    bed_case bed(1, 5, true);
    bed.write_dataset("Rock", [](int i) { return i == 3 ? 2.0f : -999.0f; });
    bed.set_up(mixed_bed +
               "CONSTANT_WAVE_DIRECTION 90\nWAVE_INDUCED_SED_TRANS ON\nSLOPE_COEFFICIENT "
               "0\nHARDBOTTOM_DATASET bed.h5 Rock");
    for (int i = 1; i <= 5; ++i)
        sed.sed_qwave2(i, 2) = float(12 - 2 * i);  // 5, 4, ... 1 kg/m/s for half the bed
    const auto expect_deposition = [](const std::vector<float>& expected) {
        sed_wave_trans();
        for (int i = 1; i <= 5; ++i) EXPECT_NEAR(sed.Sb(i, 2), expected[i - 1], 1e-6f) << i;
    };
    expect_deposition({0.0f, 0.1f, 0.1f, 0.1f, 0.1f});
    grid.zb(4) = -2.5f;  // below the bare rock, which then gives it nothing
    expect_deposition({0.0f, 0.1f, 0.4f, -0.2f, 0.1f});
    flow.iwet(2) = 0;
    expect_deposition({0.5f, 0.0f, 0.0f, -0.2f, 0.1f});
    sed.bedslope_diffusion = true;  // whose term is there already
    expect_deposition({1.0f, 0.0f, 0.0f, -0.4f, 0.2f});

    sed.Sb(2, 1) = 51.0f;
    bed.console();
    sed_wave_trans();
    EXPECT_EQ(std::ranges::count(bed.console(), '\n'), 5);
}

TEST(SedimentReports, TotalsAndTheLineOfAStep) {
    bed_case bed;
    bed.set_up(mixed_bed + "SCHMIDT_NUMBER 2\nCONSTANT_WAVE_DIRECTION 0\nWAVE_INDUCED_SED_TRANS ON");
    for (int i : {2, 3}) {
        flow.u(i) = 0.5f, flow.v(i) = -1.0f, flow.vis(i) = 4.0f, grid.dzby(i) = 0.2f;
        sed.Ctk(i, 1) = 1.0f, sed.Ctk(i, 3) = float(i + 1), sed.rsk(i, 3) = 0.5f, sed.Ctkstar(i, 2) = 7.0f;
        sed.dCtkx(i, 3) = 0.1f, sed.sed_slope_work(i, 1) = 5.0f, sed.sed_qwave(i, 2) = 0.03f;
    }
    flow.iwet(3) = 0;
    sed_total();
    EXPECT_TRUE(sed.Ct(2) == 4.0f && sed.Ctstar(2) == 7.0f && sed.rs(2) == 0.625f && sed.rs(1) == 0.0f);
    EXPECT_FLOAT_EQ(sed.sed_qtx(2), 4.0f - 0.2f + 0.03f);
    EXPECT_FLOAT_EQ(sed.sed_qty(2), -8.0f - 0.1f);
    EXPECT_TRUE(sed.Ct(3) == 5.0f && sed.sed_qtx(3) == 0.0f);

    sed.schmidt_number = 1e25f, sed.const_mix_coef = 3.0f;
    sed_total();
    EXPECT_FLOAT_EQ(sed.sed_qtx(2), 4.0f - 0.3f + 0.03f);

    sed.dzb(5) = 0.4f, sed.dzb(7) = -0.5f, sed.dzb(8) = 0.5f, sed.pbk(11, 2, 1) = 0.75f;
    sed_step_stat();
    EXPECT_EQ(bed.console(), "   Ct(     2)=  4.00000, dzb(     7)= -0.50000, dpbk(    11)= -0.25000\n");
    sed_dump_cell(2, 3);
    const std::string dump = bed.console();
    EXPECT_EQ(std::ranges::count(dump, '\n'), 24);
    EXPECT_PRED2(has_text, dump, " Ctk(i,ks)  3\n");
}

TEST(SedimentReports, BudgetOfBedWaterAndBoundaries) {
    bed_case bed(4, 3, true);
    timing.implicit_weight = 1.0f;
    bed.set_up(one_size + "SEDIMENT_POROSITY 0.5\nTOTAL_LOAD_CORR_FACTOR_CONSTANT 0.5");
    // 12.5 m3 are eroded and 3.125 m3 settle; 4 m3 are in the water and 2 m3 have left.
    grid.zb(6) -= 0.25f;
    grid.zb(7) += 0.0625f;
    sed.Ctk(6, 1) = 26.5f;
    flow.iwet(6) = 0;  // the sand in a film counts too
    flow.flux(side_south, 2) = 0.5f * flow.h(2) * grid.ds(side_south, 2);
    sed.Ctk(south_ghost(2), 1) = 5.3f;
    bed.console();
    sed_budget();
    EXPECT_EQ(bed.console(),
              " Sediment Balance Volumes, cu m\n"
              "              Storage, Net Efflux, Erosion, Deposition, Balance    \n"
              " Current     4.000E+00  2.000E+00 -1.250E+01  3.125E+00 -3.375E+00\n"
              " Cumulative  4.000E+00  2.000E+00 -1.250E+01  3.125E+00 -3.375E+00\n"
              " Current Sediment Percent Mass Error:  -1.561E+01\n"
              " Cumulative Sediment Percent Mass Error:  -1.561E+01\n");

    timing.temporal_scheme = scheme_three_level;
    timing.tl_c1 = 1.5f, timing.tl_c2 = 2.0f, timing.tl_c3 = 0.5f;
    sed.h2 = flow.h;
    sed.zb1 = grid.zb;
    sed.Ctk1(6, 1) = 26.5f;
    sed.Ctk2(6, 1) = 53.0f;
    sed.morph_accel_factor = 3.0f;  // the bed's own volumes, of which a third counts in the balance
    sed_budget();
    EXPECT_PRED2(has_text, bed.console(),
                 " Current     2.000E+00  2.000E+00  0.000E+00  0.000E+00  4.000E+00\n"
                 " Cumulative  4.000E+00  4.000E+00 -1.250E+01  3.125E+00  4.875E+00\n"
                 " Current Sediment Percent Mass Error:   1.000E+02\n"
                 " Cumulative Sediment Percent Mass Error:   3.691E+01\n");
}

}  // namespace
}  // namespace kor
