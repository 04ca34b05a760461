#include "base/run_files.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstddef>
#include <functional>
#include <optional>
#include <thread>
#include <utility>

#include "base/descriptor.h"
#include "base/files.h"
#include "base/held_log.h"
#include "base/messages.h"
#include "base/run_state.h"
#include "base/text.h"

namespace kor {

namespace {

// Names are kept, and their files looked up at each comparison: a file may be replaced during the run, and
// the system gives the number of a removed file to the next new one.
using file_names = std::vector<std::string>;

struct owned_output {
    std::string name;
    const void* owner;
};
struct watched_files {
    file_names inputs, possible_inputs, outputs, continued, claimed, shared_logs;
    std::vector<owned_output> owned;
    std::string initial_state;
    bool continues_run = false;      // and so adds to its results
    std::vector<descriptor> claims;  // sockets and logs
    int first_log = -1;
};
std::optional<watched_files> watched;
int own_readers = 0;

bool has_name(const file_names& names, const std::string& name) {
    return std::ranges::find(names, name) != names.end();
}

// The name under which the list has this file; null when it has not.
const std::string* find_file(const file_names& names, const std::string& name) {
    const auto found =
        std::ranges::find_if(names, [&](const std::string& other) { return same_file(name, other); });
    return found == names.end() ? nullptr : &*found;
}

[[noreturn]] void stop_at_clash(const std::string& input, const std::string& output) {
    log_keep_out_of(input);
    diag_print_error("A result of this run would take the place of one of its inputs: ", "  Input:  " + input,
                     "  Result: " + output, "  Give one of them another name");
}

// Outputs are compared before they exist.
std::filesystem::path place_of(const std::string& file) {
    std::error_code ignored;
    return std::filesystem::weakly_canonical(std::filesystem::absolute(system_path(file)), ignored);
}

bool same_place(const std::string& name, const std::string& other) {
    return same_file(name, other) || place_of(name) == place_of(other);
}

// Files are closed between two records and some are replaced, so no lock on them could tell that their run
// goes on. A socket without a file, named after theirs, can: the system frees the name when the process ends,
// however that happens. The folder counts as what it is, not by its path: under the same path another
// container may have another one. Empty when there is no folder, and so nothing to keep.
std::string claim_name(const std::string& file) {
    const std::filesystem::path place = place_of(file);
    struct stat folder = {};
    if (::stat(place.parent_path().c_str(), &folder) != 0) return "";
    return "kor " + std::to_string(folder.st_dev) + " " + std::to_string(folder.st_ino) + " " +
           std::to_string(std::hash<std::string>()(place.filename().string()));
}

// False when another run has it. One that was killed takes a moment to end.
bool becomes_free(const std::function<bool()>& is_taken) {
    for (int tries_left = 30; is_taken(); --tries_left) {
        if (tries_left == 0) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return true;
}

bool take_name(const std::string& name) {
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    name.copy(address.sun_path + 1, name.size());  // behind a zero, which says that there is no file
    const socklen_t length = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    const int claim = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (claim < 0) return true;
    watched->claims.emplace_back(claim);
    return becomes_free([&] {
        return ::bind(claim, reinterpret_cast<const sockaddr*>(&address), length) != 0 && errno == EADDRINUSE;
    });
}

// Bytes of a log that runs lock are far behind its end: a lock where it is would keep everyone from writing
// in folders of Windows.
constexpr off_t byte_of_log = off_t(1) << 62, first_byte_of_names = off_t(1) << 61;

// Other computers, and containers with networks of their own, do not see a name that is taken here. They do
// see a lock on the log, if they share it. They number the folder's device otherwise, but not the folder.
bool lock_name(const std::string& name) {
    const std::string without_device = name.substr(name.find(' ', std::string("kor ").size()));
    const off_t byte = first_byte_of_names + off_t(std::uint32_t(std::hash<std::string>()(without_device)));
    return becomes_free([&] { return !lock_bytes(watched->first_log, F_WRLCK, byte, 1); });
}

// Another user's log becomes this run's own, unless a run of theirs may still write it.
void take_over_log(const std::string& name) {
    const descriptor log(::open(system_path(name).c_str(), O_RDONLY | O_CLOEXEC));
    if (lock_in_the_way(log, byte_of_log, 1) != F_UNLCK) {
        log_keep_out_of(name);
        diag_print_error("A run of another user may still be writing this log: ", "  " + name,
                         "  Wait for its end and remove the file, or work in another folder");
    }
    replace_by_own_copy(name);
}

void check_not_written(const std::string& input) {
    if (const std::string* output = find_file(watched->outputs, input)) stop_at_clash(input, *output);
}

// A name with a folder counts from the working directory, where another case may have a file like it. One
// that begins with the card file's folder has been found there.
void warn_of_namesake(const std::string& input) {
    const std::string folder = trimmed(run.card_dir), beside_cards = folder + input;
    if (filepath(input).empty() || system_path(input).is_absolute() || !file_exists(beside_cards) ||
        input.starts_with(folder) || same_file(input, beside_cards))
        return;
    diag_print_warning("Two files have the name of an input: " + input,
                       "  Read, from the working directory:  " + place_of(input).string(),
                       "  Not read, from the card file's folder: " + place_of(beside_cards).string());
}

void require_writable(const std::string& name) {
    const auto only_its_user_can_add = [&] { return watched->continues_run && is_foreign_file(name); };
    if (only_its_user_can_add()) replace_by_own_copy(name);
    if (may_write(name) && !only_its_user_can_add()) return;
    log_keep_out_of(name);
    diag_print_error("This run may not write one of its results: ", "  " + name,
                     "  The file is write-protected, or its folder is closed",
                     "  Lift that, or give the result another name or folder");
}

}  // namespace

file_watch::file_watch() { watched.emplace(); }
file_watch::~file_watch() { watched.reset(); }

void note_input(std::string_view given) {
    if (!watched || own_readers > 0) return;
    const std::string name = trimmed(given);
    if (has_name(watched->inputs, name) || !file_exists(name) || find_file(watched->continued, name)) return;
    check_not_written(name);
    watched->inputs.push_back(name);
    warn_of_namesake(name);
}

void note_output(std::string_view given) {
    if (!watched) return;
    const std::string name = trimmed(given);
    if (same_file(name, watched->initial_state)) stop_at_clash(watched->initial_state, name);
    if (has_name(watched->outputs, name)) return;  // inputs since then have been compared with it
    for (const file_names* inputs : {&watched->inputs, &watched->possible_inputs})
        if (const std::string* input = find_file(*inputs, name)) stop_at_clash(*input, name);
    require_writable(name);
    watched->outputs.push_back(name);
}

void note_own_output(std::string_view given, const void* owner) {
    if (!watched || trimmed(given).empty()) return;
    const std::string name = trimmed(given);
    for (const owned_output& other : watched->owned) {
        if (other.owner == owner || !same_place(other.name, name)) continue;
        log_keep_out_of(name);
        diag_print_error("Two results of this run would have the same file: ", "  " + name,
                         "  Give one of them another name");
    }
    watched->owned.push_back({name, owner});
    if (owner != &diag_file) claim_file(name);  // runs in one folder share a log
    note_output(name);
}

void claim_file(std::string_view given) {
    if (!watched) return;
    const std::string file = trimmed(given), name = claim_name(file);
    if (name.empty() || has_name(watched->claimed, name)) return;
    if (!take_name(name) || !lock_name(name)) {
        for (const std::string& log : watched->shared_logs) log_keep_out_of(log);
        diag_print_error("Another run is still using this file: ", "  " + file,
                         "  Wait for its end, or give one of the two other files or another working folder");
    }
    watched->claimed.push_back(name);
}

// Every run has a lock on its log. One that gets it for itself alone, for a moment, is the only one.
bool claim_log(std::string_view name) {
    if (!watched) return true;
    if (is_foreign_file(name)) take_over_log(trimmed(name));
    const int log = ::open(system_path(name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (log < 0) return true;  // the first message will tell
    watched->claims.emplace_back(log);
    if (watched->first_log < 0) watched->first_log = log;
    const bool alone = lock_bytes(log, F_WRLCK, byte_of_log, 1);
    lock_bytes(log, F_RDLCK, byte_of_log, 1);
    if (!alone) watched->shared_logs.push_back(trimmed(name));
    return alone;
}

void release_claims() {
    if (!watched) return;
    watched->claims.clear();
    watched->first_log = -1;
}

void note_state_files(std::string_view initial, std::string_view saved) {
    if (!watched) return;
    check_not_written(trimmed(initial));
    note_own_output(saved, &watched->initial_state);
    watched->initial_state = trimmed(initial);
    watched->continues_run = !watched->initial_state.empty();
}

void note_continued(std::string_view name) {
    if (!watched) return;
    if (same_file(name, watched->initial_state)) watched->initial_state.clear();
    std::erase_if(watched->inputs, [&](const std::string& input) { return same_file(name, input); });
    watched->continued.push_back(trimmed(name));
}

reading_back::reading_back() { ++own_readers; }
reading_back::~reading_back() { --own_readers; }

possible_inputs::possible_inputs(std::vector<std::string> names) {
    if (watched) watched->possible_inputs = std::move(names);
}
possible_inputs::~possible_inputs() {
    if (watched) watched->possible_inputs.clear();
}

bool same_file(std::string_view name, std::string_view other) {
    std::error_code ignored;
    return std::filesystem::equivalent(system_path(name), system_path(other), ignored);
}

}  // namespace kor
