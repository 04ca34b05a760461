#include "base/network_folder.h"

#include <linux/magic.h>
#include <sys/vfs.h>

#include "base/files.h"

namespace kor {

namespace {

// The system's number for a kind of file system; 0 when there is no such folder.
unsigned kind_of_folder(const std::string& file) {
    const std::string folder = system_path(file).parent_path().string();
    struct statfs about;
    return ::statfs(folder.empty() ? "." : folder.c_str(), &about) == 0 ? unsigned(about.f_type) : 0;
}

}  // namespace

bool is_in_windows_folder(const std::string& file) {
    const unsigned kind = kind_of_folder(file);
    return kind == SMB_SUPER_MAGIC || kind == CIFS_SUPER_MAGIC || kind == SMB2_SUPER_MAGIC;
}

bool is_in_nfs_folder(const std::string& file) { return kind_of_folder(file) == NFS_SUPER_MAGIC; }

}  // namespace kor
