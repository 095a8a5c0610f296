#include "text/line_items.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "text/characters.h"
#include "text/hyphen.h"

namespace {

constexpr std::string_view soft_hyphen = "\u00ad";

char32_t character_before(std::string_view text, std::size_t at) {
    do --at;
    while (at > 0 && !starts_character(text[at]));
    return next_character(text, at);
}

// Where the spaces at the end of a piece begin. Tabs and spaces that hold words together belong to the words.
std::size_t end_of_words(std::string_view text, std::size_t start, std::size_t end) {
    while (end > start) {
        char32_t c = character_before(text, end);
        if (!is_white_space(c) || c == '\t' || c == 0xa0 || c == 0x202f) break;
        do --end;
        while (!starts_character(text[end]));
    }
    return end;
}

bool is_word_letter(char32_t c) { return c == '\'' || c == 0x2019 || is_letter(c); }

// Where a word may be hyphenated, in bytes.
std::vector<std::size_t> hyphen_offsets(
    std::string_view word, const LayoutParagraph& paragraph, std::string_view language) {
    constexpr std::size_t longest = 64;
    if (word.size() > longest * 4) return {};
    std::u32string letters;
    std::vector<std::size_t> offsets;
    bool capitals = true;
    for (std::size_t at = 0; at < word.size();) {
        offsets.push_back(at);
        char32_t c = next_character(word, at);
        if (!is_word_letter(c)) return {};
        capitals &= !u_isULowercase(static_cast<UChar32>(c));
        if (letters.empty() && !paragraph.hyphenate_capitalized && u_isUUppercase(static_cast<UChar32>(c))) return {};
        letters += static_cast<char32_t>(u_tolower(static_cast<UChar32>(c)));
    }
    std::size_t length = letters.size();
    if (length < std::max<std::size_t>(paragraph.min_word_length, 2) || length > longest || capitals) return {};

    std::size_t least = std::max<std::size_t>(paragraph.min_before, 1);
    std::size_t most = length - std::min(length, std::max<std::size_t>(paragraph.min_after, 1));
    std::vector<std::size_t> found;
    for (std::size_t place : hyphen_break_positions(letters, language))
        if (place >= least && place <= most && is_letter(letters[place - 1]) && is_letter(letters[place]))
            found.push_back(offsets[place]);
    return found;
}

class ItemBuilder {
public:
    ItemBuilder(const LayoutParagraph& paragraph, const ShapedParagraph& shaped)
        : paragraph_(paragraph), shaped_(shaped), text_(shaped.text) {
        if (paragraph.hyphenate) words_ = words(text_);
        items_.reserve(text_.size() / 2 + 4);
    }

    // Text without a place for a line break, but for its tabs and hyphens.
    void add_words(std::size_t start, std::size_t end) {
        std::vector<std::size_t> hyphens = hyphens_in(start, end);
        auto hyphen = hyphens.begin();
        while (start < end) {
            std::size_t tab = std::find(text_.begin() + start, text_.begin() + end, '\t') - text_.begin();
            std::size_t stop = hyphen != hyphens.end() && *hyphen < tab ? *hyphen : tab;
            add_box(start, stop, LineItem::Kind::box);
            start = stop;
            if (hyphen != hyphens.end() && stop == *hyphen) {
                add_hyphen(stop);
                ++hyphen;
            } else if (stop < end) {
                add_box(stop, stop + 1, LineItem::Kind::tab);
                ++start;
            }
        }
    }

    void add_spaces(std::size_t start, std::size_t end) {
        float natural = width(start, end), wanted = std::max(paragraph_.word_spacing, 0.01f);
        // Spaces of ragged lines keep their width, so those lines must fit as they are.
        float least = is_justified(paragraph_.align) ? paragraph_.word_spacing_min : wanted;
        items_.push_back({
            .start = start,
            .end = end,
            .kind = LineItem::Kind::glue,
            .width = natural * wanted,
            .stretch = natural * std::max(paragraph_.word_spacing_max - wanted, 0.0f),
            .shrink = natural * std::max(wanted - least, 0.0f),
        });
    }

    void add_hyphen(std::size_t at) {
        const ShapedRun* run = run_at(shaped_, at - 1);
        if (run != hyphen_run_) {
            hyphen_run_ = run;
            hyphen_width_ = 0;
            if (run)
                for (const ShapedGlyph& glyph : shape_hyphen(*run, at)) hyphen_width_ += glyph.advance;
        }
        // Width tells it from a break after a hyphen that the text itself has.
        add_penalty(at, paragraph_.hyphen_penalty, true, std::max(hyphen_width_, 0.001f));
    }

    void add_penalty(std::size_t at, float penalty, bool flagged = false, float width = 0) {
        items_.push_back(
            {.start = at,
             .end = at,
             .kind = LineItem::Kind::penalty,
             .flagged = flagged,
             .width = width,
             .penalty = penalty});
    }

    // The spaces take no room, or those behind a full line would need a line of their own.
    void end_line(std::size_t spaces, std::size_t end, bool fill) {
        if (fill || spaces < end)
            items_.push_back(
                {.start = spaces, .end = end, .kind = LineItem::Kind::glue, .stretch = fill ? fills_line : 0});
        add_penalty(end, forced_break);
    }

    std::vector<LineItem> take() { return std::move(items_); }

private:
    float width(std::size_t start, std::size_t end) const {
        return static_cast<float>(shaped_.caret_offsets[end] - shaped_.caret_offsets[start]);
    }
    void add_box(std::size_t start, std::size_t end, LineItem::Kind kind) {
        if (start < end) items_.push_back({.start = start, .end = end, .kind = kind, .width = width(start, end)});
    }

    // Asked for one stretch of text after the other.
    std::vector<std::size_t> hyphens_in(std::size_t start, std::size_t end) {
        std::vector<std::size_t> found;
        for (; next_word_ < words_.size() && words_[next_word_].start < end; ++next_word_) {
            auto [from, to] = words_[next_word_];
            std::string_view word = std::string_view(text_).substr(from, to - from);
            if (from < start || to > end || word.find(soft_hyphen) != word.npos) continue;
            while (style_ + 1 < shaped_.styles.size() && shaped_.styles[style_].end <= from) ++style_;
            const RunStyle& style = shaped_.styles[style_].style;
            if (style.no_break) continue;
            for (std::size_t at : hyphen_offsets(word, paragraph_, style.language.empty() ? "en" : style.language))
                found.push_back(from + at);
        }
        return found;
    }

    const LayoutParagraph& paragraph_;
    const ShapedParagraph& shaped_;
    const std::string& text_;
    std::vector<TextRange> words_;
    std::size_t next_word_ = 0, style_ = 0;
    const ShapedRun* hyphen_run_ = nullptr;
    float hyphen_width_ = 0;
    std::vector<LineItem> items_;
};

// Whether an offset lies inside a run that is to stay on one line. Asked for rising offsets.
class UnbrokenRuns {
public:
    explicit UnbrokenRuns(const std::vector<StyleRun>& runs) : runs_(runs) {}
    bool hold(std::size_t offset) {
        while (at_ + 1 < runs_.size() && runs_[at_].end <= offset) ++at_;
        std::size_t start = at_ ? runs_[at_ - 1].end : 0;
        return runs_[at_].style.no_break && offset > start && offset < runs_[at_].end;
    }

private:
    const std::vector<StyleRun>& runs_;
    std::size_t at_ = 0;
};

}  // namespace

std::vector<LineItem> line_items(const LayoutParagraph& paragraph, const ShapedParagraph& shaped, std::size_t body) {
    std::string_view text = shaped.text;
    ItemBuilder items(paragraph, shaped);
    UnbrokenRuns unbroken(shaped.styles);
    std::size_t start = body;
    bool ended = false;
    for (std::size_t at : line_boundaries(text.substr(body))) {
        at += body;
        char32_t before = character_before(text, at);
        bool last = at == text.size();
        if (!is_line_end(before) && !last && unbroken.hold(at)) continue;

        std::size_t words_end = end_of_words(text, start, at);
        items.add_words(start, words_end);
        ended = is_line_end(before) || last;
        if (ended) {
            items.end_line(words_end, at, !last || paragraph.align != LayoutAlign::justify_all);
        } else if (words_end < at) {
            items.add_spaces(words_end, at);
        } else if (before == 0xad) {
            items.add_hyphen(at);
        } else {
            bool hyphen = before == '-' || before == 0x2010 || before == 0x2013;
            items.add_penalty(at, hyphen ? paragraph.hyphen_penalty : 0, hyphen);
        }
        start = at;
    }
    if (!ended) items.end_line(text.size(), text.size(), true);
    return items.take();
}

const ShapedRun* run_at(const ShapedParagraph& paragraph, std::size_t offset) {
    if (paragraph.runs.empty()) return nullptr;
    auto after = std::ranges::upper_bound(paragraph.runs, offset, {}, &ShapedRun::start);
    return after == paragraph.runs.begin() ? &*after : &*std::prev(after);
}

std::vector<ShapedGlyph> shape_hyphen(const ShapedRun& run, std::size_t offset) {
    std::string_view hyphen = run.font->has_glyph(0x2010) ? "\u2010" : "-";
    std::vector<ShapedGlyph> glyphs = shape_text(hyphen, 0, hyphen.size(), *run.font, run.params, run.level);
    for (ShapedGlyph& glyph : glyphs) glyph.source_offset = static_cast<std::uint32_t>(offset);
    return glyphs;
}
