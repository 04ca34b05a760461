// Room on the disk, set aside before a data file grows.

#include "datafile/disk_room.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>

#include "datafile/hdf5_support.h"

namespace kor {
namespace {

bool can_grow_to(int descriptor, std::uint64_t size) {
    rlimit longest{RLIM_INFINITY, RLIM_INFINITY};
    ::getrlimit(RLIMIT_FSIZE, &longest);
    if (size > longest.rlim_cur) return false;

    struct stat now;
    if (::fstat(descriptor, &now) != 0) return true;
    const std::uint64_t more = size - now.st_size;
    // Only taking the blocks tells of a quota, and keeps them from other programs.
    if (::fallocate(descriptor, FALLOC_FL_KEEP_SIZE, now.st_size, more) == 0) return true;
    if (errno == ENOSPC || errno == EDQUOT || errno == EFBIG) {
        [[maybe_unused]] const int gives_blocks_back = ::ftruncate(descriptor, now.st_size);
        return false;
    }
    struct statvfs disk;  // of a file system that cannot set blocks aside
    return ::fstatvfs(descriptor, &disk) != 0 || disk.f_blocks == 0 || more <= disk.f_bavail * disk.f_frsize;
}

}  // namespace

bool reserve_room(zl_id object, std::uint64_t bytes, bookkeeping extra) {
    const quiet_errors quiet;  // a wrong identifier is for the write itself to report
    const h5_file file(H5Iget_file_id(object));
    const int descriptor = descriptor_of(file);
    hsize_t size = 0;  // with what HDF5 has not stored yet
    if (descriptor < 0 || H5Fget_filesize(file, &size) < 0) return true;
    const std::uint64_t chunk_overhead = bytes / 64;  // their index, and values that deflate makes longer
    if (can_grow_to(descriptor, size + bytes + chunk_overhead + std::uint64_t(extra))) return true;
    zlpAddErrorMessage("No room on the disk for the data file to grow");
    return false;
}

}  // namespace kor
