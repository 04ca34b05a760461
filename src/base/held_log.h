// A file that is there under the log's name may be an input, or the log of a run that goes on. The log then
// waits in memory until the set-up, which finds all inputs, releases it, or an error ends the run. Written by
// messages.cpp.
#pragma once

#include <string>

namespace kor {

void log_hold();
bool log_is_held();
void log_release();
void log_keep_out_of(const std::string& file);  // which has turned out to be an input or another run's

}  // namespace kor
