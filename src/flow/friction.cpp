// Bottom and wall friction: its cards, its fields, and their evaluation for the present flow and waves.
#include "flow/flow.h"
#include "flow/fric_state.h"

namespace kor {

fric_state fric;

void fric_default() { fric = fric_state{}; }

}  // namespace kor
