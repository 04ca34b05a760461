// What the wave model offers to the program start and the steering. Its record is state/wave_state.h.
#pragma once

#include <string>
#include <vector>

namespace kor {

// Reads a simulation's files and opens its results. The steering calls it once, before the first wave run.
void wave_set_up();

// Alone: one whole simulation, with its set-up. Steered: the next input spectrum, on the depth, water level
// and current that the steering has put into the record.
void wave_main();

// The files that the set-up of a steered run may read, whatever its options; none without steering.
std::vector<std::string> wave_possible_inputs();

// Empties the record and closes the files that stay open from one steered call to the next.
void wave_default();

}  // namespace kor
