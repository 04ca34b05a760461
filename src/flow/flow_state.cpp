#include "flow/flow_state.h"

namespace kor {

flow_state flow;
time_state timing;

}  // namespace kor
