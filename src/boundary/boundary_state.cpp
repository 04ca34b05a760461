#include "boundary/boundary_state.h"

namespace kor {

bnd_state bnd;

}  // namespace kor
