#include "base/written_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

#include "base/busy_file.h"
#include "base/files.h"

namespace kor {

namespace {

// Of the file itself when the name is empty. The size and times that come with it may be old: asking a server
// for them would first send it all that has been written.
std::array<std::uint64_t, 3> identity_of(int folder, const std::string& name) {
    struct statx found {};
    const int flags = AT_STATX_DONT_SYNC | (name.empty() ? AT_EMPTY_PATH : 0);
    if (::statx(folder, name.c_str(), flags, STATX_INO, &found) != 0) return {};
    return {found.stx_ino, found.stx_dev_major, found.stx_dev_minor};
}

}  // namespace

written_file::written_file(const std::string& name, start where) : name_(system_path(name).string()) {
    busy_file others(name);
    const int flags = O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC | (where == anew ? O_TRUNC : 0);
    while ((file_ = descriptor(::open(name_.c_str(), flags, 0666))) < 0 && is_barred(name))
        others.wait_a_moment();
    if (is_open()) identity_ = identity_of(file_, "");
}

bool written_file::write(std::string_view text) {
    if (!is_open()) return false;
    busy_file others(name_);
    while (!text.empty()) {
        const ssize_t written = ::write(file_, text.data(), text.size());
        if (written >= 0)
            text.remove_prefix(std::size_t(written));
        else if (errno == EACCES || errno == EBUSY)  // only another program can bar a file that is open
            others.wait_a_moment();
        else if (errno != EINTR)
            return false;
    }
    return true;
}

void written_file::send() { ::sync_file_range(file_, 0, 0, SYNC_FILE_RANGE_WRITE); }

bool written_file::is_in_place() const { return is_open() && identity_of(AT_FDCWD, name_) == identity_; }

}  // namespace kor
