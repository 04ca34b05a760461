// What the program start settles once for the run: the identity of the program and the names of its input
// files.
#pragma once

#include <string>

namespace kor {

struct run_state {
    static constexpr float code_version = 4.1f;
    static constexpr int code_revision = 44;
    static constexpr bool code_release = true;
    static constexpr const char* code_date = "05/20/2014";

    std::string card_dir;   // folder of the card file, with its final separator; empty: the working directory
    std::string card_file;  // the card file's full name
    std::string case_name;  // its base name; all output files begin with it
    std::string mp_file;    // the case's file of model parameter datasets
    float input_version = 0.0f;  // card KOR_VERSION; 0 when it is not given
    bool debug_mode = false;     // extra diagnostic output everywhere
};
extern run_state run;

void run_default();

// An input that a card names: found_file beside the card file.
std::string input_file(const std::string& name);
// An output that a card names: without a folder it lies beside the card file, with one it counts from the
// working directory.
std::string output_file(const std::string& name);

}  // namespace kor
