#include "base/busy_file.h"

#include <linux/magic.h>
#include <sys/vfs.h>

#include <cerrno>
#include <chrono>
#include <thread>

#include "base/files.h"
#include "base/interruption.h"
#include "base/messages.h"

namespace kor {

busy_file::busy_file(std::string_view name) : name_(name) {}

void busy_file::wait_a_moment() {
    if (!named_)
        diag_print_warning("Another program has a file of this run in use: ", "  " + name_,
                           "  The run waits until it is free");
    named_ = true;
    obey_interruption();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
}

bool is_in_windows_folder(const std::string& file) {
    const std::string folder = system_path(file).parent_path().string();
    struct statfs about;
    if (::statfs(folder.empty() ? "." : folder.c_str(), &about) != 0) return false;
    const auto kind = unsigned(about.f_type);
    return kind == SMB_SUPER_MAGIC || kind == CIFS_SUPER_MAGIC || kind == SMB2_SUPER_MAGIC;
}

bool is_barred(const std::string& file) {
    return errno == EBUSY || (errno == ENOENT && file_exists(file));  // removed, but still open
}

bool when_free(const std::string& file, const std::function<bool()>& action) {
    busy_file others(file);
    while (!action()) {
        const int cause = errno;
        if ((cause != EACCES && cause != EBUSY) || !is_in_windows_folder(file)) {
            errno = cause;
            return false;
        }
        others.wait_a_moment();
    }
    return true;
}

}  // namespace kor
