// Wind from a curve and from stations, in every form of file, and the curve of the pressure.
#include "base/text.h"
#include "boundary/boundary.h"
#include "datafile/zelb.h"
#include "forcing/wind_series.h"
#include "state/boundary_state.h"
#include "weather_case.h"

namespace kor {
namespace {

void write_wind_group(const std::string& file, const std::vector<float>& hours,
                      const std::vector<float>& speed, const std::vector<float>& direction) {
    zl_file data;
    zl_group group;
    zlCreateFile(file, data.out(), true);
    zlCreateGenericGroup(data, "Wind", group.out());
    zlWriteFloatProperty(group, "Times", int(hours.size()), hours.data(), -1);
    zlWriteFloatProperty(group, "Magnitude", int(speed.size()), speed.data(), -1);
    zlWriteFloatProperty(group, "Direction", int(direction.size()), direction.data(), -1);
}

constexpr const char* station_header = "#YY MM DD hh mm WDIR WSPD GST WVHT DPD APD MWD PRES\n#yr mo dy\n";

std::string observed(const std::string& date_and_wind) { return date_and_wind + " 9 1 8 6 99 1013.5 20\n"; }

std::string station(const std::string& cards) { return "MET_STA_BEGIN\n" + cards + "\nMET_STA_END\n"; }

// 10 m/s from the west at hour 1, 20 m/s from the north at hour 3
void write_every_form(const weather_case& c) {
    write_wind_group(c.folder.file("wind.h5"), {1, 3}, {10, 20}, {270, 0});
    c.folder.write("wind.tsd", wind_table("90000 10 270\n97200 20 0\n", "03/09/2020 00:00:00"));
    c.folder.write("speed.xys", "XYS 1 2\n0 10\n9 20\n");
    c.folder.write("from.xys", "XYS 1 2\n1 270\n3 0\n");
    const std::string year = station_header + observed("2020 3 10 1 0 270 10") +
                             observed("2020 3 10 2 0 999 5") + observed("2020 3 10 2 30 10 99") +
                             observed("2020 3 10 3 0 0 20");
    c.folder.write("42h2020.txt", year);
    c.folder.write("north/shoreh2020.txt", year);
    c.folder.write("chlv2h2020.txt", year);
    c.folder.write("42h2020_hourly.txt", "");  // named on a card, where the file of the year is meant
}

TEST(WindSeries, EveryFormGivesTheSameWind) {
    const std::string forms[] = {
        "WIND_INPUT_CURVE wind.h5 Wind\n",
        "WIND_SPEED_CURVE wind.h5 Wind\n",
        "WIND_INPUT_CURVE wind.tsd\n",
        "WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE from.xys\n",
        "WIND_CURVE_BEGIN\nSTATION_NAME 42\nWIND_CURVE_END\n",
        "WIND_CURVE_BEGIN\nSTATION_NAME shore\nSTATION_PATH \"FOLDER/north/\"\nWIND_CURVE_END\n",
        "WIND_CURVE_BEGIN\nWIND_FILE 42h2020.txt\nWIND_CURVE_END\n",
        "WIND_CURVE_BEGIN\nWIND_FILE 42h2020_hourly.txt\nWIND_CURVE_END\n",
        "WIND_CURVE_BEGIN\nWIND_FILE chlv2h2020.txt\nWIND_CURVE_END\n",
        station("WIND_CURVE wind.h5 Wind"),
        station("FILE wind.tsd"),
        station("WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE from.xys"),
        station("NAME 42"),
    };
    for (std::string cards : forms) {
        SCOPED_TRACE(cards);
        make_cartesian_grid(4, 4);
        weather_case c;
        timing.duration_run = 6.0f;
        write_every_form(c);
        if (const std::size_t at = cards.find("FOLDER/"); at != cards.npos)
            cards.replace(at, 7, run.card_dir);
        c.start(cards);
        // The components are interpolated; the last time is that of a repeated step.
        for (const auto& [hours, x, y] : {std::array{0.5f, 10.f, 0.f},
                                          {1.5f, 7.5f, -5.f},
                                          {3.f, 0.f, -20.f},
                                          {5.f, 0.f, -20.f},
                                          {2.f, 5.f, -10.f}}) {
            c.go_to(hours);
            EXPECT_NEAR(wind.metsta_on ? wind.windx(3) : wind.windx_curve, x, 1e-4f) << hours;
            EXPECT_NEAR(wind.metsta_on ? wind.windy(3) : wind.windy_curve, y, 1e-4f) << hours;
        }
    }
}

TEST(WindSeries, ACurveIsScaledAndTurnedAndOnlyItsStressIsRamped) {
    make_cartesian_grid(4, 4, {.angle = 90.0});  // the x axis points north
    weather_case c;
    c.folder.write("w.tsd", wind_table("0 5 180\n"));
    c.start("WIND_INPUT_CURVE w.tsd\nANEMOMETER_HEIGHT 2\nWIND_FACTOR 2\n");
    c.go_to(1.0f, 0.25f);
    EXPECT_NEAR(wind.windx_curve, 12.585f, 1e-3f);
    EXPECT_NEAR(wind.windy_curve, 0.0f, 1e-4f);
    const double cd = std::pow(0.4 / (14.56 - 2.0 * std::log(12.585)), 2);
    EXPECT_NEAR(wind.windstrx_curve, 0.25 * 0.0012 * cd * 12.585 * 12.585, 1e-8);
}

TEST(WindSeries, YearlyFilesAreJoinedHoweverDense) {
    weather_case c;
    std::string old_year = station_header;  // every ten minutes from 1 October on
    for (int n = 0; n < 92 * 144; ++n) {
        const date_time t = daynum2cal(cal2daynum(2019, 10, 1) + n / 144.0);
        old_year += observed("2019 " + std::to_string(t.month) + " " + std::to_string(t.day) + " " +
                             std::to_string(t.hour) + " " + std::to_string(t.minute) + " 90 " +
                             std::to_string(t.hour));
    }
    c.folder.write("Ah2019.txt", old_year);
    c.folder.write("Ah2020.txt", station_header + observed("2020 1 1 0 0 90 30") +
                                     observed("2020 1 1 7 0 90 31") + observed("2020 1 1 7 10 90 32"));
    array1<float> pressures;
    const double first = cal2daynum(2019, 12, 31) + 0.5;
    const wind_series series = metsta_file_read("A", "", first, first + 0.75, &pressures);
    ASSERT_EQ(series.time.extent(), 36 * 6 + 3);
    EXPECT_EQ(series.time(1), -24.0f);
    EXPECT_NEAR(series.time(146), 1.0f / 6.0f, 1e-6f);
    EXPECT_NEAR(series.time(218), 19.0f, 1e-5f);
    EXPECT_EQ(pressures(218), 1013.5f);
}

TEST(WindSeries, AYearlyFilesHeadingTellsItsColumns) {
    const std::string measured = " 140  6.5  8.0  1.20  8.00  5.50 130 1013.2  12.1  10.4 999.0 99.0\n";
    const struct {
        int year;
        std::string heading, first, second;
    } layouts[] = {
        {1998, "YY MM DD hh WD   WSPD GST  WVHT  DPD   APD  MWD  BAR    ATMP  WTMP  DEWP  VIS\n",
         "98 03 10 05", "98 03 10 06"},
        {1999, "YYYY MM DD hh WD   WSPD GST  WVHT  DPD   APD  MWD  BAR    ATMP  WTMP  DEWP  VIS\n",
         "1999 03 10 05", "1999 03 10 06"},
        {2004, "YYYY MM DD hh  WD  WSPD GST  WVHT  DPD   APD  MWD  BAR    ATMP  WTMP  DEWP  VIS  TIDE\n",
         "2004 03 10 05", "2004 03 10 06"},
        {2005, "YYYY MM DD hh mm  WD  WSPD GST  WVHT  DPD   APD  MWD  BAR    ATMP  WTMP  DEWP  VIS  TIDE\n",
         "2005 03 10 05 00", "2005 03 10 05 30"},
        {2020,
         "#YY  MM DD hh mm WDIR WSPD GST  WVHT   DPD   APD MWD   PRES  ATMP  WTMP  DEWP  VIS  TIDE\n"
         "#yr  mo dy hr mn degT m/s  m/s     m   sec   sec degT   hPa  degC  degC  degC  nmi    ft\n",
         "2020 03 10 05 00", "2020 03 10 05 30"},
        {2020, "Station 44014\n\n", "2020 03 10 05 00", "2020 03 10 05 30"},
    };
    for (const auto& [year, heading, first, second] : layouts) {
        weather_case c;
        c.folder.write("Ah" + std::to_string(year) + ".txt", heading + first + measured + second + measured);
        array1<float> pressures;
        const int day = cal2daynum(year, 3, 10);
        const wind_series series = metsta_file_read("A", "", day, day + 1, &pressures);
        ASSERT_EQ(series.time.extent(), 2) << heading;
        EXPECT_FLOAT_EQ(series.time(1), 5.0f) << heading;
        EXPECT_FLOAT_EQ(series.time(2), year < 2005 ? 6.0f : 5.5f) << heading;
        EXPECT_EQ(std::tuple(series.direction(2), series.speed(2), pressures(2)),
                  std::tuple(140.0f, 6.5f, 1013.2f))
            << heading;
    }
}

TEST(WindSeries, OfRecordsAtTheSameTimeTheLastHolds) {
    array1<float> times(3, 2.0f), speeds(3, 5.0f);
    times(1) = 0.0f;
    speeds(3) = 9.0f;
    timing.time_hrs = 2.0f;
    int start = 1;
    EXPECT_EQ(weights_now(times, start).value(speeds), 9.0f);
    timing.time_hrs = 0.0f;
}

TEST(WindSeries, SparseObservationsOfAStationReachBeyondTheRun) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.folder.write("Ah2020.txt", station_header + observed("2020 12 31 6 0 270 99") +
                                     observed("2020 12 31 12 0 270 4") + observed("2020 12 31 18 0 270 8"));
    c.folder.write("Ah2021.txt", station_header + observed("2021 1 1 0 0 270 14"));
    take_cards(flow_cards, "STARTING_DATE_TIME 2020-12-31 15:00:00\nDURATION_RUN 8\n");
    c.start(station("NAME A"));
    for (const auto& [hours, speed] : {std::pair{0.0f, 6.0f}, {3.0f, 8.0f}, {6.0f, 11.0f}, {8.0f, 13.0f}}) {
        c.go_to(hours);
        EXPECT_NEAR(wind.windx(1), speed, 1e-4f) << hours;
    }
}

TEST(WindSeries, ThatDoNotCoverTheRunAreReportedWithBothSpans) {
    const std::string late = "A series begins after the end of the run:\n  FOLDER",
                      early = "A series ends before the run does:\n  FOLDER";
    const std::array<std::string, 3> cases[] = {
        {"WIND_INPUT_CURVE gone.tsd\n", early + "gone.tsd", "-3 to 2 h, the run 0 to 4 h"},
        {station("FILE gone.tsd"), early + "gone.tsd", "-3 to 2 h, the run 0 to 4 h"},
        {"PRESSURE_CURVE gone.xys\n", early + "gone.xys", "0 to 3 h, the run 0 to 4 h"},
        {"WIND_INPUT_CURVE late.tsd\n", late + "late.tsd", "5 to 5 h, the run 0 to 4 h"},
        {station("FILE late.tsd"), late + "late.tsd", "5 to 5 h, the run 0 to 4 h"},
        {"PRESSURE_CURVE late.xys\n", late + "late.xys", "5 to 6 h, the run 0 to 4 h"},
        {"WIND_INPUT_CURVE whole.tsd\n", "", ""},
        {"WIND_INPUT_CURVE constant.tsd\n", "", ""},
        {"WIND_INPUT_CURVE over.tsd\nPRESSURE_CURVE over.xys\n", "", ""},
    };
    for (auto [cards, report, spans] : cases) {
        make_cartesian_grid(4, 4);
        weather_case c;
        c.folder.write("gone.tsd", wind_table("-10800 5 90\n7200 5 120\n"));
        c.folder.write("late.tsd", wind_table("18000 10 270\n"));
        c.folder.write("whole.tsd", wind_table("0 5 90\n14400 5 120\n"));
        c.folder.write("constant.tsd", wind_table("0 5 90\n3600 5 90\n"));
        c.folder.write("over.tsd", wind_table("0 0 90\n3600 30 90\n7200 0 90\n"));
        c.folder.write("over.xys", "XYS 1 3\n0 101325\n1 98000\n2 101325\n");
        c.folder.write("gone.xys", "XYS 1 2\n0 101000\n3 100000\n");
        c.folder.write("late.xys", "XYS 1 2\n5 101000\n6 100000\n");
        take_cards(flow_cards, "DURATION_RUN 4\n");
        c.start(cards);
        if (const std::size_t at = report.find("FOLDER"); at != report.npos)
            report.replace(at, 6, run.card_dir);
        EXPECT_TRUE(has(c.log(), report)) << cards;
        EXPECT_TRUE(has(c.log(), spans)) << cards;
        EXPECT_EQ(bool(has(c.log(), "WARNING: A series")), !report.empty()) << cards;
    }
}

TEST(WindSeries, MissingAndImpossibleWindsAreNamed) {
    const struct {
        std::string rows;
        const char *refused, *warning;
    } cases[] = {
        {"0 5 90\n3600 -999 -999\n7200 5 90\n", "At 1 h: -999 m/s", ""},
        {"0 5 90\n3600 4 -999\n7200 5 90\n", "At 1 h: 4 m/s from -999", ""},
        {"0 5 90\n3600 0 -999\n7200 5 90\n", "", ""},                         // a calm has no direction
        {"0 5 90\n3600 2 -999\n7200 5 90\n", "", ""},                         // nor may light air have one
        {"0 5 90\n14400 5 90\n18000 -999 -999\n", "", ""},                    // behind the run
        {"0 330 5\n14400 330 5\n", "", "No storm has such a wind: 330 m/s"},  // speed and direction swapped
    };
    for (const auto& [rows, refused, warning] : cases) {
        make_cartesian_grid(4, 4);
        weather_case c;
        c.folder.write("w.tsd", wind_table(rows));
        take_cards(flow_cards, "DURATION_RUN 4\n");
        const std::string message = fatal_message([&] { c.start("WIND_INPUT_CURVE w.tsd\n"); });
        EXPECT_EQ(message.empty(), !*refused) << message;
        EXPECT_TRUE(has(message, refused)) << message;
        EXPECT_TRUE(has(c.log(), warning)) << rows;
        if (has(rows, "2 -999")) EXPECT_EQ(wind.wind_curve_x(2), 0.0f);
    }
}

TEST(WindSeries, WhatCannotServeIsRefusedByName) {
    const std::array<std::string, 3> cases[] = {
        {"WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE short.xys\n", "files do not match", "short.xys"},
        {"WIND_SPEED_CURVE uneven.h5 Wind\n", "files do not match", "uneven.h5"},
        {station("WIND_CURVE short.xys from.xys"), "files do not match", "short.xys"},
        {"WIND_SPEED_CURVE wind.h5 Other\n", "No records", "wind.h5"},
        {"WIND_SPEED_CURVE speed.xys\n", "WIND_DIRECTION_CURVE", "speed.xys"},
        {"WIND_DIRECTION_CURVE from.xys\n", "needs a file of speeds", ""},
        {"WIND_SPEED_CURVE wind.dat\n", "Invalid file format", "wind.dat"},
        {"WIND_INPUT_CURVE back.tsd\n", "must not decrease", "back.tsd"},
        {"WIND_INPUT_CURVE narrow.tsd\n", "a column of speeds and one of directions", "narrow.tsd"},
        {station("FILE none.tsd"), "Could not Find Meteorological File: ", "none.tsd"},
        {station("NAME 43"), "Could not find Met Station File: ", "43h2020.txt"},
        {station("NAME 44"), "No valid data found for Met Station:", "44h2020.txt"},
        {station("NAME 45"), "No valid data found for Met Station:", "45h2020.txt"},
        {"PRESSURE_CURVE wind.h5 Wind\n", "Invalid file format for pressure curve", "wind.h5"},
    };
    for (const auto& [cards, reason, file] : cases) {
        make_cartesian_grid(4, 4);
        weather_case c;
        write_every_form(c);
        write_wind_group(c.folder.file("uneven.h5"), {1, 3}, {10, 20}, {270, 0, 5});
        c.folder.write("short.xys", "XYS 1 1\n1 270\n");
        c.folder.write("back.tsd", wind_table("3600 1 1\n0 1 1\n"));
        c.folder.write("narrow.tsd", "\"W\" \"m\" 2 0 \"03/10/2020 00:00:00\"\n0 1\n");
        c.folder.write("44h2020.txt", station_header + observed("2020 3 MM 0 0 0 20"));
        c.folder.write("45h2020.txt", station_header + observed("2020 3 9 22 50 0 20"));  // the day before
        const std::string message = c.refusal(cards);
        EXPECT_TRUE(has(message, trimmed(reason))) << cards;
        EXPECT_TRUE(has(message, file)) << cards;
    }
}

TEST(Stations, ShareACellByInverseDistance) {
    make_mesh_grid(4, 4, {.uniform = true});  // cell 1 lies at (5, 5), cell 2 at (15, 5)
    weather_case c;
    c.folder.write("a.tsd", wind_table("0 8 270\n"));
    c.folder.write("b.tsd", wind_table("0 4 0\n"));
    c.start(station("FILE a.tsd\nCOORDINATES 15 5") + station("FILE b.tsd\nCOORDINATES 5 35"));
    c.go_to(1.0f, 0.5f);
    EXPECT_NEAR(wind.windx(1), 0.5f * 0.75f * 8.0f, 1e-5f);
    EXPECT_NEAR(wind.windy(1), 0.5f * 0.25f * -4.0f, 1e-5f);
    EXPECT_NEAR(wind.windx(2), 0.5f * 8.0f, 1e-3f);  // on the station itself
    EXPECT_NEAR(wind.windstry(1) / wind.windstrx(1), -1.0f / 6.0f, 1e-5f);
}

void make_grid_on_the_map() {
    make_cartesian_grid(4, 4, on_the_map());
    grid.grid_proj = {
        .horizontal_datum = datum_nad83, .coordinate_system = system_utm, .coordinate_zone = 18};
    grid.grid_latitude = 37.0f;
}

TEST(Stations, OnlyThoseGivenInDegreesOrAnotherZoneAreProjected) {
    make_grid_on_the_map();
    weather_case c;
    c.folder.write("a.tsd", wind_table("0 8 270\n"));
    c.start(station("FILE a.tsd\nLATITUDE_LONGITUDE 37 75") +
            station("FILE a.tsd\nCOORDINATES 480000 4100000") +
            station("FILE a.tsd\nLATITUDE 37\nLONGITUDE 285") +
            station("FILE a.tsd\nCOORDINATES 1034127 4111739\nHORIZ_PROJ_BEGIN\nCOORDINATE_DATUM NAD83\n"
                    "COORDINATE_SYSTEM UTM\nCOORDINATE_ZONE 17\nHORIZ_PROJ_END"));
    for (const int s : {0, 2, 3}) {  // on the zone's central meridian
        EXPECT_NEAR(wind.met_stations[s].x, 500000.0f, 1.0f);
        EXPECT_NEAR(wind.met_stations[s].y, 4094872.0f, 1.0f);
    }
    EXPECT_EQ(wind.met_stations[1].x, 480000.0f);
    EXPECT_EQ(c.log().find("without a position"), std::string::npos);
}

TEST(Stations, OneFarFromTheGridIsNamedWithItsPlace) {
    const std::pair<const char*, const char*> cases[] = {
        {"LATITUDE_LONGITUDE 37 -75", "37 N, 75 E"},
        {"LATITUDE_LONGITUDE 37 75", ""},
        {"LATITUDE_LONGITUDE 75 37", "75 N, 37 W"},
        {"COORDINATES 1574800 13451444", "x = 1574800 m, y = 13451444 m"},  // feet
        {"COORDINATES 1574800 13451444\nHORIZ_PROJ_BEGIN\nUNITS FEET\nHORIZ_PROJ_END", ""},
        {"COORDINATES 480000 4200000", ""},
        {"NAME only", ""},
    };
    for (const auto& [position, place] : cases) {
        make_grid_on_the_map();
        weather_case c;
        c.folder.write("a.tsd", wind_table("0 8 270\n"));
        c.start(station("FILE a.tsd\n" + std::string(position)));
        EXPECT_EQ(bool(has(c.log(), "Met Station far from the grid")), *place != '\0') << position;
        EXPECT_TRUE(has(c.log(), place));
    }
}

TEST(Stations, MissingValuesAreCalmsAndSeriesAreSmoothed) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.folder.write("a.tsd", wind_table("0 5 270\n1 -99 270\n2 10 270\n3 7 -999\n4 5 270\n"));
    c.start(station("FILE a.tsd\nSMOOTHING_ITERATIONS 1\nSMOOTHING_WIDTH 4"));
    const float smoothed[] = {5, 5, 4, 5, 5};
    for (int k = 1; k <= 5; ++k) EXPECT_NEAR(wind.met_stations[0].ts_x(k), smoothed[k - 1], 1e-5f);
}

TEST(AirPressure, InAnotherUnitIsReported) {
    const weather_files points = {.hours = {0, 1}, .weather = [](double, double, double) {
                                      return weather_at_point{5, 0, 1013};
                                  }};
    const std::string gridded =
        "WIND_AND_PRESSURE_FILE met.txt\nWIND_TIME_INCREMENT 1 hrs\n" + points.grid_card();
    const std::array<std::string, 3> cases[] = {
        {"AMBIENT_ATM_PRESSURE 101325\n", "AMBIENT_ATM_PRESSURE 101325", "Taken as 101325 mb"},
        {"WIND_PRESSURE_BEGIN\nDEFAULT_PRESSURE 990\nWIND_PRESSURE_END\n" + gridded, "DEFAULT_PRESSURE 990",
         "Taken as 990 Pa"},
        {gridded, "met.txt", "Taken as 1013 Pa"},
        {"PRESSURE_CURVE hectopascals.xys\n", "hectopascals.xys", "Taken as 1013 Pa"},
        {"PRESSURE_CURVE pascals.xys\nAMB_ATM_PRES 1010\nATMOSPHERIC_PRESSURE 101325 Pa\n", "", ""},
    };
    for (const auto& [cards, source, value] : cases) {
        make_cartesian_grid(4, 4);
        weather_case c;
        c.folder.write("met.txt", points.single());
        c.folder.write("hectopascals.xys", "XYS 1 1\n0 1013\n");
        c.folder.write("pascals.xys", "XYS 1 1\n0 95000\n");
        c.start(cards);
        EXPECT_TRUE(has(c.log(), source)) << cards;
        EXPECT_TRUE(has(c.log(), value)) << cards;
        EXPECT_EQ(bool(has(c.log(), "WARNING: Atmospheric pressure outside")), !source.empty()) << cards;
    }
}

TEST(PressureCurve, MovesOnlyTidalAndSingleLevelBoundaries) {
    for (const std::string file : {"p.xys", "p.tsd"}) {
        weather_case c;
        c.folder.write("p.xys", "XYS 1 2\n0 101000\n2 99000\n");
        c.folder.write("p.tsd", "\"P\" \"Pa\" 2 0 \"03/09/2020 23:00:00\"\n3600 101000\n10800 99000\n");
        take_cards(wind_cards, "ATM_PRESSURE_CURVE " + file + "\n");
        pres_curve_read();
        bnd.tidal.resize(1), bnd.wse.resize(1), bnd.mwse.resize(1), bnd.mwsevel.resize(1);
        bnd.nest_wse.resize(1), bnd.nest_wsevel.resize(1), bnd.tdb_wse.resize(1), bnd.tdb_wsevel.resize(1);
        for_each_level_boundary([](int, bnd_level& boundary) { boundary.wse_now.alloc(2, 1.0f); });
        c.go_to(1.0f, 0.5f);
        for_each_level_boundary([](int kind, bnd_level& boundary) {
            const bool moves = kind == bnd_kind_tidal || kind == bnd_kind_wse;
            EXPECT_NEAR(boundary.wse_now(2), moves ? 1.0f + 0.5f * 0.13177f : 1.0f, 1e-5f) << kind;
        });
    }
}

}  // namespace
}  // namespace kor
