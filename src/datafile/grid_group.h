#pragma once

#include "datafile/named_items.h"

// Structured grids: the content of a group made by zlCreateGridGroup. Write the number of dimensions before
// the coordinates along k, and the extrusion type (with the counts along i and j) before the extrusion. The
// codes have no further meaning here than their ranges.

namespace kor {

// An int setting within a range; one out of it gives the code `refused` and is not written.
template <item_name name, int lowest, int highest, zl_id refused>
zl_id write_grid_setting(zl_id grid, int value) {
    return value < lowest || value > highest ? refused : write_attribute_value(grid, name.text, value);
}
zl_id write_grid_values(zl_id grid, const char* name, int n, const double* values);
zl_id read_grid_values(zl_id grid, const char* name, int n, double* values);
template <item_name name>
zl_id write_grid_values(zl_id grid, int n, const double* values) {
    return write_grid_values(grid, name.text, n, values);
}
template <item_name name>
zl_id read_grid_values(zl_id grid, int n, double* values) {
    return read_grid_values(grid, name.text, n, values);
}

zl_id zlWriteOrigin(zl_id grid, double x, double y, double z);
zl_id zlReadOrigin(zl_id grid, double& x, double& y, double& z);
zl_id zlWriteCoordsK(zl_id grid, int n, const double* values);  // only in three dimensions
// As many values as layers (type 0), times the corners (type 2) or the cells (type 3) of a layer.
zl_id zlWriteExtrusion(zl_id grid, int layers, int n, const double* values);

inline constexpr model_call<zlWriteOrigin> zelb_write_origin{};
inline constexpr model_call<zlReadOrigin> zelb_read_origin{};
inline constexpr model_call<zlWriteCoordsK> zelb_write_coords_k{};
inline constexpr model_call<zlWriteExtrusion> zelb_write_extrusion{};

ZL_OPERATION(zlWriteGridType, zelb_write_grid_type,
             write_grid_setting<"Gridtype", 0, 3, zl_grid_setting_range>);
ZL_OPERATION(zlReadGridType, zelb_read_grid_type, read_attribute<"Gridtype", int>);
ZL_OPERATION(zlWriteNumDimensions, zelb_write_num_dimensions,
             write_grid_setting<"Numdimensions", 2, 3, zl_wrong_grid_dimensions>);
ZL_OPERATION(zlReadNumDimensions, zelb_read_num_dimensions, read_attribute<"Numdimensions", int>);
ZL_OPERATION(zlWriteExtrudeType, zelb_write_extrude_type,
             write_grid_setting<"Extrudetype", 0, 3, zl_grid_setting_range>);
ZL_OPERATION(zlReadExtrudeType, zelb_read_extrude_type, read_attribute<"Extrudetype", int>);
ZL_OPERATION(zlWriteOrientation, zelb_write_orientation,
             write_grid_setting<"Orientation", 0, 1, zl_grid_setting_range>);
ZL_OPERATION(zlReadOrientation, zelb_read_orientation, read_attribute<"Orientation", int>);

ZL_OPERATION(zlWriteBearing, zelb_write_bearing, write_attribute<"Bearing", double>);
ZL_OPERATION(zlReadBearing, zelb_read_bearing, read_attribute<"Bearing", double>);
ZL_OPERATION(zlWriteDip, zelb_write_dip, write_attribute<"Dip", double>);
ZL_OPERATION(zlReadDip, zelb_read_dip, read_attribute<"Dip", double>);
ZL_OPERATION(zlWriteRoll, zelb_write_roll, write_attribute<"Roll", double>);
ZL_OPERATION(zlReadRoll, zelb_read_roll, read_attribute<"Roll", double>);
ZL_OPERATION(zlWriteCompOrigin, zelb_write_comp_origin, write_attribute<"CompOrigin", int>);
ZL_OPERATION(zlReadCompOrigin, zelb_read_comp_origin, read_attribute<"CompOrigin", int>);
ZL_OPERATION(zlWriteDirection, zelb_write_direction, write_attribute<"Direction", int>);
ZL_OPERATION(zlReadDirection, zelb_read_direction, read_attribute<"Direction", int>);

ZL_OPERATION(zlHasOrigin, zelb_has_origin, has_attribute<"Origin">);
ZL_OPERATION(zlHasBearing, zelb_has_bearing, has_attribute<"Bearing">);
ZL_OPERATION(zlHasDip, zelb_has_dip, has_attribute<"Dip">);
ZL_OPERATION(zlHasRoll, zelb_has_roll, has_attribute<"Roll">);
ZL_OPERATION(zlHasCompOrigin, zelb_has_comp_origin, has_attribute<"CompOrigin">);
ZL_OPERATION(zlHasDirection, zelb_has_direction, has_attribute<"Direction">);

// Counts of cells along i, j and k, and the coordinates along each.
ZL_OPERATION(zlWriteNumI, zelb_write_num_i, write_attribute<"NumI", int>);
ZL_OPERATION(zlReadNumI, zelb_read_num_i, read_attribute<"NumI", int>);
ZL_OPERATION(zlWriteNumJ, zelb_write_num_j, write_attribute<"NumJ", int>);
ZL_OPERATION(zlReadNumJ, zelb_read_num_j, read_attribute<"NumJ", int>);
ZL_OPERATION(zlWriteNumK, zelb_write_num_k, write_attribute<"NumK", int>);
ZL_OPERATION(zlReadNumK, zelb_read_num_k, read_attribute<"NumK", int>);
ZL_OPERATION(zlWriteCoordsI, zelb_write_coords_i, write_grid_values<"CoordsI">);
ZL_OPERATION(zlReadCoordsI, zelb_read_coords_i, read_grid_values<"CoordsI">);
ZL_OPERATION(zlWriteCoordsJ, zelb_write_coords_j, write_grid_values<"CoordsJ">);
ZL_OPERATION(zlReadCoordsJ, zelb_read_coords_j, read_grid_values<"CoordsJ">);
ZL_OPERATION(zlReadCoordsK, zelb_read_coords_k, read_grid_values<"CoordsK">);
ZL_OPERATION(zlReadExtrudeLayers, zelb_read_extrude_layers, read_attribute<"Extrudelayers", int>);
ZL_OPERATION(zlReadExtrudeVals, zelb_read_extrude_vals, read_grid_values<"Extrudevals">);

// Groups of properties; each opens what is there or makes it.
ZL_OPERATION(zlCreateGridPropertyGroup, zelb_create_grid_property_group, property_group<"PROPERTIES">);
ZL_OPERATION(zlGetGridPropertyGroup, zelb_get_grid_property_group, property_group<"PROPERTIES">);
ZL_OPERATION(zlCreateGridCellPropertyGroup, zelb_create_grid_cell_property_group,
             property_group<"GridCellProps">);
ZL_OPERATION(zlGetGridCellPropertyGroup, zelb_get_grid_cell_property_group, property_group<"GridCellProps">);
ZL_OPERATION(zlCreateGridNodePropertyGroup, zelb_create_grid_node_property_group,
             property_group<"GridNodeProps">);
ZL_OPERATION(zlGetGridNodePropertyGroup, zelb_get_grid_node_property_group, property_group<"GridNodeProps">);

}  // namespace kor
