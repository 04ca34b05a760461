// KOR_WIDE_VECTORS stands before the definition of a hot routine: processors with wider vectors get a version
// of their own, with all that it calls inlined, which gives the same values. Only GCC builds these versions:
// clang refuses the two attributes together, and with the first alone it leaves out the constructors that
// such a routine calls.
#pragma once

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__)
#define KOR_WIDE_VECTORS [[gnu::target_clones("avx2", "default"), gnu::flatten]]
#else
#define KOR_WIDE_VECTORS
#endif
