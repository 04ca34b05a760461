// The steering settings: their defaults and their cards. The cards are read while the program chooses its
// input files, since they decide on the run's mode; the flow set-up later passes over them.
#include "coupling/steering.h"

#include <algorithm>

#include "base/card_choices.h"
#include "base/card_values.h"
#include "base/files.h"
#include "base/run_state.h"
#include "base/text.h"

namespace kor {

void steer_default() { steer = steer_state{}; }

void take_wave_sim(const path_parts& parts) {
    steer.wave_dir = parts.folder;
    steer.wave_sim_base = parts.name;
    steer.wave_sim_file = parts.name + ".sim";
    steer.have_wave_sim = true;
    steer.steer_run_mode = run_steered;
}

namespace {

void read_wave_sim_file(text_stream& cards) {
    std::string name;
    card_read(cards, name);
    const path_parts named = fileparts(name);
    take_wave_sim(fileparts(input_file(named.folder + named.name + ".sim")));
}

// The first letters of a method's word decide. "1" stands for no transfer, as in older card files.
char read_method(text_stream& cards, std::string& word) {
    card_read(cards, word);
    const char first = word.empty() ? ' ' : word[0];
    return first == '1' || first == 'n' ? 'N' : first;
}

// Every word chooses some method. It was meant to if it begins like that method's name or is its number.
void check_method(const text_stream& cards, const std::string& word, int method,
                  const std::vector<std::string_view>& names) {
    const bool is_number = word == "1" || word == std::to_string(method);
    if (!is_number && !uppercase(word).starts_with(names[method].front()))
        warn_unknown_choice(cards, word, names[method]);
}

void read_wse_method(text_stream& cards) {
    std::string word;
    const char first = read_method(cards, word);
    steer.flow_to_wave_wse = first == 'N'                                          ? level_zero
                             : first == 'L'                                        ? level_of_flow
                             : first == '3' || (word.size() > 5 && word[5] == '_') ? level_of_flow_and_tide
                                                                                   : level_of_tide;
    check_method(cards, word, steer.flow_to_wave_wse, {"NONE", "LAST", "TIDAL", "TIDAL_PLUS_VARIATION"});
}

void read_vel_method(text_stream& cards) {
    std::string word;
    steer.flow_to_wave_vel = read_method(cards, word) == 'N' ? current_zero : current_of_flow;
    check_method(cards, word, steer.flow_to_wave_vel, {"NONE", "LAST"});
}

void read_depth_method(text_stream& cards) {
    std::string word;
    const char first = read_method(cards, word);
    steer.flow_to_wave_depth = first == 'N'                   ? bed_of_wave_grid
                               : first == 'L' || first == 'l' ? bed_of_flow
                                                              : bed_change_of_flow;
    check_method(cards, word, steer.flow_to_wave_depth, {"NONE", "LAST", "CHANGE"});
}

card_entry smoothing(std::vector<std::string_view> names, int steer_state::*passes) {
    return {std::move(names), [passes](text_stream& cards) {
                card_read(cards, steer.*passes);
                steer.*passes = std::clamp(steer.*passes, 0, 10);
            }};
}

card_entry extrapolation(std::vector<std::string_view> names, float steer_state::*distance,
                         int steer_state::*mode) {
    return {std::move(names), [distance, mode](text_stream& cards) {
                steer.*distance = card_read_real(cards, "m", "m");
                steer.*mode = distance_given;
            }};
}

// The datasets are always read from the flow grid's own data file; the card's file is not used.
card_entry wave_dataset(std::string_view name, std::string steer_state::*path) {
    return {{name}, [path](text_stream& cards) {
                std::string file;
                card_read(cards, file, steer.*path);
                steer.steer_run_mode = run_wave_datasets;
                steer.have_wave_sim = true;
            }};
}

const card_table& steering_table() {
    static const card_table table = {
        {{"KOR-WAVE_SIM_FILE", "KOR_WAVE_SIM_FILE", "KORWAVE_SIM_FILE", "WAVE_SIM_FILE"}, read_wave_sim_file},
        {{"STEERING_INTERVAL"},
         [](text_stream& cards) {
             steer.steering_interval = card_read_real(cards, "hrs", "sec");
             steer.have_wave_sim = true;
         }},
        {{"TEMPORAL_WAVE_INTERPOLATION"},
         [](text_stream& cards) { card_read_onoff(cards, steer.temporal_wave_interp); }},
        {{"WAVE_WATER_LEVEL", "FLOW-TO-WAVE_WATER_LEVEL", "FLOW_TO_WAVE_WATER_LEVEL",
          "FLOW-TO-WAVE_WATER_ELEVATION", "FLOW_TO_WAVE_WATER_ELEVATION"},
         read_wse_method},
        {{"WAVE_CURRENT_VELOCITY", "FLOW-TO-WAVE_CURRENT_VELOCITY", "FLOW_TO_WAVE_CURRENT_VELOCITY"},
         read_vel_method},
        {{"WAVE_BED_ELEVATION", "FLOW-TO-WAVE_BED_ELEVATION", "FLOW_TO_WAVE_BED_ELEVATION",
          "WAVE_WATER_DEPTH", "FLOW-TO-WAVE_WATER_DEPTH", "FLOW_TO_WAVE_WATER_DEPTH", "FLOW_TO_WAVE_DEPTH"},
         read_depth_method},
        extrapolation({"FLOW_EXTRAPOLATION_DISTANCE", "FLOW_TO_WAVE_EXTRAPOLATION_DISTANCE",
                       "FLOW-TO-WAVE_EXTRAPOLATION_DISTANCE"},
                      &steer_state::flow_to_wave_extrap, &steer_state::flow_to_wave_extrap_mode),
        extrapolation({"WAVE_EXTRAPOLATION_DISTANCE", "WAVE_TO_FLOW_EXTRAPOLATION_DISTANCE",
                       "WAVE-TO-FLOW_EXTRAPOLATION_DISTANCE"},
                      &steer_state::wave_to_flow_extrap, &steer_state::wave_to_flow_extrap_mode),
        wave_dataset("WAVE_RSTRESS_DATASET", &steer_state::wave_rstress_path),
        wave_dataset("WAVE_HEIGHT_DATASET", &steer_state::wave_height_path),
        wave_dataset("WAVE_PERIOD_DATASET", &steer_state::wave_period_path),
        wave_dataset("WAVE_DIRECTION_DATASET", &steer_state::wave_direction_path),
        wave_dataset("WAVE_DISS_DATASET", &steer_state::wave_diss_path),
        smoothing({"WAVE_BREAKING_SMOOTHING_ITERATIONS", "WAVE_BREAKING_SMOOTHING_ITER",
                   "WAVE_BREAKING_SMOOTH_ITER"},
                  &steer_state::wave_breaking_smooth_iter),
        smoothing({"WAVE_DISSIPATION_SMOOTHING_ITERATIONS", "WAVE_DISSIPATION_SMOOTHING_ITER",
                   "WAVE_DISSIPATION_SMOOTH_ITER"},
                  &steer_state::wave_dissipation_smooth_iter),
        smoothing({"WAVE_STRESSES_SMOOTHING_ITERATIONS", "WAVE_STRESS_SMOOTHING_ITERATIONS",
                   "WAVE_STRESSES_SMOOTHING_ITER", "WAVE_STRESSES_SMOOTH_ITER", "WAVE_STRESS_SMOOTH_ITER"},
                  &steer_state::wave_stress_smooth_iter),
        smoothing(
            {"WAVE_PERIOD_SMOOTHING_ITERATIONS", "WAVE_PERIOD_SMOOTHING_ITER", "WAVE_PERIOD_SMOOTH_ITER"},
            &steer_state::wave_period_smooth_iter),
    };
    return table;
}

}  // namespace

bool steering_cards(text_stream& cards, const std::string& card) {
    return steering_table().read(cards, card);
}
bool is_steering_card(const std::string& card) { return steering_table().knows(card); }

}  // namespace kor
