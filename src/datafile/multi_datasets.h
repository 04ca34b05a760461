#pragma once

#include <string>
#include <vector>

#include "datafile/model_call.h"

// Groups that hold the datasets of one mesh or grid, marked with its identifier ("Guid", at most 36
// characters).

namespace kor {

// What becomes of a file that is already there.
enum zl_write_mode { zl_new_file = 1, zl_empty_group = 2, zl_keep_all = 3 };

// Opens or makes a file, in it the group at `path` for the mesh or grid `guid`, and below that the group at
// `subpath`, which it gives back (the group itself when empty). A group of another mesh or grid is refused.
zl_id zlSetupToWriteDatasets(const std::string& file_name, const std::string& path,
                             const std::string& subpath, const std::string& guid, int mode, zl_id& file,
                             zl_id& group);
zl_id zlpSetupToWriteDatasets(const std::string& file_name, const std::string& path,
                              const std::string& subpath, const std::string& guid, int mode, zl_id& file,
                              zl_id& group, bool in_memory);
zl_id zlCreateMultiDatasetsGroup(zl_id parent, const std::string& path, const std::string& guid,
                                 zl_id& group);
zl_id zlGetGroupPathsSizeForMultiDatasets(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForMultiDatasets(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlReadMultiDatasetsGuid(zl_id group, std::string& guid);
// The group "Datasets" of a mesh or grid, made when it is missing.
zl_id zlOpenDatasetsGroup(zl_id mesh_or_grid, zl_id& group);

inline constexpr model_call<zlSetupToWriteDatasets> zelb_setup_to_write_datasets{};
inline constexpr model_call<zlCreateMultiDatasetsGroup> zelb_create_multi_datasets_group{};
inline constexpr model_call<zlGetGroupPathsSizeForMultiDatasets>
    zelb_get_group_paths_size_for_multi_datasets{};
inline constexpr model_call<zlGetGroupPathsForMultiDatasets> zelb_get_group_paths_for_multi_datasets{};
inline constexpr model_call<zlReadMultiDatasetsGuid> zelb_read_multi_datasets_guid{};
inline constexpr model_call<zlOpenDatasetsGroup> zelb_open_datasets_group{};

}  // namespace kor
