#include "base/clocks.h"

#include <chrono>
#include <ctime>

#include "base/fixed_text.h"
#include "base/messages.h"

namespace kor {

std::vector<watch_rec> watches;

double cpu_seconds() { return double(std::clock()) / CLOCKS_PER_SEC; }

double clock_seconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

date_time local_time() {
    using namespace std::chrono;
    const auto now = system_clock::now();
    const std::time_t second = system_clock::to_time_t(floor<seconds>(now));
    std::tm tm{};
    localtime_r(&second, &tm);
    const auto fraction = duration_cast<milliseconds>(now - floor<seconds>(now));
    return {tm.tm_year + 1900,
            tm.tm_mon + 1,
            tm.tm_mday,
            tm.tm_hour,
            tm.tm_min,
            tm.tm_sec,
            static_cast<int>(fraction.count())};
}

double wall_seconds(const date_time& time) {
    return time.hour * 3600.0 + time.minute * 60.0 + time.second + time.millisecond * 0.001 +
           cal2daynum(time.year, time.month, time.day) * 86400.0;
}

double wall_seconds() { return wall_seconds(local_time()); }

void watch_default() { watches.clear(); }

void watch_init() {
    watches.clear();
    watches.reserve(max_watches);
}

void watch_free() { watches = {}; }

void watch_summary() { diag_print_message(left("Watches", 32) + "ON"); }

int watch_index(std::string_view name) {
    const std::string key = left(name, 30);
    for (std::size_t i = 0; i < watches.size(); ++i)
        if (watches[i].name == key) return static_cast<int>(i) + 1;
    if (watches.size() == max_watches)
        diag_print_error(" Maximum size of watches " + free_form(max_watches) + " exceeded");
    watches.emplace_back().name = key;
    return static_cast<int>(watches.size());
}

int watch_start(std::string_view name) {
    const int index = watch_index(name);
    watch_rec& watch = watches[index - 1];
    if (watch.running) {
        diag_print_warning(" Trying to starts running watch: ", name);
        return index;
    }
    watch.cpu_start = cpu_seconds();
    watch.clock_start = wall_seconds();
    watch.used = watch.running = true;
    return index;
}

void watch_stop(std::string_view name) { watch_stop(watch_index(name)); }

void watch_stop(int index) {
    if (index < 1 || index > max_watches)
        diag_print_error(" Invalid watch index: " + free_form(index) + " > " + free_form(max_watches));
    if (index > static_cast<int>(watches.size()) || !watches[index - 1].used)
        diag_print_error(" Trying to stop inactive watch: " + free_form(index));
    watch_rec& watch = watches[index - 1];
    watch.cpu_total += cpu_seconds() - watch.cpu_start;
    watch.clock_total += wall_seconds() - watch.clock_start;
    watch.running = false;
}

void watch_report() {
    message_lines lines = {"", " Watch Name                    Clock Time (sec)   CPU Time (sec)"};
    for (const watch_rec& watch : watches)
        lines.push_back(" " + watch.name + fixed(watch.clock_total, 10, 4) + "      " +
                        fixed(watch.cpu_total, 10, 4));
    diag_print_message(lines);
}

}  // namespace kor
