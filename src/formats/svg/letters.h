// The letters of a text element, with their styles and the places that the file gives them.
#pragma once

#include <deque>

#include "document/text/text_object.h"
#include "formats/svg/style.h"
#include "text/sign_fonts.h"

struct SvgTextStyle {
    SvgStyle look;
    CharStyle letters;   // all but their paint
    double lowered = 0;  // below the baseline
    double word_spacing = 0;
    const Signs* signs = nullptr;  // that it shows for its letters
};
// Within an element that lowers all its text.
SvgTextStyle svg_text_style(const SvgStyle& style, double lowered);
// How far letters lie below the line that places them, which may go through their middle or along their top.
double below_svg_line(const SvgTextStyle& style);

struct SvgLetter {
    std::size_t start = 0;  // in the text
    const SvgTextStyle* style = nullptr;
    std::optional<double> x, y;  // none: it follows the letter before
    double dx = 0, dy = 0;
    double turn = 0;  // degrees
};

struct SvgLetters {
    // One for each letter of an element. Those of an element within it come first.
    struct Places {
        const Places* outer = nullptr;
        std::size_t first = 0;  // letter
        std::vector<double> x, y, dx, dy;
        std::vector<double> turns;  // the last turn is that of all letters behind it
    };

    // White space becomes what shows of it.
    void add(std::string_view words, const SvgTextStyle& style, const Places& places);
    void trim_end();

    std::string text;
    std::vector<SvgLetter> all;
    std::deque<SvgTextStyle> styles;
};
