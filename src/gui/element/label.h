// Texts of the interface: shaped once, and kept while they are drawn.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "gui/core/style.h"
#include "gui/element/element.h"
#include "text/shape.h"

namespace gui {

struct LabelGlyph {
    Font font;
    std::uint32_t glyph;
    float size;
    float x, y;              // from the start of the line's baseline
    std::uint16_t mark = 0;  // 1 for the first of the text's marks, 0 for none
};

struct LabelLine {
    std::vector<LabelGlyph> glyphs;
    struct Tint {
        float x0, x1;
        std::uint16_t mark;
    };
    std::vector<Tint> tints;  // backgrounds of marks
    float width = 0;
    std::uint64_t hash = 0;  // equal for lines that look the same
};

struct Label {
    Label(std::string_view text, const FontStyle& font, const std::vector<TextMark>* marks);

    struct Lines {
        std::size_t count = 0;
        float width = 0;  // of the longest
    };
    // How the text breaks within a width: between words, and inside of those that are wider. Without any width, each
    // word stands on a line.
    Lines wrapped(float room) const;
    // The lines to draw. `cut`: a single one that ends with an ellipsis where it is too long.
    using DrawnLines = std::vector<std::shared_ptr<const LabelLine>>;
    const DrawnLines& lines(float room, bool one_line, bool cut) const;
    // Where the caret stands before each byte and at the end, on one line.
    std::vector<float> carets() const;

    const std::string text;
    const FontStyle font;
    std::vector<TextMark> marks;
    float width = 0;  // on one line for each paragraph
    std::size_t paragraphs = 0;
    float baseline = 0;  // from the top of a line

private:
    struct Break {
        std::size_t paragraph, start, end;
        float width;
    };
    std::vector<Break> breaks(float room) const;
    LabelLine line(const Break& at) const;
    LabelLine cut_line(float room) const;

    std::vector<ShapedParagraph> shaped_;
    mutable struct {
        float room = -1;
        bool one_line = false, cut = false;
        DrawnLines lines;
    } drawn_;
    mutable std::unique_ptr<const Label> dots_;  // keeps the font of the ellipsis
    mutable float wrapped_room_ = -1;
    mutable Lines wrapped_;
};

class Labels {
public:
    const Label& get(std::string_view text, const FontStyle& font, const std::vector<TextMark>* marks = nullptr);
    void next_frame();  // forgets what the last one did not use

private:
    std::unordered_map<std::uint64_t, std::shared_ptr<const Label>> used_, before_;
};

}  // namespace gui
