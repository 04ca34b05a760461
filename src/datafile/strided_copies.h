#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <vector>

// Copies between a packed array and `count` records that each hold a run of `step` values and then a gap. The
// first run begins `index` values into the records.

namespace kor {

// The gap counts bytes, and need not be a whole number of values.
template <class T>
std::vector<T> pack_strided(const T* records, std::size_t count, std::size_t gap, std::size_t step,
                            std::size_t index) {
    std::vector<T> packed(count * step);
    const std::size_t run = step * sizeof(T);
    const auto* first = reinterpret_cast<const std::byte*>(records + index);
    for (std::size_t i = 0; i < count && run > 0; ++i)
        std::memcpy(&packed[i * step], first + i * (run + gap), run);
    return packed;
}

// The gap counts values.
template <class T>
int unpack_strided(const T* packed, T* records, std::size_t count, std::size_t gap, std::size_t step,
                   std::size_t index) {
    for (std::size_t i = 0; i < count; ++i)
        std::copy_n(packed + i * step, step, records + index + i * (step + gap));
    return 0;
}

inline constexpr auto zlpPackStridedDoubles = pack_strided<double>;
inline constexpr auto zlpPackStridedFloats = pack_strided<float>;
inline constexpr auto zlpUnpackStridedDoubles = unpack_strided<double>;
inline constexpr auto zlpUnpackStridedFloats = unpack_strided<float>;

}  // namespace kor
