// Eight bytes of text at a time.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

namespace json {

inline constexpr std::uint64_t high_bits = 0x8080808080808080;

inline std::uint64_t eight_bytes(const char* at) {
    std::uint64_t bytes;
    std::memcpy(&bytes, at, 8);
    return bytes;
}

// Marks quotation marks, backslashes and control characters. The first mark is right; later bytes may be marked
// wrongly, as a subtraction borrows from them.
inline std::uint64_t mark_special(std::uint64_t bytes) {
    constexpr std::uint64_t ones = 0x0101010101010101;
    const auto equal_to = [&](char c) {
        const std::uint64_t difference = bytes ^ (ones * static_cast<unsigned char>(c));
        return (difference - ones) & ~difference;
    };
    return (equal_to('"') | equal_to('\\') | ((bytes - ones * ' ') & ~bytes)) & high_bits;
}

inline const char* first_marked(const char* at, std::uint64_t marks) {
    static_assert(std::endian::native == std::endian::little);
    return at + std::countr_zero(marks) / 8;
}

inline bool is_special(char c) { return c == '"' || c == '\\' || static_cast<unsigned char>(c) < ' '; }

}  // namespace json
