#include "base/utf8.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace {

bool continues(char byte) { return (byte & 0xC0) == 0x80; }

// The length of the character that the text begins with; 0 when its bytes make none.
std::size_t valid_character(std::string_view text) {
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned char first = byte(0);
    if (first < 0x80) return 1;
    std::size_t length = 2;
    if (first >= 0xE0) length = 3;
    if (first >= 0xF0) length = 4;
    if (first < 0xC2 || first > 0xF4 || text.size() < length) return 0;
    for (std::size_t i = 1; i != length; ++i)
        if (!continues(text[i])) return 0;
    // Characters in more bytes than they need, surrogates, and numbers beyond U+10FFFF.
    const unsigned char second = byte(1);
    if ((first == 0xE0 && second < 0xA0) || (first == 0xED && second > 0x9F)) return 0;
    if ((first == 0xF0 && second < 0x90) || (first == 0xF4 && second > 0x8F)) return 0;
    return length;
}

// Steps over ASCII, eight bytes at a time.
std::size_t ascii_length(std::string_view text) {
    std::size_t length = 0;
    for (std::uint64_t word; text.size() - length >= 8; length += 8) {
        std::memcpy(&word, text.data() + length, 8);
        if (word & 0x8080808080808080) break;
    }
    while (length != text.size() && static_cast<unsigned char>(text[length]) < 0x80) ++length;
    return length;
}

// The length of the valid text at the front.
std::size_t valid_length(std::string_view text) {
    std::size_t at = 0;
    for (;;) {
        at += ascii_length(text.substr(at));
        if (at == text.size()) return at;
        const std::size_t character = valid_character(text.substr(at));
        if (!character) return at;
        at += character;
    }
}

}  // namespace

bool is_utf8(std::string_view text) { return valid_length(text) == text.size(); }

std::string mended_utf8(std::string_view text) {
    std::string mended;
    for (;;) {
        const std::size_t valid = valid_length(text);
        mended += text.substr(0, valid);
        if (valid == text.size()) return mended;
        mended += "\uFFFD";
        text.remove_prefix(valid + 1);
    }
}

void append_utf8(std::string& text, char32_t character) {
    if (character < 0x80) {
        text += static_cast<char>(character);
        return;
    }
    int more = 3;
    if (character < 0x10000) more = 2;
    if (character < 0x800) more = 1;
    const unsigned marks[] = {0, 0xC0, 0xE0, 0xF0};
    text += static_cast<char>(marks[more] | (character >> (6 * more)));
    while (more--) text += static_cast<char>(0x80 | ((character >> (6 * more)) & 0x3F));
}

std::size_t count_chars(std::string_view text) {
    return text.size() - static_cast<std::size_t>(std::ranges::count_if(text, continues));
}

std::string first_chars(std::string_view text, std::size_t count) {
    std::size_t end = 0;
    for (; end != text.size(); ++end)
        if (!continues(text[end]) && count-- == 0) break;
    return std::string(text.substr(0, end));
}

std::size_t utf16_length(std::string_view text) {
    std::size_t units = 0;
    for (const char byte : text) {
        if (continues(byte)) continue;
        units += static_cast<unsigned char>(byte) < 0xF0 ? 1 : 2;
    }
    return units;
}
