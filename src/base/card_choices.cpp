#include "base/card_choices.h"

#include <utility>

namespace kor {

namespace {

message_lines early_warnings;

}  // namespace

std::string last_card_name(const text_stream& cards) { return first_word(cards.line(cards.line_number())); }

void warn_unknown_choice(const text_stream& cards, std::string_view word, std::string_view in_force,
                         message_lines heading) {
    message_lines lines = std::move(heading);
    if (lines.empty()) lines.push_back("Unknown choice on card " + last_card_name(cards));
    lines.push_back("  The word \"" + std::string(word) + "\" is not known; the choice in force is " +
                    std::string(in_force));
    lines.push_back("  " + cards.place());
    diag_print_warning(lines);
    if (!diag_file.empty()) return;
    lines.front().insert(0, "WARNING: ");
    early_warnings.insert(early_warnings.end(), lines.begin(), lines.end());
    early_warnings.emplace_back();
}

void log_early_choice_warnings() { log_lines(std::exchange(early_warnings, {})); }

}  // namespace kor
