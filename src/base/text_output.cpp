#include "base/text_output.h"

#include "base/files.h"
#include "base/messages.h"
#include "base/result_check.h"
#include "base/run_files.h"
#include "base/text.h"

namespace kor {

text_output::text_output(std::string_view file_name, start where) : name_(trimmed(file_name)) {
    note_output(name_);
    out_.open(system_path(name_), where == at_end ? std::ios::app : std::ios::out);
    if (!out_) diag_print_error("Could not write file: ", name_, system_cause());
}

void text_output::numbers(const std::string& text) {
    if (text.find_first_of("nN") != text.npos) report_no_number(name_);  // NaN, nan, Inf, inf
    line(text);
}

void text_output::flush() {
    out_.flush();
    if (!out_) diag_print_error("Could not write file: ", name_, system_cause());
}

void text_output::close() {
    flush();
    out_.close();
}

}  // namespace kor
