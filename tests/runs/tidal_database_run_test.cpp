// A tide from a database, by way of the card file, drives a basin.
#include <gtest/gtest.h>

#include <cmath>

#include "boundary/lattice_mesh.h"
#include "boundary/tidal_database.h"
#include "step_lines.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

TEST(TidalDatabaseRun, ABasinFollowsTheTideOfItsCoast) {
    const temp_folder folder;
    // 1 km by 600 m near 35.2 N, 75 W, which is where the middle of zone 18 crosses this northing
    write_cartesian_grid(folder.file("case_grid.h5"), 5, 3,
                         {.depth = [](double, double) { return 5.0; }, .cell_size = 200.0, .uniform = true});
    folder.write("sides.bid", "1 string\n3 cells\n1 6 11\n");
    const adcirc_mesh mesh = lattice_mesh(5, 5, -76.0, 34.0, 0.5);
    adcirc_write_grid(folder.file("ec2001.grd"), "coast", mesh);
    std::string constituents = "1\n1.405189025e-4 1 0 M2\n" + std::to_string(mesh.x.extent()) + "\n";
    for (int n = 1; n <= mesh.x.extent(); ++n) constituents += std::to_string(n) + " 0.5 40\n0 0\n0 0\n";
    folder.write("ec2001.tdb", constituents);
    folder.write(
        "case.korcards",
        "GRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
        "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\nGRID_ORIGIN_X 500000\n"
        "GRID_ORIGIN_Y 3900000\nAVERAGE_LATITUDE 35.2\nHORIZONTAL_PROJECTION_BEGIN\n"
        "COORDINATE_DATUM NAD83\nCOORDINATE_SYSTEM UTM\nCOORDINATE_ZONE 18\nCOORDINATE_UNITS METERS\n"
        "HORIZONTAL_PROJECTION_END\nSTARTING_DATE_TIME \"2020-03-01 06:00:00\"\n"
        "HYDRO_TIMESTEP 15 min\nDURATION_RUN 12\nBOUNDARY_BEGIN\nCELLSTRING sides.bid 1\n"
        "WSE_BEGIN\nWSE_CONSTITUENTS TIDAL_DATABASE\nWSE_END\nTIDAL_DATABASE_BEGIN\n"
        "NAME EC2001\nPATH \"" +
            folder.path().string() + "\"\nTIDAL_DATABASE_END\nBOUNDARY_END\nEND_PARAMETERS\n");
    const program_run result = run_kor(folder, "case.korcards");
    ASSERT_EQ(result.status, 0) << result.console;

    const tide_constituent m2 = tide_const_table(2020).front();
    const auto steps = step_lines(result.console);
    ASSERT_EQ(steps.size(), 48u);
    for (std::size_t n = 8; n < steps.size(); ++n) {
        const double hours = (31 + 29) * 24.0 + 6.0 + steps[n].time / 3600.0;
        const double argument = m2.speed * hours + m2.eq_arg - 40.0;
        EXPECT_NEAR(steps[n].level, m2.nodal_f * 0.5 * std::cos(argument * M_PI / 180.0), 0.003);
    }
}

}  // namespace
}  // namespace kor
