// The way to talk to the user: every message goes to the console first and is then appended to the diagnostic
// log, which is open only while a message is written.
#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace kor {

// Thrown by diag_print_error after it has reported; only the main program catches it and ends with status 1.
// Everything on the way (files, data-file handles) closes itself.
struct fatal_stop : std::runtime_error {
    using std::runtime_error::runtime_error;  // what(): the reported lines
};

extern std::string diag_file;  // name of the diagnostic log; empty: console only

using message_lines = std::vector<std::string>;

void diag_print_message(const message_lines& lines);
void diag_print_report(const message_lines& lines);  // as they stand, trailing blanks too
void diag_print_warning(const message_lines& lines);
[[noreturn]] void diag_print_error(const message_lines& lines);

template <class... Lines>
void diag_print_message(std::string_view line1, const Lines&... lines) {
    diag_print_message(message_lines{std::string(line1), std::string(lines)...});
}
template <class... Lines>
void diag_print_warning(std::string_view line1, const Lines&... lines) {
    diag_print_warning(message_lines{std::string(line1), std::string(lines)...});
}
template <class... Lines>
[[noreturn]] void diag_print_error(std::string_view line1, const Lines&... lines) {
    diag_print_error(message_lines{std::string(line1), std::string(lines)...});
}

// Warns of results that could not be written. The run goes on, but it cannot end as a success any more: the
// second routine, the program's last, then stops it.
void diag_warn_lost_results(const message_lines& lines);
void diag_stop_if_results_lost();

// Names the input that is read while this lives: an error that stops the run ends with it, unless the message
// has the name already. The innermost one counts.
class input_place {
  public:
    explicit input_place(std::function<std::string()> place);
    ~input_place();
    input_place(const input_place&) = delete;
    input_place& operator=(const input_place&) = delete;

  private:
    friend void diag_print_error(const message_lines& lines);
    std::function<std::string()> place_;
    const input_place* outer_;
};

// A line for a message that says why the system has just refused to open or write a file.
std::string system_cause();

// A line for the console alone, written as it stands.
void console_line(std::string_view line);
// The same, then waits for an answer when a person is at the console; a script must not hang there.
void console_wait(std::string_view line);
// Lines for the log alone. They may wait for the next message, which takes them along.
void log_lines(const message_lines& lines);
void log_flush();  // for the last of them
// Starts the log afresh.
void log_restart();

}  // namespace kor
