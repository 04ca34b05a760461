#include <numeric>

#include "datafile/grid_group.h"
#include "datafile/mesh_group.h"
#include "plain_hdf5.h"

namespace kor {
namespace {

struct meshes : data_file_test {
    meshes() { zlCreateMeshGroup(file, "Mesh", mesh.out()); }
    zl_group mesh;
};

TEST_F(meshes, nodes_and_elements_lie_row_by_row) {
    const double x[] = {1, 2, 3, 4}, y[] = {10, 20, 30, 40}, z[] = {-1, -2, -3, -4};
    const int types[] = {3, 4}, ids[] = {1, 2, 3, 0, 1, 3, 4, 2};
    EXPECT_EQ(zlWriteNodeLocsX(mesh, 4, x, -1), zl_wrong_node_count) << "no count yet";
    zelb_write_num_nodes(mesh, 4, status);
    EXPECT_LT(zlWriteNodeLocsY(mesh, 4, y), 0) << "x makes the table";
    EXPECT_EQ(zlWriteNodeLocsX(mesh, 3, x, -1), zl_wrong_node_count);
    zelb_write_node_locs_x(mesh, 4, x, 5, status);
    EXPECT_EQ(status, 0);
    zelb_write_node_locs_y(mesh, 4, y, status);
    zelb_write_node_locs_z(mesh, 4, z, status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(plain_dataset(mesh, "Nodes/NodeLocs"), "double [4 3]") << "too few to compress";
    EXPECT_EQ(plain_values(mesh, "Nodes/NodeLocs"),
              (std::vector<double>{1, 10, -1, 2, 20, -2, 3, 30, -3, 4, 40, -4}));

    EXPECT_EQ(zlWriteElemTypes(mesh, 2, types, -1), zl_wrong_element_count);
    zelb_write_num_elems(mesh, 2, status);
    zelb_write_elem_types(mesh, 2, types, -1, status);
    EXPECT_EQ(status, 0);
    zelb_write_elem_node_ids(mesh, 2, 4, ids, -1, status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(plain_dataset(mesh, "Elements/Types"), "int [2]");
    EXPECT_EQ(plain_dataset(mesh, "Elements/Nodeids"), "int [2 4]");

    std::vector<double> column(4);
    zelb_read_node_locs_y(mesh, 4, column, status);
    EXPECT_EQ(column, std::vector<double>(y, y + 4));
    EXPECT_EQ(zlReadNodeLocsZ(mesh, 3, column.data()), zl_wrong_mesh_dataset);
    int n = 0, type = 0;
    bool uniform = true;
    std::vector<int> read_ids(8), read_types(2);
    zelb_read_max_nodes_per_elem(mesh, n, status);
    EXPECT_EQ(n, 4);
    zelb_read_elem_node_ids(mesh, 2, n, read_ids, status);
    EXPECT_EQ(read_ids, std::vector<int>(ids, ids + 8));
    EXPECT_EQ(zlReadElemNodeIds(mesh, 2, 3, read_ids.data()), zl_wrong_mesh_dataset);
    EXPECT_GE(zlReadElemNodeIds(mesh, 0, 3, nullptr), 0);
    zelb_read_elem_types(mesh, 2, read_types, status);
    EXPECT_EQ(read_types, std::vector<int>(types, types + 2));
    EXPECT_EQ(zlReadElemTypes(mesh, 1, read_types.data()), zl_wrong_mesh_dataset) << "no room for both";
    zelb_are_elem_types_uniform(mesh, uniform, status);
    EXPECT_FALSE(uniform);
    EXPECT_EQ(zlReadUniformElemType(mesh, type), zl_wrong_mesh_dataset);
}

TEST_F(meshes, tables_are_chunked_by_their_rows) {
    const struct {
        int n, compression;
        const char* stored;
    } cases[] = {{30, 0, "double [30 3] chunk [10 3] deflate 0"},
                 {5000, 5, "double [5000 3] chunk [50 3] deflate 5"},
                 {200000, 1, "double [200000 3] chunk [1000 3] deflate 1"}};
    for (const auto& c : cases) {
        zl_group other;
        zlCreateMeshGroup(file, std::to_string(c.n), other.out());
        zlWriteNumNodes(other, c.n);
        std::vector<double> x(c.n), read(c.n);
        std::iota(x.begin(), x.end(), 0.25);
        EXPECT_EQ(zlWriteNodeLocsX(other, c.n, x.data(), c.compression), 0);
        EXPECT_EQ(plain_dataset(other, "Nodes/NodeLocs"), c.stored);
        EXPECT_EQ(zlReadNodeLocsX(other, c.n, read.data()), 0);
        EXPECT_EQ(read, x);
    }
}

TEST_F(meshes, one_type_may_stand_for_all_elements) {
    bool uniform = false;
    int type = 0;
    std::vector<int> types(10);
    zelb_write_num_elems(mesh, 10, status);
    zelb_write_uniform_elem_type(mesh, 3, status);
    EXPECT_EQ(plain_dataset(mesh, "Elements/Types"), "int [1]");
    zelb_are_elem_types_uniform(mesh, uniform, status);
    EXPECT_TRUE(uniform);
    zelb_read_uniform_elem_type(mesh, type, status);
    EXPECT_EQ(type, 3);
    zelb_read_elem_types(mesh, 10, types, status);
    EXPECT_EQ(types, std::vector<int>(10, 3));
}

TEST_F(meshes, other_groups_are_refused_and_property_groups_made_once) {
    zl_group grid, properties, again;
    int n = 0;
    zlCreateGridGroup(file, "Grid", grid.out());
    EXPECT_EQ(zlReadNumNodes(grid, n), zl_not_a_mesh);
    EXPECT_EQ(zlReadElemNodeIds(grid, 0, 0, nullptr), zl_not_a_mesh);
    zelb_get_node_property_group(mesh, properties, status);
    EXPECT_GT(status, 0);
    zelb_create_node_property_group(mesh, again, status);
    EXPECT_GT(status, 0);
    zl_group found;
    zelb_open_group(mesh, "Nodes/PROPERTIES", found, status);
    EXPECT_GT(status, 0);
    EXPECT_EQ(plain_attribute(found, "Grouptype"), "text11 [1]");
}

struct grids : data_file_test {
    grids() { zlCreateGridGroup(file, "Grid", grid.out()); }
    zl_group grid;
};

TEST_F(grids, settings_out_of_range_are_not_written) {
    const struct {
        const char* name;
        zl_id (*write)(zl_id, int);
        int value;
        zl_id expected;
    } cases[] = {{"Gridtype", zlWriteGridType, 4, zl_grid_setting_range},
                 {"Gridtype", zlWriteGridType, -1, zl_grid_setting_range},
                 {"Numdimensions", zlWriteNumDimensions, 1, zl_wrong_grid_dimensions},
                 {"Numdimensions", zlWriteNumDimensions, 4, zl_wrong_grid_dimensions},
                 {"Extrudetype", zlWriteExtrudeType, 4, zl_grid_setting_range},
                 {"Orientation", zlWriteOrientation, 2, zl_grid_setting_range}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.write(grid, c.value), c.expected) << c.name;
        EXPECT_EQ(plain_attribute(grid, c.name), "missing");
    }
    for (const auto& c : cases) {
        EXPECT_GE(c.write(grid, c.name == std::string("Numdimensions") ? 3 : 1), 0) << c.name;
        EXPECT_EQ(plain_attribute(grid, c.name), "int [1]");
    }
}

TEST_F(grids, placement_is_written_once_and_counts_again) {
    double x = 0, y = 0, z = 0, angle = 0;
    int n = 0;
    bool known = true;
    zelb_has_origin(grid, known, status);
    EXPECT_FALSE(known);
    zelb_write_origin(grid, 1.5, 2.5, 3.5, status);
    EXPECT_EQ(plain_attribute(grid, "Origin"), "double [3]");
    zelb_write_origin(grid, 9, 9, 9, status);
    EXPECT_LT(status, 0);
    zelb_read_origin(grid, x, y, z, status);
    EXPECT_EQ(x + 10 * y + 100 * z, 376.5);
    zelb_has_origin(grid, known, status);
    EXPECT_TRUE(known);

    zelb_write_bearing(grid, 30.0, status);
    zelb_read_bearing(grid, angle, status);
    EXPECT_EQ(angle, 30.0);
    zelb_write_num_i(grid, 4, status);
    zelb_write_num_i(grid, 5, status);
    zelb_read_num_i(grid, n, status);
    EXPECT_EQ(n, 5);
}

TEST_F(grids, third_axis_needs_three_dimensions) {
    const std::vector<double> axis{0, 1, 3};
    std::vector<double> read(3);
    zelb_write_coords_i(grid, 3, axis, status);
    EXPECT_EQ(plain_dataset(grid, "CoordsI"), "double [3]");
    zelb_read_coords_i(grid, 2, read, status);
    EXPECT_EQ(status, zl_wrong_object);
    zelb_read_coords_i(grid, 3, read, status);
    EXPECT_EQ(read, axis);
    zelb_write_coords_k(grid, 3, axis, status);
    EXPECT_LT(status, 0);
    zlWriteNumDimensions(grid, 2);
    EXPECT_EQ(zlWriteCoordsK(grid, 3, axis.data()), zl_wrong_grid_dimensions);
    zlWriteNumDimensions(grid, 3);
    EXPECT_EQ(zlWriteCoordsK(grid, 3, axis.data()), 0);
}

TEST_F(grids, extrusion_takes_the_count_of_its_type) {
    const struct { int type, count; } cases[] = {{0, 4}, {2, 264}, {3, 200}};
    const std::vector<double> values(300, 0.5);
    zlWriteExtrudeType(grid, 2);
    EXPECT_LT(zlWriteExtrusion(grid, 4, 264, values.data()), 0) << "cell counts are missing";
    for (const auto& c : cases) {
        zl_group other;
        int layers = 0;
        zlCreateGridGroup(file, "Type" + std::to_string(c.type), other.out());
        zlWriteExtrudeType(other, c.type);
        zlWriteNumI(other, 10);
        zlWriteNumJ(other, 5);
        EXPECT_EQ(zlWriteExtrusion(other, 4, c.count + 1, values.data()), zl_wrong_extrusion_count);
        EXPECT_EQ(plain_attribute(other, "Extrudelayers"), "missing");
        EXPECT_GE(zlWriteExtrusion(other, 4, c.count, values.data()), 0) << c.type;
        EXPECT_EQ(plain_dataset(other, "Extrudevals"), "double [" + std::to_string(c.count) + "]");
        EXPECT_LT(zlWriteExtrusion(other, 2, c.count / 2, values.data()), 0) << "must leave the layers alone";
        EXPECT_GE(zlReadExtrudeLayers(other, layers), 0);
        EXPECT_EQ(layers, 4);
    }
    zlWriteExtrudeType(grid, 1);
    EXPECT_EQ(zlWriteExtrusion(grid, 4, 4, values.data()), zl_wrong_extrusion_type);
}

}  // namespace
}  // namespace kor
