// The forms of values that several sediment cards have.
#include "sediment/setup/sed_card_reading.h"

#include "base/card_choices.h"
#include "base/fixed_text.h"
#include "base/run_files.h"
#include "base/run_state.h"

namespace kor {

namespace {

// Numbers may run over several lines; messages and a second reading need the stream behind the card's own.
void back_to_line(text_stream& cards, int line) {
    while (cards.line_number() > line) cards.step_back();
}

}  // namespace

int card_keyword(text_stream& cards, const keyword_table& words, int otherwise) {
    constexpr int unknown = -1;
    const std::string word = card_word(cards);
    if (const int code = words.code(word, unknown); code != unknown) return code;
    // A setting that no card has given will take the first name. Asking for NONE where it holds is no fault.
    const std::string in_force = words.name(std::max(otherwise, words.first_code));
    if (word != in_force) warn_unknown_choice(cards, word, in_force);
    return otherwise;
}

card_entry keyword_card(std::vector<std::string_view> names, int& code, const keyword_table& words) {
    return {std::move(names), [&](text_stream& cards) { code = card_keyword(cards, words, code); }};
}

void card_read_input(text_stream& cards, std::string& file, std::string& path) {
    card_read(cards, file, path);
    file = input_file(file);
    note_input(file);
}

card_entry file_and_path_card(std::vector<std::string_view> names, std::string& file, std::string& path) {
    return {std::move(names), [&](text_stream& cards) { card_read_input(cards, file, path); }};
}

int card_count(text_stream& cards, int least, int most) {
    const int line = cards.line_number();
    const int count = card_value<int>(cards);
    back_to_line(cards, line);
    if (count < least || count > most)
        card_error(cards, "The number must lie between " + free_form(least) + " and " + free_form(most));
    return count;
}

std::vector<float> card_list_or_none(text_stream& cards, int count, counted_in card) {
    const int line = cards.line_number();
    std::vector<float> values(count);
    std::string name;
    cards.step_back();
    free_reader fields(cards);
    if (fields.read(name, count, values) && !fields.cut_by_slash()) {
        warn_of_ignored_unit(cards, fields.rest_of_line(), card);
        return values;
    }
    back_to_line(cards, line);
    return {};
}

std::vector<float> card_list(text_stream& cards, int count, counted_in card) {
    std::vector<float> values = card_list_or_none(cards, count, card);
    if (values.empty()) card_error(cards, free_form(count) + " numbers must follow the count");
    return values;
}

}  // namespace kor
