// What the open boundaries offer to the set-up.
#pragma once

#include <string>

#include "base/array.h"
#include "base/text_stream.h"

namespace kor {

void bound_default();
bool bound_cards(text_stream& cards, const std::string& card);
void bound_init();
void bound_print();

// Gives the dummy cell behind every open boundary face the value of the boundary cell.
void bound_copy_ghost(cell_array<float>& values);

}  // namespace kor
