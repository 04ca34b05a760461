// What output, hot start and statistics offer to the set-up and the time loop.
#pragma once

#include <string>

#include "base/text_stream.h"
#include "state/output_state.h"

namespace kor {

void output_default();
bool output_cards(text_stream& cards, const std::string& card);
void output_init();
// Once the whole set-up has succeeded: the results of an earlier run go, and the files of this one begin.
void output_begin();
void output_print();
void output_write();  // acts when an output time has come
// The fields of a step that failed. The second is for one that the run may repeat: it writes only the first
// ten.
void diag_output();
void diag_repeated_step();

void hotstart_default();
bool hotstart_cards(text_stream& cards, const std::string& card);
void hotstart_print();
void hotstart_prepare();  // once the cards are read
void ic_read();           // initial-condition or hot-start file
void hotstart_init();     // the state that follows from it
void hotstart_write();    // acts when its time has come
void hotstart_write_now();

void stat_default();
bool stat_cards(text_stream& cards, const std::string& card);
void stat_init();
void stat_print();
void flow_stat();  // each acts when its time has come
void sed_stat();
void sal_stat();
void wave_stat();    // No run calls it.
void stat_resume();  // on a hot start, once the clock is set: fits the windows to the time that is left
// Whether the run ends, at that time in s, before the group has taken its last sample and is written.
bool stat_is_cut_off(const stat_group& group, double run_end);

void obs_cell_init();
void save_point_init();

// Forms the wave forcing anew from the waves on the flow grid and shows the cells where it is unsound.
// No run calls it.
void nan_check_waves();

}  // namespace kor
