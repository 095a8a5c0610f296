// Places the glyphs of one line.
#pragma once

#include "text/line_breaks.h"
#include "text/line_slots.h"

// A paragraph that is ready for its lines.
struct ParagraphText {
    const LayoutParagraph& paragraph;
    const ShapedParagraph& shaped;
    std::vector<std::size_t> characters;  // boundaries between them, as people see them

    ParagraphText(const LayoutParagraph& of, const ShapedParagraph& as);
};

// The room is the slot's without indents. Fills in what follows from the text: glyphs, carets and decorations.
void build_line(LayoutLine& line, const ParagraphText& text, const LineBreak& from, const Span& room);

// Places [start, end) as it is, from a point on the baseline.
void place_text(LayoutLine& line, const ParagraphText& text, std::size_t start, std::size_t end, Point at);
