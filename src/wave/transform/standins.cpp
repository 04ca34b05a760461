// Stands in for the spectral transformation. Whoever builds it deletes this file.
#include "base/messages.h"
#include "wave/transform/transform.h"

namespace kor {

void wave_spec_init() {}
void wave_transform(int) { diag_print_error("This program cannot transform wave spectra yet"); }

}  // namespace kor
