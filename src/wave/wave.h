// What the wave model offers to the program start and the steering.
#pragma once

namespace kor {

void wave_main();  // one wave simulation

}  // namespace kor
