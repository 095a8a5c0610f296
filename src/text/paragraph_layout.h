// One paragraph becomes lines.
#pragma once

#include "text/line_slots.h"

// All lines found room.
struct Placed {};
// The text from this offset on found none.
struct Overflow {
    std::size_t offset = 0;
};
// Lines that belong together would be torn apart: lay the paragraph out again, with a new column before this line.
struct Retry {
    std::size_t line_in_next_column = 0;
};
using ParagraphOutcome = std::variant<Placed, Overflow, Retry>;

struct ParagraphPlace {
    const TextRegions& regions;
    std::size_t number = 0;  // of the paragraph
    bool check_keeps = true;
    std::optional<std::size_t> line_in_next_column;
};

// Appends the lines and moves the cursor behind them.
ParagraphOutcome layout_paragraph(TextLayoutContext& context, const LayoutParagraph& paragraph,
                                  const ParagraphPlace& place, LayoutCursor& cursor, std::vector<LayoutLine>& lines);
