// Gridded weather on the cells: in space, in time, with gaps, and by way of the file of coefficients.
#include <filesystem>

#include "numerics/gradients/derivatives.h"
#include "state/output_state.h"
#include "support/every_grid.h"
#include "weather_case.h"

namespace kor {
namespace {

// Linear in place and time, over a grid that lies at the origin
weather_files linear_weather(std::vector<double> hours = {0, 1, 2, 3}) {
    return {
        .rows = 3,
        .columns = 4,
        .west = -400,
        .north = 400,
        .dx = 300,
        .dy = 400,
        .hours = hours,
        .weather = [](double x, double y, double t) {
            return weather_at_point{5 + 0.01 * x + t, -3 + 0.02 * y - 2 * t, 97000 + 0.5 * x - y + 100 * t};
        }};
}

std::string single_cards(const weather_case& c, const weather_files& files) {
    c.folder.write("met.txt", files.single());
    return "WIND_AND_PRESSURE_FILE met.txt\nWIND_TIME_INCREMENT 1 hrs\n" + files.grid_card();
}

void make_utm_grid() {
    make_cartesian_grid(4, 4, {.x0 = 500000.0, .y0 = 4094872.0});  // from 75 W, 37 N
    grid.grid_proj = {
        .horizontal_datum = datum_nad83, .coordinate_system = system_utm, .coordinate_zone = 18};
    grid.grid_latitude = 37.0f;
}

class Gridded : public every_grid_test {};
INSTANTIATE_TEST_SUITE_P(EveryGrid, Gridded, every_grid_kind(), grid_kind_name);

TEST_P(Gridded, ALinearFieldComesBackOnTheGridsAxes) {
    make_grid(9, 9, {.uniform = true, .angle = 35.0});
    weather_case c;
    if (GetParam() == grid_mesh) der.der_method = der_least_squares;  // exact on its outline too
    const weather_files files = linear_weather();
    c.start(single_cards(c, files) + "WIND_FACTOR 2\n");
    const double angle = grid.grid_angle * M_PI / 180.0, cosine = std::cos(angle), sine = std::sin(angle);
    for (const float hours : {0.0f, 0.25f, 1.0f, 2.75f, 3.5f, 4.0f}) {
        c.go_to(hours);
        EXPECT_EQ(wind.wind_t2, std::min(std::floor(hours) + 1.0f, 3.0f));  // no record is read early
        for (int i = 1; i <= grid.ncells; ++i) {
            const auto [u, v, p] = files.weather(grid.map_x()(i), grid.map_y()(i), std::min(hours, 3.0f));
            ASSERT_NEAR(wind.windx(i), 2 * (u * cosine + v * sine), 1e-4) << hours;
            ASSERT_NEAR(wind.windy(i), 2 * (v * cosine - u * sine), 1e-4) << hours;
            ASSERT_NEAR(wind.atm_pres(i), p, 0.05) << hours;
        }
    }
    for (int i = 1; i <= grid.ncells; ++i) {
        ASSERT_NEAR(wind.atm_dpx(i), 0.5 * cosine - sine, 0.005);
        ASSERT_NEAR(wind.atm_dpy(i), -cosine - 0.5 * sine, 0.005);
    }
    c.go_to(4.0f, 0.0f);
    EXPECT_EQ(largest(wind.windx) + largest(wind.windstry), 0.0f);
    EXPECT_EQ(wind.atm_pres(5), 101325.0f);
}

TEST(GriddedWeather, AFleetFileThatStartsLateRisesFromACalm) {
    make_cartesian_grid(4, 4);
    weather_case c;
    weather_files files = linear_weather({5, 6, 7});
    files.weather = [](double, double, double t) { return weather_at_point{t, 0, 0}; };
    c.folder.write("fleet.22", files.fleet());
    c.start("WIND_FLEET_FILE fleet.22\nWIND_TIME_INCREMENT 1 hrs\n" + files.grid_card());
    for (const auto& [hours, u] :
         {std::pair{2.f, 2.5f}, {3.8f, 4.f}, {5.5f, 5.5f}, {6.5f, 6.5f}, {9.f, 7.f}}) {
        c.go_to(hours);
        EXPECT_NEAR(wind.windx(1), u, 1e-4f) << hours;
    }
    EXPECT_TRUE(wind.atm_pres.empty());
}

TEST(GriddedWeather, OceanweatherIsProjectedAndHasTwoClocks) {
    make_utm_grid();
    weather_case c;
    weather_files files = {
        .rows = 3,
        .columns = 4,
        .west = -75.3,
        .north = 37.2,
        .dx = 0.2,
        .dy = 0.25,
        .hours = {-30, -2, 0.5, 4},
        .weather = [](double lon, double lat, double t) {
            return weather_at_point{10 * (lon + 75) + t, 10 * (lat - 36), 95000 + 10 * t * t};
        }};
    c.folder.write("a.win", files.oceanweather_wind());
    files.hours = {0, 6};
    c.folder.write("a.pre", files.oceanweather_pressure());
    c.folder.write("sea.xys", "XYS 1 2\n0 100000\n6 101200\n");
    c.start(
        "OCEANWEATHER_WIND_FILE a.win\nOCEANWEATHER_PRES_FILE a.pre\nOUTPUT_WIND_PRESSURE_GRID ON\n"
        "ATM_PRESSURE_CURVE sea.xys\n");
    c.go_to(3.0f);
    EXPECT_NEAR(wind.atm_pres_curve, 100600.0f, 0.1f);  // acts at the boundaries, beside the field
    EXPECT_NEAR(wind.windx(1), 3.0f, 0.01f);
    EXPECT_NEAR(wind.windy(1), 10.0f, 0.01f);
    EXPECT_NEAR(wind.atm_pres(1), 95180.0f, 0.1f);

    text_stream points(c.folder.file("wind_grid.xyz"));
    float x = 0, y = 0, z = 0;
    EXPECT_EQ(points.line_count(), 12);
    read_free(points.line(2), x, y, z);
    EXPECT_NEAR(x, 491126, 2);  // 75.1 W, 37.2 N on the map
    EXPECT_NEAR(y, 4117064, 2);
    EXPECT_EQ(z, 10.0f);
}

// Files of forecast centres begin at Greenwich, at the date line or anywhere.
TEST(GriddedWeather, AModelFindsItsPlaceInAFileOfTheWholeEarth) {
    const auto weather = [](double lon, double lat, double) {
        return weather_at_point{10 * std::sin(lon * M_PI / 180), 0.2 * lat, 1e5};
    };
    const struct {
        int system, zone;
        double lon, lat, x0, y0;
    } places[] = {{system_utm, 60, 175, -41, 331792, 5459316},
                  {system_utm, 30, -0.25, 51, 692951, 5653425},
                  {system_utm, 60, 179.75, -17.5, 792024, 8063023},
                  {system_state_plane, 405, -118, 33.5, 2000000, 500000}};
    for (const auto& place : places)
        for (const double west : {0, -180, 100}) {
            make_cartesian_grid(4, 4, {.x0 = place.x0, .y0 = place.y0});
            grid.grid_proj = {.horizontal_datum = datum_nad83,
                              .coordinate_system = place.system,
                              .coordinate_zone = place.zone};
            grid.grid_latitude = float(place.lat);
            weather_case c;
            const weather_files earth = {.rows = 37,
                                         .columns = 72,
                                         .west = west,
                                         .north = 90,
                                         .dx = 5,
                                         .dy = 5,
                                         .hours = {0},
                                         .weather = weather};
            c.folder.write("earth.txt", earth.single());
            c.start(
                "WIND_PRESSURE_BEGIN\nHORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM GEOGRAPHIC\nHORIZ_PROJ_END\n"
                "WIND_PRESSURE_END\nWIND_AND_PRESSURE_FILE earth.txt\n" +
                earth.grid_card());
            c.go_to(0.0f);
            const auto [u, v, p] = weather(place.lon, place.lat, 0);
            EXPECT_NEAR(wind.windx(1), u, 0.02) << place.lon << " from " << west;
            EXPECT_NEAR(wind.windy(1), v, 0.02) << place.lat << " from " << west;
        }
}

TEST(GriddedWeather, AnOceanweatherGridThatChangesIsNamedOnceForEachFile) {
    const auto records = [](double west, std::vector<double> hours) {
        weather_files files = linear_weather(std::move(hours));
        files.west = west;
        files.north = 37.5;
        files.dx = files.dy = 0.5;
        return files;
    };
    const auto later = [&](std::string text) {
        return text.substr(text.find('\n') + 1);
    };  // without its title
    const weather_files first = records(-76.0, {0}), moved = records(-75.5, {1, 2});
    for (const bool moves : {false, true}) {
        make_utm_grid();
        weather_case c;
        const weather_files& second = moves ? moved : records(-76.0, {1, 2});
        c.folder.write("a.win", first.oceanweather_wind() + later(second.oceanweather_wind()));
        c.folder.write("a.pre", (moves ? moved : records(284.0, {0})).oceanweather_pressure());
        c.start("OCEANWEATHER_WIND_FILE a.win\nOCEANWEATHER_PRES_FILE a.pre\n");
        c.go_to(3.0f);
        const std::string log = c.log(),
                          warning = "has another grid than the first one of the wind file:\n  ";
        for (const char* file : {"a.win, line", "a.pre, line 2"}) {
            const std::size_t at = log.find(warning + c.folder.file(file));
            EXPECT_EQ(at != log.npos, moves) << log;
            EXPECT_EQ(log.find(warning + c.folder.file(file), at == log.npos ? at : at + 1), log.npos) << log;
        }
    }
}

TEST(GriddedWeather, APublishedPressureThatStartsLateRisesFromTheAmbientOne) {
    make_utm_grid();
    weather_case c;
    // The model lies a quarter of the way from the second column to the third, and half-way between the rows.
    const std::string head =
        "Oceanweather WIN/PRE Format\n"
        "iLat=   2iLong=   3DX=0.2500DY=0.1250SWLat=36.93750SWLon=-75.3125DT=202003100300\n";
    c.folder.write("a.win", head + "0 4 8 0 4 8\n0 0 0 6 6 6\n");
    c.folder.write("a.pre", head + "900 980 980 900 1000 1000\n");
    c.start("OCEANWEATHER_WIND_FILE a.win\nOCEANWEATHER_PRES_FILE a.pre\nAMB_ATM_PRES 1010\n");
    c.go_to(1.0f);  // half-way from an hour before the start
    EXPECT_NEAR(wind.windx(1), 2.5f, 0.01f);
    EXPECT_NEAR(wind.windy(1), 1.5f, 0.01f);
    EXPECT_NEAR(wind.atm_pres(1), 100000.0f, 5.0f);
    wind_print();
    EXPECT_TRUE(has(c.log(), "a.pre\n    Order of Values:            row by row from the south-west"));
}

TEST(GriddedWeather, AFileThatBeginsAfterTheRunIsReported) {
    weather_files files = linear_weather({5, 6});
    files.west = files.north = files.dx = files.dy = 1.0;
    const std::pair<std::string, std::string> cases[] = {
        {"OCEANWEATHER_WIND_FILE late.win\n", "late.win"},
        {"OCEANWEATHER_WIND_FILE early.win\nOCEANWEATHER_PRES_FILE late.pre\n", "late.pre"},
        {"WIND_FLEET_FILE late.22\n" + files.grid_card(), "late.22"}};
    for (const auto& [cards, late_file] : cases)
        for (const int duration : {4, 5}) {
            make_cartesian_grid(4, 4);
            grid.grid_proj = {
                .horizontal_datum = datum_nad83, .coordinate_system = system_utm, .coordinate_zone = 31};
            weather_case c;
            files.hours = {5, 6};
            c.folder.write("late.win", files.oceanweather_wind());
            c.folder.write("late.pre", files.oceanweather_pressure());
            c.folder.write("late.22", files.fleet());
            files.hours = {0, 6};
            c.folder.write("early.win", files.oceanweather_wind());
            wind.wind_proj = geographic_nad83();
            take_cards(flow_cards, "DURATION_RUN " + std::to_string(duration));
            c.start(cards);
            EXPECT_EQ(
                bool(has(c.log(), "Weather begins after the end of the run:\n  " + c.folder.file(late_file))),
                duration == 4)
                << cards;
            EXPECT_FALSE(has(c.log(), "early.win\n  Its first"));
        }
}

TEST(GriddedWeather, GapsAreFilledWhateverTheWindFactor) {
    for (const auto& [card, fill] : {std::pair{"DEFAULT_PRESSURE 99000", 99000.0f}, {"", 101325.0f}}) {
        make_cartesian_grid(4, 4);
        weather_case c;
        weather_files files = linear_weather({0, 1});
        files.weather = [](double x, double, double t) {
            return t == 0 && x < 0 ? weather_at_point{8, 8, 90000} : weather_at_point{-99, 8, 0};
        };
        c.start("WIND_PRESSURE_BEGIN\nUNDEFINED_VELOCITY -99\nDEFAULT_VELOCITY 1\n" + std::string(card) +
                "\nWIND_PRESSURE_END\nWIND_FACTOR 0.5\n" + single_cards(c, files));
        c.go_to(0.0f);
        EXPECT_NEAR(wind.windx(1), 4.0f, 1e-5f);
        EXPECT_NEAR(wind.atm_pres(1), 90000.0f, 0.02f);
        c.go_to(1.0f);
        EXPECT_EQ(std::tie(wind.windx(1), wind.windy(1), wind.atm_pres(1)), std::tuple(1.0f, 1.0f, fill));
    }
}

TEST(GriddedWeather, AStressFileGivesTheStressItself) {
    make_cartesian_grid(4, 4);
    weather_case c;
    weather_files files = linear_weather({0, 1});
    files.weather = [](double, double, double) { return weather_at_point{2e-4, -1e-4, 1e5}; };
    out.wind_mag_output = true;
    c.start(single_cards(c, files) +
            "STRESS_PRESSURE_SINGLE_FILE met.txt\nWIND_REFERENCE_FRAME LAGRANGIAN\n");
    c.go_to(0.5f, 0.5f);
    EXPECT_NEAR(wind.windstrx(2), 1e-4f, 1e-9f);
    EXPECT_NEAR(wind.windstry(2), -0.5e-4f, 1e-9f);
    EXPECT_TRUE(!wind.wind_lagrangian && wind.windcoef.empty() && !out.wind_mag_output);
}

TEST(GriddedWeather, StationsReplaceTheGriddedWind) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.folder.write("w.tsd", wind_table("0 17 270\n"));
    c.start(single_cards(c, linear_weather()) + "MET_STA_BEGIN\nFILE w.tsd\nMET_STA_END\n");
    c.go_to(1.0f);
    EXPECT_NEAR(wind.windx(1), 17.0f, 1e-5f);
    EXPECT_LT(wind.atm_pres(1), 98000.0f);
}

TEST(GriddedWeather, StationsHaveAProjectionOfTheirOwn) {
    const std::string in_degrees = "HORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM GEOGRAPHIC\nHORIZ_PROJ_END\n";
    for (const std::string position :
         {"LATITUDE_LONGITUDE 37 75\n", "LATITUDE 37\nLONGITUDE 75\n", "COORDINATES -75 37\n"}) {
        make_utm_grid();
        weather_case c;
        c.folder.write("w.tsd", wind_table("0 17 270\n"));
        weather_files files = linear_weather();  // in metres
        files.west = 499000;
        files.north = 4096000;
        files.dx = files.dy = 2000;
        files.weather = [](double x, double, double) {
            return weather_at_point{0, 0, 99000 + 0.1 * (x - 499000)};
        };
        const std::string cards = single_cards(c, files);
        c.start(
            "WIND_PRESSURE_BEGIN\nHORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM UTM\nHORIZ_PROJ_END\n"
            "WIND_PRESSURE_END\n" +
            cards + "MET_STA_BEGIN\nFILE w.tsd\n" + in_degrees + position + "MET_STA_END\n");
        c.go_to(1.0f);
        EXPECT_NEAR(wind.atm_pres(1), 99000 + 0.1 * (grid.map_x()(1) - 499000), 0.5) << position;
        EXPECT_NEAR(wind.met_stations[0].x, 500000, 1) << position;
    }
}

TEST(GriddedWeather, TheFileOfCoefficientsIsRewrittenWhenItDiffers) {
    make_cartesian_grid(4, 4);
    std::string cache;
    const auto start_with = [&](const std::string& content, bool* saved) {
        weather_case c;
        if (!content.empty()) c.folder.write("Intpcoef_wndfl.bin", content);
        c.folder.write("points.txt", linear_weather().coordinates());
        c.start(single_cards(c, linear_weather()) +
                "WIND_GRID_PARAMETERS 3 4 0 0 0 0\nWIND_PRES_XY_FILE points.txt\n");
        c.go_to(0.0f);
        EXPECT_NEAR(wind.windx(7), 5 + 0.01 * grid.map_x()(7), 1e-5);
        *saved = has(c.log(), "Saving wind-to-flow");
        return read_text_file(c.folder.file("Intpcoef_wndfl.bin"));
    };
    bool saved = false;
    cache = start_with("", &saved);
    EXPECT_TRUE(saved);
    ASSERT_EQ(cache.size(), 12u + 24u + 40u * std::size_t(grid.ncells_total));
    EXPECT_EQ(cache.substr(0, 12), std::string("\4\0\0\0\4\0\0\0\4\0\0\0", 12));
    start_with(cache, &saved);
    EXPECT_FALSE(saved);

    const auto with_byte = [&](std::size_t at, char byte) {
        return std::string(cache).replace(at, 1, 1, byte);
    };
    // Version, cells, a row and a column beyond the last but one, a weight; cut short
    for (const std::string& unfit : {with_byte(4, 3), with_byte(16, 99), with_byte(40, 3), with_byte(44, 4),
                                     with_byte(59, '\x7f'), cache.substr(0, cache.size() - 1)}) {
        EXPECT_EQ(start_with(unfit, &saved), cache);
        EXPECT_TRUE(saved);
    }

    make_cartesian_grid(4, 4, {.x0 = -250.0});  // moved, with the same numbers of cells
    EXPECT_NE(start_with(cache, &saved), cache);
}

TEST(GriddedWeather, WhatCannotServeIsRefusedByName) {
    const std::string single = "WIND_AND_PRESSURE_FILE met.txt\n",
                      sized = single + linear_weather().grid_card();
    const std::array<std::string, 3> cases[] = {
        {"OCEANWEATHER_PRES_FILE met.txt\n", "Cannot have variable pressure field without variable wind", ""},
        {"WIND_FLEET_FILE none.22\n", "Could not find wind/pressure file:", "none.22"},
        {"OCEANWEATHER_WIND_FILE met.txt\nOCEANWEATHER_PRES_FILE no.pre\n", "Could not find pressure",
         "no.pre"},
        {"OCEANWEATHER_WIND_FILE two.txt\n", "Problem reading wind grid from Oceanweather file", "two.txt"},
        {single, "Must specify wind grid size", "met.txt"},
        {single + "WIND_GRID_PARAMETERS -2 3 0 0 1 1\n", "Must specify wind grid size", "met.txt"},
        {single + "WIND_GRID_PARAMETERS 99999 99999 0 0 1 1\n", "more points than its file", "met.txt"},
        {sized + "WIND_PRES_XY_FILE no.xy\n", "Could not find wind location/coordinate file:", "no.xy"},
        {"WIND_AND_PRESSURE_FILE two.txt\nWIND_GRID_PARAMETERS 1 2 0 0 1 1\n", "ends before its first record",
         "two.txt"},
        {sized + "WIND_PRES_XY_FILE two.txt\n", "Problem reading wind location", "two.txt, line 1"},
    };
    for (const auto& [cards, reason, file] : cases) {
        make_cartesian_grid(4, 4);
        weather_case c;
        c.folder.write("met.txt", linear_weather().single());
        c.folder.write("two.txt", "1 2\n");
        const std::string message = c.refusal(cards);
        EXPECT_TRUE(has(message, reason)) << cards;
        EXPECT_TRUE(has(message, file)) << cards;
    }
}

}  // namespace
}  // namespace kor
