// What the run starts from, and when it saves its state for a later run.
#include "base/card_values.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/run_state.h"
#include "base/text.h"
#include "output/output.h"
#include "state/flow_state.h"
#include "state/output_state.h"

namespace kor {

void hotstart_default() {
    hotstart = hotstart_state{};
    hotstart.hotstart_file = run.card_dir + "Hot_Start.h5";
}

namespace {

void read_ic_file(text_stream& cards) {
    std::string name;
    card_read(cards, name);
    const std::string word = uppercase(name);
    hotstart.cold_start = word.starts_with("DEFAULT") || word.starts_with("NONE");
    // A bare name means the case's own state, where a run leaves it: another one in the working directory
    // must not take its place.
    const std::string file = filepath(name).empty() ? output_file(name) : input_file(name);
    hotstart.ic_file = hotstart.cold_start ? "NONE" : file;
}

void read_hotstart_file(text_stream& cards) {
    std::string name;
    card_read(cards, name);
    hotstart.hotstart_file = output_file(name);
}

void read_ic_date(text_stream& cards) {
    hotstart.ic_time = (cal2realday(card_read_date(cards)) - timing.start_daynum) * 24.0;
}

void read_hotstart_time(text_stream& cards) {
    hotstart.hotstart_out_time = card_read_real(cards, "hrs", "hrs");
    hotstart.hotstart_once = hotstart.hotstart_write_on = true;
}

void read_hotstart_interval(text_stream& cards) {
    card_read(cards, counted_in{"hrs"}, hotstart.hotstart_interval);
    hotstart.hotstart_recurring = hotstart.hotstart_write_on = true;
}

}  // namespace

bool hotstart_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"INITIAL_STARTUP_FILE", "INITIAL_CONDITION_FILE"}, read_ic_file},
        {{"INITIAL_CONDITION_TIME"},
         [](text_stream& in) { hotstart.ic_time = card_read_real(in, "hrs", "hrs"); }},
        {{"INITIAL_CONDITION_DATE_TIME"}, read_ic_date},
        {{"HOT_START_OUTPUT_FILE", "HOT_START_FILE"}, read_hotstart_file},
        {{"HOT_START_TIME"}, read_hotstart_time},
        {{"AUTO_HOT_START_INTERVAL", "HOT_START_INTERVAL", "HOT_START_OUTPUT_INTERVAL"},
         read_hotstart_interval},
    };
    return table.read(cards, card);
}

void hotstart_print() {
    message_lines lines = {"", hotstart.cold_start ? "Cold Start" : "Hot Start"};
    if (hotstart.hotstart_write_on && hotstart.hotstart_once)
        lines.push_back("  Hot Start Output Time:    " + fixed(hotstart.hotstart_out_time, 8, 2) + " hrs");
    if (hotstart.hotstart_write_on && hotstart.hotstart_recurring)
        lines.push_back("  Hot Start Recurring Interval: " + fixed(hotstart.hotstart_interval, 6, 2) +
                        " hrs");
    diag_print_message(lines);
}

}  // namespace kor
