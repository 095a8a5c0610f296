/*
 * Asks Linux to back a buffer of at least 2 MiB with huge pages; elsewhere it does nothing.
 */
#include "base/large_pages.h"

#include <cstdint>

#ifdef __linux__
#include <sys/mman.h>
#endif

void prefer_large_pages([[maybe_unused]] const void* data, [[maybe_unused]] std::size_t size) {
#ifdef __linux__
    constexpr std::uintptr_t page = 4096;
    constexpr std::size_t large_page = 2 << 20;
    if (size < large_page) return;
    const auto begin = reinterpret_cast<std::uintptr_t>(data);
    // madvise needs an aligned start, and rounding inwards leaves neighbouring memory alone: 5000
    // becomes 8192.
    const std::uintptr_t first = (begin + page - 1) / page * page, last = (begin + size) / page * page;
    if (first < last) madvise(reinterpret_cast<void*>(first), last - first, MADV_HUGEPAGE);
#endif
}
