#include "base/run_state.h"

#include "base/files.h"
#include "base/text.h"

namespace kor {

run_state run;

void run_default() { run = run_state{}; }

std::string beside_card_file(const std::string& name) {
    return filepath(name).empty() ? trimmed(run.card_dir) + name : name;
}

}  // namespace kor
