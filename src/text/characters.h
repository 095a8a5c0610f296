// Characters of UTF-8 text, and where text may be cut between them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The character at an offset, which moves behind it.
char32_t next_character(std::string_view text, std::size_t& at);
// The same length with every byte replaced that is no text, such as halves of surrogate pairs.
std::string valid_text(std::string_view text);
constexpr bool starts_character(char byte) { return (byte & 0xc0) != 0x80; }

constexpr bool is_line_end(char32_t c) { return (c >= 0xa && c <= 0xd) || c == 0x85 || c == 0x2028 || c == 0x2029; }
bool is_white_space(char32_t character);
bool is_letter(char32_t character);
bool is_letter_or_digit(char32_t character);
std::string_view trim_white_space(std::string_view text);  // without white space at its ends
std::string lower_case(std::string_view text);
std::string upper_case(std::string_view text);  // Greek words lose their accents, as they should
std::string capital(std::string_view letter);   // that begins a word

// Letters and their accents as one character, or as several: files on Macs are named so.
enum class Accents : unsigned char { joined, apart };
std::string with_accents(std::string_view text, Accents form);

// The offsets between characters as people see them, from 0 to the end of the text.
std::vector<std::size_t> grapheme_boundaries(std::string_view text);
// The offsets where a line may end, from the first to the end of the text.
std::vector<std::size_t> line_boundaries(std::string_view text);

struct TextRange {
    std::size_t start = 0, end = 0;

    bool operator==(const TextRange&) const = default;
};
// The words, without spaces and marks between them.
std::vector<TextRange> words(std::string_view text);
