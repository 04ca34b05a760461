// Large blocks of memory ask the system for large pages. With the usual ones, most of the set-up of a million
// cells goes into touching half a million pages for the first time. The advice changes nothing else, and a
// system may ignore it.
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <new>

// The sanitizers bring allocation routines of their own.
#if defined(MADV_HUGEPAGE) && !defined(__SANITIZE_ADDRESS__)

namespace {

constexpr std::size_t large_page = std::size_t{2} << 20;

void advise_large_pages(void* block, std::size_t size) {
    const auto start = reinterpret_cast<std::uintptr_t>(block);
    const std::uintptr_t into_page = start % std::uintptr_t(::getpagesize());
    ::madvise(reinterpret_cast<void*>(start - into_page), size + into_page, MADV_HUGEPAGE);
}

}  // namespace

// These take the place of the standard library's routines, for arrays and containers alike.
void* operator new(std::size_t size) {
    void* block = std::malloc(std::max(size, std::size_t{1}));
    if (!block) throw std::bad_alloc();
    if (size >= large_page) advise_large_pages(block, size);
    return block;
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, std::size_t) noexcept { std::free(block); }

#endif
