// What wind, atmospheric pressure and rain offer to the set-up.
#pragma once

#include <string>

#include "base/text_stream.h"

namespace kor {

void wind_default();
bool wind_cards(text_stream& cards, const std::string& card);
void wind_init();
void wind_print();

}  // namespace kor
