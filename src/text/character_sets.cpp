/*
 * Picks out characters that can be seen, either from a text, where repeated ones stay, or one by
 * one from a range.
 */
#include "text/character_sets.h"

#include "text/characters.h"

std::vector<char32_t> non_whitespace_chars(std::string_view text) {
    std::vector<char32_t> characters;
    for (std::size_t at = 0; at < text.size();)
        if (char32_t c = next_character(text, at); !is_white_space(c)) characters.push_back(c);
    return characters;
}

std::optional<char32_t> next_glyph_char_in_range(CharRange& rest, const FontInstance& font) {
    // The second bound ends the search after the last Unicode character, even if the range claims
    // to go further.
    while (rest.first <= rest.last && rest.first <= 0x10ffff) {
        // Moved on before the tests, so the next call continues after the character returned here.
        char32_t c = rest.first++;
        bool control = c < 0x20 || (c >= 0x7f && c < 0xa0), surrogate = c >= 0xd800 && c < 0xe000;
        if (!control && !surrogate && !is_white_space(c) && font.has_glyph(c)) return c;
    }
    return {};
}
