// Numbers from picture files that we read ourselves. Behind the end, all is zero.
#pragma once

#include <cstdint>
#include <string_view>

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
