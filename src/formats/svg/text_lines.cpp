#include "formats/svg/text_lines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "document/text/text_layout.h"
#include "text/characters.h"

namespace {

// In ems: letters within these limits go on with their line.
constexpr double unseen_gap = 0.015, widest_gap = 1, widest_overlap = 0.25, highest_step = 0.7, widest_slip = 0.1;
// Lines within these are paragraphs of one text.
constexpr double nearest_line = 0.5, farthest_line = 3, unseen_indent = 0.02;

struct Line {
    std::size_t first = 0, last = 0;  // letters
    Point at;
    double anchor = 0;
    std::size_t block = 0;  // of lines that are anchored together
};

bool has_stroke(const SvgStyle& style) {
    const std::string_view stroke = style[SvgProperty::stroke];
    return !stroke.empty() && stroke != "none";
}
bool has_same_stroke(const SvgStyle& a, const SvgStyle& b) {
    using enum SvgProperty;
    constexpr std::array look{
        color,           paint_order,       stroke,         stroke_dasharray, stroke_dashoffset, stroke_linecap,
        stroke_linejoin, stroke_miterlimit, stroke_opacity, stroke_width};
    return std::ranges::all_of(look, [&](SvgProperty each) { return a[each] == b[each]; });
}

// A run may have a color of its own in a text that looks otherwise, but no more than that.
bool fits_into(const SvgStyle& run, const SvgStyle& text) {
    if (has_same_look(run, text)) return true;
    const std::string_view fill = run[SvgProperty::fill];
    return (has_stroke(run) ? has_same_stroke(run, text) : !has_stroke(text)) && fill != "none" &&
           !fill.starts_with("url(") && run.is_visible() == text.is_visible();
}

class TextSetter {
public:
    explicit TextSetter(const SvgLetters& text)
        : text_(text), letters_(text.all), gaps_(letters_.size()), wanted_(letters_.size()), y_(letters_.size()) {}

    std::vector<SvgTextBlock> blocks() {
        break_lines();
        for (Line& line : lines_) keep_places(line);
        anchor_lines();
        std::vector<SvgTextBlock> blocks;
        const Line* above = nullptr;
        for (const Line& line : lines_) {
            if (is_blank(line)) continue;
            if (above && continues(*above, line, blocks.back()))
                add_paragraph(blocks.back(), line, line.at.y - above->at.y);
            else
                add_block(blocks, line);
            above = &line;
        }
        return blocks;
    }

    Paragraph paragraph(std::size_t first, std::size_t last, std::vector<const SvgStyle*>* looks = nullptr) const {
        Paragraph paragraph;
        const double y = baseline(first, last);
        for (std::size_t i = first; i != last; ++i) {
            CharStyle style = letters_[i].style->letters;
            style.tracking += std::round(1000 * gaps_[i] / style.size);
            style.baseline_shift = y - y_[i];
            const bool goes_on =
                i != first && letters_[i].style == letters_[i - 1].style && style == paragraph.runs.back().style;
            if (!goes_on) {
                paragraph.runs.push_back({{}, std::move(style)});
                if (looks) looks->push_back(&letters_[i].style->look);
            }
            paragraph.runs.back().text += text_.text.substr(letters_[i].start, end_of(i) - letters_[i].start);
        }
        return paragraph;
    }

    Paragraph along_path(std::vector<const SvgStyle*>* looks) {
        double y = 0;
        for (std::size_t i = 0; i != letters_.size(); ++i) y_[i] = (y += letters_[i].dy) + letters_[i].style->lowered;
        Paragraph all = paragraph(0, letters_.size(), looks);
        for (TextRun& run : all.runs) run.style.baseline_shift -= baseline(0, letters_.size());
        return all;
    }

private:
    std::size_t end_of(std::size_t letter) const {
        return letter + 1 == letters_.size() ? text_.text.size() : letters_[letter + 1].start;
    }
    bool is_space(std::size_t letter) const { return text_.text[letters_[letter].start] == ' '; }
    // That of the first of its largest letters: footnotes begin with raised numbers.
    double baseline(std::size_t first, std::size_t last) const {
        const auto size = [&](std::size_t i) { return is_space(i) ? 0 : letters_[i].style->letters.size; };
        std::size_t largest = first;
        for (std::size_t i = first; i != last; ++i)
            if (size(i) > size(largest)) largest = i;
        return y_[largest];
    }
    bool is_accent(std::size_t letter) const {  // without room of its own
        std::size_t at = letters_[letter].start;
        const char32_t character = next_character(text_.text, at);
        return (character >= 0x300 && character < 0x370) || character == 0x20d7;
    }
    bool is_blank(const Line& line) const {
        for (std::size_t i = line.first; i != line.last; ++i)
            if (!is_space(i)) return false;
        return true;
    }

    LayoutLine laid_out(std::size_t first, std::size_t last) const {
        const Paragraph line = paragraph(first, last);
        return std::move(
            layout_at_anchor(text_layout_context(), paragraphs_to_layout_text({&line, 1}), Point()).lines.front());
    }

    // How far each letter is from the first one when all follow each other, and where the next one would be.
    std::vector<double> measure(std::size_t first, std::size_t last) const {
        const LayoutLine line = laid_out(first, last);
        const std::vector<CaretSpan>& carets = line.carets;
        const double left = carets.front().x0, right = carets.back().x1;
        std::vector<double> places(end_of(last - 1) - letters_[first].start + 1, -1);
        for (const CaretSpan& caret : carets)
            places[caret.start] = caret.right_to_left ? right - caret.x1 : caret.x0 - left;
        std::vector<double> starts;
        for (std::size_t i = first; i != last; ++i) {
            const double place = places[letters_[i].start - letters_[first].start];
            starts.push_back(place < 0 && i != first ? starts.back() : place);  // several letters may share a glyph
        }
        starts.push_back(right - left + line.gap_behind);
        return starts;
    }

    void break_lines() {
        std::vector<double> starts;  // most texts do without
        Point pen;
        std::size_t placed = 0;  // the letter at the pen
        for (std::size_t i = 0; i != letters_.size(); ++i) {
            const SvgLetter& letter = letters_[i];
            const SvgTextStyle& style = *letter.style;
            const double size = style.letters.size;
            const double dx = letter.dx + (i && is_space(i - 1) ? style.word_spacing : 0);
            const bool is_turned = letter.turn != 0 || (i && letters_[i - 1].turn != 0);
            const bool fits = i && !is_turned && fits_into(style.look, letters_[lines_.back().first].style->look);
            if (fits && !letter.x && !letter.y && dx == 0 && letter.dy == 0) {
                y_[i] = pen.y + style.lowered;
                continue;
            }
            Point at{letter.x.value_or(0) + dx, letter.y.value_or(pen.y) + letter.dy};
            const bool steps_far = std::abs(at.y - pen.y) > highest_step * size;
            double gap = 0;
            if (i && !(letter.x && steps_far)) {
                if (starts.empty()) starts = measure(0, letters_.size());
                const double follows = pen.x + starts[i] - starts[placed];
                if (!letter.x) at.x += follows;
                gap = at.x - follows;
            }
            // Charts place accents by themselves, as their letters are in another text. Elsewhere they stand where the
            // letter before them ends.
            bool is_apart = letter.x && i && is_accent(i - 1) && lines_.back().first == i - 1;
            if (letter.x && i && is_accent(i)) {
                is_apart = !fits || steps_far || std::abs(gap + starts[i] - starts[i + 1]) > widest_slip * size;
                if (!is_apart) {
                    y_[i] = pen.y + style.lowered;
                    continue;
                }
            }
            const bool is_anchored = i == 0 || letter.x || letter.y;
            const double anchor = svg_text_anchor(style.look);
            if (fits && !is_apart && !steps_far && !(is_anchored && anchor != 0) && gap >= -widest_overlap * size &&
                gap <= widest_gap * size) {
                const double last = i - 1 == lines_.back().first ? 0 : gaps_[i - 2];
                gaps_[i - 1] = std::abs(gap - last) <= unseen_gap * size ? last : gap;
                at.x += gaps_[i - 1] - gap;
                wanted_[i] = at.x;
            } else {
                lines_.push_back({i, 0, at, anchor, is_anchored ? lines_.size() : lines_.back().block});
            }
            pen = at;
            placed = i;
            y_[i] = at.y + style.lowered;
        }
        for (std::size_t i = 0; i != lines_.size(); ++i) {
            lines_[i].last = i + 1 == lines_.size() ? letters_.size() : lines_[i + 1].first;
            lines_[i].at.y = baseline(lines_[i].first, lines_[i].last);
        }
    }

    // Letters with room between them are no longer kerned, which moves those behind.
    void keep_places(const Line& line) {
        const auto begin = gaps_.begin() + line.first, end = gaps_.begin() + line.last;
        if (std::all_of(begin, end, [](double gap) { return gap == 0; })) return;
        const std::vector<double> starts = measure(line.first, line.last);
        double moved = line.at.x;
        for (std::size_t i = line.first + 1; i != line.last; ++i) {
            if (!wanted_[i]) continue;
            const double off = *wanted_[i] - starts[i - line.first] - moved;
            if (std::abs(off) <= unseen_gap * letters_[i].style->letters.size) continue;
            gaps_[i - 1] += off;
            moved += off;
        }
    }

    void anchor_lines() {
        for (std::size_t first = 0, last; first != lines_.size(); first = last) {
            for (last = first; last != lines_.size() && lines_[last].block == lines_[first].block;) ++last;
            const double anchor = lines_[first].anchor;
            if (anchor == 0) continue;
            if (last == first + 1) {  // the gap behind its last letter counts here
                Line& line = lines_[first];
                const bool is_spaced = letters_[line.last - 1].style->letters.tracking != 0;
                if (is_spaced) line.at.x -= anchor * laid_out(line.first, line.last).gap_behind;
                continue;
            }
            const Line& end = lines_[last - 1];
            const double width = end.at.x + measure(end.first, end.last).back() - lines_[first].at.x;
            for (std::size_t i = first; i != last; ++i) {
                lines_[i].at.x -= anchor * width;
                lines_[i].anchor = 0;
            }
        }
    }

    bool continues(const Line& above, const Line& line, const SvgTextBlock& block) const {
        const double size = letters_[line.first].style->letters.size, step = line.at.y - above.at.y;
        if (line.anchor != above.anchor || letters_[above.first].turn != 0 || letters_[line.first].turn != 0 ||
            std::abs(line.at.x - above.at.x) > unseen_indent * size || step < nearest_line * size ||
            step > farthest_line * size)
            return false;
        return std::all_of(letters_.begin() + line.first, letters_.begin() + line.last, [&](const SvgLetter& letter) {
            return fits_into(letter.style->look, *block.looks[0][0]);
        });
    }

    void add_block(std::vector<SvgTextBlock>& blocks, const Line& line) const {
        SvgTextBlock& block = blocks.emplace_back();
        const double turn = letters_[line.first].turn;
        block.text.frame = PointFrame{turn == 0 ? line.at : Point()};
        if (turn != 0) block.place = translation(line.at) * rotation(turn * std::numbers::pi / 180);
        add_paragraph(block, line, {});
    }

    void add_paragraph(SvgTextBlock& block, const Line& line, std::optional<double> leading) const {
        std::size_t last = line.last;
        while (line.anchor == 0 && is_space(last - 1)) --last;
        Paragraph added = paragraph(line.first, last, &block.looks.emplace_back());
        added.style.align = ParagraphAlign::center;
        if (line.anchor == 0) added.style.align = ParagraphAlign::left;
        if (line.anchor == 1) added.style.align = ParagraphAlign::right;
        std::vector<Paragraph>& all = block.text.paragraphs;
        all.push_back(std::move(added));
        if (!leading) return;
        // The first line has none to keep away from, but passes its style on to what is typed there.
        for (std::size_t i = all.size() == 2 ? 0 : all.size() - 1; i != all.size(); ++i)
            for (TextRun& run : all[i].runs) run.style.leading = leading;
    }

    const SvgLetters& text_;
    const std::vector<SvgLetter>& letters_;
    std::vector<double> gaps_;                   // behind each letter
    std::vector<std::optional<double>> wanted_;  // where letters within a line have to stand
    std::vector<double> y_;
    std::vector<Line> lines_;
};

}  // namespace

std::vector<SvgTextBlock> set_svg_letters(const SvgLetters& letters) { return TextSetter(letters).blocks(); }

bool has_same_look(const SvgStyle& a, const SvgStyle& b) {
    using enum SvgProperty;
    return a[fill] == b[fill] && a[fill_opacity] == b[fill_opacity] && a[visibility] == b[visibility] &&
           has_same_stroke(a, b);
}

double svg_text_anchor(const SvgStyle& style) {
    const std::string_view anchor = style[SvgProperty::text_anchor];
    double at = 0;
    if (anchor == "middle") at = 0.5;
    if (anchor == "end") at = 1;
    return style[SvgProperty::direction] == "rtl" ? 1 - at : at;
}

Paragraph svg_paragraph(const SvgLetters& letters, std::vector<const SvgStyle*>* looks) {
    return TextSetter(letters).paragraph(0, letters.all.size(), looks);
}

Paragraph svg_paragraph_along_path(const SvgLetters& letters, std::vector<const SvgStyle*>* looks) {
    return TextSetter(letters).along_path(looks);
}
