// What the wave model offers to the program start and the steering. Its record is state/wave_state.h.
#pragma once

namespace kor {

// Alone: one whole simulation. Steered: the next input spectrum, on the depth, water level and current that
// the steering has put into the record; the call with steer.wave_run_count 1 does the set-up first.
void wave_main();

// Empties the record and closes the files that stay open from one steered call to the next.
void wave_default();

}  // namespace kor
