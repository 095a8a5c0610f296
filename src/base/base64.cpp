/*
 * Turns bytes into Base64 and back, three bytes against four digits of six bits each. The encoder
 * indexes the alphabet, and the decoder looks digits up in a table that is made from the same
 * alphabet at compile time.
 */
#include "base/base64.h"

#include <array>
#include <cstdint>

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint8_t no_digit = 0xFF;

constexpr std::array<std::uint8_t, 256> digit_values = [] {
    std::array<std::uint8_t, 256> values;
    values.fill(no_digit);
    for (std::size_t i = 0; i != alphabet.size(); ++i) values[static_cast<unsigned char>(alphabet[i])] = i;
    return values;
}();

}  // namespace

std::string to_base64(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (; !bytes.empty(); bytes.remove_prefix(std::min<std::size_t>(3, bytes.size()))) {
        std::uint32_t group = 0;
        for (std::size_t i = 0; i != 3; ++i)
            group = group << 8 | (i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0);
        // n bytes fill n + 1 digits, and padding does the rest: "a" gives digits 24 and 16, so
        // "YQ==".
        for (std::size_t i = 0; i != 4; ++i) text += i <= bytes.size() ? alphabet[group >> (18 - 6 * i) & 63] : '=';
    }
    return text;
}

std::optional<std::string> from_base64(std::string_view text) {
    if (text.size() % 4) return {};
    std::size_t padding = 0;
    // Takes off two at most; a third "=" stays in the text and fails below as no digit.
    while (padding < 2 && text.ends_with('=')) {
        text.remove_suffix(1);
        ++padding;
    }
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    std::uint32_t group = 0;
    int bits = 0;
    for (char c : text) {
        const std::uint8_t value = digit_values[static_cast<unsigned char>(c)];
        if (value == no_digit) return {};
        // Old bits drop off the top, which is harmless, as only the lowest ones are still to be
        // written.
        group = group << 6 | value;
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes += static_cast<char>(group >> bits);
    }
    // Bits left over must be zero: "YR==" leaves 0001 and is refused.
    if (group & ((1u << bits) - 1)) return {};
    return bytes;
}
