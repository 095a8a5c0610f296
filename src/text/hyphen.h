// Where words may be hyphenated.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The numbers of characters that may stand before a hyphen. The word is in small letters; languages without patterns
// give none.
std::vector<std::size_t> hyphen_break_positions(std::u32string_view word, std::string_view language);

// "en" of "en-GB" or "EN_gb".
std::string primary_language(std::string_view tag);
