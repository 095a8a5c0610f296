// The letters of a text element become text objects: what follows each other is one, line below line. What the file
// puts elsewhere is a text of its own.
#pragma once

#include "formats/svg/letters.h"

struct SvgTextBlock {
    TextObject text;  // without its paints
    Transform place;
    std::vector<std::vector<const SvgStyle*>> looks;  // of the runs of each paragraph
};
std::vector<SvgTextBlock> set_svg_letters(const SvgLetters& letters);

bool has_same_look(const SvgStyle& a, const SvgStyle& b);
double svg_text_anchor(const SvgStyle& style);  // 0 to 1, from the start of a line to its end

// All letters on one line, whatever their places.
Paragraph svg_paragraph(const SvgLetters& letters, std::vector<const SvgStyle*>* looks);
// As far off the path as the file says.
Paragraph svg_paragraph_along_path(const SvgLetters& letters, std::vector<const SvgStyle*>* looks);
