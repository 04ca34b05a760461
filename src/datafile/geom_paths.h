#pragma once

#include <string>

#include "datafile/model_call.h"

// Geometric paths: where a set of moving points was at each time. Their number may grow from one time to the
// next; times before a path began hold the null value. Times and paths count from 1, a location has three
// coordinates.

namespace kor {

zl_id zlCreateGeomPathGroup(zl_id parent, const std::string& path, const std::string& guid, int compression,
                            zl_id& group, double null_value);
// Appends the locations of all paths at one time, path by path.
zl_id zlWriteGeomPathTimestep(zl_id group, int dimensions, double time, int paths, const double* locations);

zl_id zlReadGeomPathNullValue(zl_id group, double& null_value);
zl_id zlGetNumGeomPaths(zl_id group, int& paths);
zl_id zlGetNumGeomPathTimes(zl_id group, int& times);
zl_id zlGetGeomPathDimensionality(zl_id group, int& dimensions);
zl_id zlReadGeomPathTimes(zl_id group, int n, double* times);

// Locations come time by time, within a time in the order of the stored paths.
zl_id zlReadGeomPathLocationsAtTime(zl_id group, int time, int first_path, int count, double* locations);
zl_id zlReadGeomPathLocationsForPath(zl_id group, int path, int first_time, int count, double* locations);
// A path listed twice is read once.
zl_id zlReadGeomPathLocationsForPaths(zl_id group, int n, const int* paths, int first_time, int count,
                                      double* locations);

inline constexpr model_call<zlCreateGeomPathGroup> zelb_create_geom_path_group{};
inline constexpr model_call<zlWriteGeomPathTimestep> zelb_write_geom_path_timestep{};
inline constexpr model_call<zlReadGeomPathNullValue> zelb_read_geom_path_null_value{};
inline constexpr model_call<zlGetNumGeomPaths> zelb_get_num_geom_paths{};
inline constexpr model_call<zlGetNumGeomPathTimes> zelb_get_num_geom_path_times{};
inline constexpr model_call<zlGetGeomPathDimensionality> zelb_get_geom_path_dimensionality{};
inline constexpr model_call<zlReadGeomPathTimes> zelb_read_geom_path_times{};
inline constexpr model_call<zlReadGeomPathLocationsAtTime> zelb_read_geom_path_locations_at_time{};
inline constexpr model_call<zlReadGeomPathLocationsForPath> zelb_read_geom_path_locations_for_path{};
inline constexpr model_call<zlReadGeomPathLocationsForPaths> zelb_read_geom_path_locations_for_paths{};

}  // namespace kor
