// Texts as characters: UTF-8, the form of every text in memory and on disk.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

bool is_utf8(std::string_view text);
// The text with U+FFFD for each byte that belongs to no character.
std::string mended_utf8(std::string_view text);

void append_utf8(std::string& text, char32_t character);

// The following count characters, never bytes, in valid UTF-8.
std::size_t count_chars(std::string_view text);
std::string first_chars(std::string_view text, std::size_t count);

// In UTF-16, as input methods count. Only characters count that begin in the text.
std::size_t utf16_length(std::string_view text);
