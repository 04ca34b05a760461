#include "support/allocations.h"

#include <algorithm>
#include <cstdlib>
#include <new>

std::atomic<std::size_t> kor::allocations, kor::large_allocations;

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    ++kor::allocations;
    kor::large_allocations += size > 400;
    return std::malloc(std::max<std::size_t>(size, 1));
}
void* operator new(std::size_t size) {
    if (void* block = operator new(size, std::nothrow)) return block;
    throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }

void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, std::size_t) noexcept { std::free(block); }
void operator delete[](void* block) noexcept { std::free(block); }
void operator delete[](void* block, std::size_t) noexcept { std::free(block); }
