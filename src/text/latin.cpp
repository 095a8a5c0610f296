#include "text/latin.h"

#include <hb.h>

#include <algorithm>
#include <string_view>

#include "text/fonts.h"

// Letters that reach neither up nor down stand on the baseline and are as high as each other. Signs in their places are
// not, or there are none.
static bool stand_in_line(const FontInstance& font) {
    constexpr std::string_view low = "acemnorsuvwx";
    constexpr std::size_t most_others = low.size() / 3;  // handwriting leaps
    const double leap = 0.08 * font.metrics.units_per_em;
    std::vector<double> tops;
    for (const char letter : low) {
        const Rect box = font.outline_bounds(font.glyph(letter));
        if (font.has_glyph(letter) && box.y0 < box.y1 && std::abs(box.y1) <= leap) tops.push_back(box.y0);
    }
    if (tops.empty()) return false;
    std::ranges::sort(tops);
    const double middle = tops[tops.size() / 2];
    std::erase_if(tops, [&](double top) { return std::abs(top - middle) > leap; });
    return tops.size() + most_others >= low.size();
}

// Fonts of signs often have them in the places of letters: behind the private characters from U+F000 on, or with names
// of their own, such as "a60" and "alpha" for what an "a" shows.
bool has_latin_letters(const FontInstance& font) {
    constexpr char32_t signs = 0xf000;
    if (!font.has_glyph('a') || font.has_glyph(signs + 'a') || !stand_in_line(font)) return false;
    char name[64] = "";
    if (!hb_font_get_glyph_name(font.shaper, font.glyph('a'), name, sizeof name)) return true;
    const std::string_view known(name);
    return known != "alpha" && !(known.size() > 1 && known[0] == 'a' && known[1] >= '0' && known[1] <= '9');
}
