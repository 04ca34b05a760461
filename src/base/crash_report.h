// A library may itself crash over a damaged file.
#pragma once

#include <string>

namespace kor {

// While one of these lives, a crash ends the run like an error: with a message that names the file, and with
// status 1. Other crashes are faults of this program and stay as they are.
class crash_report {
  public:
    explicit crash_report(const std::string& file);
    crash_report();  // over the same file as the last one
    ~crash_report();
    crash_report(const crash_report&) = delete;
    crash_report& operator=(const crash_report&) = delete;
};

}  // namespace kor
