// Stands in for the roller's datasets until the wave model has its data file.
#include "base/messages.h"
#include "coupling/exchange.h"

namespace kor {

void roller_output_zelb() { diag_print_warning("The roller's datasets cannot be written yet"); }

}  // namespace kor
