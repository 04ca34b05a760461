// What the files of the sediment card reader share: its parts, and the forms of values that they have in
// common.
#pragma once

#include <string>
#include <vector>

#include "base/card_values.h"
#include "sediment/setup/sed_keywords.h"

namespace kor {

// Each takes the card when it knows its name.
bool size_class_cards(text_stream& cards, const std::string& card);
bool bed_layer_cards(text_stream& cards, const std::string& card);

// The lists take the lengths nsed and nlay, the latter at least 1, and keep the records that they have.
void size_class_grow();
void bed_layer_grow();

// The one value of a card: a number or a word.
template <class Number>
Number card_value(text_stream& cards, counted_in card = {}) {
    Number value{};
    card_read(cards, card, value);
    return value;
}
inline std::string card_word(text_stream& cards) {
    std::string word;
    card_read(cards, word);
    return word;
}

// The code of the card's word. One that the table does not have gets a warning, and the code `otherwise`.
int card_keyword(text_stream& cards, const keyword_table& words, int otherwise);
// Such a word leaves the code as it is.
card_entry keyword_card(std::vector<std::string_view> names, int& code, const keyword_table& words);
// A file and a path in it, as they are written.
card_entry file_and_path_card(std::vector<std::string_view> names, std::string& file, std::string& path);

// The whole number that a card begins with; the run stops unless it lies in this range.
int card_count(text_stream& cards, int least, int most);
// A count of size classes, which must not be below that of the cards before it.
int card_class_count(text_stream& cards);
// The values behind such a count. Without enough of them the list is empty, or the run stops.
std::vector<float> card_list_or_none(text_stream& cards, int count, counted_in card);
std::vector<float> card_list(text_stream& cards, int count, counted_in card);

// A file that the set-up will read, and a path inside it.
void card_read_input(text_stream& cards, std::string& file, std::string& path);

}  // namespace kor
