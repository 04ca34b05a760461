#pragma once

#include "datafile/named_items.h"

// Unstructured meshes: the content of a group made by zlCreateMeshGroup. Write a count before what it counts,
// and the x of the nodes before y and z. Element types and node numbers are stored as given; rows of node
// numbers have room for the element with the most nodes.

namespace kor {

zl_id zlWriteNumElems(zl_id mesh, int n);
zl_id zlWriteUniformElemType(zl_id mesh, int type);  // one type for all elements
zl_id zlWriteElemTypes(zl_id mesh, int n, const int* types, int compression);
zl_id zlWriteElemNodeIds(zl_id mesh, int n, int max_nodes, const int* ids, int compression);
zl_id zlWriteNumNodes(zl_id mesh, int n);
zl_id zlWriteNodeLocsX(zl_id mesh, int n, const double* x, int compression);
zl_id zlWriteNodeLocsY(zl_id mesh, int n, const double* y);
zl_id zlWriteNodeLocsZ(zl_id mesh, int n, const double* z);

zl_id zlReadNumElems(zl_id mesh, int& n);
zl_id zlAreElemTypesUniform(zl_id mesh, bool& uniform);
zl_id zlReadUniformElemType(zl_id mesh, int& type);
zl_id zlReadElemTypes(zl_id mesh, int n, int* types);  // a uniform type fills all of them
zl_id zlReadMaxNodesPerElem(zl_id mesh, int& max_nodes);
zl_id zlReadElemNodeIds(zl_id mesh, int n, int max_nodes, int* ids);
zl_id zlReadNumNodes(zl_id mesh, int& n);
zl_id zlReadNodeLocsX(zl_id mesh, int n, double* x);
zl_id zlReadNodeLocsY(zl_id mesh, int n, double* y);
zl_id zlReadNodeLocsZ(zl_id mesh, int n, double* z);

inline constexpr model_call<zlWriteNumElems> zelb_write_num_elems{};
inline constexpr model_call<zlWriteUniformElemType> zelb_write_uniform_elem_type{};
inline constexpr model_call<zlWriteElemTypes> zelb_write_elem_types{};
inline constexpr model_call<zlWriteElemNodeIds> zelb_write_elem_node_ids{};
inline constexpr model_call<zlWriteNumNodes> zelb_write_num_nodes{};
inline constexpr model_call<zlWriteNodeLocsX> zelb_write_node_locs_x{};
inline constexpr model_call<zlWriteNodeLocsY> zelb_write_node_locs_y{};
inline constexpr model_call<zlWriteNodeLocsZ> zelb_write_node_locs_z{};
inline constexpr model_call<zlReadNumElems> zelb_read_num_elems{};
inline constexpr model_call<zlAreElemTypesUniform> zelb_are_elem_types_uniform{};
inline constexpr model_call<zlReadUniformElemType> zelb_read_uniform_elem_type{};
inline constexpr model_call<zlReadElemTypes> zelb_read_elem_types{};
inline constexpr model_call<zlReadMaxNodesPerElem> zelb_read_max_nodes_per_elem{};
inline constexpr model_call<zlReadElemNodeIds> zelb_read_elem_node_ids{};
inline constexpr model_call<zlReadNumNodes> zelb_read_num_nodes{};
inline constexpr model_call<zlReadNodeLocsX> zelb_read_node_locs_x{};
inline constexpr model_call<zlReadNodeLocsY> zelb_read_node_locs_y{};
inline constexpr model_call<zlReadNodeLocsZ> zelb_read_node_locs_z{};

// Groups of properties; each opens what is there or makes it.
ZL_OPERATION(zlCreateMeshPropertyGroup, zelb_create_mesh_property_group, property_group<"PROPERTIES">);
ZL_OPERATION(zlGetMeshPropertyGroup, zelb_get_mesh_property_group, property_group<"PROPERTIES">);
ZL_OPERATION(zlCreateNodePropertyGroup, zelb_create_node_property_group, property_group<"Nodes/PROPERTIES">);
ZL_OPERATION(zlGetNodePropertyGroup, zelb_get_node_property_group, property_group<"Nodes/PROPERTIES">);
ZL_OPERATION(zlCreateElemPropertyGroup, zelb_create_elem_property_group,
             property_group<"Elements/PROPERTIES">);
ZL_OPERATION(zlGetElemPropertyGroup, zelb_get_elem_property_group, property_group<"Elements/PROPERTIES">);

}  // namespace kor
