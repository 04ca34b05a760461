// The clocks of the process and a table of named stop-watches that add up over several starts and stops.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/calendar.h"

namespace kor {

double cpu_seconds();                        // user and system time of the process
double clock_seconds();                      // of a clock that never steps back. No run calls it.
date_time local_time();                      // now
double wall_seconds(const date_time& time);  // since day 0, local time
double wall_seconds();                       // now

struct watch_rec {
    bool used = false;  // started at least once
    bool running = false;
    std::string name;                             // 30 characters
    double cpu_start = 0.0, cpu_total = 0.0;      // s
    double clock_start = 0.0, clock_total = 0.0;  // s
};
inline constexpr int max_watches = 50;
extern std::vector<watch_rec> watches;

// No run calls these.
void watch_default();
void watch_init();
void watch_free();
void watch_summary();
int watch_index(std::string_view name);  // counts from 1; a new name gets a new watch
int watch_start(std::string_view name);  // returns the watch's index
void watch_stop(std::string_view name);
void watch_stop(int index);
void watch_report();

}  // namespace kor
