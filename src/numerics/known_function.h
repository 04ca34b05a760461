// Functions that a caller chooses once and a hot loop calls for every face.
#pragma once

#include <type_traits>

namespace kor {

// Calls body with the chosen function. One of the Known functions is passed as a compile-time constant, so
// that the loops in body are compiled for it and hold no indirect call.
template <auto... Known, class Function, class Body>
void with_known_function(Function chosen, Body&& body) {
    const bool known = ((chosen == Known && (body(std::integral_constant<Function, Known>{}), true)) || ...);
    if (!known) body(chosen);
}

}  // namespace kor
