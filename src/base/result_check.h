// A result that is no number is written like any other, so that it can be looked at. The run warns, once for
// each dataset or text file, and goes on; but it cannot end as a success any more.
#pragma once

#include <string>

namespace kor {

void report_no_number(const std::string& file, const std::string& dataset = "");
void stop_if_results_are_no_numbers();  // at the program's end

}  // namespace kor
