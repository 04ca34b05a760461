// The grid's cards, projection blocks, summary, and the projection of a grid file.
#include <gtest/gtest.h>

#include "base/run_state.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "support/fatal_message.h"
#include "support/take_cards.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

TEST(GridCards, FillTheSettings) {
    const temp_folder folder;
    run.card_dir = folder.path().string() + "/";
    run.mp_file = "case_mp.h5";
    folder.write("refined.tel", "");
    grid_default();
    const auto unknown = take_cards(grid_cards, R"(GRID_MODIFICATION_NUMBER 7
GRID_FILE "my grid.h5"
TELESCOPING refined.tel
BATHYMETRY_DATASET "other.h5" "Grid/Datasets/Depth"
GRID_CELL_TYPES "Grid/PROPERTIES/CellTypes"
GRID_ANGLE 30.0 deg
GRID_ORIGIN_X 1.5 km
GRID_ORIGIN_Y 250
CELL_LATITUDES "PROPERTIES/Lats"
AVERAGE_LATITUDE 41.5
AVERAGE_LONGITUDE anything
SOMETHING_ELSE 1
HORIZONTAL_PROJECTION_BEGIN
  ! comment
  COORDINATE_DATUM NAD83
  COORDINATE_SYSTEM "STATE_PLANE"
  COORDINATE_ZONE 4502
  UNITS US_FEET
HORIZONTAL_PROJECTION_END
VERTICAL_PROJECTION_BEGIN
  DATUM MSL
  UNITS US_FEET
  OFFSET 0.25
VERTICAL_PROJECTION_END
)");
    EXPECT_EQ(unknown, std::vector<std::string>{"SOMETHING_ELSE"});
    EXPECT_EQ(grid.grid_mod_number, 7);
    EXPECT_EQ(grid.grid_file, run.card_dir + "my grid.h5");
    EXPECT_EQ(grid.tel_file, run.card_dir + "refined.tel");
    EXPECT_EQ(grid.grid_type, grid_cartesian);
    EXPECT_EQ(grid.grid_depth_path, "Grid/Datasets/Depth");
    EXPECT_EQ(grid.grid_celltype_path, "Grid/PROPERTIES/CellTypes");
    EXPECT_FLOAT_EQ(grid.grid_angle, 330.0f);
    EXPECT_FLOAT_EQ(grid.grid_x0, 1500.0f);
    EXPECT_FLOAT_EQ(grid.grid_y0, 250.0f);
    EXPECT_EQ(grid.lat_file + ":" + grid.lat_path, "case_mp.h5:PROPERTIES/Lats");
    EXPECT_FLOAT_EQ(grid.grid_latitude, 41.5f);
    const proj_record& proj = grid.grid_proj;
    EXPECT_EQ(proj.horizontal_datum, datum_nad83);
    EXPECT_EQ(proj.coordinate_system, system_state_plane);
    EXPECT_EQ(proj.coordinate_zone, 4502);
    EXPECT_EQ(proj.horizontal_units, 2) << "US_FEET is no unit of this block";
    EXPECT_EQ(proj.vertical_datum, 1);
    EXPECT_EQ(proj.vertical_units, 3);
    EXPECT_FLOAT_EQ(proj.vertical_offset, 0.25f);

    take_cards(grid_cards, "GRID_FILE other.tel\n");
    EXPECT_EQ(grid.grid_type, grid_telescoping);
    EXPECT_EQ(grid.tel_file, run.card_dir + "refined.tel") << "a card of its own goes first";
    EXPECT_EQ(grid.grid_file, run.card_dir + "my grid.h5") << "datasets stay where they are";
    take_cards(grid_cards, "GRID_FILE \"C:\\cases\\MESH.2DM\"\n");
    EXPECT_EQ(grid.grid_file, "C:\\cases\\MESH.2DM");
    EXPECT_EQ(grid.grid_type, grid_mesh);
    grid_default();
    EXPECT_EQ(grid.grid_type, grid_cartesian);
    EXPECT_EQ(grid.grid_file, "C:\\cases\\MESH.2DM") << "the file names are settled before the defaults";
    run_default();
}

TEST(GridCards, BlocksReadTenLinesAndRefuseNonsense) {
    grid_default();
    const std::string filler = "X 1\nX 2\nX 3\nX 4\nX 5\nX 6\nX 7\nX 8\nX 9\n";
    EXPECT_EQ(take_cards(grid_cards, "HORIZ_PROJ_BEGIN\n" + filler + "ZONE 17\nZONE 18\nHORIZ_PROJ_END\n"),
              (std::vector<std::string>{"ZONE", "HORIZ_PROJ_END"}));
    EXPECT_EQ(grid.grid_proj.coordinate_zone, 17);

    const std::pair<const char*, const char*> cases[] = {
        {"HORIZ_PROJ_BEGIN\nHORIZ_PROJ_BEGIN\n", "within another"},
        {"HORIZ_PROJ_BEGIN\nZONE 0\nSYSTEM STATE_PLANE\nHORIZ_PROJ_END\n", "Zone must be specified"},
        {"HORIZ_PROJ_BEGIN\nZONE x\nHORIZ_PROJ_END\n", "line 2"},
        {"VERT_PROJ_BEGIN\nDATUM MOON\n", "Vertical Coordinate Datum:\nMOON"},
        {"VERT_PROJ_BEGIN\nUNITS FATHOM\n", "Vertical Coordinate Units:\nFATHOM"},
        {"TELESCOPING_FILE absent.tel\n", "absent.tel"},
        {"GRID_MODIFICATION_NUMBER\n", "line 1"},
    };
    for (const auto& [text, expected] : cases) {
        const std::string message = fatal_message([&, text = text] { take_cards(grid_cards, text); });
        EXPECT_NE(message.find(expected), std::string::npos) << text << message;
    }
}

TEST(GridSummary, TellsWhatWasRead) {
    test_grid_options options;
    options.angle = 330.0;
    options.x0 = 1234.5;
    make_cartesian_grid(4, 3, options);
    grid.grid_file = "/data/case_grid.h5";
    testing::internal::CaptureStdout();
    grid_print();
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nGrid \n"
              "  Grid File:                    case_grid.h5\n"
              "  Depth Dataset:                TestGrid/Datasets/Depth\n"
              "  Orientation:                  330.000 deg\n"
              "  x-Origin:                         1234.500 m\n"
              "  y-Origin:                            0.000 m\n"
              "  Average Latitude:              0.00 deg\n"
              "  Total cells:                      28\n"
              "  Active cells:                     10\n"
              "  Telescoping:                  OFF\n"
              "  Horizontal Projection\n"
              "    Coordinate System:          LOCAL\n"
              "    Units:                      METERS\n");
}

TEST(GridFileProjection, ReadsWellKnownText) {
    const temp_folder folder;
    const std::string file = folder.file("grid.h5");
    const auto read = [&](const std::string& wkt, bool with_datum = true) {
        write_cartesian_grid(file, 3, 3, {});
        {
            zl_file data;
            zl_group group, coordinates;
            ASSERT_GE(zlOpenFile(file, data.out(), false), 0);
            ASSERT_GE(zlOpenGroup(data, "TestGrid", group.out()), 0);
            ASSERT_GE(zlCreateCoordinateGroup(group, coordinates.out()), 0);
            ASSERT_GE(zlWriteHorizontalUnits(coordinates, 2), 0);
            ASSERT_GE(zlWriteVerticalUnits(coordinates, 0), 0);
            if (with_datum) ASSERT_GE(zlWriteVerticalDatum(coordinates, 1), 0);
            ASSERT_GE(zlWriteWkt(coordinates, wkt), 0);
        }
        grid_default();
        grid.grid_file = file;
        grid.grid_celltype_path = test_celltype_path;
        proj_from_wkt();
    };
    read("PROJCS[\"UTM_18N\",GEOGCS[\"x\",DATUM[\"D_NORTH_AMERICAN_1983\",SPHEROID[\"GRS\",1]]]]");
    EXPECT_EQ(grid.hproj_text, "\"NAD83, UTM, 18N, m\"");
    EXPECT_EQ(grid.vproj_text, "\"NGVD29, US ft\"");
    EXPECT_EQ(grid.grid_proj.coordinate_system, system_utm);
    EXPECT_EQ(grid.grid_proj.coordinate_zone, 18);
    EXPECT_EQ(grid.grid_proj.vertical_datum, 8);
    read("PROJCS[\"NAD83_NOWHERE\",GEOGCS[\"x\",DATUM[\"NAD83\",SPHEROID[\"GRS\",1]]]]", false);
    EXPECT_EQ(grid.vproj_text, "\"Local, US ft\"");
    EXPECT_EQ(grid.grid_proj.coordinate_system, system_state_plane);
    EXPECT_EQ(grid.grid_proj.coordinate_zone, 0);
    EXPECT_EQ(grid.grid_proj.horizontal_datum, datum_nad83);
}

}  // namespace
}  // namespace kor
