// Nodes and elements of an unstructured mesh in a data file.
#include "datafile/mesh_group.h"

#include "datafile/fixed_table.h"
#include "datafile/object_primitives.h"

namespace kor {
namespace {

// A half of the mesh, with the attribute that counts it.
struct mesh_part {
    const char *group, *count;
    zl_id wrong_count;
};
constexpr mesh_part nodes{"Nodes", "NumNodes", zl_wrong_node_count};
constexpr mesh_part elements{"Elements", "NumElems", zl_wrong_element_count};

h5_group open_part(zl_id mesh, const mesh_part& part) {
    return h5_group(H5Gopen2(mesh, part.group, H5P_DEFAULT));
}

// ---- Writing

zl_id write_count(zl_id mesh, const mesh_part& part, int n) {
    const h5_group group = open_part(mesh, part);
    return group < 0 ? zl_id(group) : write_attribute_value(group, part.count, n);
}

// Opens a part to write n rows of it.
zl_id open_counted(zl_id mesh, const mesh_part& part, int n, h5_group& group) {
    group = open_part(mesh, part);
    if (group < 0) return group;
    int counted = 0;
    const zl_id status = read_attribute_value(group, part.count, counted);
    return status < 0 || counted != n ? part.wrong_count : 1;
}

// Level 0 makes chunks too, unlike for properties.
zlpDsetCreation mesh_table(const extents& size, int compression) {
    const bool too_few = compression > 0 && size[0] < fewest_compressed_rows;
    return fixed_table(size, compression >= 0 && !too_few, compression);
}

zl_id write_node_column(zl_id node_group, int column, int n, const double* values) {
    return zlpWriteDset2DPortion(node_group, "NodeLocs", native_type<double>(), 0, n, column, 1, values);
}

zl_id write_later_column(zl_id mesh, int column, int n, const double* values) {
    h5_group group;
    const zl_id status = open_counted(mesh, nodes, n, group);
    return status < 0 ? status : write_node_column(group, column, n, values);
}

// ---- Reading

zl_id open_to_read(zl_id mesh, const mesh_part& part, h5_group& group) {
    if (!zlpGroupIsOfType(mesh, "MESH")) return zl_not_a_mesh;
    group = open_part(mesh, part);
    return group;
}

zl_id read_count(zl_id mesh, const mesh_part& part, int& n) {
    h5_group group;
    const zl_id status = open_to_read(mesh, part, group);
    return status < 0 ? status : read_attribute_value(group, part.count, n);
}

// Opens a part and gives the extents of one of its tables.
zl_id open_table(zl_id mesh, const mesh_part& part, const char* name, int rank, h5_group& group,
                 extents& size) {
    if (const zl_id status = open_to_read(mesh, part, group); status < 0) return status;
    open_dataset dataset;
    if (dataset.open(group, name) < 0 || dataset.rank() != rank) return zl_wrong_mesh_dataset;
    size = dataset.size;
    return 1;
}

zl_id read_node_column(zl_id mesh, int column, int n, double* values) {
    h5_group group;
    extents size;
    if (const zl_id status = open_table(mesh, nodes, "NodeLocs", 2, group, size); status < 0) return status;
    if (size != extents{hsize_t(n), 3}) return zl_wrong_mesh_dataset;
    return zlpReadDset2DDoublePortion(group, "NodeLocs", 0, n, column, 1, values);
}

}  // namespace

zl_id zlWriteNumElems(zl_id mesh, int n) { return write_count(mesh, elements, n); }
zl_id zlWriteNumNodes(zl_id mesh, int n) { return write_count(mesh, nodes, n); }

zl_id zlWriteUniformElemType(zl_id mesh, int type) {
    const h5_group group = open_part(mesh, elements);
    if (group < 0) return group;
    return zlpCreateAndWriteDsetInt(group, "Types", native_type<int>(), fixed_table({1}, false, -1), &type);
}

zl_id zlWriteElemTypes(zl_id mesh, int n, const int* types, int compression) {
    h5_group group;
    if (const zl_id status = open_counted(mesh, elements, n, group); status < 0) return status;
    return zlpCreateAndWriteDsetInt(group, "Types", native_type<int>(),
                                    mesh_table({extent_of(n)}, compression), types);
}

zl_id zlWriteElemNodeIds(zl_id mesh, int n, int max_nodes, const int* ids, int compression) {
    h5_group group;
    if (const zl_id status = open_counted(mesh, elements, n, group); status < 0 || n == 0) return status;
    return zlpCreateAndWriteDsetInt(group, "Nodeids", native_type<int>(),
                                    mesh_table({extent_of(n), extent_of(max_nodes)}, compression), ids);
}

zl_id zlWriteNodeLocsX(zl_id mesh, int n, const double* x, int compression) {
    h5_group group;
    if (const zl_id status = open_counted(mesh, nodes, n, group); status < 0) return status;
    h5_dataset locations;
    const zl_id status = zlpCreateDset(group, "NodeLocs", mesh_table({extent_of(n), 3}, compression),
                                       stored_real_type<double>(), locations.out());
    return status < 0 ? status : write_node_column(group, 0, n, x);
}
zl_id zlWriteNodeLocsY(zl_id mesh, int n, const double* y) { return write_later_column(mesh, 1, n, y); }
zl_id zlWriteNodeLocsZ(zl_id mesh, int n, const double* z) { return write_later_column(mesh, 2, n, z); }

zl_id zlReadNumElems(zl_id mesh, int& n) { return read_count(mesh, elements, n); }
zl_id zlReadNumNodes(zl_id mesh, int& n) { return read_count(mesh, nodes, n); }

zl_id zlAreElemTypesUniform(zl_id mesh, bool& uniform) {
    h5_group group;
    extents size;
    const zl_id status = open_table(mesh, elements, "Types", 1, group, size);
    if (status >= 0) uniform = size[0] == 1;
    return status;
}

zl_id zlReadUniformElemType(zl_id mesh, int& type) {
    h5_group group;
    extents size;
    if (const zl_id status = open_table(mesh, elements, "Types", 1, group, size); status < 0) return status;
    return size[0] == 1 ? zlpReadDsetInt(group, "Types", size, &type) : zl_wrong_mesh_dataset;
}

zl_id zlReadElemTypes(zl_id mesh, int n, int* types) {
    h5_group group;
    extents size;
    if (const zl_id status = open_table(mesh, elements, "Types", 1, group, size); status < 0) return status;
    if (size[0] == hsize_t(n)) return zlpReadDsetInt(group, "Types", size, types);
    if (size[0] != 1) return zl_wrong_mesh_dataset;
    int uniform = 0;
    const zl_id status = zlpReadDsetInt(group, "Types", size, &uniform);
    if (status >= 0) std::fill_n(types, n, uniform);
    return status;
}

zl_id zlReadMaxNodesPerElem(zl_id mesh, int& max_nodes) {
    h5_group group;
    extents size;
    if (const zl_id status = open_table(mesh, elements, "Nodeids", 2, group, size); status < 0) return status;
    if (!fits_int(size[1])) return zl_wrong_mesh_dataset;
    max_nodes = static_cast<int>(size[1]);
    return 1;
}

zl_id zlReadElemNodeIds(zl_id mesh, int n, int max_nodes, int* ids) {
    if (n <= 0) return zlpGroupIsOfType(mesh, "MESH") ? 1 : zl_not_a_mesh;
    h5_group group;
    extents size;
    if (const zl_id status = open_table(mesh, elements, "Nodeids", 2, group, size); status < 0) return status;
    if (size != extents{hsize_t(n), hsize_t(max_nodes)}) return zl_wrong_mesh_dataset;
    return zlpReadDsetInt(group, "Nodeids", size, ids);
}

zl_id zlReadNodeLocsX(zl_id mesh, int n, double* x) { return read_node_column(mesh, 0, n, x); }
zl_id zlReadNodeLocsY(zl_id mesh, int n, double* y) { return read_node_column(mesh, 1, n, y); }
zl_id zlReadNodeLocsZ(zl_id mesh, int n, double* z) { return read_node_column(mesh, 2, n, z); }

}  // namespace kor
