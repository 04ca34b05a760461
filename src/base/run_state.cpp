#include "base/run_state.h"

#include "base/files.h"
#include "base/text.h"

namespace kor {

run_state run;

void run_default() { run = run_state{}; }

std::string input_file(const std::string& name) { return found_file(name, run.card_dir); }

std::string output_file(const std::string& name) {
    return filepath(name).empty() ? trimmed(run.card_dir) + name : name;
}

}  // namespace kor
