// The constituents against published values: f and V0+u at the start of a year.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "boundary/tides/tidal_database.h"
#include "state/flow_state.h"
#include "support/fatal_message.h"

namespace kor {
namespace {

const tide_table year_2000 = {{
    {"M2", 28.9841042f, 2, 1.022f, 134.705f},   {"S2", 30.0000000f, 2, 1.000f, 0.000f},
    {"N2", 28.4397297f, 2, 1.022f, 6.267f},     {"K1", 15.0410690f, 1, 0.944f, 2.060f},
    {"M4", 57.9682083f, 4, 1.044f, 269.410f},   {"O1", 13.9430351f, 1, 0.908f, 136.610f},
    {"M6", 86.9523163f, 6, 1.066f, 44.115f},    {"MK3", 44.0251732f, 3, 0.964f, 136.765f},
    {"S4", 60.0000000f, 4, 1.000f, 0.000f},     {"MN4", 57.4238319f, 4, 1.044f, 140.972f},
    {"NU2", 28.5125828f, 2, 1.022f, 39.604f},   {"S6", 90.0000000f, 6, 1.000f, 0.000f},
    {"MU2", 27.9682083f, 2, 1.022f, 271.166f},  {"2N2", 27.8953552f, 2, 1.022f, 237.828f},
    {"OO1", 16.1391010f, 1, 0.716f, 39.582f},   {"LDA2", 29.4556255f, 2, 1.022f, 49.806f},
    {"S1", 15.0000000f, 1, 1.000f, 180.000f},   {"M1", 14.4966936f, 1, 1.000f, 214.117f},
    {"J1", 15.5854435f, 1, 0.924f, 126.534f},   {"MM", 0.5443747f, 0, 1.074f, 128.438f},
    {"SSA", 0.0821373f, 0, 1.000f, 199.945f},   {"SA", 0.0410686f, 0, 1.000f, 279.973f},
    {"MSF", 1.0158958f, 0, 1.022f, 223.539f},   {"MF", 1.0980331f, 0, 0.807f, 41.486f},
    {"RHO1", 13.4715147f, 1, 0.908f, 41.509f},  {"Q1", 13.3986607f, 1, 0.908f, 8.171f},
    {"T2", 29.9589329f, 2, 1.000f, 2.967f},     {"R2", 30.0410671f, 2, 1.000f, 177.033f},
    {"2Q1", 12.8542862f, 1, 0.908f, 239.733f},  {"P1", 14.9589310f, 1, 1.000f, 350.027f},
    {"2SM2", 31.0158958f, 2, 1.022f, 225.295f}, {"M3", 43.4761581f, 3, 1.033f, 22.058f},
    {"L2", 29.5284786f, 2, 1.000f, 77.357f},    {"2MK3", 42.9271393f, 3, 0.985f, 267.350f},
    {"K2", 30.0821381f, 2, 0.855f, 184.777f},   {"M8", 115.9364166f, 8, 1.090f, 178.820f},
    {"MS4", 58.9841042f, 4, 1.022f, 134.705f},
}};

void expect_values(const tide_constituent& found, float nodal_f, float eq_arg, float tolerance) {
    EXPECT_FLOAT_EQ(found.nodal_f, nodal_f) << found.name;
    EXPECT_NEAR(found.eq_arg, eq_arg, tolerance) << found.name;
}

TEST(TideConstituents, AgreeWithPublishedYears) {
    const tide_table table = tide_const_table(2000);
    for (std::size_t k = 0; k < table.size(); ++k) {
        EXPECT_EQ(table[k].name, year_2000[k].name);
        EXPECT_EQ(table[k].speed, year_2000[k].speed);
        EXPECT_EQ(table[k].species, year_2000[k].species);
        expect_values(table[k], year_2000[k].nodal_f, year_2000[k].eq_arg, 0.0011f);
    }
    struct {
        int year;
        const char* name;
        float nodal_f, eq_arg;
    } rows[] = {
        {1850, "M2", 1.031f, 300.070f}, {1850, "K1", 0.907f, 4.660f},   {1850, "O1", 0.849f, 298.422f},
        {1850, "K2", 0.788f, 190.159f}, {1850, "MF", 0.698f, 243.226f}, {2050, "M2", 1.020f, 178.968f},
        {2050, "K1", 0.950f, 18.982f},  {2050, "O1", 0.918f, 155.952f}, {2050, "K2", 0.867f, 217.369f},
        {2050, "MF", 0.825f, 47.065f},
    };
    for (const auto& row : rows) {
        const tide_table table = tide_const_table(row.year);
        expect_values(
            *std::find_if(table.begin(), table.end(), [&](auto& tide) { return tide.name == row.name; }),
            row.nodal_f, row.eq_arg, 0.0031f);
    }
}

TEST(TideConstituents, YearsOutsideTheTableHaveNoFactors) {
    for (int year : {1849, 2051, 0})
        for (const tide_constituent& tide : tide_const_table(year)) expect_values(tide, 1.0f, 0.0f, 0.0f);
    for (const auto& [year, warned] : {std::pair{2050, false}, {2051, true}}) {
        timing.start_date[0] = year;
        testing::internal::CaptureStdout();
        tides_of_run("case.korcards, line 3");
        EXPECT_EQ(testing::internal::GetCapturedStdout().find("WARNING") != std::string::npos, warned)
            << year;
    }
    timing = {};
}

TEST(TideConstituents, AYearBeginsWhereTheLastOneEnds) {
    for (int year = 1850; year < 1900; ++year) {
        const float end = tidal_factors(year, 12, 31, 24.0, 0.0, {"M2"})[0].eq_arg;
        EXPECT_NEAR(std::remainder(tide_const_table(year + 1)[0].eq_arg - end, 360.0f), 0.0f, 0.05f) << year;
    }
}

TEST(TideConstituents, FactorsOfADate) {
    // At the start of a year a run of no length meets the table, but for names and unknown factors.
    const auto found = tidal_factors(2000, 1, 1, 0.0, 0.0, {"LAMBDA2", "M1", "2MK3"});
    EXPECT_NEAR(found[0].nodal_f, year_2000[15].nodal_f, 5e-4f);
    EXPECT_NEAR(found[0].eq_arg, year_2000[15].eq_arg, 0.001f);
    EXPECT_EQ(found[1].nodal_f, 0.0f);
    EXPECT_NEAR(found[2].nodal_f, 0.985f, 5e-4f);
    EXPECT_EQ(fatal_message([] { tidal_factors(2000, 1, 1, 0.0, 0.0, {"LDA2"}); }).substr(0, 21),
              "Constituent not found");

    // The argument turns with the constituent's speed; a long run looks at the node halfway through.
    const auto later = tidal_factors(2000, 3, 1, 6.0, 0.0, {"M2"})[0],
               start = tidal_factors(2000, 1, 1, 0.0, 0.0, {"M2"})[0];
    const double turned = start.eq_arg + 28.9841042 * (60 * 24 + 6);
    EXPECT_NEAR(std::remainder(later.eq_arg - turned, 360.0), 0.0, 0.5);
    const auto long_run = tidal_factors(2000, 1, 1, 0.0, 120.0, {"M2"})[0];
    EXPECT_NEAR(long_run.nodal_f, later.nodal_f, 1e-4f);
    EXPECT_GT(std::abs(long_run.nodal_f - start.nodal_f), 1e-3f);
}

}  // namespace
}  // namespace kor
