// Cards whose value is one word of a fixed set. A word that such a card does not know stops nothing, but it
// must not pass in silence: the run would go on with another method than the one that was meant.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "base/card_values.h"

namespace kor {

// One keyword of a fixed set, with its code and its name in summaries.
struct card_choice {
    std::string_view keyword;
    int code;
    std::string_view name;
};
// The first choice whose keyword equals the word; null when there is none.
template <class Choices>
const card_choice* find_choice(const Choices& choices, std::string_view word) {
    for (const card_choice& choice : choices)
        if (choice.keyword == word) return &choice;
    return nullptr;
}

// The stream stands behind the card. A heading of the caller's own names the card itself.
void warn_unknown_choice(const text_stream& cards, std::string_view word, std::string_view in_force,
                         message_lines heading = {});

// Some cards are read before the log exists: gives it their warnings, which the console has shown already.
void log_early_choice_warnings();

std::string last_card_name(const text_stream& cards);

// A word that stands for its place in a table of names, counted from `first`; others leave the code.
template <class Names>
void card_read_choice(text_stream& cards, const Names& names, int& code, int first = 0) {
    std::string word;
    card_read(cards, word);
    const auto found = std::find(names.begin(), names.end(), word);
    if (found != names.end())
        code = int(found - names.begin()) + first;
    else
        warn_unknown_choice(cards, word, names[code - first]);
}

}  // namespace kor
