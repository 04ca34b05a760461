// The cards and blocks of the weather, and the summary that tells what they gave.
#include "state/output_state.h"
#include "weather_case.h"

namespace kor {
namespace {

using names = std::vector<std::string>;

TEST(WeatherCards, SetWhatTheyName) {
    const wind_state& w = wind;
    const auto near = [](float a, float b) { return std::abs(a - b) <= 1e-5f * std::abs(b); };
    const std::string projection_alone =
        "WIND_PRESSURE_BEGIN\nHORIZ_PROJ_BEGIN\nSYSTEM UTM\nHORIZ_PROJ_END\nWIND_PRESSURE_END";
    const std::pair<std::string, std::function<bool()>> cases[] = {
        {"WIND_DRAG_SCALE_FACTOR 1.5", [&] { return near(w.wind_drag_coef, 0.6f); }},
        {"WIND_DRAG_SCALE_FACTOR 1.5\nWIND_DRAG_COEFFICIENT 0.5", [&] { return w.wind_drag_coef == 0.5f; }},
        {"WIND_REFERENCE_FRAME LAGRANGIAN", [&] { return w.wind_lagrangian; }},
        {"WIND_REFERENCE_FRAME LAG\nWIND_RELATIVE_VELOCITY lagrangian", [&] { return !w.wind_lagrangian; }},
        {"ANEMOMETER_HEIGHT 10 ft", [&] { return near(w.anemometer_height, 3.048f); }},
        {"ATMOSPHERIC_PRESSURE 1000", [&] { return near(w.atm_pressure, 1e5f); }},
        {"AMB_ATM_PRES 100000 Pa", [&] { return near(w.atm_pressure, 1e5f); }},
        {"WIND_TIME_INCREMENT 3600", [&] { return near(w.wind_time_increment, 1.0f); }},
        {"WIND_TIME_INCREMENT 3 hrs", [&] { return near(w.wind_time_increment, 3.0f); }},
        {"WIND_SPATIAL_SMOOTH_ITER 250\nATM_PRES_SPATIAL_SMOOTH_ITER -4",
         [&] { return w.wind_smooth_iter == 100 && w.pres_smooth_iter == 0; }},
        {"WIND_SPEED_CURVE s.xys\nWIND_DIRECTION_CURVE d.xys",
         [&] { return w.wind_curve_on && w.wind_file == "s.xys" && w.wind_path == "d.xys"; }},
        {"WIND_DIRECTION_CURVE met.h5 \"Wind/One\"",
         [&] { return w.wind_file == "met.h5" && w.wind_path == "Wind/One"; }},
        {"WIND_PRESSURE_FLEET_FILE f", [&] { return w.wind_field_kind == 6 && w.pres_field_on; }},
        {"STRESS_PRESSURE_SINGLE_FILE f", [&] { return w.wind_field_kind == 7 && w.pres_field_on; }},
        {"OCEANWEATHER_PRES_FILE p\nWIND_FLEET_FILE f",
         [&] { return w.wind_field_kind == 3 && w.wind_field_on && !w.pres_field_on; }},
        {"WIND_GRID_PARAMETERS 2 3 4 5 6 7",
         [&] {
             return w.met_dim1 == 2 && w.met_dim2 == 3 && w.met_y0 == 4 && w.met_x0 == 5 && w.met_dy == 6 &&
                    w.met_dx == 7;
         }},
        {"OCEANWEATHER_BEGIN\nWIND_FILE \"met/a.win\"\nOCEANWEATHER_END",
         [&] {
             return w.wind_path == "met/" && !w.pres_field_on &&
                    w.wind_proj.horizontal_datum == datum_nad83 &&
                    w.wind_proj.coordinate_system == system_geographic;
         }},
        {"OCEANWEATHER_BEGIN\nHORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM UTM\nZONE 17\nUNITS METERS\n"
         "HORIZ_PROJ_END\nPRES_FILE p\nOCEANWEATHER_END",
         [&] { return w.pres_field_on && w.wind_proj.coordinate_zone == 17; }},
        {"STRESS_PRESSURE_SINGLE_FILE f\n" + projection_alone,
         [&] { return w.wind_field_kind == 7 && w.wind_proj.coordinate_system == system_utm; }},
        {"WIND_FLEET_FILE f\n" + projection_alone,
         [&] { return w.wind_field_kind == 3 && !w.pres_field_on; }},
        {projection_alone + "\nSTRESS_PRESSURE_SINGLE_FILE f", [&] { return w.wind_field_kind == 7; }},
        {"WIND_FLEET_FILE f\nWIND_PRESSURE_BEGIN\nFILE g\nWIND_PRESSURE_END",
         [&] { return w.wind_field_kind == 6 && w.pres_field_on; }},
        {"WIND_CURVE_BEGIN\nSTATION_NAME 42001\nWIND_FACTOR 2\nAMB_ATM_PRES 900\nWIND_CURVE_END",
         [&] { return w.wind_file == "42001" && w.wind_factor == 2.0f && w.atm_pressure == 101325.0f; }},
        {"RAIN_CURVE rain.xys", [&] { return w.rainevap_on && w.rain_rate == 0.0f; }},
        {"RAIN 0.02\nEVAPORATION 0.001",
         [&] { return w.rainevap_on && near(w.rain_rate, 0.02f) && near(w.evap_rate, 0.001f); }},
    };
    for (const auto& [cards, holds] : cases) {
        wind_default();
        EXPECT_EQ(take_cards(wind_cards, cards + "\n"), names{}) << cards;
        EXPECT_TRUE(holds()) << cards;
    }
    wind_default();
}

TEST(WeatherCards, TheSingleFileBlockEndsAfterFourLines) {
    wind_default();
    EXPECT_EQ(take_cards(wind_cards,
                         "WIND_PRESSURE_BEGIN\nFILE f\n! comment\nUNDEFINED_VELOCITY -99\nXY_FILE xy\n"
                         "DEFAULT_VELOCITY 3\nWIND_PRESSURE_END\n"),
              (names{"DEFAULT_VELOCITY", "WIND_PRESSURE_END"}));
    EXPECT_TRUE(wind.wind_xy_on && wind.wind_undef_vel == -99.0f && wind.wind_default_vel == 0.0f);
    wind_default();
}

TEST(WeatherCards, StationsStayApart) {
    wind_default();
    take_cards(wind_cards,
               "MET_STATION_BEGIN\nNAME A\nLATITUDE_LONGITUDE 36 75.5\nPOWER_PARAMETER 8\nSMOOTHING_WIDTH 4\n"
               "WIND_FACTOR 2\nMET_STATION_END\n"
               "MET_STA_BEGIN\nLONGITUDE 285\nPOWER_PARAMETER 0.5\nWIND_CURVE s.xys d.xys\nMET_STA_END\n");
    ASSERT_EQ(wind.nmetsta, 2);
    const met_station &a = wind.met_stations[0], &b = wind.met_stations[1];
    EXPECT_EQ(std::tie(a.name, a.lat, a.lon, a.power, a.smooth_width, a.wind_factor, a.file),
              std::tuple("A", 36.0f, -75.5f, 5.0f, 5, 2.0f, ""));
    EXPECT_EQ(std::tie(b.lon, b.power, b.wind_factor, b.file, b.path),
              std::tuple(285.0f, 1.0f, 1.0f, "s.xys", "d.xys"));
    EXPECT_EQ(wind.wind_factor, 1.0f);
    EXPECT_EQ(wind.wind_proj.coordinate_system, system_local);  // that of gridded files
    wind_default();
}

TEST(WeatherCards, TheUnitOfAStationFollowsFromItsProjection) {
    const std::string in_degrees = "HORIZ_PROJ_BEGIN\nSYSTEM GEOGRAPHIC\nHORIZ_PROJ_END\n";
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"COORDINATES 1 2 m", "", ""},
        {"COORDINATES 1 2 ft", "", "The card counts in m"},
        {"COORDINATES 1 2 ft", "HORIZ_PROJ_BEGIN\nUNITS FEET\nHORIZ_PROJ_END\n", ""},
        {"COORDINATES 1 2 deg", in_degrees, ""},
        {"COORDINATES 1 2 m", in_degrees, "The card counts in deg"},
        {"WIND_SPEED_CURVE s.xys deg", "", "The card counts in m/s"},
    };
    for (const auto& [card, projection, warning] : cases) {
        wind_default();
        testing::internal::CaptureStdout();
        take_cards(wind_cards, "MET_STA_BEGIN\n" + card + "\n" + projection + "MET_STA_END\n");
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(console.empty(), warning.empty()) << card << console;
        EXPECT_NE(console.find(warning), console.npos) << card << console;
    }
    wind_default();
}

std::string summary(weather_case& c) {
    log_restart();
    wind_print();
    std::string text = c.log();
    for (std::size_t at; (at = text.find(run.card_dir)) != text.npos;) text.erase(at, run.card_dir.size());
    return text;
}

TEST(WeatherSummary, WithoutWeather) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.start("");
    EXPECT_EQ(summary(c), "\nWind Forcing:                   OFF\n");
    EXPECT_TRUE(wind.windx.empty() && wind.windcoef.empty());
}

const std::string wind_curve = "WIND_SPEED_CURVE s.xys\nWIND_DIRECTION_CURVE s.xys\n";
const std::string station_a = "MET_STA_BEGIN\nNAME A\nWIND_CURVE s.xys s.xys\nCOORDINATES 1 2\nMET_STA_END\n";

TEST(WeatherSummary, OfCurvesAndRain) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.folder.write("s.xys", "XYS 1 2\n0 5\n1 6\n");
    c.folder.write("p.xys", "XYS 1 1\n0 100000\n");
    c.start(wind_curve + "WIND_DRAG_COEFFICIENT 0.5\nPRESSURE_CURVE p.xys\nRAIN 0.25\n");
    EXPECT_EQ(summary(c), R"(
Wind Forcing:                   ON
  Wind Speed:                   s.xys
  Wind Direction:               s.xys
    Length of Wind Data:              2
  Anemometer Height:            10.000 m
  Drag Coefficient Factor:      1.250
  Reference frame:              EULERIAN

Atm Pressure Forcing:           ON
  Pressure Curve:               p.xys
  Ambient Atm Pressure:         101325.00 Pa

Precipitation/Evaporation:      ON
  Precipitation:                0.25000 m/hr
  Evaporation:                  0.00000 m/hr
)");
}

TEST(WeatherSummary, OfStations) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.folder.write("s.xys", "XYS 1 2\n0 5\n1 6\n");
    c.folder.write("Bh2020.txt", "\n\n2020 3 10 0 0 90 4 0 0 0 0 0 1000\n");
    c.start(station_a + "MET_STA_BEGIN\nNAME B\nPATH \"" + run.card_dir +
            "\"\nCOORDINATES 30 40\nPOWER_PARAMETER 2\nMET_STA_END\n");
    EXPECT_EQ(summary(c), R"(
Wind Forcing:                   ON
  Reference frame:              EULERIAN
  Number of Met Stations:           2
  Met Station:                  A
    Anemometer Height:          10.000 m
    Wind Scaling Factor:        1.000
    Coordinates:                    1.000       2.000 m
    Power Parameter:            1.000
    Time Series Length:             2
    File:                       s.xys
    Path:                       s.xys
  Met Station:                  B
    Anemometer Height:          10.000 m
    Wind Scaling Factor:        1.000
    Coordinates:                   30.000      40.000 m
    Power Parameter:            2.000
    Time Series Length:             1
)");
}

TEST(WeatherCards, AWindCurveSwitchesStationsOff) {
    make_cartesian_grid(4, 4);
    weather_case c;
    c.folder.write("s.xys", "XYS 1 2\n0 5\n1 6\n");
    c.start(wind_curve + station_a);
    EXPECT_TRUE(has(c.log(), "the stations have no effect"));
    EXPECT_FALSE(wind.has_cell_wind());  // from which the boundaries and the results take their wind
}

TEST(WeatherSummary, OfOceanweatherFiles) {
    weather_case c;
    wind.wind_field_on = wind.pres_field_on = true;
    wind.wind_lagrangian = true;
    wind.wind_file = "C:\\met\\storm.win";
    wind.pres_file = c.folder.write("storm.pre", "");
    wind.wind_proj = geographic_nad83();
    const std::string projection =
        "    Horizontal Projection\n      Coordinate System:        GEOGRAPHIC\n"
        "      Datum:                    NAD83\n      Units:                    DEGREES\n";
    const std::string order = "    Order of Values:            column by column from the north-west\n";
    EXPECT_EQ(summary(c),
              "\nWind Forcing:                   ON\n  Wind Field:                   storm.win\n" + order +
                  projection +
                  "  Anemometer Height:            10.000 m\n"
                  "  Drag Coefficient Factor:      1.000\n"
                  "  Reference frame:              LAGRANGIAN\n\n"
                  "Atm Pressure Forcing:           ON\n  Pressure Field:               storm.pre\n" +
                  order + "  Ambient Atm Pressure:         101325.00 Pa\n" + projection);
}

}  // namespace
}  // namespace kor
