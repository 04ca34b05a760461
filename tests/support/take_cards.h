#pragma once

#include <string>
#include <vector>

#include "base/text_stream.h"

namespace kor {

// Offers the card of each line to a card reader, as the set-up does; returns the names that it does not know.
std::vector<std::string> take_cards(bool (*reader)(text_stream& cards, const std::string& card),
                                    const std::string& text);

}  // namespace kor
