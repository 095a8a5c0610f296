/*
 * Shapes a text once per paragraph, then answers from the shaped result how it wraps at a width
 * and which glyphs to draw. The constructor does the shaping; wrapped() counts and measures the
 * lines that breaks() finds, while lines() turns such breaks into glyphs through line(), or takes
 * one shortened line from cut_line(). Both keep their latest answer in mutable members, so even
 * const calls change the label. Labels hands labels out by a key of text, font and marks, and
 * drops unused ones through next_frame().
 */
#include "gui/element/label.h"

#include <algorithm>
#include <bit>

#include "gui/element/element_parts.h"
#include "text/characters.h"

namespace gui {

namespace {

constexpr float slack = 0.01f;

RunStyle run_style(const FontStyle& font) {
    const std::string_view family = !font.family.empty() ? font.family : font.monospaced ? "monospace" : "Inter";
    RunStyle style;
    style.font = {.family = std::string(family), .weight = font.weight};
    style.size = font.size;
    // The OpenType feature tnum gives digits one common width, where the font has it.
    if (font.even_digits) style.features = {{font_tag("tnum")}};
    return style;
}

// Cuts one paragraph into runs by weight. Marks count bytes of the whole text, so `from`, the
// paragraph's start there, is subtracted. In "abcdef" from 0, a weighted mark 2..4 gives "ab",
// "cd" and "ef". `at` only moves forward, so bytes already pushed keep their style where marks
// overlap.
StyledText styled(std::string_view text, std::size_t from, const FontStyle& font, std::span<const TextMark> marks) {
    StyledText styled;
    std::size_t at = 0;
    const auto push = [&](std::size_t end, FontStyle style) {
        end = std::min(end, text.size());
        if (end > at) styled.push(text.substr(at, end - at), run_style(style));
        at = std::max(at, end);
    };
    for (const TextMark& mark : marks) {
        // A mark of weight 0 does not change the shaping, so it must not split a run; line() still
        // finds it for its background.
        if (mark.weight == 0 || mark.to <= from) continue;
        push(std::max(mark.from, from) - from, font);
        FontStyle marked = font;
        marked.weight = mark.weight;
        push(mark.to - from, marked);
    }
    push(text.size(), font);
    if (styled.runs.empty()) return StyledText("", run_style(font));
    return styled;
}

std::uint16_t mark_at(std::span<const TextMark> marks, std::size_t offset) {
    for (std::size_t i = 0; i < marks.size(); ++i)
        if (offset >= marks[i].from && offset < marks[i].to) return static_cast<std::uint16_t>(i + 1);
    return 0;
}

}  // namespace

// In the body `font` is the parameter, which still has its family; the member keeps an empty one.
Label::Label(std::string_view text, const FontStyle& font, const std::vector<TextMark>* marks)
    : text(text), font{font.size, font.line, font.weight, font.monospaced, font.even_digits, {}} {
    if (marks) this->marks = *marks;
    // With `<=`, an empty text gives one empty paragraph and "a\n" gives two. So shaped_ has at
    // least one entry, which the code below and cut_line() count on.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find('\n', start), text.size());
        shaped_.push_back(itemize_paragraph(
            text_layout_context(), styled(text.substr(start, end - start), start, font, this->marks)));
        width = std::max(width, static_cast<float>(shaped_.back().width()));
        start = end + 1;
    }
    paragraphs = shaped_.size();

    float ascent = font.size * 0.97f, descent = font.size * 0.24f;
    if (!shaped_[0].runs.empty() && shaped_[0].runs[0].font) {
        const FontMetrics& metrics = shaped_[0].runs[0].font->metrics;
        ascent = metrics.ascent * font.size / metrics.units_per_em;
        descent = metrics.descent * font.size / metrics.units_per_em;
    }
    // Splits the spare height evenly above and below. With the fallback shares, size 10 in a line
    // of 20 gives (20 - 12.1) / 2 + 9.7 = 13.65.
    baseline = (font.line - ascent - descent) / 2 + ascent;
}

// A paragraph's offset after its last byte falls on the index of the newline, so indexes match
// bytes of the whole text.
std::vector<float> Label::carets() const {
    std::vector<float> places;
    for (const ShapedParagraph& paragraph : shaped_)
        for (const double offset : paragraph.caret_offsets) places.push_back(static_cast<float>(offset));
    return places;
}

// First fit: each line takes what it can hold.
std::vector<Label::Break> Label::breaks(float room) const {
    // `start` is where the open line begins, `last` the latest place where it may end. At 10 per
    // character, "aa bb cc" in a room of 50 may end at 3, 6 and 8: "aa bb" just fits, but up to 8
    // is 80, so the line closes at 6, trimmed to 5, and "cc" follows.
    std::vector<Break> found;
    for (std::size_t number = 0; number < shaped_.size(); ++number) {
        const ShapedParagraph& paragraph = shaped_[number];
        const auto add = [&](std::size_t start, std::size_t end) {
            while (end > start && paragraph.text[end - 1] == ' ') --end;
            const double length = paragraph.caret_offsets[end] - paragraph.caret_offsets[start];
            found.push_back({number, start, end, static_cast<float>(length)});
        };
        std::size_t start = 0, last = 0;
        const auto is_too_long = [&](std::size_t end) {
            return paragraph.caret_offsets[end] - paragraph.caret_offsets[start] > room + slack;
        };
        const auto reach = [&](std::size_t end, std::size_t next) {
            // With nothing on the line yet it stays open, so that no empty line is added.
            if (last > start && is_too_long(end)) {
                add(start, last);
                start = last;
            }
            last = next;
        };
        if (paragraph.width() > room + slack)
            for (const std::size_t boundary : line_boundaries(paragraph.text)) {
                std::size_t end = boundary;
                while (end > last && paragraph.text[end - 1] == ' ') --end;
                const std::size_t word = last;
                reach(end, boundary);
                // A word still too long begins its line by now, so it breaks between graphemes
                // from its own start. A room of 0 skips this, which leaves words whole.
                if (room == 0 || !is_too_long(end)) continue;
                last = word;
                for (const std::size_t letter : grapheme_boundaries(paragraph.text))
                    if (letter > word && letter <= end) reach(letter, letter);
                last = boundary;
            }
        add(start, paragraph.text.size());
    }
    return found;
}

Label::Lines Label::wrapped(float room) const {
    if (wrapped_room_ != room) {
        wrapped_ = {};
        for (const Break& line : breaks(room)) {
            ++wrapped_.count;
            wrapped_.width = std::max(wrapped_.width, line.width);
        }
        wrapped_room_ = room;
    }
    return wrapped_;
}

LabelLine Label::line(const Break& at) const {
    const ShapedParagraph& paragraph = shaped_[at.paragraph];
    // Glyph offsets count from the paragraph, marks from the whole text; the 1 stands for the
    // newline.
    std::size_t text_start = 0;
    for (std::size_t i = 0; i < at.paragraph; ++i) text_start += shaped_[i].text.size() + 1;

    std::vector<const ShapedRun*> runs;
    std::vector<std::uint8_t> levels;
    for (const ShapedRun& run : paragraph.runs)
        if (run.start < at.end && run.end > at.start) {
            runs.push_back(&run);
            levels.push_back(run.level);
        }
    LabelLine line;
    for (const std::size_t next : visual_order(levels)) {
        const ShapedRun& run = *runs[next];
        for (const ShapedGlyph& glyph : run_glyphs_in_range(paragraph, run, at.start, at.end)) {
            const std::uint16_t mark = marks.empty() ? 0 : mark_at(marks, text_start + glyph.source_offset);
            // Without a glyph nothing is drawn, but the advance and the tint still count.
            if (glyph.glyph != no_glyph)
                line.glyphs.push_back({run.font, glyph.glyph, run.font_size, line.width + glyph.x_offset,
                                       glyph.y_offset + run.baseline_offset, mark});
            if (mark && marks[mark - 1].background) {
                if (line.tints.empty() || line.tints.back().mark != mark) line.tints.push_back({line.width, 0, mark});
                line.tints.back().x1 = line.width + glyph.advance;
            }
            line.width += glyph.advance;
        }
    }
    return line;
}

LabelLine Label::cut_line(float room) const {
    if (!dots_) dots_ = std::make_unique<const Label>("…", font, nullptr);
    const Label& dots = *dots_;
    const ShapedParagraph& paragraph = shaped_[0];
    std::size_t end = 0;
    // At 10 per character and 10 for the dots, a room of 45 keeps three characters, as 40 + 10 is
    // too much. If nothing fits, the dots stand alone.
    for (const std::size_t boundary : grapheme_boundaries(paragraph.text)) {
        if (paragraph.caret_offsets[boundary] + dots.width > room + slack) break;
        end = boundary;
    }
    while (end > 0 && paragraph.text[end - 1] == ' ') --end;
    LabelLine line = this->line({0, 0, end, 0});
    for (LabelGlyph glyph : dots.line({0, 0, dots.text.size(), 0}).glyphs) {
        glyph.x += line.width;
        line.glyphs.push_back(glyph);
    }
    line.width += dots.width;
    return line;
}

const Label::DrawnLines& Label::lines(float room, bool one_line, bool cut) const {
    const bool fits = width <= room + slack && paragraphs == 1;
    // Where the width has no say, one value replaces it, so that resizing still finds the kept
    // lines.
    if (fits || (one_line && !cut)) room = unlimited;
    if (drawn_.room == room && drawn_.one_line == one_line && drawn_.cut == cut) return drawn_.lines;
    drawn_ = {room, one_line, cut, {}};
    const auto add = [&](LabelLine line) {
        for (const LabelGlyph& glyph : line.glyphs) {
            line.hash = mixed(mixed(line.hash, reinterpret_cast<std::uintptr_t>(glyph.font.get())), glyph.glyph);
            // The mark goes above the 32 bits of x, so the two cannot overlap.
            line.hash = mixed(line.hash, std::bit_cast<std::uint32_t>(glyph.x) ^ std::uint64_t(glyph.mark) << 32);
        }
        line.hash = mixed(line.hash, std::bit_cast<std::uint32_t>(font.size));
        drawn_.lines.push_back(std::make_shared<const LabelLine>(std::move(line)));
    };
    if (one_line && cut && !fits)
        add(cut_line(room));
    else
        for (const Break& at : breaks(room)) add(line(at));
    return drawn_.lines;
}

const Label& Labels::get(std::string_view text, const FontStyle& font, const std::vector<TextMark>* marks) {
    std::uint64_t key = mixed(hash_text(text), hash_text(font.family));
    // Size counts in steps of 1/64, line height in steps of 1/4.
    key = mixed(
        key, static_cast<std::uint64_t>(font.size * 64) << 32 | static_cast<std::uint64_t>(font.line * 4) << 16 |
                 static_cast<std::uint64_t>(font.weight << 2) | static_cast<std::uint64_t>(font.monospaced << 1) |
                 font.even_digits);
    if (marks)
        for (const TextMark& mark : *marks)
            key = mixed(mixed(key, mark.from << 32 | mark.to), mark.weight + (mark.background ? 1 : 0));
    std::shared_ptr<const Label>& label = used_[key];
    if (label && label->text == text) return *label;
    // Sharing the last frame's label into this one saves shaping it again.
    if (const auto old = before_.find(key); old != before_.end() && old->second->text == text)
        label = old->second;
    else
        label = std::make_shared<const Label>(text, font, marks);
    return *label;
}

void Labels::next_frame() {
    // A label not asked for again goes at the second call. A moved-from map has no specified
    // content, hence the clear().
    before_ = std::move(used_);
    used_.clear();
}

}  // namespace gui
