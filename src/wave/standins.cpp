// Stands in for the wave model until it is built.
// Whoever builds one of these routines removes it here.
#include "base/messages.h"
#include "wave/wave.h"

namespace kor {

void wave_main() { diag_print_error("Run mode not available: ", "  This program has no wave model yet"); }

}  // namespace kor
