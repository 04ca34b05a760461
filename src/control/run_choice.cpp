// The program's start: which files a run reads and whether the flow model, the wave model or both take part.
#include <algorithm>
#include <fstream>
#include <iostream>
#include <iterator>

#include "base/card_choices.h"
#include "base/files.h"
#include "base/fixed_text.h"
#include "base/held_log.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "state/grid_def.h"

namespace kor {

namespace {

// Stops the run before the log has its place: with a line on the console alone.
[[noreturn]] void console_stop(const std::string& line) {
    console_line(" " + line);
    console_wait(" Press any key to continue.");
    throw fatal_stop(line);
}

// The next line that is not empty, from its first word on.
std::string reply_line() {
    std::string line;
    if (!std::getline(std::cin >> std::ws, line)) console_stop("ERROR: No reply to read");
    return line;
}

// The first word of the reply; a name with blanks stands in quotation marks. Unlike on a card, a slash does
// not end it: people type paths.
std::string file_reply() {
    const std::string line = reply_line();
    if (line[0] == '"' || line[0] == '\'') return line.substr(1, line.find(line[0], 1) - 1);
    return line.substr(0, line.find_first_of(" \t\r"));
}

template <class Number>
void read_number(const std::string& text, Number& value) {
    free_reader reply(text);
    reply.read(value);
    if (reply.status() != read_status::ok || reply.cut_by_slash())
        console_stop("ERROR: Not a number: " + text);
}

template <class Number>
void number_reply(Number& value) {
    read_number(reply_line(), value);
}

void prompt(std::initializer_list<const char*> lines) {
    for (const char* line : lines) console_line(std::string(" ") + line);
}

void require_file(const std::string& name) {
    if (!file_exists(name)) console_stop("ERROR: " + name + " does not exist");
}

// The steering cards decide on the run's mode and may name the wave simulation. They count behind
// END_PARAMETERS too.
void scan_steering_cards() {
    text_stream cards(run.card_dir + run.card_file);
    card_lines lines(cards);
    for (std::string card; lines.next(card);) steering_cards(cards, card);
}

void take_card_file(const path_parts& parts) {
    run.card_dir = parts.folder;
    run.case_name = parts.name;
    run.card_file = parts.name + ".korcards";
    require_file(run.card_dir + run.card_file);
    steer.have_flow_cards = true;
    const path_parts chosen_sim = {steer.wave_dir, steer.wave_sim_base, "sim"};
    scan_steering_cards();
    if (!chosen_sim.name.empty()) take_wave_sim(chosen_sim);  // it holds over that of the cards
}

void take_input_file(const std::string& name) {
    const path_parts parts = fileparts(name);
    if (parts.extension == "korcards" || parts.extension == "flp") {  // "flp": the card file beside it
        require_file(name);
        take_card_file(parts);
    } else if (parts.extension == "sim") {
        require_file(name);
        take_wave_sim(parts);
    } else {
        console_stop("File not found: " + name);
    }
}

// The other model's file, or none.
bool other_file_reply(const char* question, std::string& name) {
    prompt({question, "or type 0 for none and Press <RETURN>"});
    name = file_reply();
    if (name.starts_with("0") || name.starts_with("none")) return false;
    require_file(name);
    return true;
}

void ask_for_other_file() {
    std::string name;
    if (!steer.have_wave_sim) {
        if (other_file_reply("Type name of KOR-Wave Sim File", name)) take_wave_sim(fileparts(name));
    } else if (!steer.have_flow_cards) {
        if (other_file_reply("Type name of KOR-Flow Card File", name)) take_card_file(fileparts(name));
    }
}

void method_reply(int& method, int last) {
    number_reply(method);
    method = std::clamp(method, 0, last);
}

void ask_for_steering_methods() {
    prompt({"Select the method for estimating the wave ", "water levels from below and Press <RETURN>",
            "  0 - wse(wave_time,wave_grid)=0.0", "  1 - wse(wave_time,wave_grid)=wse(flow_time,flow_grid)",
            "  2 - wse(wave_time,wave_grid)=tide(wave_time,flow_grid)",
            "  3 - wse(wave_time,wave_grid)=wse(flow_time,flow_grid) ",
            "        +tide(wave_time)-tide(flow_time)"});
    method_reply(steer.flow_to_wave_wse, 3);
    prompt({"Select the method for estimating the wave ", "current velocities from below and Press <RETURN>",
            "  0 - vel(wave_time,wave_grid)=0.0", "  1 - vel(wave_time,wave_grid)=vel(flow_time,flow_grid)"});
    method_reply(steer.flow_to_wave_vel, 1);
    prompt({"Select the method for estimating the wave ", "bed elevations from below and Press <RETURN>",
            "  0 - zb(wave_grid)=zb(wave_grid)", "  1 - zb(wave_time,wave_grid)=zb(flow_time,flow_grid)"});
    method_reply(steer.flow_to_wave_depth, 1);
}

void choose_steering(const std::vector<std::string>& arguments) {
    const std::size_t n = arguments.size();
    const auto read_argument = [&](std::size_t number, auto& value) {
        if (n >= number) read_number(arguments[number - 1], value);
    };
    if (n >= 3) {
        float hours = 0.0f;
        read_argument(3, hours);
        steer.steering_interval = 3600.0f * hours;
    }
    if (steer.steer_run_mode == run_steered && steer.steering_interval < 0.0f) {
        float hours = 3.0f;
        if (n == 0) {
            prompt({"Type the steering interval", "in hours and Press <RETURN>"});
            number_reply(hours);
        }
        steer.steering_interval = 3600.0f * hours;
    }
    read_argument(4, steer.flow_to_wave_wse);
    read_argument(5, steer.flow_to_wave_vel);
    read_argument(6, steer.flow_to_wave_depth);
    if (steer.steer_run_mode == run_steered && n == 0) ask_for_steering_methods();
}

void name_files() {
    diag_file = (steer.have_flow_cards ? run.card_dir : steer.wave_dir) + "KOR_DIAG.txt";
    if (steer.steer_run_mode == run_wave) return;
    const std::string case_path = run.card_dir + run.case_name;
    run.card_file = run.card_dir + run.card_file;
    run.mp_file = case_path + "_mp.h5";
    grid.grid_file = case_path + "_grid.h5";
    grid.tel_file = case_path + ".tel";
}

// A log begins with an empty line and the banner's rule.
bool holds_other_than_log(const std::string& file, const std::string& rule) {
    if (!file_exists(file)) return false;
    std::string first_line;
    std::getline(std::ifstream(system_path(file)) >> std::ws, first_line);
    return !first_line.empty() && " " + first_line != rule;
}

}  // namespace

bool card_lines::next(std::string& card) {
    std::string_view line;
    while (left_ > 0 && cards_.next_line(line)) {
        card = first_word(line);
        if (card.empty()) continue;
        --left_;
        return true;
    }
    return false;
}

void get_input_files(const std::vector<std::string>& arguments) {
    diag_file.clear();  // until its place is known, messages reach the console alone
    if (arguments.empty()) {
        prompt({"Type name of KOR-Flow Card File or ", "KOR-Wave Sim File and Press <RETURN>"});
        take_input_file(file_reply());
    }
    for (std::size_t i = 0; i < std::min<std::size_t>(arguments.size(), 2); ++i)
        take_input_file(arguments[i]);

    // A steering interval alone makes no waves.
    if (steer.have_wave_sim && steer.steer_run_mode == run_steered && steer.wave_sim_file.empty()) {
        steer.have_wave_sim = false;
        if (!arguments.empty()) console_line(" No wave simulation file is given: this run has no waves");
    }
    if (arguments.empty()) ask_for_other_file();

    if (!steer.have_flow_cards) {
        steer.steer_run_mode = run_wave;
        run.case_name = steer.wave_sim_base;
    } else if (!steer.have_wave_sim) {
        steer.steer_run_mode = run_flow;
    } else {
        if (arguments.size() >= 2) steer.steer_run_mode = run_steered;
        choose_steering(arguments);
    }
    name_files();
}

void print_banner() {
    const std::string rule = " " + std::string(58, '*');
    message_lines lines = {"", rule};
    lines.push_back("           KOR2D, Version " + fixed(run.code_version, 5, 2) + "." +
                    integer(run.code_revision, 2, 2) + (run.code_release ? " RELEASE" : " BETA"));
    if (!run.code_release) lines.push_back("          This version is for testing purposes only!    ");
    lines.insert(lines.end(), {std::string("               Last updated - ") + run.code_date, "", rule, ""});
    note_own_output(diag_file, &diag_file);
    const bool alone = claim_log(diag_file);
    if (!alone || holds_other_than_log(diag_file, rule)) log_hold();
    if (alone) log_restart();
    diag_print_report(lines);
    log_early_choice_warnings();
}

}  // namespace kor
