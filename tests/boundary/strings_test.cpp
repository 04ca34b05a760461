// From boundary strings to cells and faces, the list of all of them, and the closed boundaries.
#include <gtest/gtest.h>

#include <map>

#include "boundary/setup/boundary_strings.h"
#include "datafile/zelb.h"
#include "small_coast.h"
#include "support/fatal_message.h"

namespace kor {
namespace {

using faces = std::vector<std::pair<int, int>>;  // input number of the cell, side of the face

faces faces_of(const bnd_string& boundary) {
    faces found;
    for (int j = 1; j <= boundary.ncells; ++j) {
        const int i = boundary.cells(j);
        found.emplace_back(grid.cell_id(i), grid.face_dir(boundary.faces(j), i));
    }
    return found;
}

constexpr int N = side_north, E = side_east, S = side_south, W = side_west;

TEST(BoundaryStrings, CellsActThroughTheirFacesOnTheEdge) {
    struct {
        const char* what;
        std::vector<int> land, string;
        faces expected;
    } const cases[] = {
        {"an edge with both corners", {}, {1, 2, 3, 4}, {{1, S}, {2, S}, {3, S}, {4, S}}},
        {"the same backwards", {}, {4, 3, 2, 1}, {{4, S}, {3, S}, {2, S}, {1, S}}},
        {"round a corner", {}, {9, 5, 1, 2, 3}, {{9, W}, {5, W}, {1, S}, {1, W}, {2, S}, {3, S}}},
        {"two cells", {}, {2, 3}, {{2, S}, {3, S}}},
        {"ending next to a corner", {}, {5, 1}, {{5, W}, {1, W}}},
        {"ending behind a corner cell", {}, {9, 5, 1, 2}, {{9, W}, {5, W}, {1, S}, {1, W}, {2, S}}},
        {"one cell", {}, {12}, {{12, N}, {12, E}}},
        {"all round",
         {},
         {2, 3, 4, 8, 12, 11, 10, 9, 5, 1, 2},
         {{2, S},
          {3, S},
          {4, E},
          {4, S},
          {8, E},
          {12, N},
          {12, E},
          {11, N},
          {10, N},
          {9, N},
          {9, W},
          {5, W},
          {1, S},
          {1, W}}},
        {"land changes the numbers", {1, 2}, {3, 4}, {{3, S}, {4, S}}},
        {"a step of the coast", {1, 2}, {5, 6, 7}, {{5, S}, {6, S}}},
    };
    const temp_folder folder;
    for (const auto& c : cases) {
        make_small_coast(c.land);
        bnd_string boundary;
        on_string(boundary, write_strings(folder, {{12, 11, 10, 9, 8}, {4}, c.string}), 3);
        bound_cells_from_id(boundary);
        EXPECT_EQ(faces_of(boundary), c.expected) << c.what;
    }
}

TEST(BoundaryStrings, FaceNumbersStandForSidesOnCartesianGrids) {
    make_small_coast();
    const std::vector<int> round_a_corner = {9, 5, 1, 2, 3};
    EXPECT_EQ(bound_cellstring_faces_bynum(round_a_corner), bound_cellstring_faces(round_a_corner));
}

TEST(BoundaryStrings, ComeFromDataFiles) {
    const temp_folder folder;
    make_small_coast();
    {
        zl_file file;
        zl_group group;
        const int cells[] = {4, 8, 12};
        ASSERT_GE(zlCreateFile(folder.file("strings.H5"), file.out(), true), 0);
        ASSERT_GE(zlCreateGenericGroup(file, "Boundaries/East #3", group.out()), 0);
        ASSERT_GE(zlWriteIntProperty(group, "Cells", 3, cells, -1), 0);
    }
    bnd_string boundary;
    on_string(boundary, folder.file("strings.H5"), 3).bid_path = "Boundaries/East #3";
    bound_cells_from_id(boundary);
    EXPECT_EQ(faces_of(boundary), (faces{{4, E}, {8, E}, {12, E}}));

    boundary.bid_path = "Boundaries/West";
    EXPECT_EQ(fatal_message([&] { bound_cells_from_id(boundary); }),
              "Incorrect Boundary ID Path\n  File " + folder.file("strings.H5") +
                  "\n  Path Boundaries/West\n  Check the input and rerun\n");
}

TEST(BoundaryStrings, NodesActThroughTheFacesBetweenThem) {
    make_mesh_grid(5, 4);
    const std::vector<int> nodes = grid.nodestrings[0].nodes;
    const temp_folder folder;
    const std::string strings = write_strings(folder, {nodes, {nodes.rbegin(), nodes.rend()}});
    bnd_string with_mesh, forwards, backwards;
    bound_cells_from_id(on_string(with_mesh, "any.2dm", 1, 2));
    bound_cells_from_id(on_string(forwards, strings, 1, 2));
    bound_cells_from_id(on_string(backwards, strings, 2, 2));
    ASSERT_EQ(with_mesh.ncells, 5);
    for (int j = 1; j <= 5; ++j) {
        const int i = with_mesh.cells(j), k = with_mesh.faces(j);
        EXPECT_GT(grid.cell2cell(k, i), grid.ncells);
        EXPECT_NEAR(grid.fny(k, i), -1.0f, 1e-6f);  // the lower edge
        EXPECT_EQ(forwards.cells(j), i);
        EXPECT_EQ(forwards.faces(j), k);
        EXPECT_EQ(backwards.cells(6 - j), i);
        EXPECT_EQ(backwards.faces(6 - j), k);
    }
}

TEST(BoundaryStrings, RefuseWhatGivesNoBoundary) {
    const temp_folder folder;
    const std::string strings = write_strings(folder, {{1, 2}, {6, 7}, {1, 13}});
    const std::string broken = folder.write("broken.bid", "1\n5\n1 2 three\n");
    const std::string endless = folder.write("endless.bid", "1\n2000000000\n1 2 3\n");
    const std::string data = folder.write("data.h5", "no data file");
    struct {
        bool mesh;
        std::string file;
        int bid, kind;
        std::string message;
    } const cases[] = {
        {false, strings, 4, 1,
         "Boundary ID number is larger than the number of\n  strings in the Boundary ID File:\n" + strings},
        {false, strings, 0, 1, "Could not read Boundary ID File:\n" + strings},
        {false, broken, 1, 1, "Could not read Boundary ID File:\n" + broken},
        {false, endless, 1, 1, "Could not read Boundary ID File:\n" + endless},
        {false, folder.file("none.bid"), 1, 1,
         "Could not find the Boundary ID file:\n" + folder.file("none.bid")},
        {false, data, 1, 1,
         "Could not open ZELB Boundary ID File:\n" + data + "\n  Check the input and rerun"},
        {false, data, 1, 2, "Only cellstrings allowed in *.h5 files"},
        {false, "any.2dm", 1, 1, "Only nodestrings allowed in *.2dm files"},
        {false, "any.2dm", 1, 2, "Boundary ID does not exist"},
        {false, strings, 1, -999, "Invalid boundary string type"},
        {false, strings, 1, 2, "needs a grid with nodes"},
        {false, strings, 2, 1, "lies on the edge of the grid"},
        {false, strings, 3, 1, "Problem mapping cell from full grid to active"},
        {true, "any.2dm", 3, 2, "Boundary ID does not exist"},
        {true, strings, 1, 1, "A mesh takes node strings only"},
        {true, strings, 2, 2, "No face on the edge of the mesh joins its nodes 6 and 7"},
        {true, strings, 3, 2, "The mesh has no node 13"},
    };
    for (const auto& c : cases) {
        if (c.mesh)
            make_mesh_grid(3, 2);
        else
            make_small_coast();
        bnd_string boundary;
        on_string(boundary, c.file, c.bid, c.kind);
        const std::string message = fatal_message([&] { bound_cells_from_id(boundary); });
        EXPECT_NE(message.find(c.message), std::string::npos) << c.message << " in\n" << message;
    }
}

TEST(BoundaryStrings, ACountThatDoesNotFitItsNumbersIsReported) {
    const temp_folder folder;
    const struct {
        const char* text;
        int number;
        bool fits;
    } cases[] = {
        {"2 strings\n3 cells: 1 to 3\n1 2\n3 the last\n2\n4 8\nthe end\n", 1, true},
        {"2\n3\n1 2 3\n2\n4 8\n", 2, true},
        {"2\n3\n1 2 3\n0\n", 1, true},
        {"2\n4\n1 2 3\n2\n4 8\n", 1, false},       // takes the next count for a cell
        {"2\n2\n1 2 3\n2\n4 8\n", 1, false},       // leaves a cell out
        {"2\n2\n1\n2\n3\n3\n4 8 12\n", 1, false},  // takes a cell for the next count
        {"2\n3\n1 2 3\n1\n4\n8\n", 2, false},
        {"1\n3\n1 2 3\n2\n4 8\n", 1, false},
    };
    for (const auto& c : cases) {
        const std::string file = folder.write("counts.bid", c.text);
        testing::internal::CaptureStdout();
        bound_bid_read(file, c.number);
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(console.find("do not fit its numbers") == console.npos, c.fits) << c.text << console;
    }
}

TEST(BoundaryList, ReportsASideBetweenOpenOnesThatStaysClosed) {
    enum { cells = 1, nodes };
    const struct {
        int kind;
        std::vector<std::vector<int>> strings;
        const char* warning;
    } cases[] = {
        {cells, {{1, 2, 3, 4, 8, 12, 11, 10, 9, 5}}, "Cells: 1, the first is 1"},
        {cells, {{5, 1, 2, 3, 4, 8, 12, 11, 10, 9}}, "Cells: 1, the first is 9"},
        {cells, {{1, 2, 3, 4, 8, 12, 11, 10, 9, 5, 1}}, nullptr},
        {cells, {{2, 3, 4, 8, 12, 11, 10, 9, 5, 1, 2}}, nullptr},
        {cells, {{1, 2, 3, 4}, {9, 10, 11, 12}, {5}, {8}}, "Cells: 4, the first is 1"},
        {cells, {{1, 2, 3, 4}, {9, 10, 11, 12}, {1, 5, 9}, {4, 8, 12}}, nullptr},
        {cells, {{1, 2, 3, 4}, {9, 5}}, "Cells: 1, the first is 1"},
        {cells, {{1, 2, 3, 4}, {9, 10, 11, 12}}, nullptr},  // a channel
        {nodes, {{1, 2, 3, 4, 8, 12, 11, 10, 9, 5}}, "between its last and first node closed"},
        {nodes, {{1, 2, 3, 4, 8, 12, 11, 10, 9, 5, 1}}, nullptr},
        {nodes, {{9, 5, 1, 2, 3, 4, 8, 12}}, nullptr},
    };
    const temp_folder folder;
    for (const auto& c : cases) {
        if (c.kind == nodes)
            make_mesh_grid(3, 2);
        else
            make_small_coast();
        bound_default();
        const std::string file = write_strings(folder, c.strings);
        for (int n = 1; n <= int(c.strings.size()); ++n) on_string(bnd.wse.emplace_back(), file, n, c.kind);
        testing::internal::CaptureStdout();
        bound_init();
        const std::string console = testing::internal::GetCapturedStdout();
        EXPECT_EQ(console.find(" closed") != console.npos, c.warning != nullptr) << console;
        if (c.warning != nullptr) EXPECT_NE(console.find(c.warning), console.npos) << console;
    }
}

TEST(BoundaryList, HoldsAllStringsByKindAndTheWallsBetween) {
    const temp_folder folder;
    make_small_coast();
    const std::string strings = write_strings(folder, {{1, 2, 3, 4}, {9, 10}, {4, 8, 12}});
    on_string(bnd.wse.emplace_back(), strings, 1);
    on_string(bnd.flux.emplace_back(), strings, 2).flux_kind = flux_constant;
    on_string(bnd.xshore.emplace_back(), strings, 3);
    bound_init();

    ASSERT_EQ(bnd.cellstrings.size(), 3u);
    EXPECT_EQ(bnd.cellstrings[0].bnd_type, bnd_kind_flux);
    EXPECT_EQ(bnd.cellstrings[1].bnd_type, bnd_kind_wse);
    EXPECT_EQ(bnd.cellstrings[2].bnd_type, bnd_kind_xshore);
    std::map<std::pair<int, int>, int> seen;
    for (const auto& string : bnd.cellstrings)
        for (int j = 1; j <= string.ncells; ++j) ++seen[{string.cells(j), string.faces(j)}];
    EXPECT_EQ(seen.size(), 9u);
    const auto& wall = bnd.wall_bnd;
    EXPECT_EQ(wall.ncells, 14 - 9);
    for (int j = 1; j <= wall.ncells; ++j) {
        EXPECT_GT(grid.cell2cell(wall.faces(j), wall.cells(j)), grid.ncells);
        EXPECT_FALSE(seen.contains({wall.cells(j), wall.faces(j)}));
    }

    cell_array<float> values(grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i) values(i) = float(i);
    bound_copy_ghost(values);
    EXPECT_EQ(values(grid.cell2cell(S, 3)), 3.0f);
    EXPECT_EQ(values(grid.cell2cell(E, 12)), 12.0f);
    EXPECT_EQ(values(grid.cell2cell(W, 5)), 0.0f);  // a wall
}

TEST(BoundaryList, WithoutBoundariesAllIsWall) {
    make_small_coast();
    bound_init();
    EXPECT_TRUE(bnd.cellstrings.empty());
    EXPECT_EQ(bnd.wall_bnd.ncells, 14);
}

}  // namespace
}  // namespace kor
