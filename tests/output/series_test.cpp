// The text series of observation cells and save points.
#include <sstream>

#include "base/text.h"
#include "output_fixture.h"

namespace kor {
namespace {

struct Series : output_test {
    Series() {
        make_flow();
        timing.dt_base = timing.dt;
    }
    std::vector<std::string> lines(const std::string& file) const {
        std::vector<std::string> all;
        std::istringstream in(text(file));
        for (std::string line; std::getline(in, line);) all.push_back(line);
        return all;
    }
    std::string last_line(const std::string& file) const { return lines(file).back(); }
};

TEST_F(Series, ObservationCellsKeepTheNumbersOfTheInputGrid) {
    make_cartesian_grid(6, 5);  // with land
    flow_alloc();
    int land = 1;
    while (grid.full2active(land) > 0) ++land;
    const int water = 29, cell = grid.full2active(water);
    ASSERT_TRUE(cell > 0 && cell != water);
    flow.u(cell) = -0.0012346f, flow.v(cell) = 1.5f, flow.h(cell) = 3.0f;
    const std::string list = "\n29\n" + std::to_string(land) + "\n-4\n31\nEND\n";
    const auto start = [&] {
        output_default();
        take_cards(output_cards, "ELEV_OBS_CELLS_BEGIN" + list + "FLOW_OBS_CELLS_BEGIN\n29\nEND\n" +
                                     "Q_TRANS_OBS_CELLS_BEGIN\n29\nEND\nTIME_SERIES_INCREMENT 1800\n");
        const std::string console = console_of(obs_cell_init);
        obs_cell_begin();
        return console;
    };
    EXPECT_TRUE(has(start(), "  Group: Time_Series\n  Cell:  31\n"));
    for (const float hours : {0.0f, 1.0f / 6, 0.5f}) set_clock(hours), obs_cell_write();
    const std::string header = "% time(hrs)        29\n";
    const std::string series = header + "     0.0000 -1.2346E-03\n     0.5000 -1.2346E-03\n";
    EXPECT_EQ(text("bay_u.txt"), series);
    EXPECT_EQ(lines("bay_Qy.txt").at(2), "     0.1667  4.5000E+00");  // at every step
    EXPECT_EQ(text("bay_velpro.txt"), header);
    EXPECT_EQ(text("bay_Csuspro.txt"), header);
    EXPECT_FALSE(exists("bay_Csus.txt") || exists("bay_sal.txt"));

    hotstart.cold_start = false;
    start();
    EXPECT_EQ(text("bay_u.txt"), series + header);
    hotstart.cold_start = true;
    start();
    EXPECT_EQ(text("bay_u.txt"), header);
    set_clock(100000.5f);
    obs_cell_write();
    EXPECT_EQ(last_line("bay_u.txt"), "  100000.5000 -1.2346E-03");
}

// In the same columns as five digits, which would leave centimetres of the level of a mountain lake. Nothing
// else needs more than these.
TEST_F(Series, HighLevelsKeepTheirMillimetres) {
    take_cards(output_cards, "ELEV_OBS_CELLS_BEGIN\n1\n2\nEND\nSAVE_POINT Lake 0 5 5 HYDRO\n");
    obs_cell_init();
    save_point_init();
    obs_cell_begin();
    save_point_begin();
    flow.eta(1) = flow.u(1) = flow.h(1) = 637.125f;
    flow.eta(2) = -999.0f;
    obs_cell_write();
    EXPECT_EQ(last_line("bay_eta.txt"), "     0.0000    637.1250 -9.9900E+02");
    EXPECT_TRUE(last_line("bay_u.txt").starts_with("     0.0000  6.3712E+02"));
    save_point_write();
    EXPECT_EQ(last_line("bay_eta.sp"), "     0.0000    637.1250");
    EXPECT_EQ(last_line("bay_totdep.sp"), "     0.0000  6.3712E+02");
    flow.eta(1) = -420.75f;
    flow.eta(2) = 99.875f;
    obs_cell_write();
    EXPECT_EQ(last_line("bay_eta.txt"), "     0.0000   -420.7500  9.9875E+01");
}

TEST_F(Series, LongRecordsGoOnAfter255Values) {
    make_sediment(3, 1);
    sed.pbk(7, 2, 1) = 0.5f;
    std::string cards = "BED_OBS_CELLS_BEGIN\n";
    for (int n = 0; n < 300; ++n) cards += "7\n";
    take_cards(output_cards, cards + "BED_OBS_CELLS_END\n");
    obs_cell_init();
    obs_cell_begin();
    obs_cell_write();
    const std::vector<std::string> bed = lines("bay_bed.txt");
    ASSERT_EQ(bed.size(), 2u + 3u * 2u);  // a record for each class
    EXPECT_EQ(bed[0].size(), 11u + 255u * 10u);
    EXPECT_TRUE(bed[1].starts_with("% time(hrs)         7"));
    EXPECT_EQ(bed[4].size(), 11u + 255u * 12u);
    EXPECT_EQ(bed[5].size(), 45u * 12u);
    EXPECT_TRUE(bed[5].starts_with("  5.0000E-01"));
}

TEST_F(Series, SavePointFilesBeginWithAHeaderAndAreListed) {
    const int date[] = {2014, 5, 2, 6, 7, 59};
    std::copy_n(date, 6, timing.start_date);
    grid.hproj_text = "\"Local, m\"";
    const auto start = [&] {
        output_default();
        take_cards(
            output_cards,
            "SAVE_POINT_LABEL Bay\nSAVE_POINT P1 9 20 5 HYDRO SEDIMENT\nSAVE_POINT P2 0 1e7 45 FLOW\n");
        const std::string console = console_of(save_point_init);
        save_point_begin();
        return console;
    };
    folder.write("bay_salt.sp", "of an earlier run");
    EXPECT_TRUE(has(start(), " Specified Cell ID: 9\n Calculated Cell ID: 2\n"));  // the first of 2 and 3
    EXPECT_EQ(out.save_groups[points_hydro].points[1].cell, 30);
    std::string header = text("bay_uv.sp");
    header.erase(header.find("CREATION_DATE") + 13, std::size("       2014-05-02 06:07") - 1);  // today's
    EXPECT_EQ(header,
              "SAVE_POINT_OUTPUT   uv\nREFERENCE_TIME      2014-05-02 06:07:00 UTC\n"
              "SAVE_POINT_LABEL    \"Bay\"\nCREATION_DATE\nKOR_VERSION         4.10.44\n"
              "HORIZ_PROJECTION    \nVERT_DATUM          \nTIME_UNITS          hrs\n"
              "OUTPUT_UNITS        m/sec     \nNUMBER_POINTS       2\n \n"
              "NAME_BEGIN\n  \"P1\"\n  \"P2\"\nNAME_END\n \n"
              "XY_BEGIN\n       20.0000       5.0000\n  ************      45.0000\nXY_END\n \n"
              "VECTOR_TS_BEGIN    !Global space\n");
    const std::vector<std::string> list = lines("bay.spx");
    ASSERT_EQ(list.size(), 2u + 4u);
    EXPECT_EQ(list[5].size(), 200u);
    EXPECT_EQ(trimmed(list[5]), folder.file("bay_totdep.sp"));
    EXPECT_FALSE(exists("bay_salt.sp") || exists("bay_trans.sp"));

    save_point_write();
    const std::string earlier = text("bay_uv.sp");
    file_delete(folder.file("bay_eta.sp"));
    hotstart.cold_start = false;
    start();
    save_point_write();  // before the first step
    EXPECT_EQ(text("bay_uv.sp"), earlier);
    EXPECT_TRUE(has(text("bay_eta.sp"), "HORIZ_PROJECTION    \"Local, m\"\n"));
}

TEST_F(Series, SavePointsHaveTheirVectorsOnTheMap) {
    make_sediment(2, 1);
    make_waves();
    flow.u(1) = 1.125f, flow.v(1) = 2.25f;  // with the wave flux
    sed.rs.fill(0.5f), sed.Ct.fill(3.0f), sed.sed_qtx.fill(4.0f), sed.sed_qty.fill(5.0f);
    take_cards(output_cards, "SAVE_POINT Wet 0 5 5 HYDRO SED WAVE\nSAVE_POINT Dry 0 15 5 SED\n");
    save_point_init();
    save_point_begin();
    grid.grid_angle = 90.0f;
    set_clock(12.5f);
    save_point_write();
    const std::pair<const char*, const char*> records[] = {
        {"eta", "  1.0000E+00"},
        {"uv", " -2.0000E+00  1.0000E+00"},
        {"flux", " -1.2000E+01  6.0000E+00"},
        {"totdep", "  6.0000E+00"},
        {"susp_conc", "  1.5000E+00  0.0000E+00"},
        {"trans", " -5.0000E+00  4.0000E+00 -5.0000E+00  4.0000E+00"},
        {"susp_epsv", "  1.5000E+00  0.0000E+00"},
        {"period", "  8.0000E+00"},
        {"hgt-vec", " -1.6000E+00  1.2000E+00"},
    };
    for (const auto& [name, record] : records)
        EXPECT_EQ(last_line("bay_" + std::string(name) + ".sp"), "    12.5000" + std::string(record)) << name;
}

}  // namespace
}  // namespace kor
