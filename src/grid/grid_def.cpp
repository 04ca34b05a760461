#include "grid/grid_def.h"

namespace kor {

grid_def grid;

}  // namespace kor
