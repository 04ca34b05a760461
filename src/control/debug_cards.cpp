// The cards that control the diagnostic log and the extra output for debugging.
#include "base/card_values.h"
#include "base/files.h"
#include "base/held_log.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "control/control.h"

namespace kor {

namespace {

// These two cards keep the old value when theirs cannot be read.
template <class Value>
void read_if_possible(text_stream& cards, Value& value) {
    std::string_view line;
    cards.step_back();
    cards.next_line(line);
    std::string name;
    Value read = value;
    free_reader fields(line);
    const bool complete = fields.read(name, read);
    if (fields.cut_by_slash() || (!complete && fields.status() == read_status::ok))
        card_error(cards, ended_by_slash);
    if (complete) value = read;
}

void read_log_name(text_stream& cards) {
    log_flush();
    const std::string before = diag_file;
    read_if_possible(cards, diag_file);
    note_own_output(diag_file, &diag_file);
    if (diag_file == before) return;
    if (file_exists(diag_file)) log_hold();
    claim_log(diag_file);
}

int diag_level = 0;  // kept with its card; nothing reads it

}  // namespace

void debug_default() { run.debug_mode = false; }

bool debug_cards(text_stream& cards, const std::string& card) {
    static const card_table table = {
        {{"DEBUG_MODE", "DIAGNOSTIC_MODE"}, [](text_stream& in) { card_read_onoff(in, run.debug_mode); }},
        {{"DIAGNOSTIC_FILE"}, read_log_name},
        {{"DIAGNOSTIC_LEVEL"}, [](text_stream& in) { read_if_possible(in, diag_level); }},
    };
    return table.read(cards, card);
}

void debug_print() {
    if (run.debug_mode) diag_print_message("", "Debug Mode:                     ON");
}

}  // namespace kor
