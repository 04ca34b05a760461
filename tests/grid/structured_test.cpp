// Cartesian and telescoping grids: the readers' numbering and the metrics, against values worked out by hand.
#include "grid/structured.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "base/fixed_text.h"
#include "datafile/zelb.h"
#include "grid/grid.h"
#include "state/flow_state.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

std::vector<int> faces(const face_array<int>& values, int i) {
    std::vector<int> list;
    for (int k = 1; k <= grid.ncface(i); ++k) list.push_back(values(k, i));
    return list;
}

class CartesianGrid : public testing::Test {
  protected:
    // Land in the middle of the first row, another inactive cell above its neighbour.
    void SetUp() override {
        write_cartesian_grid(file, {10, 30, 60, 70}, {5, 10, 20}, {1, 1, 0, 1, 1, -1, 1, 1, 1, 1, 1, 1},
                             {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
        grid_default();
        read_cartesian_grid(file);
    }
    temp_folder folder;
    const std::string file = folder.file("grid.h5");
};

TEST_F(CartesianGrid, NumbersAndConnectsActiveCells) {
    EXPECT_EQ(grid.ncells_file, 12);
    EXPECT_EQ(grid.ncells, 10);
    EXPECT_EQ(std::vector<int>(grid.full2active.begin(), grid.full2active.end()),
              (std::vector<int>{0, 1, 2, 0, 3, 4, 0, 5, 6, 7, 8, 9, 10}));
    EXPECT_EQ(grid.cell_id(5), 7);
    EXPECT_EQ(grid.cell_i(5), 3);
    EXPECT_EQ(grid.cell_j(5), 2);
    EXPECT_EQ(faces(grid.cell2cell, 1), (std::vector<int>{4, 2, 11, 12}));
    EXPECT_EQ(faces(grid.cell2cell, 2), (std::vector<int>{13, 14, 15, 1}));
    EXPECT_EQ(faces(grid.cell2cell, 5), (std::vector<int>{9, 6, grid.cell2cell(3, 5), grid.cell2cell(4, 5)}));
    EXPECT_FLOAT_EQ(grid.x(5), 45.0f);
    EXPECT_FLOAT_EQ(grid.cell_dx(5), 30.0f);
    EXPECT_FLOAT_EQ(grid.y(9), 15.0f);
    EXPECT_FLOAT_EQ(grid.zb(5), -7.0f);
    // The dummy cell to the north of cell 2 leads back to it through its south face.
    EXPECT_EQ(faces(grid.cell2cell, 13), (std::vector<int>{0, 0, 2, 0}));
    EXPECT_FLOAT_EQ(grid.x(13), 20.0f);
    EXPECT_FLOAT_EQ(grid.y(13), 7.5f);
    EXPECT_FLOAT_EQ(grid.x(12), -5.0f);
    EXPECT_FLOAT_EQ(grid.zb(13), -2.0f);
    for (int i = 1; i <= grid.ncells; ++i)
        EXPECT_EQ(faces(grid.cell_from_cell, i), (std::vector<int>{3, 4, 1, 2}));
}

TEST_F(CartesianGrid, IsFoundUnderPathsFromTheRoot) {
    grid.grid_depth_path = std::string("/") + test_depth_path;
    grid.grid_celltype_path = std::string("/") + test_celltype_path;
    EXPECT_EQ(fatal_message(read_grid_cart), "");
    EXPECT_FLOAT_EQ(grid.x(5), 45.0f);
}

TEST_F(CartesianGrid, MovesValuesBetweenTheTwoOrders) {
    cell_array<float> active(grid.ncells_total, -1.0f), second(grid.ncells_total);
    const std::vector<float> full = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    grid_full2active_scal(full, active);
    EXPECT_FLOAT_EQ(active(5), 7.0f);
    EXPECT_FLOAT_EQ(active(11), -1.0f) << "dummy cells keep their values";

    flow.iwet.alloc(grid.ncells_total, 1);
    flow.iwet(5) = 0;
    std::vector<float> back(12);
    grid_active2full_scal(active, back, 1);
    EXPECT_EQ(back, (std::vector<float>{1, 2, -999, 4, 5, -999, 7, 8, 9, 10, 11, 12}));
    grid_active2full_scal(active, back, 0);
    EXPECT_FLOAT_EQ(back[6], -999.0f) << "dry";

    std::vector<float> pairs(24), again(24);
    for (int n = 0; n < 24; ++n) pairs[n] = float(n);
    grid_full2active_vec(pairs, active, second);
    EXPECT_FLOAT_EQ(second(5), 13.0f);
    grid_active2full_vec(active, second, again, 1);
    EXPECT_FLOAT_EQ(again[13], 13.0f);
    EXPECT_FLOAT_EQ(again[5], -999.0f);

    std::vector<int> ids = {12, 1, 7};
    grid_full2active_ids(ids);
    EXPECT_EQ(ids, (std::vector<int>{10, 1, 5}));
    const auto refused = [](int id) {
        std::vector<int> list = {1, id};
        return fatal_message([&] { grid_full2active_ids(list); }).find("  Cell: " + std::to_string(id)) !=
               std::string::npos;
    };
    for (int id : {3, 0, 13, -5}) EXPECT_TRUE(refused(id)) << id;

    make_mesh_grid(6, 5);  // 45 cells, which keep their numbers, and 42 nodes
    ids = {45, 1};
    grid_full2active_ids(ids);
    EXPECT_EQ(ids, (std::vector<int>{45, 1}));
    EXPECT_TRUE(refused(46));
}

TEST_F(CartesianGrid, ReadsLatitudesOrTakesTheirAverage) {
    std::vector<float> lats(12);
    std::iota(lats.begin(), lats.end(), 30.0f);
    const std::vector<int> whole(lats.begin(), lats.end());
    std::vector<float> gap = lats;
    gap[6] = NAN;
    {
        zl_file data;
        zlCreateFile(folder.file("mp.h5"), data.out(), true);
        const auto write = [&](const std::string& name, auto writer, const auto& values, int n) {
            zl_group group;
            zlCreateGenericGroup(data, name, group.out());
            ASSERT_GE(writer(group, "Lats", n, values.data(), -1), 0);
        };
        write("reals", zlWriteFloatProperty, lats, 12);
        write("whole", zlWriteIntProperty, whole, 12);
        write("few", zlWriteFloatProperty, lats, 11);
        write("gap", zlWriteFloatProperty, gap, 12);
    }
    grid.lat_file = folder.file("mp.h5");
    for (const char* path : {"reals/Lats", "whole/Lats"}) {
        grid.lat_path = path;
        grid.cell_lat.alloc(grid.ncells_total, -1.0f);
        grid_read_lats();
        EXPECT_FLOAT_EQ(grid.cell_lat(1), 31.0f) << "the first value is replaced by the second";
        EXPECT_FLOAT_EQ(grid.cell_lat(5), 36.0f);
        EXPECT_FLOAT_EQ(grid.cell_lat(11), -1.0f);
    }
    grid.grid_latitude = 41.5f;
    for (const char* path : {"absent/Lats", "few/Lats"}) {
        grid.lat_path = path;
        testing::internal::CaptureStdout();
        grid_read_lats();
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_NE(console.find(grid.lat_file + "\n  Path: " + path), console.npos) << console;
        EXPECT_EQ(grid.cell_lat(1), 41.5f) << path;
    }
    grid.lat_path = "gap/Lats";
    const std::string message = fatal_message(grid_read_lats);
    EXPECT_NE(message.find("Cell 7 has nan"), message.npos) << message;
    grid.grid_type = grid_mesh;
    EXPECT_NE(fatal_message(grid_read_lats).find("AVERAGE_LATITUDE"), std::string::npos);
}

TEST_F(CartesianGrid, ReportsWhatIsWrongWithTheFile) {
    const auto message = [&](std::vector<float> coords_i, std::vector<int> types, std::size_t ndepths) {
        write_cartesian_grid(file, coords_i, {5, 10}, types, std::vector<float>(ndepths, 1.0f));
        return fatal_message([&] { read_cartesian_grid(file); });
    };
    EXPECT_EQ(message({10, 20}, {1, 1, 1, 1}, 4), "");
    EXPECT_NE(message({10, 20, 30}, {1, 1, 1, 1}, 4).find("Grid structure is not understood by this code"),
              std::string::npos);
    EXPECT_NE(message({10, 20}, {1, 1, 1, 1}, 3).find(test_depth_path), std::string::npos);
    EXPECT_NE(message({10, 20}, {0, 0, 0, 1}, 4).find("i=     2 j=     2"), std::string::npos);
    EXPECT_NE(message({10, 20}, {0, 0, 0, 0}, 4).find(file), std::string::npos);
    EXPECT_NE(message({10, 10}, {1, 1, 1, 1}, 4).find("Problem in calculating cell face length at:"),
              std::string::npos);
    write_cartesian_grid(file, {10, 20}, {5, 10}, {0, 1, 1, 1}, {NAN, 1, NAN, 1});  // land needs no depth
    EXPECT_EQ(fatal_message(read_grid_cart), "The depth is no number at:\ni=     1 j=     2\n");
    grid.grid_celltype_path = "Absent/CellTypes";
    EXPECT_NE(fatal_message(read_grid_cart).find("Path: Absent/"), std::string::npos);
    grid.grid_file = folder.file("absent.h5");
    EXPECT_NE(fatal_message(read_grid_cart).find("absent.h5"), std::string::npos);
}

TEST_F(CartesianGrid, WorksWithOneRow) {
    write_cartesian_grid(file, {10, 20, 30}, {5}, {1, 1, 1}, {1, 1, 1});
    read_cartesian_grid(file);
    EXPECT_EQ(grid.ncells_total, 3 + 8);
}

TEST_F(CartesianGrid, LiesOnTheMap) {
    grid.grid_angle = 90.0f;
    grid.grid_x0 = 1000.0f;
    grid.grid_y0 = 2000.0f;
    grid.grid_proj.coordinate_zone = 18;
    grid_metrics();
    EXPECT_FLOAT_EQ(grid.xglobal(1), 1000.0f - 2.5f);
    EXPECT_FLOAT_EQ(grid.yglobal(1), 2000.0f + 5.0f);
    EXPECT_EQ(grid.hproj_text, "\"LOCAL, LOCAL, ZONE   18, METERS\"");
    EXPECT_EQ(grid.vproj_text, "\"LOCAL, METERS\"");
    grid.grid_proj.horizontal_units = 1;
    EXPECT_NE(fatal_message(grid_metrics).find("Input horizontal units must be meters"), std::string::npos);
}

// A telescoping file with the given cell records.
std::string tel_text(const std::string& records, int n) {
    return "title\n0 0 0 " + std::to_string(n) + "\n" + records;
}
void read_tel(const temp_folder& folder, const std::string& text) {
    grid_default();
    grid.grid_type = grid_telescoping;
    grid.tel_file = folder.write("grid.tel", text);
    read_grid_tel();
    grid_metrics();
}

// One large cell with two half-size cells on its east side.
const char* const transition = R"(1   0    0   2 2   0 0  2 3  0 0  0 0  4
2   1.5  0.5 1 1   0 0  0 0  3 0  1 0  5
3   1.5 -0.5 1 1   0 2  0 0  0 0
    0 1  6
)";

TEST(TelescopingGrid, MeasuresAChangeOfCellSize) {
    const temp_folder folder;
    read_tel(folder, tel_text(transition, 3));
    EXPECT_EQ(grid.njoint_cells, 3);
    // The large cell's face towards the upper half-size cell, and the way back.
    const int k = 2, i = 1, c = grid.cell2cell(k, i), l = grid.cell_from_cell(k, i);
    ASSERT_EQ(c, 2);
    for (int side : {0, 1}) {
        const int face = side == 0 ? k : l, cell = side == 0 ? i : c;
        const float sign = side == 0 ? 1.0f : -1.0f;
        EXPECT_FLOAT_EQ(grid.ds(face, cell), 1.0f);
        EXPECT_FLOAT_EQ(grid.dn(face, cell), 1.5f);
        EXPECT_FLOAT_EQ(grid.dcc(face, cell), std::sqrt(2.5f));
        EXPECT_FLOAT_EQ(grid.dsxy(face, cell), 2.0f / 3.0f);
        EXPECT_FLOAT_EQ(grid.fnx(face, cell), sign);
        EXPECT_FLOAT_EQ(grid.rnx(face, cell), side == 0 ? 1.0f : -0.5f);
        EXPECT_FLOAT_EQ(grid.rpx(face, cell), 0.0f);
        EXPECT_FLOAT_EQ(grid.rpy(face, cell), 0.5f * sign);
        EXPECT_FLOAT_EQ(grid.ry(face, cell), 0.5f * sign);
    }
}

TEST(TelescopingGrid, WidthsAlongAFaceDecideOnJointCells) {
    const temp_folder folder;
    const std::tuple<const char*, const char*, int> cases[] = {
        {"12", "10", 0}, {"12.1", "10", 2}, {"8", "10", 2}};
    for (const auto& [left, right, joint] : cases) {
        read_tel(folder, tel_text("1 0 0 10 " + std::string(left) + " 0 0 2 0 0 0 0 0 1\n2 10 0 10 " + right +
                                      " 0 0 0 0 0 0 1 0 1\n",
                                  2));
        EXPECT_EQ(grid.njoint_cells, joint) << left;
        EXPECT_EQ(grid.nsimple_cells, 2 - joint);
    }
}

TEST(TelescopingGrid, ClosesWholeAndHalfSides) {
    const temp_folder folder;
    // Cell 1 meets on its north side an active and an inactive half, on its east side one cell, on its south
    // side an inactive and an active half, on its west side two inactive ones.
    read_tel(folder, tel_text(R"(1  0    0   2 2  2 3  0 4  5 6  7 8  1
2 -0.5  1.5 1 1  0 0  3 0  0 1  0 0  1
3  0.5  1.5 1 1  0 0  0 0  1 0  2 0  -999
4  2    0   2 2  0 0  0 0  0 0  1 0  1
5  0.5 -1.5 1 1  1 0  0 0  0 0  6 0  -999
6 -0.5 -1.5 1 1  1 0  5 0  0 0  0 0  1
7 -1.5 -0.5 1 1  8 0  1 0  0 0  0 0  -999
8 -1.5  0.5 1 1  0 0  1 0  7 0  0 0  -999
)",
                              8));
    ASSERT_EQ(grid.ncells, 4);
    EXPECT_EQ(faces(grid.cell2cell, 1), (std::vector<int>{2, 5, 3, 6, 4, 7}));
    EXPECT_EQ(faces(grid.face_dir, 1), (std::vector<int>{1, 1, 2, 3, 3, 4}));
    const float expected[3][4] = {{0.5, 1.5, 1, 1}, {0.5, -1.5, 1, 1}, {-2, 0, 2, 2}};
    for (int n = 0; n < 3; ++n) {
        EXPECT_FLOAT_EQ(grid.x(5 + n), expected[n][0]) << n;
        EXPECT_FLOAT_EQ(grid.y(5 + n), expected[n][1]) << n;
        EXPECT_FLOAT_EQ(grid.cell_dx(5 + n), expected[n][2]) << n;
        EXPECT_FLOAT_EQ(grid.cell_dy(5 + n), expected[n][3]) << n;
    }
    EXPECT_EQ(grid.full2active(0), 0);
    EXPECT_EQ(grid.cell_id(4), 6);
}

TEST(TelescopingGrid, ANeighbourNamedInBothSlotsIsOneFace) {
    const temp_folder folder;
    read_tel(folder, tel_text("1 0 0 2 2  0 0 2 2 0 0 0 0  1\n2 2 0 2 2  0 0 0 0 0 0 1 1  1\n", 2));
    EXPECT_EQ(faces(grid.face_dir, 1), (std::vector<int>{1, 2, 3, 4}));
    EXPECT_EQ(faces(grid.face_dir, 2), (std::vector<int>{1, 2, 3, 4}));
}

TEST(TelescopingGrid, ADecimalCommaIsNamedOnce) {
    const temp_folder folder;
    const std::string records =
        "1 0,0 0,0 1,0 1,0 0 0 2 0 0 0 0 0 1,0\n2 1,0 0,0 1,0 1,0 0 0 0 0 0 0 1 0 1,0\n";
    testing::internal::CaptureStdout();
    read_tel_cells(folder.write("grid.tel", tel_text(records, 2)));
    const std::string console = testing::internal::GetCapturedStdout(), warning = "A comma ends a number";
    EXPECT_NE(console.find(warning), console.npos);
    EXPECT_EQ(console.find(warning), console.rfind(warning));
}

TEST(TelescopingGrid, HoldsCellsWithEightFaces) {
    std::string records = "1 0 0 2 2  2 3 4 5 6 7 8 9  1\n";
    const float centre[8][2] = {{-0.5, 1.5}, {0.5, 1.5},   {1.5, 0.5},   {1.5, -0.5},
                                {0.5, -1.5}, {-0.5, -1.5}, {-1.5, -0.5}, {-1.5, 0.5}};
    for (int n = 0; n < 8; ++n) {
        int neighbours[8] = {};
        neighbours[(n / 2 + 2) % 4 * 2] = 1;
        records +=
            std::to_string(n + 2) + " " + free_form(centre[n][0]) + " " + free_form(centre[n][1]) + " 1 1";
        for (int neighbour : neighbours) records += " " + std::to_string(neighbour);
        records += " 1\n";
    }
    const temp_folder folder;
    read_tel(folder, tel_text(records, 9));
    EXPECT_EQ(grid.ncfacemax, 8);
    EXPECT_EQ(faces(grid.cell2cell, 1), (std::vector<int>{2, 3, 4, 5, 6, 7, 8, 9}));
}

TEST(TelescopingGrid, BadFilesStopWithFileAndLine) {
    const temp_folder folder;
    const auto changed = [](const std::string& from, const std::string& to) {
        std::string text = tel_text(transition, 3);
        return text.replace(text.find(from), from.size(), to);
    };
    const std::pair<std::string, const char*> cases[] = {
        {changed("0 0 0 3", "0 0 0 0"), "line 2"},
        {changed("0 0 0 3", "0 0 0 4"), "ends at cell 4 of 4"},
        {changed("0 0 0 3", "0 0 0 2000000000"), "ends before"},
        {changed("0.5 1 1", "O.5 1 1"), "line 4"},
        {changed("0.5 1 1", "nan 1 1"), "line 4"},
        {changed("1 0  5", "1 0,,"), "line 4"},
        {changed("1.5  0.5", "0  0.5"), "lie level"},
        {changed("2 3  0 0", "2 4  0 0"), "line 3"},
        {changed("2 3  0 0", "2 -99  0 0"), "line 3"},
        {changed("3 0  1 0  5", "3 0  1 / 5"), "line 4"},
        {changed("2 3  0 0", "0 3  0 0"), "backwards cell to cell connectivity"},
        {tel_text("1 0 0 2 2 0 0 0 0 0 0 0 0 1\n", 1), "Invalid ocean cell"},
        {tel_text("1 0 0 2 2 0 0 0 0 0 0 0 0 -999\n", 1), "no active cells"},
        {"", "line 2"},
    };
    for (const auto& [text, expected] : cases) {
        const std::string message = fatal_message([&] { read_tel(folder, text); });
        EXPECT_NE(message.find(expected), std::string::npos) << text << message;
    }
}

}  // namespace
}  // namespace kor
