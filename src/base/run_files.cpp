#include "base/run_files.h"

#include <algorithm>
#include <optional>

#include "base/files.h"
#include "base/held_log.h"
#include "base/messages.h"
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
    file_names inputs, possible_inputs, outputs, continued;
    std::vector<owned_output> owned;
    std::string initial_state;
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
bool same_place(const std::string& name, const std::string& other) {
    std::error_code ignored;
    const auto place = [&](const std::string& file) {
        return std::filesystem::weakly_canonical(std::filesystem::absolute(system_path(file)), ignored);
    };
    return same_file(name, other) || place(name) == place(other);
}

void check_not_written(const std::string& input) {
    if (const std::string* output = find_file(watched->outputs, input)) stop_at_clash(input, *output);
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
}

void note_output(std::string_view given) {
    if (!watched) return;
    const std::string name = trimmed(given);
    if (same_file(name, watched->initial_state)) stop_at_clash(watched->initial_state, name);
    if (has_name(watched->outputs, name)) return;  // inputs since then have been compared with it
    for (const file_names* inputs : {&watched->inputs, &watched->possible_inputs})
        if (const std::string* input = find_file(*inputs, name)) stop_at_clash(*input, name);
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
    note_output(name);
}

void note_state_files(std::string_view initial, std::string_view saved) {
    if (!watched) return;
    check_not_written(trimmed(initial));
    note_own_output(saved, &watched->initial_state);
    watched->initial_state = trimmed(initial);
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
