// The series that drive boundaries: the same forcing from every kind of file, on the clock of the run.
#include "io/series.h"

#include <gtest/gtest.h>

#include "base/calendar.h"
#include "boundary/setup/boundary_series.h"
#include "datafile/zelb.h"
#include "small_coast.h"
#include "state/flow_state.h"
#include "support/fatal_message.h"

namespace kor {
namespace {

struct BoundarySeries : testing::Test {
    BoundarySeries() {
        make_small_coast();
        timing = {};
        timing.start_daynum = cal2realday({2014, 5, 20, 12, 0, 0});
    }
    // A table of seconds after a date and time, with the columns given.
    std::string table(const date_time& start, const std::vector<float>& seconds,
                      const std::vector<std::vector<float>>& columns) {
        const int rows = int(seconds.size()), ncolumns = int(columns.size());
        const std::string file = folder.file("series.tsd");
        tsd_write_header(file, "Forcing", "m", ncolumns, rows, cal2realday(start));
        for (int t = 0; t < rows; ++t) {
            array1<float> row(ncolumns);
            for (int c = 0; c < ncolumns; ++c) row(c + 1) = columns[c][t];
            tsd_write_row(file, ncolumns, seconds[t], row);
        }
        return file;
    }
    void write_array(zl_file& file, const std::string& group, const std::string& name,
                     const std::vector<float>& values) {
        zl_group target;
        ASSERT_GE(zlCreateGenericGroup(file, group, target.out()), 0);
        ASSERT_GE(zlWriteFloatProperty(target, name, int(values.size()), values.data(), -1), 0);
    }
    // The string of the west side: cells 1, 5 and 9 of the grid file.
    template <class Record>
    Record on_west_side() {
        Record boundary;
        boundary.ncells = 3;
        boundary.cells.alloc(3);
        boundary.cells(1) = 1, boundary.cells(2) = 5, boundary.cells(3) = 9;
        return boundary;
    }
    temp_folder folder;
};

std::vector<float> list(const array1<float>& values) { return {values.begin(), values.end()}; }

TEST_F(BoundarySeries, AreTheSameFromEveryKindOfFile) {
    zl_file data;
    ASSERT_GE(zlCreateFile(folder.file("series.h5"), data.out(), true), 0);
    write_array(data, "Sea", "Times", {-24.0f, 0.0f, 1.5f});
    write_array(data, "Sea", "WaterLevel", {0.1f, 0.2f, 0.4f});
    data.reset();
    bnd_wse_rec from_data, from_curve, from_table;
    from_data.data_file = folder.file("series.h5");
    from_data.data_path = "Sea";
    from_curve.data_file = folder.write("series.xys", "XYS 1 3 \"level\"\n-24.0 0.1\n0.0 0.2\n1.5 0.4\n");
    // From a date before the run, in its last row on past it, and minutes off the hour
    from_table.data_file = table({2014, 5, 19, 11, 30, 0}, {1800.0f, 88200.0f, 93600.0f},
                                 {{0.1f, 0.2f, 0.4f}, {9.0f, 9.0f, 9.0f}});
    for (bnd_wse_rec* series : {&from_data, &from_curve, &from_table}) {
        bound_read_wse(*series);
        EXPECT_EQ(series->npts, 3);
        EXPECT_EQ(list(series->times), (std::vector<float>{-24.0f, 0.0f, 1.5f})) << series->data_file;
        EXPECT_EQ(list(series->values), (std::vector<float>{0.1f, 0.2f, 0.4f})) << series->data_file;
    }
}

TEST_F(BoundarySeries, GiveEachCellItsOwnCurve) {
    auto level = on_west_side<bnd_mwsevel_rec>();
    level.data_file = level.vel.data_file = folder.file("cells.h5");
    level.data_path = level.vel.data_path = "West";
    zl_file data;
    ASSERT_GE(zlCreateFile(level.data_file, data.out(), true), 0);
    write_array(data, "West", "Times", {0.0f, 1.0f});
    for (const char* id : {"9", "5", "1"}) {
        const float cell = float(id[0] - '0');
        write_array(data, "West/WSE", std::string("WaterLevel_") + id, {cell, 2 * cell});
        const std::string velocity = std::string("Velocity_") + id;
        write_array(data, "West/Left", velocity, {0.2f, cell});
        write_array(data, "West/Right", velocity, {0.4f, cell});
        write_array(data, "West/Top", velocity, {-cell, 0.0f});
        write_array(data, "West/Bottom", velocity, {cell, 1.0f});
    }
    data.reset();
    auto at_once = level;
    at_once.vel = {};
    bound_read_multi_wsevel_zelb(at_once);
    bound_read_multi_wse(level);
    bound_read_multi_vel(level);

    auto in_table = on_west_side<bnd_mwsevel_rec>();
    in_table.data_file = table({2014, 5, 20, 12, 0, 0}, {0.0f, 3600.0f}, {{1, 2}, {5, 10}, {9, 18}});
    bound_read_multi_wse(in_table);
    in_table.vel.data_file =
        table({2014, 5, 20, 12, 0, 0}, {0.0f, 3600.0f},
              {{0.3f, 1}, {0, 0.5f}, {0.3f, 5}, {0, 0.5f}, {0.3f, 9}, {0, 0.5f}, {99, 99}});
    bound_read_multi_vel(in_table);

    // A string all round may have its first cell once more, in a column at the end.
    auto all_round = in_table;
    all_round.nrepeated = 1;
    all_round.data_file = table({2014, 5, 20, 12, 0, 0}, {0.0f, 3600.0f}, {{1, 2}, {5, 10}, {9, 18}, {1, 2}});
    bound_read_multi_wse(all_round);

    const int cells[] = {1, 5, 9};
    for (const auto* series : {&level, &at_once, &in_table, &all_round})
        for (int j = 1; j <= 3; ++j) {
            EXPECT_EQ(series->values(1, j), cells[j - 1]);
            EXPECT_EQ(series->values(2, j), 2 * cells[j - 1]);
            EXPECT_FLOAT_EQ(series->u_values(1, j), 0.3f);
            EXPECT_EQ(series->u_values(2, j), cells[j - 1]);
            EXPECT_EQ(series->v_values(1, j), 0.0f);
            EXPECT_EQ(series->v_values(2, j), 0.5f);
            EXPECT_EQ(series->vel.times(2), 1.0f);
        }
}

TEST_F(BoundarySeries, ThatDoNotFitStopTheRun) {
    zl_file data;
    ASSERT_GE(zlCreateFile(folder.file("series.h5"), data.out(), true), 0);
    write_array(data, "Sea", "Times", {0.0f, 1.0f});
    write_array(data, "Sea", "WaterLevel", {0.1f, 0.2f, 0.4f});
    data.reset();
    bnd_wse_rec level;
    level.data_file = folder.file("series.h5");
    for (const char* path : {"Sea", "Lake"}) {
        level.data_path = path;
        EXPECT_NE(fatal_message([&] { bound_read_wse(level); }).find(level.data_file), std::string::npos);
    }
    level.data_file = "levels.csv";
    EXPECT_NE(fatal_message([&] { bound_read_wse(level); }).find("levels.csv"), std::string::npos);

    auto cells = on_west_side<bnd_mwsevel_rec>();
    cells.data_file = cells.vel.data_file = table({2014, 5, 20, 12, 0, 0}, {0.0f}, {{1}, {2}, {3}, {4}});
    EXPECT_EQ(fatal_message([&] { bound_read_multi_wse(cells); }).substr(0, 34),
              "Problem reading multiple wse data\n");
    EXPECT_EQ(fatal_message([&] { bound_read_multi_vel(cells); }).substr(0, 39),
              "Problem reading multiple velocity data\n");
    cells.data_file = folder.file("series.h5");
    cells.data_path = "Sea";
    EXPECT_NE(fatal_message([&] { bound_read_multi_wse(cells); }).find("WaterLevel_1"), std::string::npos);
}

TEST_F(BoundarySeries, RepeatATimeOnlyForAJumpBetweenStraightPieces) {
    bnd_wse_rec level;
    level.data_file = folder.write("gate.xys", "XYS 1 4 \"level\"\n0 0\n1 0\n1 2\n2 2\n");
    level.torder = 1;
    EXPECT_EQ(fatal_message([&] { bound_read_wse(level); }), "");
    level.torder = 2;
    EXPECT_NE(fatal_message([&] { bound_read_wse(level); }).find("point 3"), std::string::npos);
}

TEST_F(BoundarySeries, ThatDoNotCoverTheRunAreReportedWithBothSpans) {
    const auto said_of = [&](float hours, auto read) {
        timing.time_end = 3600.0f * hours;
        testing::internal::CaptureStdout();
        read();
        return testing::internal::GetCapturedStdout();
    };
    bnd_wse_rec level;
    level.data_file = folder.write("tide.xys", "XYS 1 3 \"level\"\n-24 0.1\n1 0.2\n12 0.4\n");
    const auto read_level = [&] { bound_read_wse(level); };
    EXPECT_EQ(said_of(12, read_level), "");
    const std::string early = said_of(48, read_level);
    EXPECT_NE(early.find("A series ends before the run does:\n  " + level.data_file +
                         "\n  It spans -24 to 12 h, the run 0 to 48 h\n"),
              std::string::npos)
        << early;
    level.data_file = folder.write("next_year.xys", "XYS 1 2 \"level\"\n8760 0.1\n8784 0.2\n");
    EXPECT_NE(said_of(48, read_level).find("A series begins after the end of the run"), std::string::npos);
    level.data_file = folder.write("constant.xys", "XYS 1 2 \"level\"\n0 0.1\n1 0.1\n");
    EXPECT_EQ(said_of(48, read_level), "");

    bnd_flux_rec flood;  // it is over, or it goes on
    flood.data_file = folder.write("flood.xys", "XYS 1 3 \"flow\"\n0 0\n1 20\n2 0\n");
    EXPECT_EQ(said_of(48, [&] { bound_read_flux(flood); }), "");
    flood.data_file = folder.write("flood.xys", "XYS 1 3 \"flow\"\n0 0\n1 20\n2 10\n");
    EXPECT_NE(said_of(48, [&] { bound_read_flux(flood); }), "");

    // Constant in time, though not along the string
    auto cells = on_west_side<bnd_mwsevel_rec>();
    cells.data_file = table({2014, 5, 20, 12, 0, 0}, {0.0f, 3600.0f}, {{1, 1}, {2, 2}, {3, 3}});
    EXPECT_EQ(said_of(2, [&] { bound_read_multi_wse(cells); }), "");
    cells.vel.data_file =
        table({2014, 5, 20, 12, 0, 0}, {0.0f, 3600.0f}, {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 7}});
    EXPECT_NE(said_of(2, [&] { bound_read_multi_vel(cells); }).find("0 to 1 h, the run 0 to 2 h"),
              std::string::npos);
}

TEST_F(BoundarySeries, AreSmoothedAndConvertedOnce) {
    auto& flux = on_string(bnd.flux.emplace_back(), write_strings(folder, {{1, 5, 9}}), 1);
    flux.units = 0;
    flux.data_file = folder.write("flow.xys", "XYS 1 3 \"flow\"\n0 1\n1 4\n2 1\n");
    flux.torder = 3;
    flux.tsmooth_iter = 1;
    flux.tsmooth_width = 2;
    auto& levels = on_string(bnd.mwse.emplace_back(), write_strings(folder, {{1, 5, 9}}), 1);
    levels.data_file = table({2014, 5, 20, 12, 0, 0}, {0.0f, 3600.0f}, {{0, 0}, {3, 0}, {0, 0}});
    levels.ssmooth_iter = 1;
    levels.ssmooth_width = 3;
    bound_init();
    EXPECT_EQ(list(bnd.flux[0].values), (std::vector<float>{3, 6, 3}));  // through three cells
    EXPECT_EQ(bnd.flux[0].torder, 2);
    EXPECT_EQ(bnd.mwse[0].values(1, 2), 1.0f);
    EXPECT_EQ(bnd.mwse[0].values(1, 1), 0.0f);
}

}  // namespace
}  // namespace kor
