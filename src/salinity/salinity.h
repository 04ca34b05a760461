// What salinity transport offers to the set-up and the time loop.
#pragma once

#include <string>

#include "base/text_stream.h"

namespace kor {

void sal_default();
bool sal_cards(text_stream& cards, const std::string& card);
void sal_init();
void sal_start_from_field();  // all time levels and the boundaries' start values from salinity.sal
void sal_print();
void sal_imp();  // one time step

}  // namespace kor
