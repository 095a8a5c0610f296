#include "base/memory.h"

#include <cstdint>

#include <unistd.h>

#ifdef __linux__
#include <sys/mman.h>
#endif

std::size_t computer_memory() {
    static const auto bytes = static_cast<std::size_t>(sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGESIZE));
    return bytes;
}

void make_room(std::string& text, std::size_t size) {
    text.reserve(size);
#ifdef __linux__
    constexpr std::uintptr_t page = 4096;
    const auto begin = reinterpret_cast<std::uintptr_t>(text.data());
    const std::uintptr_t first = (begin + page - 1) / page * page;
    const std::uintptr_t last = (begin + text.capacity()) / page * page;
    // Only a hint: whether it is taken changes nothing but the time.
    if (first < last) madvise(reinterpret_cast<void*>(first), last - first, MADV_HUGEPAGE);
#endif
}
