#include "text/latin.h"

#include <hb.h>

#include <string_view>

#include "text/fonts.h"

// Fonts of signs often have them in the places of letters: behind the private characters from U+F000 on, or with names
// of their own, such as "a60" and "alpha" for what an "a" shows.
bool has_latin_letters(const FontInstance& font) {
    constexpr char32_t signs = 0xf000;
    if (!font.has_glyph('a') || font.has_glyph(signs + 'a')) return false;
    char name[64] = "";
    if (!hb_font_get_glyph_name(font.shaper, font.glyph('a'), name, sizeof name)) return true;
    const std::string_view known(name);
    return known != "alpha" && !(known.size() > 1 && known[0] == 'a' && known[1] >= '0' && known[1] <= '9');
}
