#pragma once

#include <string>
#include <vector>

#include "base/files.h"
#include "base/run_files.h"
#include "datafile/library.h"

// Data files and their groups: HDF5 files stamped "Zelb" at the root, made of groups that carry their kind in
// the attribute "Grouptype".

namespace kor {

// ---- Files. A foreign or damaged file gives its status and stays as it is. One that others read is written
// beside them. One that another program keeps from being written is waited for, unless it is to be emptied.

zl_id zlCreateFile(const std::string& name, zl_id& file, bool overwrite);
zl_id zlCreateInMemoryFile(const std::string& name, zl_id& file);  // never on disk, gone when closed
zl_id zlOpenFile(const std::string& name, zl_id& file, bool read_only);
bool zlIsFileBusy(const std::string& name);  // whether zlOpenFile would wait for it in order to write
// Of zlOpenFile, in a user's words.
std::string zlOpenFailureCause(const std::string& name, zl_id status);
zl_id zlCloseFile(zl_id file);  // and everything still open in it
// In a user's words, why the file could not be written just now; empty when that is not known. To be asked
// once the file is closed and before another one is opened.
std::string zlWriteFailureCause(const std::string& name);
zl_id zlGetLibraryVersion(float& version);
zl_id zlGetFileVersion(zl_id file, float& version);
zl_id zlWriteDebugLine(const std::string& text, int number);

// ---- Groups of each kind. One that exists is opened when it is of that kind; else the creation fails.

zl_id zlCreateGenericGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCreateMaterialSimulationGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCreateStationGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCreateGridGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCreateMeshGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCreateCrossSectionGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCreateCoordinateGroup(zl_id file, zl_id& group);
zl_id zlOpenCoordinateGroup(zl_id parent, zl_id& group);
zl_id zlCreatePropertyGroup(zl_id parent, zl_id& group);
zl_id zlOpenPropertyGroup(zl_id parent, zl_id& group);
zl_id zlOpenGroup(zl_id parent, const std::string& path, zl_id& group);
zl_id zlCloseGroup(zl_id group);
zl_id zlGetGroupPathSize(zl_id group, int& length);
zl_id zlGetGroupPath(zl_id group, int length, std::string& path);  // without its leading "/"

// ---- Groups of one kind below a file or group: first their number and longest path (with its NUL), then the
// paths.

zl_id zlGetGroupPathsSizeForMeshes(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForMeshes(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlGetGroupPathsSizeForGrids(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForGrids(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlGetGroupPathsSizeForCrossSections(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForCrossSections(zl_id start, int count, int length, std::vector<std::string>& paths);
zl_id zlGetGroupPathsSizeForGeometricPaths(zl_id start, int& count, int& length);
zl_id zlGetGroupPathsForGeometricPaths(zl_id start, int count, int length, std::vector<std::string>& paths);

// ---- Handles that close themselves, on failures too.

using zl_file = zl_handle<zlCloseFile>;
using zl_group = zl_handle<zlCloseGroup>;

// ---- The models' calls

inline constexpr bool zelb_read_only = true;

// These two take the flag before the handle, and names as the cards give them.
inline void zelb_create_file(const model_text& name, bool overwrite, model_handle_out file, zl_id& status) {
    note_output(std::string(name));
    const crash_report over_file(name);
    status = zlCreateFile(system_path(std::string(name)).string(), file, overwrite);
}
inline void zelb_open_file(const model_text& name, bool read_only, model_handle_out file, zl_id& status) {
    (read_only ? note_input : note_output)(std::string(name));
    const crash_report over_file(name);
    status = zlOpenFile(system_path(std::string(name)).string(), file, read_only);
}
inline constexpr model_call<zlCloseFile> zelb_close_file{};
inline constexpr model_call<zlGetLibraryVersion> zelb_get_library_version{};
inline constexpr model_call<zlGetFileVersion> zelb_get_file_version{};
inline constexpr model_call<zlCreateGenericGroup> zelb_create_generic_group{};
inline constexpr model_call<zlCreateGridGroup> zelb_create_grid_group{};
inline constexpr model_call<zlCreateMeshGroup> zelb_create_mesh_group{};
inline constexpr model_call<zlCreateCrossSectionGroup> zelb_create_cross_section_group{};
inline constexpr model_call<zlCreateCoordinateGroup> zelb_create_coordinate_group{};
inline constexpr model_call<zlOpenCoordinateGroup> zelb_open_coordinate_group{};
inline constexpr model_call<zlCreatePropertyGroup> zelb_create_property_group{};
inline constexpr model_call<zlOpenPropertyGroup> zelb_open_property_group{};
inline constexpr model_call<zlOpenGroup> zelb_open_group{};
inline constexpr model_call<zlCloseGroup> zelb_close_group{};
inline constexpr model_call<zlGetGroupPathSize> zelb_get_group_path_size{};
inline constexpr model_call<zlGetGroupPath> zelb_get_group_path{};
inline constexpr model_call<zlGetGroupPathsSizeForMeshes> zelb_get_group_paths_size_for_meshes{};
inline constexpr model_call<zlGetGroupPathsForMeshes> zelb_get_group_paths_for_meshes{};
inline constexpr model_call<zlGetGroupPathsSizeForGrids> zelb_get_group_paths_size_for_grids{};
inline constexpr model_call<zlGetGroupPathsForGrids> zelb_get_group_paths_for_grids{};
inline constexpr model_call<zlGetGroupPathsSizeForCrossSections>
    zelb_get_group_paths_size_for_cross_sections{};
inline constexpr model_call<zlGetGroupPathsForCrossSections> zelb_get_group_paths_for_cross_sections{};
inline constexpr model_call<zlGetGroupPathsSizeForGeometricPaths>
    zelb_get_group_paths_size_for_geometric_paths{};
inline constexpr model_call<zlGetGroupPathsForGeometricPaths> zelb_get_group_paths_for_geometric_paths{};

}  // namespace kor
