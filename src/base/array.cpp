#include "base/array.h"

#include <cstdio>
#include <cstdlib>

namespace kor {

void array_index_error(std::ptrdiff_t index, std::ptrdiff_t first, std::ptrdiff_t last) {
    std::fprintf(stderr, "array index %td outside %td..%td\n", index, first, last);
    std::abort();
}

}  // namespace kor
