// The readers of gridded files, on records written by hand.
#include "forcing/met_files.h"

#include <bit>

#include "weather_case.h"

namespace kor {
namespace {

struct MetFiles : testing::Test {
    met_file open(const std::string& text) { return met_file(c.folder.write("met.dat", text)); }
    std::vector<float> row(const array2<float>& f, int i) const { return {f(i, 1), f(i, 2), f(i, 3)}; }

    weather_case c;
    array2<float> u{2, 3}, v{2, 3}, p{2, 3};
    float time = -1.0f;
};

const std::string ow_line =
    "iLat=   2iLong=   3DX=005000DY=0.2500SWLat= 10.00  SWLon=-80.50  DT=202003111230\r\n";

TEST_F(MetFiles, OceanweatherRunsDownTheColumns) {
    ow_grid header;
    ASSERT_TRUE(ow_grid_read(ow_line, ow_layout::by_columns, header));
    EXPECT_EQ(std::tie(header.rows, header.columns, header.dx, header.dy, header.south, header.west),
              std::tuple(2, 3, 0.5f, 0.25f, 10.0f, -80.5f));

    met_file in = open(ow_line + "1 2 3 4\n5,6 ignored\n6*7\n");
    EXPECT_EQ(ow_wind_read(in, time, u, v), met_ok);
    EXPECT_EQ(time, 36.5f);
    EXPECT_EQ(row(u, 1), (std::vector{1.f, 3.f, 5.f}));
    EXPECT_EQ(row(v, 2), (std::vector{7.f, 7.f, 7.f}));
    EXPECT_EQ(ow_wind_read(in, time, u, v), met_end_of_file);
    EXPECT_EQ(ow_wind_read(in, time, u, v), met_not_open);
    EXPECT_TRUE(has(c.log(), "End of Oceanweather Wind File Reached\n  " + c.folder.file("met.dat")));

    in = open(ow_line + "6*1000.0\n");
    EXPECT_EQ(ow_pres_read(in, time, p), met_ok);
    EXPECT_EQ(p(2, 3), 100000.0f);
}

TEST_F(MetFiles, ThePublishedTitlesChooseRowsFromTheSouthAndWideCorners) {
    const std::string record =
        "iLat=   2iLong=   3DX=0.1250DY=0.2500SWLat=-12.3125SWLon=-100.875DT=202003111230\r\n"
        "    1.0000    2.0000    3.0000    4.0000    5.0000    6.0000\r\n"
        "   -1.0000   -2.0000   -3.0000   -4.0000   -5.0000   -6.0000\r\n";
    const std::pair<std::string, bool> titles[] = {
        {"Oceanweather WIN/PRE Format                            2020031112     2020031112", true},
        {"OWI WWS Wind Output Ucomp,Vcomp in m/s", true},
        {"\xEF\xBB\xBFOWI ", true},
        {"OWING to the storm", false},
        {"Oceanweather winds", false}};
    for (const auto& [title, published] : titles) {
        met_file in = ow_open(c.folder.write("met.win", title + "\r\n" + record));
        ow_grid header;
        ASSERT_TRUE(ow_grid_read(record, in.layout, header));
        ASSERT_EQ(ow_wind_read(in, time, u, v), met_ok);
        EXPECT_EQ(std::pair(header.south, header.west),
                  published ? std::pair(-12.3125f, -100.875f) : std::pair(-12.31f, -100.8f));
        EXPECT_EQ(row(u, 1), (published ? std::vector{4.f, 5.f, 6.f} : std::vector{1.f, 3.f, 5.f})) << title;
        EXPECT_EQ(row(v, 2), (published ? std::vector{-1.f, -2.f, -3.f} : std::vector{-2.f, -4.f, -6.f}));
    }
}

TEST_F(MetFiles, APublishedMinusMayTouchTheNumberBefore) {
    const std::pair<std::string, std::vector<float>> lines[] = {
        {"    1.5000-9999.0000    2.0000  -10.0000 -100.0000-1000.0000", {1.5f, -9999, 2, -10, -100, -1000}},
        {"-1.2500-2.5000-3.7500-.5000 4*7-1.0", {-1.25f, -2.5f, -3.75f, -0.5f, 7, 7}},
        {"1.0E-03 2.5d-1-1.0E-02-3.0 5.0-1 6.0", {0.001f, 0.25f, -0.01f, -3, 0.5f, 6}}};
    for (const auto& [line, values] : lines) {
        met_file in = ow_open(c.folder.write("met.pre", "OWI pressures\n" + ow_line + line + "\n"));
        ASSERT_EQ(ow_pres_read(in, time, p), met_ok) << line;
        for (int n = 0; n < 6; ++n) EXPECT_FLOAT_EQ(p(2 - n / 3, 1 + n % 3), 100.0f * values[n]) << line;
    }
}

TEST_F(MetFiles, AnOceanweatherFileMayBeCutAnywhere) {
    const std::string record = ow_line + "-1.5E+1 2 3\n4 5 -6\n", text = record + "\n" + record;
    for (std::size_t length = record.size(); length <= text.size(); ++length) {
        met_file in = open(text.substr(0, length));
        EXPECT_NO_THROW(while (ow_pres_read(in, time, p) == met_ok){}) << length;
        EXPECT_EQ(in.records, length + 1 < text.size() ? 1 : 2) << length;
    }
}

TEST_F(MetFiles, AnIncompleteRecordLeavesTheTime) {
    met_file in = open(ow_line + "1 2 -");
    EXPECT_EQ(ow_wind_read(in, time, u, v), met_first_grid_short);
    in = open(ow_line + "6*1\n5*1\n");
    EXPECT_EQ(ow_wind_read(in, time, u, v), met_second_grid_short);
    in = open(ow_line + "5*1\n");
    EXPECT_EQ(ow_pres_read(in, time, p), met_first_grid_short);
    in = open("2020031001\n1\n2\n");
    EXPECT_EQ(met_fleet_read(in, time, u, v), met_end_of_file);
    in = open("1 2 3\n");
    EXPECT_EQ(met_single_read(in, time, u, v, p, 1.0f), met_end_of_file);
    EXPECT_EQ(met_single_read(in, time, u, v, p, 1.0f), met_not_open);
    EXPECT_EQ(time, -1.0f);
    for (const char* warning :
         {"Missing data in Oceanweather Wind File", "Missing data in Oceanweather Pressure File",
          "End of Meteorologic Fleet File Reached", "End of Meteorologic Single File Reached"})
        EXPECT_TRUE(has(c.log(), warning));
}

TEST_F(MetFiles, FleetAndSingleFilesRunAlongTheRows) {
    met_file in = open("2020030923\n10 99\n20\n30\n40\n50\n60\n0\n90\n180\n270\n0\n0\n\n");
    EXPECT_EQ(met_fleet_read(in, time, u, v), met_ok);
    EXPECT_EQ(time, -1.0f);
    EXPECT_EQ(v(1, 1), -10.0f);
    EXPECT_NEAR(u(1, 2), -20.0f, 1e-5f);
    EXPECT_NEAR(u(2, 1), 40.0f, 1e-5f);
    EXPECT_EQ(met_fleet_read(in, time, u, v), met_end_of_file);

    const std::string record = "1 -1 11\n2 -2 12\n3 -3 13\n4 -4 14\n5 -5 15\n6 -6 16\n";
    in = open(record + record);
    for (const float expected : {0.0f, 1.5f}) {
        EXPECT_EQ(met_single_read(in, time, u, v, p, 1.5f), met_ok);
        EXPECT_EQ(time, expected);
    }
    EXPECT_EQ(row(v, 2), (std::vector{-4.f, -5.f, -6.f}));
    EXPECT_EQ(row(p, 1), (std::vector{11.f, 12.f, 13.f}));
}

TEST_F(MetFiles, AMalformedLineStopsTheRun) {
    const std::string place = "\n  " + c.folder.file("met.dat") + ", line ";
    met_file in = open("2020139923\n");
    EXPECT_EQ(fatal_message([&] { met_fleet_read(in, time, u, v); }),
              "Invalid format for Meteorologic Fleet File" + place + "1\n");
    in = open("1 2 3\n1,,3\n");
    EXPECT_EQ(fatal_message([&] { met_single_read(in, time, u, v, p, 1.0f); }),
              "Invalid format for Meteorologic Single File" + place + "2\n");

    const std::string bad_date = std::string(ow_line).replace(72, 2, "13");
    const std::pair<std::string, int> oceanweather[] = {{ow_line + "6*1\n1 2 x 4 5 6\n", 3},
                                                        {ow_line + "1 NaN 3\n4 5 6\n6*1\n", 2},
                                                        {ow_line + "6*1\n" + ow_line + "6*1\n6*1\n", 3},
                                                        {"\n" + bad_date + "6*1\n6*1\n", 2}};
    for (const auto& [text, line] : oceanweather) {
        in = open(text);
        EXPECT_EQ(fatal_message([&] { ow_wind_read(in, time, u, v); }),
                  "Invalid format for Oceanweather Wind File" + place + std::to_string(line) + "\n");
    }
}

TEST_F(MetFiles, BlendedWindsAreBigEndianAndSixHourly) {
    std::string bytes;
    const auto word = [&](std::uint32_t w) {
        for (const int shift : {24, 16, 8, 0}) bytes += char(w >> shift);
    };
    for (int record = 0; record < 8; ++record) {
        word(24);
        for (int n = 0; n < 6; ++n) word(std::bit_cast<std::uint32_t>(float(10 * record + n)));
        word(24);
    }
    c.folder.write("uv20200311", bytes);
    for (const auto& [hours, pair] : {std::pair{24.f, 0}, {25.f, 1}, {30.f, 1}, {36.f, 2}, {47.f, 3}}) {
        EXPECT_EQ(bsw_read(c.folder.file("uv"), hours, u, v), met_ok);
        EXPECT_EQ(u(2, 1), float(20 * pair + 1));
        EXPECT_EQ(v(2, 3), float(20 * pair + 15));
    }
    EXPECT_TRUE(has(fatal_message([&] { bsw_read(c.folder.file("uv"), 0.0f, u, v); }), "uv20200310"));
}

}  // namespace
}  // namespace kor
