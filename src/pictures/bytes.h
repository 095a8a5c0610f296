// Numbers in the picture files that we read and write ourselves.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Behind the end, all is zero.
struct LittleEndian {
    std::string_view bytes;

    std::uint32_t byte(std::size_t at) const { return at < bytes.size() ? static_cast<std::uint8_t>(bytes[at]) : 0; }
    std::uint32_t u16(std::size_t at) const { return byte(at) | byte(at + 1) << 8; }
    std::uint32_t u32(std::size_t at) const { return u16(at) | u16(at + 2) << 16; }
};

struct BigEndian {
    std::string_view bytes;

    std::uint32_t byte(std::size_t at) const { return at < bytes.size() ? static_cast<std::uint8_t>(bytes[at]) : 0; }
    std::uint32_t u16(std::size_t at) const { return byte(at) << 8 | byte(at + 1); }
    std::uint32_t u32(std::size_t at) const { return u16(at) << 16 | u16(at + 2); }
};

inline std::string little_endian(std::uint32_t value, int size) {  // in so many bytes
    std::string bytes;
    for (int i = 0; i != size; ++i) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}
inline std::string big_endian(std::uint32_t value) {  // in four
    return {static_cast<char>(value >> 24), static_cast<char>(value >> 16), static_cast<char>(value >> 8),
            static_cast<char>(value)};
}
