// The cells in which a step could take all the sand that covers a hard bottom.
#pragma once

#include "sediment/transport/water_column.h"

namespace kor {

bool has_thin_cover(int i);

// Lowers Ctkstar of these cells so that the water takes no more of the class than the bed has, and gives them
// the Ctk that follows. flow.su must hold all sources but the bed. Returns the root of the mean square by
// which Ctk has moved.
float limit_by_cover(const class_equation& equation);

}  // namespace kor
