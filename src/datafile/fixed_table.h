#pragma once

#include <algorithm>
#include <exception>
#include <limits>

#include "datafile/dataset_primitives.h"

// Only for the sources of this folder: datasets that never grow, such as properties and the tables of a mesh.

namespace kor {

// A negative count becomes the extent without bound, which HDF5 refuses for a new dataset.
inline hsize_t extent_of(int n) { return hsize_t(std::max(n, -1)); }

inline constexpr int fewest_compressed_rows = 50;  // a smaller table is not worth a compression

// Chunks hold a hundredth of the rows, from 10 to 1000, over the whole width. `compression` only counts when
// chunked.
inline zlpDsetCreation fixed_table(const extents& size, bool chunked, int compression) {
    if (!chunked) return creation_of(size, size, {}, -1);
    extents chunk = size;
    chunk[0] = std::min(size[0], std::clamp<hsize_t>(size[0] / 100, 10, 1000));
    return creation_of(size, size, chunk, compression);
}

// An extent as the int in which the interfaces count; false when it is too large for one.
inline bool fits_int(hsize_t extent) { return extent <= hsize_t(std::numeric_limits<int>::max()); }

// Sizes a container to what a file claims to hold; false when there is no memory for it.
template <class Container>
bool make_room(Container& values, std::size_t n) {
    try {
        values.resize(n);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace kor
