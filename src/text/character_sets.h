// Characters to offer for picking.
#pragma once

#include <optional>

#include "text/fonts.h"

std::vector<char32_t> non_whitespace_chars(std::string_view text);

struct CharRange {
    char32_t first = 0, last = 0;
};
// Takes the next character from the range that a font can show. None when it is used up.
std::optional<char32_t> next_glyph_char_in_range(CharRange& rest, const FontInstance& font);
