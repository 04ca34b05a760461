// Geometric paths: one plane of locations for each time, with running extremes of each coordinate.
#include "datafile/geom_paths.h"

#include <algorithm>
#include <array>
#include <limits>

#include "datafile/disk_room.h"
#include "datafile/fixed_table.h"
#include "datafile/named_items.h"
#include "datafile/object_primitives.h"

namespace kor {
namespace {

constexpr int axes = 3;
constexpr hsize_t times_per_chunk = 10, paths_per_chunk = 20;
using coordinates = std::array<double, axes>;

zl_id fail(zl_id status, const char* message) {
    zlpAddErrorMessage(message);
    return status;
}

zl_id write_time(zl_id group, double time, int compression) {
    if (dataset_exists(group, "Times")) return zlpAppendDset1DDouble(group, "Times", 1, &time);
    const zl_id status = zlpWriteDsetDouble(
        group, "Times", creation_of({1}, {H5S_UNLIMITED}, {times_per_chunk}, compression), &time);
    return status < 0 ? fail(status, "Error-Unable to write Geometric Path times") : status;
}

zl_id create_locations(zl_id group, int paths, const double* locations, int compression, double null_value) {
    const hsize_t n = paths;
    zlpDsetCreation record = creation_of({1, n, axes}, {H5S_UNLIMITED, H5S_UNLIMITED, axes},
                                         {1, paths_per_chunk, axes}, compression);
    zlpSetDsetCreationFill(record, native_type<double>(), &null_value);
    return zlpWriteDsetDouble(group, "Locations", record, locations);
}

// Whether a plane of so many paths can follow those stored; makes room for new ones when told to.
zl_id fit_paths(zl_id group, int paths, bool make_room) {
    open_dataset stored;
    if (stored.open(group, "Locations") < 0)
        return fail(zl_failed, "Error-Geometric Paths data is not simple");
    if (stored.rank() != axes || stored.size[2] != axes)
        return fail(zl_failed, "Error-Can't get Geometric Paths data info");
    if (hsize_t(paths) < stored.size[1])
        return fail(zl_failed, "Error-Can't reduce the number of Geometric Paths");
    const extents wider{stored.size[0], hsize_t(paths), axes};
    if (hsize_t(paths) > stored.maximum[1] ||
        (make_room && wider != stored.size && H5Dset_extent(stored.id, wider.data()) < 0)) {
        return fail(zl_failed, "Error-Can't extend the space of the Geometric Paths");
    }
    return 1;
}

zl_id rewrite_extremes(zl_id group, const char* name, const coordinates& values) {
    return H5Awrite(h5_attribute(H5Aopen(group, name, H5P_DEFAULT)), native_type<double>(), values.data());
}

zl_id widen_extremes(zl_id group, int paths, const double* locations) {
    constexpr double largest = std::numeric_limits<double>::max();
    coordinates lowest, highest;
    lowest.fill(largest);
    highest.fill(-largest);
    const bool have_mins = zlpAttributeExists(group, "GeompathMins"),
               have_maxs = zlpAttributeExists(group, "GeompathMaxs");
    if (have_mins != have_maxs)
        return fail(zl_failed, "Error-Inconsistend mins and maxes of Geometric Paths");
    if (!have_mins) {
        if (zlpWriteDoubleAttribute(group, "GeompathMins", axes, lowest.data()) < 0 ||
            zlpWriteDoubleAttribute(group, "GeompathMaxs", axes, highest.data()) < 0) {
            return fail(zl_failed, "Error-Can't setup mins and maxes of Geometric Paths");
        }
    } else {
        if (const zl_id status = zlpReadDoubleAttribute(group, "GeompathMins", axes, lowest.data());
            status < 0)
            return status;
        if (const zl_id status = zlpReadDoubleAttribute(group, "GeompathMaxs", axes, highest.data());
            status < 0)
            return status;
    }
    for (int path = 0; path < paths; ++path) {
        for (int axis = 0; axis < axes; ++axis) {
            const double value = *locations++;
            if (value < lowest[axis]) lowest[axis] = value;
            if (value > highest[axis]) highest[axis] = value;
        }
    }
    const zl_id status = rewrite_extremes(group, "GeompathMins", lowest);
    return status < 0 ? status : rewrite_extremes(group, "GeompathMaxs", highest);
}

zl_id stored_extent(zl_id group, const char* name, int rank, int dimension, int& extent) {
    open_dataset stored;
    const zl_id status = stored.open(group, name);
    if (status == zl_wrong_object) return zl_wrong_rank;
    if (status < 0) return status;
    if (stored.rank() != rank || !fits_int(stored.size[dimension])) return zl_failed;
    extent = static_cast<int>(stored.size[dimension]);
    return 1;
}

// Reads the blocks of count times and paths whose first ones are given, counted from 1.
struct path_block {
    int first_time, times, first_path, paths;
};
zl_id read_locations(zl_id group, const std::vector<path_block>& blocks, double* locations) {
    int dimensions = 0;
    if (zlGetGeomPathDimensionality(group, dimensions) < 0)
        return fail(zl_failed, "Error-Unable to get particle dimensionality");
    if (dimensions != axes) return zl_failed;  // the caller has room for three coordinates
    std::vector<dataset_block> selected;
    for (const path_block& block : blocks) {
        if (std::min({block.first_time, block.times, block.first_path, block.paths}) < 1)
            return zl_wrong_selection;
        selected.push_back({{hsize_t(block.first_time - 1), hsize_t(block.first_path - 1), 0},
                            {hsize_t(block.times), hsize_t(block.paths), axes}});
    }
    return zlpReadDset3DDoublePortions(group, "Locations", selected, locations);
}

}  // namespace

zl_id zlCreateGeomPathGroup(zl_id parent, const std::string& path, const std::string& guid, int compression,
                            zl_id& group, double null_value) {
    group = zlpCreateGroupPath(parent, path, "GEOMETRIC PATHS");
    if (group < 0) return fail(group, "Failure creating Geometric Path Group");
    if (const zl_id status = zlpWriteStringDset(group, "Guid", guid); status < 0)
        return fail(status, "Failure writing GUID for Geometric Path Group");
    if (const zl_id status = write_attribute_value(group, "GeompathCompression", compression); status < 0)
        return fail(status, "Failure writing compression type for Geometric Path Group");
    const zl_id status = write_attribute_value(group, "GeompathNullvalue", null_value);
    return status < 0 ? fail(status, "Failure writing NULLVALUE for Geometric Path Group") : status;
}

zl_id zlWriteGeomPathTimestep(zl_id group, int dimensions, double time, int paths, const double* locations) {
    if (paths <= 0) return fail(zl_failed, "Error-Trying to save a timestep with 0 Geometric Paths");
    if (dimensions != axes) return zl_failed;
    int compression = -1;
    if (const zl_id status = read_attribute_value(group, "GeompathCompression", compression); status < 0)
        return status;

    // All that can refuse the step comes before the first write, so that times and locations stay in step.
    const bool first_step = !dataset_exists(group, "Locations");
    double null_value = 0;
    if (first_step) {
        if (const zl_id status = zlReadGeomPathNullValue(group, null_value); status < 0)
            return fail(status, "Error-Unable to read Geometric Path NullValue");
    } else if (const zl_id status = fit_paths(group, paths, false); status < 0) {
        return status;
    }
    constexpr std::uint64_t with_index = 2;  // that of narrow chunks may be as large as they are
    if (!reserve_room(group, with_index * paths * sizeof(coordinates), bookkeeping::several_items))
        return zl_failed;

    zl_id status = write_time(group, time, compression);
    if (status < 0) return status;
    if (first_step) {
        status = create_locations(group, paths, locations, compression, null_value);
    } else {
        status = fit_paths(group, paths, true);
        if (status >= 0) status = zlpAppendDset3DDouble(group, "Locations", 1, paths, axes, locations);
    }
    return status < 0 ? status : widen_extremes(group, paths, locations);
}

zl_id zlReadGeomPathNullValue(zl_id group, double& null_value) {
    return read_attribute_value(group, "GeompathNullvalue", null_value);
}
zl_id zlGetNumGeomPaths(zl_id group, int& paths) { return stored_extent(group, "Locations", 3, 1, paths); }
zl_id zlGetNumGeomPathTimes(zl_id group, int& times) { return stored_extent(group, "Times", 1, 0, times); }
zl_id zlGetGeomPathDimensionality(zl_id group, int& dimensions) {
    return stored_extent(group, "Locations", 3, 2, dimensions);
}
zl_id zlReadGeomPathTimes(zl_id group, int n, double* times) {
    return zlpReadDset1DDouble(group, "Times", n, times);
}

zl_id zlReadGeomPathLocationsAtTime(zl_id group, int time, int first_path, int count, double* locations) {
    return read_locations(group, {{time, 1, first_path, count}}, locations);
}
zl_id zlReadGeomPathLocationsForPath(zl_id group, int path, int first_time, int count, double* locations) {
    return read_locations(group, {{first_time, count, path, 1}}, locations);
}
zl_id zlReadGeomPathLocationsForPaths(zl_id group, int n, const int* paths, int first_time, int count,
                                      double* locations) {
    std::vector<path_block> blocks;
    for (int i = 0; i < n; ++i) blocks.push_back({first_time, count, paths[i], 1});
    return read_locations(group, blocks, locations);
}

}  // namespace kor
