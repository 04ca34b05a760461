// Sets up files for the datasets of one mesh or grid, without touching those of another.
#include "datafile/multi_datasets.h"

#include <filesystem>

#include "datafile/dataset_primitives.h"
#include "datafile/files.h"
#include "datafile/object_primitives.h"
#include "datafile/properties.h"

namespace kor {
namespace {

constexpr char grouptype[] = "MULTI DATASETS";
constexpr int guid_room = 37;

zl_id read_guid(zl_id group, const std::string& name, std::string& guid) {
    std::vector<std::string> texts;
    const zl_id status = zlReadStringProperty(group, name, 1, guid_room, texts);
    if (status >= 0) guid = texts[0];
    return status;
}

// Opens the file that is there unless a new one is wanted. A file that does not open is never replaced.
zl_id open_or_create(const std::string& name, int mode, bool in_memory, zl_file& file, bool& created) {
    std::error_code unknown;
    created = mode == zl_new_file || !std::filesystem::exists(name, unknown);
    if (!created) return zlOpenFile(name, file.out(), false);
    if (in_memory) return zlCreateInMemoryFile(name, file.out());
    return zlCreateFile(name, file.out(), mode == zl_new_file);
}

bool belongs_to(zl_id group, const std::string& guid) {
    std::string stored;
    return zlpGroupIsOfType(group, grouptype) && zlReadMultiDatasetsGuid(group, stored) >= 0 &&
           stored == guid;
}

}  // namespace

zl_id zlSetupToWriteDatasets(const std::string& file_name, const std::string& path,
                             const std::string& subpath, const std::string& guid, int mode, zl_id& file,
                             zl_id& group) {
    return zlpSetupToWriteDatasets(file_name, path, subpath, guid, mode, file, group, false);
}

zl_id zlpSetupToWriteDatasets(const std::string& file_name, const std::string& path,
                              const std::string& subpath, const std::string& guid, int mode, zl_id& file,
                              zl_id& group, bool in_memory) {
    file = group = -1;
    zl_file open_file;
    bool created = false;
    if (const zl_id status = open_or_create(file_name, mode, in_memory, open_file, created); status < 0)
        return status;

    h5_group datasets = open_group_quietly(open_file, path);
    if (datasets.is_open()) {
        if (!belongs_to(datasets, guid)) return zl_failed;
    } else {
        created = true;
        if (zlCreateMultiDatasetsGroup(open_file, path, guid, datasets.out()) < 0) return zl_failed;
    }

    h5_group target;
    if (subpath.empty()) {
        target = std::move(datasets);
        if (mode == zl_empty_group && !created) {
            zlpUnlinkGroupMembers(target);
            if (zlpWriteStringDset(target, "Guid", guid) < 0) return zl_failed;
        }
    } else {
        if (!created) target = open_group_quietly(datasets, subpath);
        if (!target.is_open()) {
            if (zlCreateGenericGroup(datasets, subpath, target.out()) < 0) return zl_failed;
        } else if (mode == zl_empty_group) {
            zlpUnlinkGroupMembers(target);
        }
    }
    group = target.release();
    file = open_file.release();
    return 1;
}

zl_id zlCreateMultiDatasetsGroup(zl_id parent, const std::string& path, const std::string& guid,
                                 zl_id& group) {
    group = zlpCreateGroupPath(parent, path, grouptype);
    return group < 0 ? group : zlpWriteStringDset(group, "Guid", guid);
}

zl_id zlGetGroupPathsSizeForMultiDatasets(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, grouptype, count, length, false);
}
zl_id zlGetGroupPathsForMultiDatasets(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, grouptype, count, length, paths, false);
}

zl_id zlReadMultiDatasetsGuid(zl_id group, std::string& guid) { return read_guid(group, "Guid", guid); }

zl_id zlOpenDatasetsGroup(zl_id mesh_or_grid, zl_id& group) {
    if (!zlpGroupIsOfType(mesh_or_grid, "MESH") && !zlpGroupIsOfType(mesh_or_grid, "GRID"))
        return group = zl_failed;
    group = open_group_quietly(mesh_or_grid, "Datasets").release();
    if (group > 0) return group;
    std::string guid;
    zl_id status;
    {
        const quiet_errors quiet;  // a mesh without an identifier is no failure
        status = read_guid(mesh_or_grid, "PROPERTIES/Guid", guid);
    }
    if (status < 0) return group = zlpCreateGroupPath(mesh_or_grid, "Datasets", grouptype);
    status = zlCreateMultiDatasetsGroup(mesh_or_grid, "Datasets", guid, group);
    return status < 0 ? status : group;
}

}  // namespace kor
