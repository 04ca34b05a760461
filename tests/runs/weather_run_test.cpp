// Weather in whole runs: the storm of the examples, and weather files that are damaged.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "damaged_input.h"
#include "datafile/plain_hdf5.h"
#include "datafile/zelb.h"
#include "support/test_grids.h"
#include "support/weather_files.h"

namespace kor {
namespace {

TEST(WeatherRun, AStormPassesTheInlet) {
    const temp_folder folder;
    const program_run run = run_example(folder, "storm");
    ASSERT_EQ(run.status, 0) << run.console;
    for (const char* complaint : {"WARNING", "not found", "Reduced"})
        EXPECT_FALSE(contains(run.console, complaint)) << run.console.substr(0, 6000);

    const std::vector<double> levels =
        plain_file_values(folder.file("storm_wse.h5"), "Storm/Water_Elevation/Values");
    const std::size_t cells = levels.size() / 49;
    const auto level = [&](double hours, std::size_t cell) {
        return levels[std::size_t(2 * hours) * cells + cell - 1];
    };
    // As the storm passes, the sea stands as high as the barometer is low: 984.7 hPa.
    const std::size_t sea = 8, south_west = 1207, north_west = 1829, north_east = 1844;
    EXPECT_NEAR(level(14, sea), (101325.0 - 98470.0) / (1025.0 * 9.81), 0.015);
    // 30 m/s from the south, over 2800 m of a bay that is 3.1 m deep by then
    const double tilt = 0.0012 * 0.00266 * 30.0 * 30.0 * 2800.0 / (9.81 * 3.1);
    EXPECT_NEAR(level(14, north_west) - level(14, south_west), tilt, 0.1 * tilt);
    // The wind veers from the east through the south to the west, and the highest water goes with it.
    EXPECT_GT(level(10, north_west), level(10, north_east) + 0.2);
    EXPECT_GT(level(18, north_east), level(18, north_west) + 0.2);
    EXPECT_NEAR(std::ranges::max(levels), 0.82, 0.03);  // as the examples' README says
}

void write_basin(const temp_folder& folder, const std::string& weather_cards) {
    folder.write("case.tel", telescoping_grid_text(6, 4, {.cell_size = 100.0, .x0 = 500e3, .y0 = 4094e3}));
    folder.write("case.korcards",
                 std::string("KOR_VERSION 4.1\nHYDRO_TIMESTEP 30 min\nDURATION_RUN 2.5\nNUM_THREADS 1\n"
                             "TIME_LIST_1 1 0 2.5 0.5\nWSE_OUT_TIMES_LIST 1\n"
                             "GRID_ORIGIN_X 500000\nGRID_ORIGIN_Y 4094000\nAVERAGE_LATITUDE 37\n"
                             "HORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM UTM\nZONE 18\nHORIZ_PROJ_END\n") +
                     weather_files::start_card + weather_cards + "END_PARAMETERS\n");
}

TEST(WeatherRun, AHotStartBeginsWithTheWeatherOfItsTime) {
    const weather_files storm = {.west = 499e3,
                                 .north = 4096e3,
                                 .dx = 2e3,
                                 .dy = 2e3,
                                 .hours = {0, 1, 2, 3},
                                 .weather = [](double, double, double hours) {
                                     return weather_at_point{4.0 * hours, 0.0, 1e5};
                                 }};
    const temp_folder folder;
    folder.write("single.txt", storm.single());
    const std::string cards =
        "WIND_PRESSURE_BEGIN\nHORIZ_PROJ_BEGIN\nSYSTEM UTM\nHORIZ_PROJ_END\nFILE single.txt\n"
        "TIME_INCREMENT 1 hrs\nWIND_PRESSURE_END\nTIME_LIST_1 1 0 3 0.5 hrs\nWIND_OUT_TIMES_LIST 1\n" +
        storm.grid_card();
    write_basin(folder, cards + "HOT_START_TIME 1.5\n");
    ASSERT_EQ(run_kor(folder, "case.korcards").status, 0);
    for (const char* file : {"case_met.h5", "case_wse.h5"}) std::filesystem::remove(folder.file(file));
    write_basin(folder, cards + "INITIAL_CONDITION_FILE Hot_Start.h5\n");
    ASSERT_EQ(run_kor(folder, "case.korcards").status, 0);

    const std::string file = folder.file("case_met.h5");
    EXPECT_EQ(plain_file_values(file, "Simulation/Wind_Velocity/Times").at(0), 1.5);
    EXPECT_NEAR(plain_file_values(file, "Simulation/Wind_Velocity/Values").at(0), 6.0, 1e-5);
}

// ---- Damaged input

// With the file of coefficients that a first run leaves, if any.
void expect_weather_damage_is_survived(const temp_folder& folder) {
    input_files files = read_files(folder);
    ASSERT_EQ(run_kor(folder, "case.korcards").status, 0);
    if (const std::string cache = "Intpcoef_wndfl.bin"; std::filesystem::exists(folder.file(cache)))
        files.push_back({cache, read_text_file(folder.file(cache))});
    expect_damage_is_survived("case.korcards", files);
}

TEST(DamagedWeather, CurvesAndStations) {
    const temp_folder folder;
    write_basin(folder,
                "WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE from.xys\nATM_PRESSURE_CURVE pressure.xys\n"
                "RAIN 0.01\nMET_STA_BEGIN\nNAME pier\nPATH \"./\"\nLATITUDE_LONGITUDE 37 75\nMET_STA_END\n"
                "MET_STA_BEGIN\nFILE buoy.tsd\nCOORDINATES 500100 4094100\nMET_STA_END\n"
                "MET_STA_BEGIN\nWIND_CURVE mast.h5 Wind\nCOORDINATES 500400 4094100\nMET_STA_END\n");
    folder.write("speed.xys", "XYS 1 3\n0 5\n1 10\n3 8\n");
    folder.write("from.xys", "XYS 1 3\n0 90\n1 120\n3 200\n");
    folder.write("pressure.xys", "XYS 1 2\n0 101000\n3 100000\n");
    folder.write("buoy.tsd", "\"Wind\" \"m/s\" 3 3 \"03/10/2020 00:00:00\"\n0 5 10\n3600 6 20\n9000 7 30\n");
    std::string year = "#YY MM DD hh mm\n#yr mo dy hr mn\n";
    for (const char* time : {"09 23", "10 00", "10 01", "10 02"})
        year += "2020 03 " + std::string(time) + " 00 140 6.5 8.0 1.2 8.0 5.5 130 1013.2\n";
    folder.write("pierh2020.txt", year);
    {
        zl_file mast;
        zl_group group;
        const float values[] = {0.0f, 4.0f};
        zlCreateFile(folder.file("mast.h5"), mast.out(), true);
        zlCreateGenericGroup(mast, "Wind", group.out());
        for (const char* name : {"Times", "Magnitude", "Direction"})
            zlWriteFloatProperty(group, name, 2, values, -1);
    }
    expect_weather_damage_is_survived(folder);
}

TEST(DamagedWeather, GriddedFiles) {
    const weather_files storm = {.west = -75.1,
                                 .north = 37.1,
                                 .dx = 0.1,
                                 .dy = 0.1,
                                 .hours = {0, 1, 2, 3},
                                 .weather = [](double lon, double, double hours) {
                                     return weather_at_point{8.0, hours, 99000.0 + 100.0 * (lon + 75.0)};
                                 }};
    const std::string in_degrees =
        "WIND_PRESSURE_BEGIN\nHORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM GEOGRAPHIC\nUNITS "
        "DEGREES\nHORIZ_PROJ_END\n"
        "TIME_INCREMENT 1 hrs\nWIND_PRESSURE_END\n" +
        storm.grid_card();
    const std::pair<std::string, input_files> cases[] = {
        {"OCEANWEATHER_BEGIN\nWIND_FILE a.win\nPRES_FILE a.pre\nOCEANWEATHER_END\n",
         {{"a.win", storm.oceanweather_wind()}, {"a.pre", storm.oceanweather_pressure()}}},
        {in_degrees + "WIND_FLEET_FILE fleet.22\n", {{"fleet.22", storm.fleet()}}},
        {in_degrees + "WIND_AND_PRESSURE_FILE single.txt\nWIND_PRES_XY_FILE points.txt\n",
         {{"single.txt", storm.single()}, {"points.txt", storm.coordinates()}}},
    };
    for (const auto& [cards, files] : cases) {
        const temp_folder folder;
        write_basin(folder, cards);
        for (const input_file& file : files) folder.write(file.name, file.content);
        expect_weather_damage_is_survived(folder);
    }
}

}  // namespace
}  // namespace kor
