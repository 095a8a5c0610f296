// Text becomes glyphs: runs of one font, script and direction, each shaped as a whole.
#pragma once

#include <map>
#include <span>

#include "text/style.h"

// Lengths in points, y downwards.
struct ShapedGlyph {
    std::uint32_t source_offset = 0;  // of the first byte of its text in the paragraph
    std::uint32_t glyph = no_glyph;
    float advance = 0;
    float gap = 0;  // of the advance: between this letter and the next one
    float x_offset = 0, y_offset = 0;
    bool unsafe_to_break = false;  // a line that starts here must be shaped again

    bool operator==(const ShapedGlyph&) const = default;
};

struct ShapingParams {
    std::vector<FontFeature> features;
    std::string language;
    FontTag script = 0;
    float scale = 1;  // points per font unit
    float horizontal_scale = 1;
    float letter_spacing = 0;
    bool upper_case = false;
};

struct ShapedRun {
    std::vector<ShapedGlyph> glyphs;  // left to right, also where the text runs right to left
    Font font;
    ShapingParams params;
    std::size_t start = 0, end = 0;  // in the paragraph's text
    std::size_t style = 0;           // in ShapedParagraph::styles
    float font_size = 0;
    float full_size = 0;        // of the large letters, where small ones are shown as smaller capitals
    float baseline_offset = 0;  // down
    std::uint8_t level = 0;     // of direction: odd ones run right to left

    bool right_to_left() const { return level & 1; }
};

struct ShapedParagraph {
    std::string text;  // bytes that were no text are replaced, so that offsets stay
    std::vector<StyleRun> styles;
    std::vector<ShapedRun> runs;           // in the order of the text
    std::vector<double> caret_offsets{0};  // for every byte and the end: the advances of all text before it
    std::uint8_t base_level = 0;

    double width() const { return caret_offsets.back(); }
};

// Never fails. Text that no font can show has no glyphs.
ShapedParagraph itemize_paragraph(TextLayoutContext& context, const StyledText& text);
// Each style once with the place where it ends, the last at the end of the text. Never empty.
std::vector<StyleRun> normalize_style_runs(const StyledText& text);

// A stretch of text that is shaped as a whole.
struct TextItem {
    std::size_t start = 0, end = 0;
    std::size_t style = 0;
    Font font;
    FontTag script = 0;
    std::uint8_t level = 0;
    bool small_capitals = false;  // smaller capitals in place of small letters, for want of real ones
};
// Whether a font has small capitals of its own.
using SmallCapsCache = std::map<const FontInstance*, bool>;
ShapedRun shape_run(std::string_view text, const TextItem& item, const RunStyle& style,
                    const SmallCapsCache& small_caps);
// Kerns runs of one look, such as letters of several colors, as if they were the one run that `whole` is. What joins
// letters of several runs in it, such as a ligature, stays apart.
void kern_as_one(std::span<ShapedRun> runs, const ShapedRun& whole);

// The share of [start, end) in a run, shaped again where a cut would show.
std::vector<ShapedGlyph> run_glyphs_in_range(
    const ShapedParagraph& paragraph, const ShapedRun& run, std::size_t start, std::size_t end);
// Shapes [start, end) of a text.
std::vector<ShapedGlyph> shape_text(std::string_view text, std::size_t start, std::size_t end, const FontInstance& font,
                                    const ShapingParams& params, std::uint8_t level);
