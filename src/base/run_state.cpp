#include "base/run_state.h"

namespace kor {

run_state run;

void run_default() { run = run_state{}; }

}  // namespace kor
