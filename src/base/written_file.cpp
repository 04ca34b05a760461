#include "base/written_file.h"

#include <fcntl.h>

#include <cerrno>

#include "base/busy_file.h"
#include "base/files.h"

namespace kor {

written_file::written_file(const std::string& name, start where) : name_(system_path(name).string()) {
    busy_file others(name);
    const int flags = O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC | (where == anew ? O_TRUNC : 0);
    const auto opens = [&] { return (file_ = descriptor(::open(name_.c_str(), flags, 0666))) >= 0; };
    while (!opens() && is_barred(name)) others.wait_a_moment();
    if (!is_open() && errno == EACCES && is_foreign_file(name)) {
        where == anew ? file_delete(name) : replace_by_own_copy(name);
        opens();
    }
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

}  // namespace kor
