#include "coupling/steering.h"

namespace kor {

steer_state steer;

void steer_default() { steer = steer_state{}; }

}  // namespace kor
