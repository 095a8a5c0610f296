// A paragraph as the pieces that its lines are made of.
#pragma once

#include "text/layout.h"

struct LineItem {
    enum class Kind : std::uint8_t { box, tab, glue, penalty };

    std::size_t start = 0, end = 0;  // in the paragraph's text
    Kind kind = Kind::box;
    bool flagged = false;           // a penalty whose line ends in a hyphen
    float width = 0;                // of a penalty: what a break there adds
    float stretch = 0, shrink = 0;  // of glue
    float penalty = 0;              // what a break there costs

    bool operator==(const LineItem&) const = default;
};
constexpr float forced_break = -10000, forbidden_break = 10000;
constexpr float fills_line = 1000000;  // the stretch of a last line's end

// The items of the text from `body` on.
std::vector<LineItem> line_items(const LayoutParagraph& paragraph, const ShapedParagraph& shaped, std::size_t body);

// The run that holds an offset, the last one at the text's end. None when nothing was shaped.
const ShapedRun* run_at(const ShapedParagraph& paragraph, std::size_t offset);
// The hyphen that a line ends with, in the run's style. Its glyphs belong to the offset.
std::vector<ShapedGlyph> shape_hyphen(const ShapedRun& run, std::size_t offset);
