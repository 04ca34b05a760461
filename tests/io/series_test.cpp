#include "io/series.h"

#include <gtest/gtest.h>

#include "base/calendar.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

const double start = cal2realday({2014, 5, 20, 13, 45, 7});

TEST(Series, XysCurve) {
    const temp_folder folder;
    array1<float> x, y;
    EXPECT_EQ(xys_read(folder.write("a.xys", "curve 7 3 rest\n0 1.5\n 1,2.5 2\n3.5 more"), x, y), 3);
    EXPECT_EQ(x(2), 1.0f);
    EXPECT_EQ(y(3), 3.5f);

    const struct {
        const char *text, *problem;
    } cases[] = {
        {"XYS 1\n", "Problem reading header of XYS file:\nFILE\n  at line 1\n"},
        {"XYS one 3\n0 1\n", "Problem reading header of XYS file:\nFILE\n  at line 1\n"},
        {"XYS 1 3\n0 1\n1 2\n", "Problem reading data in XYS file:\nFILE\n  at line 3\n"},
        {"XYS 1 2\n0 1\n1 high\n", "Problem reading data in XYS file:\nFILE\n  at line 3\n"},
        {"XYS 1 2000000000\n0 1\n", "Problem reading data in XYS file:\nFILE\n  at line 2\n"},
        {"XYS 1 2\n0 1\n1,,2\n", "Problem reading data in XYS file:\nFILE\n  at line 3\n"},
    };
    for (const auto& c : cases) {
        const std::string file = folder.write("b.xys", c.text);
        std::string problem = c.problem;
        problem.replace(problem.find("FILE"), 4, file);
        EXPECT_EQ(fatal_message([&] { xys_read(file, x, y); }), problem) << c.text;
    }
    EXPECT_EQ(fatal_message([&] { xys_read("no such.xys", x, y); }), "Could not find file: no such.xys\n");
}

TEST(Series, TsdTableComesBackAsWritten) {
    const temp_folder folder;
    const std::string file = folder.file("levels.tsd");
    array1<float> row(2);
    tsd_write_header(file, "Boundary WSE", "Unassigned", 2, 0, start);
    for (int i = 1; i <= 3; ++i) {
        row(1) = 0.25f * i;
        row(2) = -1.5f;
        tsd_write_row(file, 2, 600.0f * i, row);
    }
    EXPECT_EQ(read_text_file(file),
              "TIME_SERIES\n"
              "\"Boundary WSE\"  \"Unassigned\"       3       0  \"05/20/2014 13:45:07\"\n"
              "      600.000      0.2500    -1.5000\n"
              "     1200.000      0.5000    -1.5000\n"
              "     1800.000      0.7500    -1.5000\n");
    const tsd_series series = tsd_read(file);
    EXPECT_EQ(series.name1, "Boundary WSE");
    EXPECT_EQ(series.nrow, 3);
    EXPECT_EQ(series.nval, 2);
    EXPECT_NEAR(series.t0, start, 0.5 / 86400);
    EXPECT_EQ(series.times(3), 1800.0f);
    EXPECT_EQ(series.values(2, 1), 0.5f);
    EXPECT_EQ(series.values(3, 2), -1.5f);

    // A row of more values than a line takes.
    array1<float> wide(10001, 2.0f);
    wide(10001) = 3.0f;
    tsd_write_header(file, "a", "b", 10001, 2, start);
    for (float time : {0.0f, 1.0f}) tsd_write_row(file, 10001, time, wide);
    EXPECT_EQ(tsd_read(file).values(2, 10001), 3.0f);

    tsd_write_series(file, "a", 1, "b", 1, 1, start, array1<float>(1, 5.0f), array2<float>(1, 1, 0.1f));
    EXPECT_EQ(read_text_file(file), "\"a\" \"b\" 1 1 \" 5/20/2014 13:45: 7\"\n5 0.1\n");
}

TEST(Series, TsdRowsAreCountedToTheEndOfTheFile) {
    const temp_folder folder;
    std::string text = "a b 2 0 '05/20/2014 13:45:07'\n";
    for (int row = 0; row < 1'000'000; ++row) text += "0 1\n";
    const tsd_series series = tsd_read(folder.write("long.tsd", text + "60 2\n"));
    ASSERT_EQ(series.nrow, 1'000'001);
    EXPECT_EQ(series.values(series.nrow, 1), 2.0f);
}

TEST(Series, TsdFilesGoodAndBad) {
    const temp_folder folder;
    const std::string rows = "0 1\n60 2\n120 3\n";
    for (const char* head :
         {"TIME_SERIES\na b 2 0 \"05/20/2014 13:45:07\"\n", "a b 2 0 '05/20/2014 13:45:07'\n",
          "a b 2 3 '05/20/2014 13:45:07'\n", "a b 2 3 ' 5-20-2014T13:45: 7'\n"}) {
        const tsd_series series = tsd_read(folder.write("good.tsd", head + rows));
        EXPECT_EQ(series.nrow, 3) << head;
        EXPECT_EQ(series.values(3, 1), 3.0f);
        EXPECT_DOUBLE_EQ(series.t0, start);
    }
    EXPECT_EQ(tsd_read(folder.write("day.tsd", "a b 2 0 05-20-2014\n")).t0, cal2realday({2014, 5, 20}));

    const struct {
        std::string text, problem;
    } cases[] = {
        {"", "Problem reading file:\nFILE\n"},
        {"TIME_SERIES\na b two 0 '05/20/2014 13:45:07'\n",
         "Problem reading header in TSD file:\nFILE\n  at line 2\n"},
        {"a b 2 0 'noon, 20 May 2014'\n", "Problem reading header in TSD file:\nFILE\n  at line 1\n"},
        {"a b 2 0 '20/05/2014 13:45:07'\n", "Problem reading header in TSD file:\nFILE\n  at line 1\n"},
        {"a b 1 0 '05/20/2014 13:45:07'\n",
         "Invalid Number of Colums in TSD File:\nFILE\n  Must be equal or greater than 2\n"},
        {"a b 2 0 '05/20/2014 13:45:07'\n" + rows + "\n",
         "Problem reading data in TSD file:\nFILE\n  at line 5\n"},
        {"a b 2 9 '05/20/2014 13:45:07'\n" + rows, "Problem reading data in TSD file:\nFILE\n  at line 5\n"},
        {"a b 2000000000 2000000000 '05/20/2014 13:45:07'\n" + rows,
         "Problem reading data in TSD file:\nFILE\n  at line 2\n"},
        {"TIME_SERIES\na b 2 0 '05/20/2014 13:45:07'\n0 1\n60 O.5\n",
         "Problem reading data in TSD file:\nFILE\n  at line 4\n"},
    };
    for (const auto& c : cases) {
        const std::string file = folder.write("bad.tsd", c.text);
        std::string problem = c.problem;
        problem.replace(problem.find("FILE"), 4, file);
        EXPECT_EQ(fatal_message([&] { tsd_read(file); }), problem) << c.text;
    }
}

TEST(Series, WhatTheHeaderDoesNotCountIsReported) {
    const temp_folder folder;
    const auto warning = [&](const char* name, const std::string& text) {
        const std::string file = folder.write(name, text);
        testing::internal::CaptureStdout();
        array1<float> x, y;
        name[0] == 'c' ? void(xys_read(file, x, y)) : void(tsd_read(file));
        const std::string console = testing::internal::GetCapturedStdout();
        const std::size_t at = console.find(file);
        return at == console.npos ? console : console.substr(at + file.size());
    };
    const std::string curve = "XYS 1 2\n0 1\n6 2", table = "a b 2 2 '05/20/2014'\n0 1\n6 2";
    for (const char* rest : {"", " 2nd\n", "\n\n", "\nend 7\n", " /\n12 3\n"}) {
        EXPECT_EQ(warning("c.xys", curve + rest), "") << rest;
        EXPECT_EQ(warning("t.tsd", table + rest), "") << rest;
    }
    EXPECT_EQ(warning("c.xys", curve + "\n\n12 3\n").substr(0, 40), ", line 5\n  Only 2 points are read\n\n");
    EXPECT_EQ(warning("t.tsd", table + "\n12 3\n").substr(0, 47),
              ", line 4\n  Only 2 rows of 2 columns are read\n\n");
    EXPECT_EQ(warning("t.tsd", table + " 3\n").substr(0, 8), ", line 3");
    for (const char* row : {"0,1.5,2", "0,1,2", "0, 1.5, 2"})
        EXPECT_EQ(warning("t.tsd", "a b 2 1 '05/20/2014'\n" + std::string(row) + "\n").substr(0, 47),
                  ", line 2\n  Only 1 rows of 2 columns are read\n\n");
    for (const std::string row : {"0 1,5", "0\t1,132.6"})
        EXPECT_TRUE(
            warning("t.tsd", "a b 2 2 '05/20/2014'\n" + row + "\n6 2").starts_with(", line 2: " + row))
            << row;

    // Nor does a unit that it names.
    const std::pair<std::string, bool> names[] = {
        {"Wind m/s in town", false}, {"Gauge 7 (ft)", true}, {"Wind, knots", true}};
    for (const auto& [name, warned] : names) {
        EXPECT_EQ(!warning("c.xys", "XYS 1 2 \"" + name + "\"\n0 1\n6 2").empty(), warned) << name;
        EXPECT_EQ(!warning("t.tsd", "'" + name + "'" + table.substr(1)).empty(), warned) << name;
    }
}

}  // namespace
}  // namespace kor
