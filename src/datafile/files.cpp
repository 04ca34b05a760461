// Creation, opening and closing of data files, their stamp at the root, and the groups of each kind.

#include "datafile/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>

#include "base/busy_file.h"
#include "base/descriptor.h"
#include "datafile/dataset_primitives.h"
#include "datafile/library.h"
#include "datafile/object_primitives.h"

namespace kor {
namespace {

constexpr float library_version = 2.0f;
constexpr char file_type_text[] = "Zelb";

enum class locks { of_hdf5, none };

h5_properties access_properties(locks kind) {
    h5_properties access(H5Pcreate(H5P_FILE_ACCESS));
    H5Pset_fclose_degree(access, H5F_CLOSE_STRONG);
    if (kind == locks::none) H5Pset_file_locking(access, false, true);
    return access;
}

h5_file open_hdf5(const std::string& name, bool read_only, locks kind) {
    return h5_file(H5Fopen(name.c_str(), read_only ? H5F_ACC_RDONLY : H5F_ACC_RDWR, access_properties(kind)));
}

// Some network folders have no locks: nobody's is in the way there.
bool is_refused(int file, int lock) {
    return ::flock(file, lock | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EACCES);
}

// A lock that readers do not know, against others that write beside them. On NFS all locks are of one kind,
// so that a reader's can refuse this one; the answers there tell of no writer.
bool lock_beside_readers(int file) {
    for (int looks_left = 2; looks_left > 0; --looks_left) {
        if (lock_bytes(file, F_WRLCK)) return true;
        if (lock_in_the_way(file) == F_WRLCK) return false;
    }
    return true;
}

// HDF5 locks every open file: for itself alone to write, together with others to read. Who writes beside
// readers shares their lock, which keeps those out who want the file for themselves.
bool lock_to_write(int file) {
    return !is_refused(file, LOCK_EX) || (!is_refused(file, LOCK_SH) && lock_beside_readers(file));
}

// In folders of Windows readers, too, keep everyone from writing.
enum class users { none, readers, writer };

users other_users(const std::string& name) {
    descriptor file(::open(name.c_str(), O_RDWR | O_CLOEXEC));  // else NFS gives no lock for writing
    if (file < 0 && is_barred(name)) return users::writer;
    if (file < 0) file = descriptor(::open(name.c_str(), O_RDONLY | O_CLOEXEC));
    if (file < 0 || !is_refused(file, LOCK_EX)) return users::none;
    return is_in_windows_folder(name) || !lock_to_write(file) ? users::writer : users::readers;
}

bool is_open_here(const std::string& name) {
    std::vector<hid_t> files(H5Fget_obj_count(H5F_OBJ_ALL, H5F_OBJ_FILE));
    H5Fget_obj_ids(H5F_OBJ_ALL, H5F_OBJ_FILE, files.size(), files.data());
    return std::ranges::any_of(files, [&](hid_t file) {
        std::string opened(H5Fget_name(file, nullptr, 0), '\0');
        H5Fget_name(file, opened.data(), opened.size() + 1);
        return same_file(opened, name);
    });
}

// HDF5 by itself writes no file that others read, and opens none at all where there are no locks.
h5_file open_without_its_locks(const std::string& name, bool read_only) {
    // Nobody begins to write between this lock and the one on the opened file.
    const descriptor guard(::open(name.c_str(), (read_only ? O_RDONLY : O_RDWR) | O_CLOEXEC));
    if (guard < 0 || is_refused(guard, LOCK_SH) || (!read_only && is_in_windows_folder(name))) return {};
    h5_file opened = open_hdf5(name, read_only, locks::none);
    if (opened < 0) return opened;
    const int file = descriptor_of(opened);
    if (read_only ? is_refused(file, LOCK_SH) : !lock_to_write(file)) opened.reset();
    return opened;
}

bool is_reported(const std::string& cause) {
    int count = 0;
    std::vector<std::string> messages;
    zlGetNumErrorMessages(count);
    zlGetErrorMessages(count, messages);
    return std::ranges::any_of(
        messages, [&](const std::string& message) { return message.find(cause) != message.npos; });
}

zl_id write_stamp(zl_id file) {
    const zl_id status = zlpWriteStringDset(file, "File Type", file_type_text);
    if (status < 0) return status;
    return zlpWriteDsetFloat(file, "File Version", creation_of({1}, {1}, {}, -1), &library_version);
}

zl_id zlpCreateFile(const std::string& name, zl_id& file, bool overwrite, bool in_memory) {
    constexpr std::size_t memory_increment = 10000;
    file = -1;
    zlpPrepareForFile();
    const h5_properties access = access_properties(locks::none);
    if (in_memory) {
        if (const zl_id status = H5Pset_fapl_core(access, memory_increment, false); status < 0) return status;
    } else if (overwrite && other_users(name) != users::none) {  // HDF5 would empty it before it sees that
        zlpAddErrorMessage("The file is in use by another program: " + name);
        return zl_failed;
    }
    H5check();
    h5_file created;
    for (busy_file others(name);; others.wait_a_moment()) {
        zlpClearErrorList();
        created.out() =
            H5Fcreate(name.c_str(), overwrite ? H5F_ACC_TRUNC : H5F_ACC_EXCL, H5P_DEFAULT, access);
        // A folder of Windows keeps the name of a removed file until everyone has closed it.
        if (created >= 0 || file_exists(name) || !is_reported(std::strerror(EEXIST))) break;
    }
    if (created >= 0) lock_to_write(descriptor_of(created));  // HDF5 fails where there are none
    const zl_id status = created < 0 ? zl_id(created) : write_stamp(created);
    return file = status < 0 ? status : created.release();
}

zl_id open_file(const std::string& name, bool read_only, zl_id& file) {
    file = -1;
    zlpPrepareForFile();
    H5check();
    h5_file opened = open_hdf5(name, read_only, locks::of_hdf5);
    if (opened < 0) opened = open_without_its_locks(name, read_only);
    if (opened < 0) return H5Fis_hdf5(name.c_str()) > 0 ? zl_not_zelb : zl_not_hdf5;
    std::string file_type;
    if (zlpReadStringDset(opened, "File Type", file_type) < 0 || file_type != file_type_text)
        return zl_not_zelb;
    zlpClearErrorList();  // of what the first try has left there
    return file = opened.release();
}

zl_id create_group(zl_id parent, const std::string& path, const char* grouptype, zl_id& group) {
    return group = zlpCreateGroupPath(parent, path, grouptype);
}

zl_id open_group(zl_id parent, const std::string& path, zl_id& group) {
    return group = H5Gopen2(parent, path.c_str(), H5P_DEFAULT);
}

// A group with its fixed subgroups: all of them or a failure.
struct subgroup {
    const char *name, *grouptype;
};
template <std::size_t n>
zl_id create_group_family(zl_id parent, const std::string& path, const char* grouptype,
                          const subgroup (&members)[n], zl_id& group) {
    h5_group top(zlpCreateGroupPath(parent, path, grouptype));
    group = top;
    if (top < 0) return zl_failed;
    for (const subgroup& member : members) {
        if (h5_group(zlpCreateGroupPath(top, member.name, member.grouptype)) < 0) {
            group = zl_failed;
            return zl_failed;
        }
    }
    return top.release();
}

}  // namespace

// ---- Files

zl_id zlCreateFile(const std::string& name, zl_id& file, bool overwrite) {
    return zlpCreateFile(name, file, overwrite, false);
}

zl_id zlCreateInMemoryFile(const std::string& name, zl_id& file) {
    return zlpCreateFile(name, file, true, true);
}

zl_id zlOpenFile(const std::string& name, zl_id& file, bool read_only) {
    constexpr int most_tries = 20;
    busy_file others(name);
    for (int tries_left = most_tries;;) {
        const zl_id status = open_file(name, read_only, file);
        if (status >= 0 || read_only || !file_exists(name) || is_open_here(name)) return status;
        if (zlIsFileBusy(name)) {
            others.wait_a_moment();
            tries_left = most_tries;
        } else if (--tries_left == 0) {  // nobody has let go of it just now: it is damaged
            return status;
        }
    }
}

bool zlIsFileBusy(const std::string& name) {
    return other_users(system_path(name).string()) == users::writer;
}

std::string zlOpenFailureCause(const std::string& name, zl_id status) {
    if (zlIsFileBusy(name)) return "It is in use by another program";
    return status == zl_not_hdf5 ? "It does not exist or is no HDF5 file"
                                 : "It is damaged, or its root has no dataset \"File Type\" that reads " +
                                       std::string(file_type_text);
}

zl_id zlCloseFile(zl_id file) { return H5Fclose(file); }

std::string zlWriteFailureCause(const std::string& name) {
    if (::access(name.c_str(), W_OK) != 0 && errno != ENOENT) return std::strerror(errno);
    if (is_reported("No room on the disk")) return "No room on the disk";
    const auto reported = [](std::initializer_list<int> errors) -> std::string {
        for (const int error : errors)
            if (is_reported(std::strerror(error))) return std::strerror(error);
        return "";
    };
    if (const std::string cause = reported({ENOSPC, EDQUOT, EFBIG, EROFS}); !cause.empty()) return cause;
    if (zlIsFileBusy(name)) return "The file is locked by another program";
    return reported({EACCES, ENOENT});
}

zl_id zlGetLibraryVersion(float& version) {
    version = library_version;
    return 1;
}

zl_id zlGetFileVersion(zl_id file, float& version) {
    return zlpReadDset1D(file, "File Version", 1, H5T_FLOAT, native_type<float>(), &version);
}

zl_id zlWriteDebugLine(const std::string& text, int number) {
    std::ofstream debug("dbg.txt", std::ios::app);
    debug << text << ':' << number << '\n';
    debug.close();
    return debug.good() ? 0 : zl_failed;
}

// ---- Groups

zl_id zlCreateGenericGroup(zl_id parent, const std::string& path, zl_id& group) {
    return create_group(parent, path, "Generic", group);
}
zl_id zlCreateMaterialSimulationGroup(zl_id parent, const std::string& path, zl_id& group) {
    return create_group(parent, path, "Material Simulation", group);
}
zl_id zlCreateStationGroup(zl_id parent, const std::string& path, zl_id& group) {
    return create_group(parent, path, "Station", group);
}
zl_id zlCreateGridGroup(zl_id parent, const std::string& path, zl_id& group) {
    return create_group(parent, path, "GRID", group);
}
zl_id zlCreateMeshGroup(zl_id parent, const std::string& path, zl_id& group) {
    return create_group_family(parent, path, "MESH", {{"Nodes", "NodeGroup"}, {"Elements", "ElemGroup"}},
                               group);
}
zl_id zlCreateCrossSectionGroup(zl_id parent, const std::string& path, zl_id& group) {
    return create_group_family(parent, path, "XSECS",
                               {{"CrossSectionGeometry", "GeomGroup"},
                                {"LineProperties", "LineGroup"},
                                {"PointProperties", "PointGroup"},
                                {"Profiles", "ProfilesGroup"},
                                {"XSECS", "XSECSGroup"}},
                               group);
}

zl_id zlCreateCoordinateGroup(zl_id file, zl_id& group) {
    if (create_group(file, "Coordinates", "Coordinates", group) < 0) return group;
    const int version = 2;
    const zl_id status = zlpWriteIntAttribute(group, "Version", 1, &version);
    return status < 0 ? status : 1;
}

zl_id zlOpenCoordinateGroup(zl_id parent, zl_id& group) { return open_group(parent, "Coordinates", group); }
zl_id zlCreatePropertyGroup(zl_id parent, zl_id& group) {
    return create_group(parent, "PROPERTIES", "PROPERTIES", group);
}
zl_id zlOpenPropertyGroup(zl_id parent, zl_id& group) { return open_group(parent, "PROPERTIES", group); }
zl_id zlOpenGroup(zl_id parent, const std::string& path, zl_id& group) {
    return open_group(parent, path, group);
}
zl_id zlCloseGroup(zl_id group) { return H5Gclose(group); }

zl_id zlGetGroupPathSize(zl_id group, int& length) {
    return length = static_cast<int>(H5Iget_name(group, nullptr, 0));
}

zl_id zlGetGroupPath(zl_id group, int length, std::string& path) {
    return length < 2 ? zl_failed : zlpGetObjectPath(group, path);
}

// ---- Groups of one kind

zl_id zlGetGroupPathsSizeForMeshes(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, "MESH", count, length, false);
}
zl_id zlGetGroupPathsForMeshes(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, "MESH", count, length, paths, false);
}
zl_id zlGetGroupPathsSizeForGrids(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, "GRID", count, length, false);
}
zl_id zlGetGroupPathsForGrids(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, "GRID", count, length, paths, false);
}
zl_id zlGetGroupPathsSizeForCrossSections(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, "XSECS", count, length, false);
}
zl_id zlGetGroupPathsForCrossSections(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, "XSECS", count, length, paths, false);
}
zl_id zlGetGroupPathsSizeForGeometricPaths(zl_id start, int& count, int& length) {
    return zlpCountGroupsOfType(start, "GEOMETRIC PATHS", count, length, false);
}
zl_id zlGetGroupPathsForGeometricPaths(zl_id start, int count, int length, std::vector<std::string>& paths) {
    return zlpGetGroupPathsOfType(start, "GEOMETRIC PATHS", count, length, paths, false);
}

}  // namespace kor
