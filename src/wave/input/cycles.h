// Series of separate runs. An outside controller starts the wave model once for each cycle, with simulation
// files named 1wvsteer.sim, 2wvsteer.sim and so on; counter files tell each run how far the earlier ones have
// read the inputs that vary in time. A run that the flow steers has its clock for that, and no counters.
#pragma once

#include <string>

namespace kor {

struct cycle_label {
    bool labelled = false;
    int cycle = 0;  // the number before the label; 0 when there is none

    bool is_cycle(int number) const { return labelled && cycle == number; }
    bool continues_series() const { return labelled && cycle != 1; }
};

cycle_label read_cycle_label(const std::string& sim_name);

// The cycles that a counter file says are done: 0 without the file and, with the message, in a first cycle.
int completed_cycles(const std::string& counter_file, const cycle_label& label,
                     const char* first_cycle_message);

// Counts this run in the file and asks the user to check the number.
void count_cycle(const std::string& counter_file, int completed);

}  // namespace kor
