// Mesh grids: connections, geometry and stencils, against values worked out by hand.
#include <gtest/gtest.h>

#include <cmath>

#include "base/run_state.h"
#include "grid/grid.h"
#include "grid/polygon.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// A square and, beside it, a square of two triangles, with a nodestring along the lower edge.
const std::string small_mesh = R"(MESH2D
E4Q 1 1 2 5 4 7
E3T 2 2 3 6 7
E3T 3 2 6 5 7
ND 1 0 0 0.1
ND 2 1 0 0.2
ND 3 2 0 0.3
ND 4 0 1 0.4
ND 5 1 1 0.5
ND 6 2 1 0.6
NS 1 2 -3 1
)";

void read_mesh(const temp_folder& folder, const std::string& text) {
    grid_default();
    grid.grid_type = grid_mesh;
    grid.grid_file = folder.write("grid.2dm", text);
    read_grid_2dm();
    grid_geometry();
}

std::string changed(const std::string& from, const std::string& to) {
    std::string text = small_mesh;
    return text.replace(text.find(from), from.size(), to);
}

TEST(MeshGrid, ConnectsCellsAndClosesTheOutline) {
    const temp_folder folder;
    read_mesh(folder, small_mesh);
    EXPECT_EQ(grid.ncells, 3);
    EXPECT_EQ(grid.ncells_total, 9);
    EXPECT_EQ(grid.ncells_file, 6);
    const int neighbours[3][4] = {{4, 3, 6, 7}, {5, 8, 3, 0}, {2, 9, 1, 0}};
    for (int i = 1; i <= 3; ++i)
        for (int k = 1; k <= 4; ++k) EXPECT_EQ(grid.cell2cell(k, i), neighbours[i - 1][k - 1]) << k << i;
    EXPECT_EQ(grid.cell2node(2, 9), 5);
    EXPECT_EQ(grid.nncell(2), 5);  // three cells and two dummy cells
    ASSERT_EQ(grid.nodestrings.size(), 1u);
    EXPECT_EQ(grid.nodestrings[0].nodes, (std::vector<int>{1, 2, 3}));

    EXPECT_FLOAT_EQ(grid.zb(1), -0.3f);
    EXPECT_FLOAT_EQ(grid.areap(1), 1.0f);
    EXPECT_FLOAT_EQ(grid.x(1), 0.5f);
    EXPECT_FLOAT_EQ(grid.fny(1, 1), -1.0f);
    EXPECT_FLOAT_EQ(grid.ry(1, 1), -0.5f);
    EXPECT_FLOAT_EQ(grid.x(2), 5.0f / 3.0f);
    EXPECT_FLOAT_EQ(grid.areap(2), 0.5f);
    // The dummy cell below the square.
    EXPECT_FLOAT_EQ(grid.x(4), 0.5f);
    EXPECT_FLOAT_EQ(grid.y(4), -0.5f);
    EXPECT_FLOAT_EQ(grid.fny(1, 4), 1.0f);
    EXPECT_FLOAT_EQ(grid.ry(1, 4), 0.5f);
    for (const auto* value : {&grid.dcc, &grid.dn, &grid.dsxy}) EXPECT_FLOAT_EQ((*value)(1, 1), 1.0f);

    // Nodes listed the other way round: other face numbers, the same cells.
    read_mesh(folder, changed("1 2 5 4", "4 5 2 1"));
    EXPECT_EQ(grid.cell2cell(3, 1), 4);
    EXPECT_EQ(grid.cell2cell(2, 1), 3);
    EXPECT_FLOAT_EQ(grid.areap(1), 1.0f);
    EXPECT_FLOAT_EQ(grid.fny(3, 1), -1.0f);
}

TEST(MeshGrid, ExtendedStencilsHoldTheCellsAroundTheCorners) {
    test_grid_options options;
    options.uniform = true;
    make_mesh_grid(12, 6, options);
    const auto interior = [](int i) {
        for (int k = 1; k <= grid.ncface(i); ++k)
            for (int n = 1; n <= grid.nncell(grid.cell2node(k, i)); ++n) {
                const int c = grid.node2cell(n, grid.cell2node(k, i));
                if (c > grid.ncells || grid.ncface(c) != grid.ncface(i)) return false;
            }
        return true;
    };
    int seen[5] = {};
    for (int i = 1; i <= grid.ncells; ++i)
        if (interior(i)) {
            EXPECT_EQ(grid.next_stencil(i), grid.ncface(i) == 4 ? 4 : 9);
            ++seen[grid.ncface(i)];
        }
    EXPECT_GT(seen[3], 0);
    EXPECT_GT(seen[4], 0);
}

// Triangles that all meet in node 1: all around it, or on one side of it as on an outline.
std::string fan_of_triangles(int n, bool all_around) {
    std::string text = "ND 1 0 0 1\n";
    const int outer_nodes = all_around ? n : n + 1;
    for (int k = 0; k < outer_nodes; ++k) {
        const double angle = (all_around ? 2.0 : 1.0) * M_PI * k / n;
        text += "ND " + std::to_string(k + 2) + " " + std::to_string(std::cos(angle)) + " " +
                std::to_string(std::sin(angle)) + " 1\n";
    }
    for (int k = 0; k < n; ++k)
        text += "E3T " + std::to_string(k + 1) + " 1 " + std::to_string(k + 2) + " " +
                std::to_string((k + 1) % outer_nodes + 2) + "\n";
    return text;
}

TEST(MeshGrid, AnyNumberOfCellsMayShareANode) {
    const temp_folder folder;
    for (const bool all_around : {true, false}) {
        read_mesh(folder, fan_of_triangles(16, all_around));
        const int cells = all_around ? 16 : 16 + 2;  // with the dummy cells beside it
        EXPECT_EQ(grid.nncell(1), cells);
        EXPECT_EQ(grid.node2cell(16, 1), 16);
        // All but the triangle itself and its neighbours, and two dummy cells at its other corners.
        EXPECT_EQ(grid.next_stencil(8), cells - 3 + 2);
    }
}

TEST(MeshGrid, CentresKeepTheirDigitsFarFromTheOriginOfTheMap) {
    const temp_folder folder;
    read_mesh(folder, R"(E4Q 1 2 3 4 5
ND 1 0 0 1  a node that no cell uses
ND 2 480000.01 4100000.01 1
ND 3 480000.31 4100000.01 1
ND 4 480000.31 4100000.11 1
ND 5 480000.01 4100000.11 1
)");
    EXPECT_NEAR(grid.areap(1), 0.03, 1e-8);
    EXPECT_NEAR(grid.xrel0 + grid.xrel(1), 480000.16, 1e-6);
    EXPECT_NEAR(grid.yrel0 + grid.yrel(1), 4100000.06, 1e-6);
    EXPECT_NEAR(grid.dn(1, 1), 0.1, 1e-7);
}

TEST(MeshGrid, ReadsBeyondAMillionLines) {
    const temp_folder folder;
    std::string remarks;
    for (int n = 0; n < 1'000'001; ++n) remarks += "X\n";
    read_mesh(folder, remarks + small_mesh);
    EXPECT_EQ(grid.ncells, 3);
}

TEST(MeshGrid, BadFilesStopWithFileAndLine) {
    const temp_folder folder;
    const std::pair<std::string, const char*> cases[] = {
        {changed("ND 4 0 1", "ND 4 0 l"), "line 8"},
        {changed("ND 6 2 1 0.6", "ND 6 2 1"), "line 10"},
        {changed("ND 6 2 1 0.6", "ND 6,2,1,,"), "line 10"},
        {changed("ND 6 2 1 0.6", "ND 6 2 1 1e60"), "line 10"},
        {changed("-3 1", "-2147483648"), "line 11"},
        {changed("ND 6", "ND 7"), "line 10"},
        {changed("ND 6", "ND 0"), "line 10"},
        {changed("ND 6", "ND 5"), "node 5 comes twice"},
        {changed("E3T 3", "E3T 4"), "line 4"},
        {changed("E3T 3", "E3T 2"), "element 2 comes twice"},
        {changed("2 6 5 7", "2 60 5 7"), "no node 60"},
        {changed("E3T 3", "E4R 3"), "not supported"},
        {changed("-3 1", "3"), "line 11"},
        {changed("-3 1", "-9"), "no node 9"},
        {changed("NS 1 2 -3 1", "NS 1 2 3 1 2 3 1 2 3 1"), "ends within the nodestring"},
        {small_mesh + "NS 3 -2\n",
         "line 12\n  nodestring 2 runs along nodestring 1 between the nodes 2 and 3"},
        {changed("NS 1 2 -3 1", "NS 1 -6"), "Neighbor: 0\n  Between the nodes 1 and 6"},  // in no cell
        {changed("NS 1 2 -3 1", "NS 1 -5"), "backwards cell to cell connectivity"},       // no face
        {small_mesh + "NS 2 -5\n", "Nodestring 2 leaves the outline there"},              // within the mesh
        {changed("ND 6 2 1", "ND 6 2 0"), "no area"},
        {changed("ND 4 0 1", "ND 4 1 1"), "no length"},
        {changed("ND 4 0 1", "ND 4 0.95 0.1"), "so concave"},
        {changed("ND 4 0 1", "ND 4 3 0.5"), "twisted"},
        {changed("ND 3 2 0", "ND 3 1.2 0.8"), "same side"},
        {fan_of_triangles(1001, true), "Node: 1\n  Neighboring cells: 1001"},
        {"MESH2D\n", "no active cells"},
    };
    for (const auto& [text, expected] : cases) {
        const std::string message = fatal_message([&, text = &text] { read_mesh(folder, *text); });
        EXPECT_NE(message.find(expected), std::string::npos) << text << message;
    }
    grid.grid_file = "absent.2dm";
    EXPECT_NE(fatal_message(read_grid_2dm).find("Could not open 2dm file:\nabsent.2dm"), std::string::npos);
}

TEST(MeshGrid, CoordinatesMustBeInMetres) {
    const temp_folder folder;
    const auto message = [&] {
        return fatal_message([&] {
            read_grid_2dm();
            grid_geometry();
        });
    };
    read_mesh(folder, small_mesh);
    for (const int feet_or_degrees : {1, 4}) {
        grid.grid_proj.horizontal_units = feet_or_degrees;
        EXPECT_EQ(message(), "Input horizontal units must be meters\n");
    }
    grid.grid_proj = {.coordinate_system = system_geographic};
    EXPECT_NE(message().find("in degrees"), std::string::npos);
    // Without a word of it, two degrees of a sea 30 m deep are no basin of two metres.
    EXPECT_NE(
        fatal_message([&] { read_mesh(folder, changed("ND 6 2 1 0.6", "ND 6 2 1 30")); }).find("in degrees"),
        std::string::npos);
}

TEST(MeshGrid, LongNodestringsRunOverLines) {
    test_grid_options options;
    options.cell_size = 1.0;
    make_mesh_grid(1500, 1, options);
    ASSERT_EQ(grid.nodestrings.size(), 2u);
    EXPECT_EQ(grid.nodestrings[0].nodes.size(), 1501u);
    EXPECT_EQ(grid.nodestrings[1].nodes.back(), 3002);
}

TEST(MeshGrid, WritesTablesOnRequest) {
    const temp_folder folder;
    run.card_dir = folder.path().string() + "/";
    run.case_name = "case";
    const temp_folder input;
    grid_default();
    grid.grid_type = grid_mesh;
    grid.grid_file = input.write("grid.2dm", small_mesh);
    grid.cell_to_node_output = grid.cell_to_cell_output = grid.node_to_cell_output = true;
    grid.geometry_output = true;
    read_grid_2dm();
    grid_geometry();
    run_default();
    EXPECT_NE(read_text_file(folder.file("case_cell2node.txt")).find("\n9 6 5\n"), std::string::npos);
    EXPECT_NE(read_text_file(folder.file("case_cell2cell.txt")).find("\n2 5 8 3\n"), std::string::npos);
    EXPECT_NE(read_text_file(folder.file("case_node2cell.txt"))
                  .find("\n     2       1       2       3       4       5\n"),
              std::string::npos);
    EXPECT_NE(read_text_file(folder.file("case_geo.txt"))
                  .find("\n         1       4     0.00000  -1.00000  1.0000E+00  0.0000E+00 -1.0000E+00"),
              std::string::npos);
}

TEST(Polygon, SkewedCellsKeepTheirOffsetsInside) {
    // Above the middle of the lower edge the way straight up leaves this cell at a third of its way to the
    // centre's level.
    const plane_point shift = {481234.0, 4123456.0};
    std::vector<plane_point> vertices = {{0, 0}, {1, 0}, {4, 1}, {3, 1}};
    for (plane_point& v : vertices) v = v + shift;
    polygon_props props;
    geom_polygon_props(vertices, props);
    EXPECT_NEAR(props.area, 1.0, 1e-9);
    EXPECT_NEAR(props.centre.x - shift.x, 2.0, 1e-9);
    const auto& face = props.faces[0];
    EXPECT_NEAR(face.rp.x, -1.5, 1e-9);
    EXPECT_NEAR(face.rp.y, -1.0 / 3.0, 1e-9);
    EXPECT_NEAR(face.rn.x, 0.0, 1e-9);
    EXPECT_NEAR(face.rn.y, -1.0 / 6.0, 1e-9);
}

TEST(Polygon, PointsAndSegments) {
    const std::vector<plane_point> crossed = {{0, 0}, {1, 1}, {1, 0}, {0, 1}};  // a square in no order
    EXPECT_TRUE(geom_point_in_polygon({0.5, 0.5}, crossed));
    EXPECT_TRUE(geom_point_in_polygon({0.0, 0.5}, crossed));
    EXPECT_FALSE(geom_point_in_polygon({1.0, 0.5}, crossed));
    EXPECT_FALSE(geom_point_in_polygon({0.5, 1.5}, crossed));
    plane_point at;
    EXPECT_EQ(geom_segment_intersect({0, 0}, {1, 1}, {0, 1}, {1, 0}, at), crossing::inside);
    EXPECT_DOUBLE_EQ(at.x, 0.5);
    EXPECT_EQ(geom_segment_intersect({0, 0.5}, {1, 0.5}, {0.5, 0}, {0.5, 1}, at), crossing::inside);
    EXPECT_EQ(geom_segment_intersect({0, 0}, {1, 1}, {1, 1}, {2, 0}, at), crossing::outside);
    EXPECT_EQ(geom_segment_intersect({0, 0}, {1, 1}, {1, 0}, {2, 1}, at), crossing::parallel);
}

}  // namespace
}  // namespace kor
