#include "base/text_output.h"

#include "base/files.h"
#include "base/messages.h"
#include "base/result_check.h"
#include "base/run_files.h"
#include "base/text.h"

namespace kor {

text_output::text_output(std::string_view file_name, start where) : name_(trimmed(file_name)) {
    note_output(name_);
    out_ = written_file(name_, where);
    if (!out_.is_open()) diag_print_error("Could not write file: ", name_, system_cause());
}

text_output::~text_output() {
    if (out_.is_open()) out_.write(waiting_);
}

text_output& text_output::operator=(text_output&& other) noexcept {
    name_.swap(other.name_);
    std::swap(out_, other.out_);
    waiting_.swap(other.waiting_);  // each text stays with its file
    return *this;
}

void text_output::line(std::string_view text) {
    constexpr std::size_t most_waiting = 65536;
    (waiting_ += text) += '\n';
    if (waiting_.size() > most_waiting) flush();
}

void text_output::numbers(const std::string& text) {
    if (text.find_first_of("nN") != text.npos) report_no_number(name_);  // NaN, nan, Inf, inf
    line(text);
}

void text_output::flush() {
    const bool written = out_.write(waiting_);
    waiting_.clear();
    if (!written) diag_print_error("Could not write file: ", name_, system_cause());
}

void text_output::close() {
    flush();
    if (!out_.close()) diag_print_error("Could not write file: ", name_, system_cause());
}

}  // namespace kor
