// Stands in for the linear solvers until they are built.
// Whoever builds one of these routines removes it here.
#include "solvers/solver_def.h"

namespace kor {

void solver_alloc() {}

}  // namespace kor
