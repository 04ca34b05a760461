#include "wave/input/cycles.h"

#include <charconv>

#include "base/files.h"
#include "base/run_files.h"
#include "base/text_output.h"
#include "wave/input/reading.h"
#include "wave/wave_messages.h"

namespace kor {

cycle_label read_cycle_label(const std::string& sim_name) {
    constexpr std::string_view label = "wvsteer";
    constexpr std::size_t extension = 4;
    std::string_view name = std::string_view(sim_name).substr(0, sim_name.find("  "));
    name.remove_suffix(std::min(extension, name.size()));
    if (!name.ends_with(label)) return {};
    name.remove_suffix(label.size());
    name.remove_prefix(name.find_last_of("/\\") + 1);

    int cycle = 0;
    const char* end = name.data() + name.size();
    if (std::from_chars(name.data(), end, cycle).ptr != end) cycle = 0;
    return {true, cycle};
}

int completed_cycles(const std::string& counter_file, const cycle_label& label,
                     const char* first_cycle_message) {
    constexpr int most_cycles = 100'000'000;
    if (!file_exists(counter_file)) return 0;
    const reading_back counter;
    text_stream in(counter_file);
    int cycles = 0;
    if (read_free(in, cycles) != read_status::ok || cycles > most_cycles)
        stop_at_line(in, "Could not read the number of the cycle");
    if (!label.is_cycle(1)) return std::max(cycles, 0);
    wave_say(first_cycle_message);
    return 0;
}

void count_cycle(const std::string& counter_file, int completed) {
    text_output counter(counter_file);
    counter.line(free_record(completed + 1));
    counter.close();
    wave_say_lines({" ", " *** Please check Cycle Number ***"});
    wave_say("     You are in Cycle", completed + 1);
    wave_say_lines({"     Check Cycle Number is correct not!!",
                    " *** Modify " + counter_file + " for correct cycle?", " "});
}

}  // namespace kor
