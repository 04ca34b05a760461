#include "base/result_check.h"

#include <set>

#include "base/messages.h"
#include "base/text.h"

namespace kor {

namespace {

std::set<std::string> reported;

}  // namespace

void report_no_number(const std::string& file, const std::string& dataset) {
    const std::string place = "  File: " + trimmed(file) + (dataset.empty() ? "" : ", dataset " + dataset);
    if (reported.insert(place).second) diag_print_warning("A result is no number: ", place);
}

void stop_if_results_are_no_numbers() {
    if (reported.empty()) return;
    message_lines lines = {"The run has reached its end, but some of its results are no numbers: "};
    lines.insert(lines.end(), reported.begin(), reported.end());
    lines.push_back("  Look for input outside its range, such as a negative coefficient");
    diag_print_error(lines);
}

}  // namespace kor
