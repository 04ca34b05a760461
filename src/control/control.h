// The program's course: choosing the run, setting the flow model up, the time loop, and the reports around
// them.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "base/messages.h"
#include "base/text_stream.h"

namespace kor {

// The run's input files, mode and steering methods, from the command line or, without arguments, from
// prompts.
void get_input_files(const std::vector<std::string>& arguments);
void print_banner();  // starts the diagnostic file afresh

void flow_driver();  // one flow simulation from set-up to end
void flow_setup();
void derive_initial_flow();          // the state of the first step from the initial levels and velocities
void warn_of_settings_beyond_run();  // once the clock stands at the start
bool before_end();                   // whether the run has another step to make
void flow_time_advance();

// Gives the card names of a file, one line after the other, as every pass over the file sees them: comments,
// but no blank lines.
class card_lines {
  public:
    explicit card_lines(text_stream& cards, int most = std::numeric_limits<int>::max())
        : cards_(cards), left_(most) {}
    bool next(std::string& card);

  private:
    text_stream& cards_;
    input_place place_{[this] { return cards_.place(); }};
    int left_;
};

extern double run_cpu_start, run_clock_start;  // at the start stamp, s
double run_clock_elapsed();                    // s since then, never 0
void run_start_stamp();
void run_end_summary();
void steering_print();

void debug_default();
bool debug_cards(text_stream& cards, const std::string& card);
void debug_print();

}  // namespace kor
