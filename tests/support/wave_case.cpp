#include "support/wave_case.h"

#include <omp.h>

#include <cmath>
#include <iostream>
#include <numbers>
#include <sstream>

#include "base/fixed_text.h"
#include "state/steer_state.h"
#include "support/fatal_message.h"
#include "wave/wave.h"

namespace kor {

std::string field_rows(int ni, int nj, const cell_function& value, const cell_function& second) {
    std::string text;
    for (int j = nj; j >= 1; --j, text += "\n")
        for (int i = 1; i <= ni; ++i)
            text +=
                " " + free_form(float(value(i, j))) + (second ? " " + free_form(float(second(i, j))) : "");
    return text;
}

std::string test_sea::header(const std::string& more) const {
    std::string text = free_form(frequencies) + " 35 " + more + "\n";
    for (int f = 0; f < frequencies; ++f) text += fixed(lowest + f * step, 7, 3);
    return text + "\n";
}

std::string test_sea::record(const std::string& first_line) const {
    constexpr double degree = std::numbers::pi / 180;
    const auto shape = [&](int d, int f) {
        const double along = std::max(0.0, std::cos((5 * d - 90 - direction) * degree));
        return std::pow(along, narrowness) *
               std::exp(-std::pow((lowest + (f - 1) * step - peak) / step, 2) / 4);
    };
    double energy = 0.0;
    for (int f = 1; f <= frequencies; ++f)
        for (int d = 1; d <= 35; ++d) energy += shape(d, f) * step * 5 * degree;
    return first_line + "\n" + field_rows(35, frequencies, [&](int d, int row) {
               const double density = height * height / 16 / energy * shape(d, frequencies + 1 - row);
               return density < 1e-9 ? 0.0 : density;
           });
}

std::vector<double> numbers_in(const std::string& text) {
    std::istringstream in(text);
    std::vector<double> values;
    for (double value; in >> value;) values.push_back(value);
    return values;
}

wave_case::wave_case()
    : outer_folder_(std::filesystem::current_path()), outer_threads_(omp_get_max_threads()) {
    std::filesystem::current_path(folder.path());
    diag_file.clear();
    place_grid("0 0 0");
    depths(6, 5, 10, [](int, int) { return 10; });
    options("");
    write("case.eng", test_sea().header() + test_sea().record("1 0 0 0.1 0"));
}

wave_case::~wave_case() {
    wave_default();
    steer = {};
    omp_set_num_threads(outer_threads_);
    std::filesystem::current_path(outer_folder_);
}

void wave_case::place_grid(const std::string& origin_and_angle, const std::string& sim_name) const {
    write(sim_name,
          "KOR       " + origin_and_angle +
              "\nOPTS  case.std\nDEP   case.dep\nSPEC  case.eng\nSTRUC case.struct\nWAVE  case.wav\n");
}

void wave_case::depths(int ni, int nj, double width, const cell_function& depth) const {
    write("case.dep",
          free_form(ni) + " " + free_form(nj) + " " + free_form(width) + "\n" + field_rows(ni, nj, depth));
}

// What follows the value of kout or inest up to the next name are its cells.
void wave_case::options(const std::string& names_and_values) const {
    std::istringstream in(names_and_values);
    std::string text = "0 !akap\n";
    for (std::string word, value; in >> word;)
        text += std::isalpha(word[0]) && in >> value ? value + " !" + word + "\n" : word + "\n";
    write("case.std", text);
}

std::string wave_case::call_wave_model(void (*calls)()) {
    std::ostringstream console;
    std::streambuf* const outer = std::cout.rdbuf(console.rdbuf());
    stopped = !fatal_message(calls).empty();
    std::cout.rdbuf(outer);
    return console.str();
}

std::string wave_case::run(const std::string& sim_name) {
    steer.steer_run_mode = run_wave;
    steer.wave_sim_file = sim_name;
    return call_wave_model(wave_main);
}

std::string wave_case::run_steered(int count) {
    steer.steer_run_mode = kor::run_steered;
    steer.wave_sim_file = "case.sim";
    steer.wave_run_count = count;
    return call_wave_model([] {
        if (steer.wave_run_count == 1) wave_set_up();
        wave_main();
    });
}

}  // namespace kor
