// Large buffers on large pages, which the system hands over several times faster than small ones.
#pragma once

#include <cstddef>
#include <vector>

// Only a hint, for memory that has not been touched yet: whether it is taken changes nothing but the time.
void prefer_large_pages(const void* data, std::size_t size);

// A vector of so many zeros.
template <class T>
std::vector<T> large_vector(std::size_t size) {
    std::vector<T> values;
    values.reserve(size);
    prefer_large_pages(values.data(), size * sizeof(T));
    values.resize(size);
    return values;
}
