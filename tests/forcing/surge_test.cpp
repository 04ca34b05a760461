// What the weather does to a closed basin, against the balance of forces or of volume.
#include <cmath>

#include "support/every_grid.h"
#include "weather_case.h"

namespace kor {
namespace {

// The slope of the straight line through all levels, against the distance towards a direction on the map.
double level_slope(double east, double north) {
    double n = 0, s = 0, ss = 0, level = 0, s_level = 0;
    for (int i = 1; i <= grid.ncells; ++i) {
        const double along =
            east * (grid.map_x()(i) - grid.map_x()(1)) + north * (grid.map_y()(i) - grid.map_y()(1));
        n += 1, s += along, ss += along * along, level += flow.eta(i), s_level += along * flow.eta(i);
    }
    return (n * s_level - s * level) / (n * ss - s * s);
}

// The speed that nine cells of ten do not reach
float usual_speed() {
    std::vector<float> speeds(flow.uv.begin(), flow.uv.begin() + grid.ncells);
    std::ranges::sort(speeds);
    return speeds[speeds.size() * 9 / 10];
}

class Surge : public every_grid_test {};
INSTANTIATE_TEST_SUITE_P(EveryGrid, Surge, every_grid_kind(), grid_kind_name);

TEST_P(Surge, ASteadyWindTiltsTheBasin) {
    const std::string curve = "WIND_INPUT_CURVE w.tsd\n";
    const std::string stations =
        "MET_STA_BEGIN\nFILE w.tsd\nCOORDINATES 479000 4100000\nMET_STA_END\n"
        "MET_STA_BEGIN\nFILE w.tsd\nCOORDINATES 480500 4101000\nPOWER_PARAMETER 2\nMET_STA_END\n";
    for (const std::string& cards : {curve, stations, curve + "WIND_REFERENCE_FRAME LAGRANGIAN\n"}) {
        make_grid(12, 9, on_the_map({.cell_size = 200.0, .uniform = GetParam() != grid_mesh}));
        weather_case c(600.0f);
        timing.duration_ramp = 1.0f;
        c.folder.write("w.tsd", wind_table("0 20 240\n"));
        c.start(cards);
        c.model.step(60);
        const double cd = std::pow(0.4 / (14.56 - 2.0 * std::log(20.0)), 2);
        const double slope = 0.0012 * cd * 20.0 * 20.0 / (9.81 * 5.0), east = std::sqrt(0.75), north = 0.5;
        EXPECT_NEAR(level_slope(east, north), slope, 0.015 * slope) << cards;
        EXPECT_LT(usual_speed(), GetParam() == grid_mesh ? 0.08f : 0.003f) << cards;
    }
}

TEST_P(Surge, ALowLiftsTheWaterBelowIt) {
    make_grid(20, 20, {.depth = [](double, double) { return 20.0; }, .cell_size = 1000.0, .uniform = true});
    weather_case c(900.0f);
    timing.duration_ramp = 2.0f;
    const double drop = 5000.0;
    const auto low = [=](double x, double y, double) {
        return weather_at_point{
            0, 0, 101325.0 - drop * std::exp(-std::pow(std::hypot(x - 9e3, y - 11e3) / 6e3, 2))};
    };
    const weather_files files = {.rows = 49,
                                 .columns = 49,
                                 .west = -2e3,
                                 .north = 22e3,
                                 .dx = 500,
                                 .dy = 500,
                                 .hours = {0, 24},
                                 .weather = low};
    c.folder.write("low.txt", files.single());
    c.start("WIND_AND_PRESSURE_FILE low.txt\nWIND_TIME_INCREMENT 24 hrs\nATM_PRES_SPATIAL_SMOOTH_ITER 0\n" +
            files.grid_card());
    c.model.step(32);

    const auto pressure = [&](int i) { return low(grid.map_x()(i), grid.map_y()(i), 0).pressure; };
    double mean = 0.0, error = 0.0;
    for (int i = 1; i <= grid.ncells; ++i) mean += pressure(i) * grid.areap(i) / 400e6;
    for (int i = 1; i <= grid.ncells; ++i)
        error = std::max(error, std::abs(flow.eta(i) * 9.81 * flow.water_density - (mean - pressure(i))));
    EXPECT_LT(error, 0.025 * drop);
}

TEST_P(Surge, AnEvenPressureMovesNothing) {
    make_grid(12, 9, on_the_map());
    weather_case c(600.0f);
    const weather_files files = {.west = 479e3,
                                 .north = 4101e3,
                                 .dx = 1e3,
                                 .dy = 1e3,
                                 .hours = {0, 24},
                                 .weather = [](double, double, double) {
                                     return weather_at_point{0, 0, 97000};
                                 }};
    c.folder.write("even.txt", files.single());
    c.start("WIND_AND_PRESSURE_FILE even.txt\nWIND_TIME_INCREMENT 24 hrs\n" + files.grid_card());
    c.model.step(20);
    EXPECT_LT(largest(flow.uv), 3e-3f);
    EXPECT_LT(largest(flow.eta), 1e-5f);
}

TEST_P(Surge, RainFillsTheBasin) {
    make_grid(8, 8);
    weather_case c(60.0f);
    timing.duration_ramp = 1.0f;
    c.start("RAIN_VALUE 0.05\nEVAPORATION_VALUE 0.01\n");
    c.model.step(180);
    for (int i = 1; i <= grid.ncells; ++i) ASSERT_NEAR(flow.eta(i), 0.04 * (3.0 - 0.5), 0.001);
}

// The levels while a storm crosses a basin of 20 km at 75 W, 37 N; each format in a folder of its own.
std::vector<float> surge_of(const std::string& cards, double drop) {
    make_cartesian_grid(10, 10, {.cell_size = 2000.0, .angle = 20.0, .x0 = 495e3, .y0 = 4085e3});
    grid.grid_proj = {
        .horizontal_datum = datum_nad83, .coordinate_system = system_utm, .coordinate_zone = 18};
    grid.grid_latitude = 37.0f;
    weather_case c(600.0f);
    timing.duration_ramp = 1.0f;
    const weather_files storm = {
        .rows = 7,
        .columns = 9,
        .west = -75.4,
        .north = 37.3,
        .dx = 0.1,
        .dy = 0.1,
        .hours = {0, 1, 2, 3, 4, 5},
        .weather = [=](double lon, double lat, double hours) {
            const double x = (lon + 75.5 - 0.2 * hours) / 0.3, y = (lat - 37.1) / 0.25;
            const double core = std::exp(-x * x - y * y);
            return weather_at_point{-60 * y * core, 60 * x * core, 101325 - drop * core};
        }};
    c.folder.write("storm.win", storm.oceanweather_wind());
    c.folder.write("storm.pre", storm.oceanweather_pressure());
    c.folder.write("storm.txt", storm.single());
    c.folder.write("storm.22", storm.fleet());
    c.start(
        "WIND_PRESSURE_BEGIN\nHORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM GEOGRAPHIC\nUNITS "
        "DEGREES\nHORIZ_PROJ_END\n"
        "TIME_INCREMENT 1 hrs\nWIND_PRESSURE_END\n" +
        storm.grid_card() + cards);
    std::vector<float> levels;
    for (int step = 1; step <= 28; ++step) {
        c.model.step();
        levels.insert(levels.end(), flow.eta.begin(), flow.eta.begin() + grid.ncells);
    }
    return levels;
}

TEST(StormSurge, IsTheSameFromEveryFormat) {
    const std::string single = "WIND_AND_PRESSURE_FILE storm.txt\n";
    const std::pair<std::string, double> formats[] = {
        {"OCEANWEATHER_WIND_FILE storm.win\nOCEANWEATHER_PRES_FILE storm.pre\n", 4000.0},
        {"WIND_FLEET_FILE storm.22\n", 0.0}};
    for (const auto& [cards, drop] : formats) {
        const std::vector<float> expected = surge_of(single, drop), levels = surge_of(cards, drop);
        EXPECT_GT(std::ranges::max(expected), 0.2f);
        float difference = 0.0f;
        for (std::size_t n = 0; n < levels.size(); ++n)
            difference = std::max(difference, std::abs(levels[n] - expected[n]));
        EXPECT_LT(difference, 0.001f) << cards;
    }
}

}  // namespace
}  // namespace kor
