// Counts what the test program takes from the heap.
#pragma once

#include <atomic>
#include <cstddef>

namespace kor {

extern std::atomic<std::size_t> allocations;
extern std::atomic<std::size_t> large_allocations;  // those larger than a few lines of text

}  // namespace kor
