#pragma once

#include <string>

#include "base/messages.h"

namespace kor {

// What the run would have reported when it stops in the call; empty when it does not stop.
template <class Call>
std::string fatal_message(Call call) {
    try {
        call();
    } catch (const fatal_stop& stop) {
        return stop.what();
    }
    return "";
}

}  // namespace kor
