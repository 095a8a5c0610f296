/*
 * Asks the system once for the size of physical memory, and reserves text buffers with a hint for
 * large pages.
 */
#include "base/memory.h"

#include <unistd.h>

#include "base/large_pages.h"

std::size_t computer_memory() {
    static const auto bytes = static_cast<std::size_t>(sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGESIZE));
    return bytes;
}

void make_room(std::string& text, std::size_t size) {
    text.reserve(size);
    prefer_large_pages(text.data(), text.capacity());
}
