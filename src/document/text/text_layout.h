// Text objects laid out: what they draw, where the caret stands, what a selection covers. All in the coordinates of the
// text object.
#pragma once

#include <array>
#include <memory>
#include <span>

#include "document/text/text_object.h"
#include "text/layout.h"

// Paragraphs as the text engine takes them.
std::vector<LayoutParagraph> paragraphs_to_layout_text(std::span<const Paragraph> paragraphs);

double line_width(const Paragraph& paragraph);  // unbroken

// What one run of the text draws: its glyphs and underlines, filled by the non-zero rule.
struct TextOutline {
    struct Piece {
        std::span<const PathElement> outline;  // lives forever
        Transform place;
    };

    std::size_t paragraph = 0, run = 0;
    std::vector<Piece> pieces;
};
Path outline_path(const TextOutline& outline);

// A character of vertical text. Spaces and empty paragraphs have one too.
struct VerticalCell {
    std::size_t paragraph = 0, start = 0, end = 0;  // bytes of the paragraph's text
    Rect rect;
};

// A place for the caret in a text on a path, from its top to its bottom.
struct PathCaret {
    std::size_t offset = 0;  // in the plain text
    std::array<Point, 2> line;
};

struct TextOutlines {
    std::vector<TextOutline> outlines;
    Rect bounds;              // of all outlines
    bool overflowed = false;  // some text found no room

    TextLayout layout;                // of horizontal text in a frame, without its glyphs
    std::vector<VerticalCell> cells;  // of vertical text
    std::vector<PathCaret> carets;    // of text on a path, along it
};
// Remembered for the whole process, so that asking again costs next to nothing.
std::shared_ptr<const TextOutlines> text_outline_paths(const TextObject& text);

// The line where the caret is drawn.
std::optional<std::array<Point, 2>> text_caret_rect(const TextObject& text, TextPosition position);
// The position nearest to a point.
std::optional<TextPosition> text_position_at_point(const TextObject& text, Point point);
// What a selection covers; its ends may come in any order.
std::vector<Rect> text_range_rects(const TextObject& text, TextPosition a, TextPosition b);
