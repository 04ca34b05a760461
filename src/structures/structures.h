// What the hydraulic structures offer to the set-up and the flow step.
#pragma once

#include <string>

#include "base/text_stream.h"

namespace kor {

void struct_default();
bool struct_cards(text_stream& cards, const std::string& card);
void struct_init();
void struct_print();

void struct_eddyvis();  // no eddy viscosity on the faces of rubble mounds

}  // namespace kor
