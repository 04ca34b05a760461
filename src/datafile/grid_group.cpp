// Placement, axes and vertical extrusion of a structured grid in a data file.
#include "datafile/grid_group.h"

#include "datafile/fixed_table.h"
#include "datafile/object_primitives.h"

namespace kor {

zl_id write_grid_values(zl_id grid, const char* name, int n, const double* values) {
    return zlpWriteDsetDouble(grid, name, fixed_table({extent_of(n)}, false, -1), values);
}

zl_id read_grid_values(zl_id grid, const char* name, int n, double* values) {
    return zlpReadDset1DDouble(grid, name, n, values);
}

zl_id zlWriteOrigin(zl_id grid, double x, double y, double z) {
    const double origin[] = {x, y, z};
    return zlpWriteDoubleAttribute(grid, "Origin", 3, origin);
}

zl_id zlReadOrigin(zl_id grid, double& x, double& y, double& z) {
    double origin[3];
    const zl_id status = zlpReadDoubleAttribute(grid, "Origin", 3, origin);
    if (status < 0) return status;
    x = origin[0];
    y = origin[1];
    z = origin[2];
    return status;
}

zl_id zlWriteCoordsK(zl_id grid, int n, const double* values) {
    int dimensions = 0;
    if (const zl_id status = zlReadNumDimensions(grid, dimensions); status < 0) return status;
    return dimensions == 3 ? write_grid_values(grid, "CoordsK", n, values) : zl_wrong_grid_dimensions;
}

zl_id zlWriteExtrusion(zl_id grid, int layers, int n, const double* values) {
    enum { per_layer = 0, per_corner = 2, per_cell = 3 };
    int type = 0;
    if (const zl_id status = zlReadExtrudeType(grid, type); status < 0) return status;
    if (type != per_layer && type != per_corner && type != per_cell) return zl_wrong_extrusion_type;

    double expected = layers;  // cannot overflow, and is exact for any count that fits n
    if (type != per_layer) {
        int ni = 0, nj = 0;
        if (const zl_id status = zlReadNumI(grid, ni); status < 0) return status;
        if (const zl_id status = zlReadNumJ(grid, nj); status < 0) return status;
        const double more = type == per_corner ? 1 : 0;
        expected *= (ni + more) * (nj + more);
    }
    if (n != expected) return zl_wrong_extrusion_count;
    // The values can be written only once: the number of layers follows them, so that the two always agree.
    const zl_id status = write_grid_values(grid, "Extrudevals", n, values);
    return status < 0 ? status : write_attribute_value(grid, "Extrudelayers", layers);
}

}  // namespace kor
