#include "base/text_output.h"

#include "base/messages.h"
#include "base/text.h"

namespace kor {

text_output::text_output(std::string_view file_name, start where)
    : name_(trimmed(file_name)), out_(system_path(name_), where == at_end ? std::ios::app : std::ios::out) {
    if (!out_) diag_print_error("Could not write file: ", name_, system_cause());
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
