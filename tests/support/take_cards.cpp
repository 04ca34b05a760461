#include "support/take_cards.h"

namespace kor {

std::vector<std::string> take_cards(bool (*reader)(text_stream& cards, const std::string& card),
                                    const std::string& text) {
    text_stream cards = text_stream::from_text(text, "case.korcards");
    std::vector<std::string> unknown;
    std::string_view line;
    while (cards.next_line(line))
        if (const std::string card = first_word(line); !reader(cards, card)) unknown.push_back(card);
    return unknown;
}

}  // namespace kor
