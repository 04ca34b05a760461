// A tide from a database, by way of the card file, drives a basin.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "boundary/lattice_mesh.h"
#include "boundary/tides/tidal_database.h"
#include "datafile/zelb.h"
#include "step_lines.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// All databases hold M2 alone, with a level of 0.5 m and a phase of 40 degrees everywhere.

void write_mesh_database(const temp_folder& folder, const std::string& name, double south = 34.0) {
    const adcirc_mesh mesh = lattice_mesh(5, 5, -76.0, south, 0.5);
    adcirc_write_grid(folder.file(name + ".grd"), "coast", mesh);
    std::string constituents = "1\n1.405189025e-4 1 0 M2\n" + std::to_string(mesh.x.extent()) + "\n";
    for (int n = 1; n <= mesh.x.extent(); ++n) constituents += std::to_string(n) + " 0.5 40\n0 0\n0 0\n";
    folder.write(name + ".tdb", constituents);
}

void write_lonlat_database(const temp_folder& folder, const std::string& file,
                           const std::string& behind_row) {
    const std::string row = "30*50\n30*40\n" + behind_row;
    folder.write(file, "270 299\n35 36\n1 1\n30 2\n999 999\n" + row + row);
}

// 1 km by 600 m near 35.2 N, 75 W, which is where the middle of zone 18 crosses this northing.
program_run run_case(const temp_folder& folder, const std::string& cards) {
    write_cartesian_grid(folder.file("case_grid.h5"), 5, 3,
                         {.depth = [](double, double) { return 5.0; }, .cell_size = 200.0, .uniform = true});
    folder.write("sides.bid", "1 string\n3 cells\n1 6 11\n");
    folder.write(
        "case.korcards",
        "GRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
        "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\nGRID_ORIGIN_X 500000\n"
        "GRID_ORIGIN_Y 3900000\nAVERAGE_LATITUDE 35.2\nHORIZONTAL_PROJECTION_BEGIN\n"
        "COORDINATE_DATUM NAD83\nCOORDINATE_SYSTEM UTM\nCOORDINATE_ZONE 18\nCOORDINATE_UNITS METERS\n"
        "HORIZONTAL_PROJECTION_END\nSTARTING_DATE_TIME \"2020-03-01 06:00:00\"\n"
        "HYDRO_TIMESTEP 15 min\nDURATION_RUN 12\nTIME_LIST_1 1 0 12 12\nWSE_OUT_TIMES_LIST 1\n" +
            cards + "END_PARAMETERS\n");
    return run_kor(folder, "case.korcards");
}

std::vector<step_line> run_basin(const temp_folder& folder, const std::string& cards) {
    const program_run result = run_case(folder, cards);
    EXPECT_EQ(result.status, 0) << result.console;
    return step_lines(result.console);
}

std::string database_boundary(const temp_folder& folder, const std::string& name,
                              const std::string& more = "") {
    return "BOUNDARY_BEGIN\nCELLSTRING sides.bid 1\nWSE_BEGIN\nWSE_CONSTITUENTS TIDAL_DATABASE\nWSE_END\n"
           "TIDAL_DATABASE_BEGIN\nNAME " +
           name + "\nPATH \"" + folder.path().string() + "\"\nCONSTITUENTS 1 M2\n" + more +
           "TIDAL_DATABASE_END\nBOUNDARY_END\n";
}

double m2_tide(double seconds, double amplitude, double phase) {
    const tide_constituent m2 = tide_const_table(2020).front();
    const double hours = (31 + 29) * 24.0 + 6.0 + seconds / 3600.0;
    return m2.nodal_f * amplitude * std::cos((m2.speed * hours + m2.eq_arg - phase) * std::numbers::pi / 180);
}

TEST(TidalDatabaseRun, ABasinFollowsTheTideOfItsCoast) {
    const temp_folder folder;
    write_mesh_database(folder, "ec2001");
    write_mesh_database(folder, "enpac2003");
    write_lonlat_database(folder, "M2.legi", "");
    write_lonlat_database(folder, "M2.fes95.2", "");
    write_lonlat_database(folder, "M2_fes2004.asc", "0\n0\n");
    for (const char* name : {"EC2001", "ENPAC2003", "LEPROVOST", "FES952", "FES2004"}) {
        const auto steps = run_basin(folder, database_boundary(folder, name));
        ASSERT_EQ(steps.size(), 48u) << name;
        for (std::size_t n = 8; n < steps.size(); ++n)
            EXPECT_NEAR(steps[n].level, m2_tide(steps[n].time, 0.5, 40.0), 0.003) << name;
    }
}

std::string projection(const std::string& cards) {
    return "HORIZONTAL_PROJECTION_BEGIN\n" + cards + "HORIZONTAL_PROJECTION_END\n";
}

// The same northing lies at 55 S in the southern half of the zone.
TEST(TidalDatabaseRun, TheLatitudesOfTheCellsChooseTheHemisphere) {
    const temp_folder folder;
    write_mesh_database(folder, "ec2001", -56.0);
    {
        zl_file data;
        zl_group properties;
        const std::vector<float> lats(15, -55.0f);
        zlCreateFile(folder.file("case_mp.h5"), data.out(), true);
        zlCreatePropertyGroup(data, properties.out());
        ASSERT_GE(zlWriteFloatProperty(properties, "Lats", 15, lats.data(), -1), 0);
    }
    const auto steps = run_basin(
        folder, "CELL_LATITUDES case_mp.h5 \"PROPERTIES/Lats\"\n" + database_boundary(folder, "EC2001"));
    ASSERT_FALSE(steps.empty());
    EXPECT_NEAR(steps.back().level, m2_tide(steps.back().time, 0.5, 40.0), 0.003);
}

TEST(TidalDatabaseRun, AGridInAStatePlaneZoneOf1927GetsItsTideOrStops) {
    const temp_folder folder;
    write_mesh_database(folder, "ec2001");
    const auto cards = [&](const std::string& zone) {
        return "GRID_ORIGIN_X 970000\nGRID_ORIGIN_Y 170000\n" +
               projection("COORDINATE_DATUM NAD27\nCOORDINATE_SYSTEM STATE_PLANE\nCOORDINATE_ZONE " + zone +
                          "\n") +
               database_boundary(
                   folder, "EC2001",
                   projection(
                       "COORDINATE_DATUM NAD27\nCOORDINATE_SYSTEM GEOGRAPHIC\nCOORDINATE_UNITS DEGREES\n"));
    };
    const auto steps = run_basin(folder, cards("3200"));  // North Carolina
    ASSERT_FALSE(steps.empty());
    EXPECT_NEAR(steps.back().level, m2_tide(steps.back().time, 0.5, 40.0), 0.003);

    const program_run unknown = run_case(folder, cards("2500"));  // a zone of 1983 only
    EXPECT_EQ(unknown.status, 1);
    EXPECT_NE(unknown.console.find("From:   NAD27 STATE_PLANE zone 2500"), std::string::npos)
        << unknown.console;
}

}  // namespace
}  // namespace kor
