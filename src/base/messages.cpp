#include "base/messages.h"

#include <omp.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <mutex>
#include <utility>

#include "base/files.h"
#include "base/held_log.h"
#include "base/run_files.h"
#include "base/text.h"
#include "base/written_file.h"

namespace kor {

std::string diag_file;

namespace {

const input_place* innermost_place = nullptr;
int failed_writes = 0;

std::recursive_mutex writing;  // a parallel loop may report a fatal error: its lines stay together

std::string joined(const message_lines& lines) {
    std::string text;
    for (const std::string& line : lines) text += trimmed(line) + "\n";
    return text;
}

struct held_log {
    std::string name, text;
    written_file::start where = written_file::at_end;
};
std::vector<held_log> held_logs;

bool log_is_busy = false;  // what is said of that reaches the console alone

void write_log_file(const std::string& name, const std::string& text, written_file::start where) {
    log_is_busy = true;
    written_file log(name, where);
    const bool written = log.write(text) && log.close();
    log_is_busy = false;
    if (!written) {
        const message_lines lines = {"Could not write the diagnostic file: ", name, system_cause()};
        diag_file.clear();  // the report itself must not need the log
        diag_print_error(lines);
    }
}

// In a network folder it takes longer to open the log than to write to it, or than a short step. So what only
// the log gets waits for the next message, unless nothing has been written for a while.
std::string waiting_lines;
std::chrono::steady_clock::time_point last_write;

void write_log(const std::string& message, written_file::start where) {
    if (log_is_busy) return;
    const std::string text = std::exchange(waiting_lines, "") + message;
    last_write = std::chrono::steady_clock::now();
    if (diag_file.empty()) return;
    if (!log_is_held()) return write_log_file(diag_file, text, where);
    held_logs.back().text += text;
    if (where == written_file::anew) held_logs.back().where = where;
}

void write_both(const std::string& text) {
    const std::lock_guard lock(writing);
    std::cout << text << std::flush;
    write_log(text, written_file::at_end);
}

}  // namespace

input_place::input_place(std::function<std::string()> place)
    : place_(std::move(place)), outer_(std::exchange(innermost_place, this)) {}
input_place::~input_place() { innermost_place = outer_; }

std::string system_cause() {
    return "  Cause: " + std::string(errno != 0 ? std::strerror(errno) : "unknown");
}

void console_line(std::string_view line) {
    const std::lock_guard lock(writing);
    std::cout << line << std::endl;
}

void console_wait(std::string_view line) {
    console_line(line);
    std::string answer;
    if (isatty(STDIN_FILENO) && isatty(STDOUT_FILENO)) std::getline(std::cin, answer);
}

void log_lines(const message_lines& lines) {
    const std::lock_guard lock(writing);
    if (diag_file.empty()) return;
    waiting_lines += joined(lines);
    if (std::chrono::steady_clock::now() - last_write > std::chrono::seconds(1)) log_flush();
}

void log_flush() {
    if (!waiting_lines.empty()) write_log("", written_file::at_end);
}

void log_restart() {
    waiting_lines.clear();
    write_log("", written_file::anew);
}

void log_hold() { held_logs.push_back({diag_file, ""}); }
bool log_is_held() { return !held_logs.empty() && held_logs.back().name == diag_file; }

void log_release() {
    for (const held_log& log : std::exchange(held_logs, {})) write_log_file(log.name, log.text, log.where);
}

void log_keep_out_of(const std::string& file) {
    std::erase_if(held_logs, [&](const held_log& log) { return same_file(log.name, file); });
    if (diag_file == file || same_file(diag_file, file)) diag_file.clear();
}

void diag_print_message(const message_lines& lines) { write_both(joined(lines)); }

void diag_print_report(const message_lines& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    write_both(text);
}

void diag_print_warning(const message_lines& lines) { write_both("\nWARNING: " + joined(lines) + "\n"); }

void diag_warn_lost_results(const message_lines& lines) {
    ++failed_writes;
    diag_print_warning(lines);
}

void diag_stop_if_results_lost() {
    if (failed_writes > 0)
        diag_print_error("Results are missing: the run has reached its end, but could not write them all",
                         "  Failed writes: " + std::to_string(failed_writes) + " (see the warnings above)");
}

void diag_print_error(const message_lines& lines) {
    const std::lock_guard lock(writing);
    std::string text = joined(lines);
    if (innermost_place)
        if (const std::string place = innermost_place->place_(); text.find(place) == std::string::npos)
            text += "  " + place + "\n";
    write_both("\nERROR: " + text);
    for (held_log& log : held_logs)
        log.where = written_file::at_end;  // the inputs are not all known: lose nothing
    log_release();
    release_claims();  // it may wait here for days
    console_wait("   Press any key to continue.");
    // An exception cannot leave a parallel region, not even one of a single thread.
    if (omp_get_level() > 0) std::quick_exit(1);
    throw fatal_stop(text);
}

}  // namespace kor
