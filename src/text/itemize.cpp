// Cuts a paragraph into runs that one font can show.
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <cmath>

#include "text/characters.h"
#include "text/shape.h"

namespace {

constexpr FontTag latin = font_tag("Latn");

// Spaces, digits and marks belong to no script, and count as Latin.
FontTag script_tag(UScriptCode script) {
    // The first comparison takes in the common and inherited scripts, and also the negative code
    // that stands for an invalid one, so that no name is looked up for it.
    if (script <= USCRIPT_INHERITED || script == USCRIPT_LATIN || script == USCRIPT_UNKNOWN) return latin;
    const char* name = uscript_getShortName(script);
    // Packed like font_tag, first letter highest: "Grek" becomes 0x4772656b.
    return static_cast<FontTag>(name[0]) << 24 | name[1] << 16 | name[2] << 8 | name[3];
}

// Everything below 0x250 is Latin without a lookup, digits, spaces and punctuation included. So
// only characters from there on can turn out to have no script.
UScriptCode script_of(char32_t character) {
    if (character < 0x250) return USCRIPT_LATIN;
    UErrorCode error = U_ZERO_ERROR;
    return uscript_getScript(static_cast<UChar32>(character), &error);
}

bool is_pictograph(char32_t c) { return c >= 0x1f000 && c <= 0x1faff; }

bool is_emoji_cluster(char32_t first, std::string_view cluster) {
    // The enclosed letters and signs from 0x1f100 are left to text fonts. The range stops before
    // 0x1f1e6, where the letters that make up flags begin.
    if (is_pictograph(first) && !(first >= 0x1f100 && first <= 0x1f1e5)) return true;
    // Each mark looked for below takes three bytes in UTF-8 and the character before it at least
    // one, as in "1" with a key around it.
    if (cluster.size() < 4) return false;
    auto holds = [&](std::string_view mark) { return cluster.find(mark) != std::string_view::npos; };
    if (holds("\u20e3") || holds("\ufe0f")) return true;  // in the shape of a key, or as a picture
    bool symbol = (first >= 0x2190 && first <= 0x21ff) || (first >= 0x2300 && first <= 0x23ff) ||
                  (first >= 0x2600 && first <= 0x27bf) || (first >= 0x2b00 && first <= 0x2bff);
    // A joiner alone proves nothing, since it also stands between letters of Arabic and Indic
    // scripts. It counts only behind a symbol or pictograph.
    return holds("\u200d") && (symbol || is_pictograph(first));
}

// No other font is searched for these: they draw nothing.
bool keeps_font(char32_t c) {
    return c <= 0x20 || (c >= 0x7f && c <= 0xa0) || c == 0xad ||
           (c >= 0x1680 && (is_white_space(c) || (c >= 0x200b && c <= 0x200f) || c == 0xfeff));
}

// Han characters look different in each language: what is written beside them tells which one it is.
std::string_view han_language(std::string_view text) {
    // The first kana or Hangul syllable decides, even if the other kind follows. Han characters
    // alone give an empty answer, which leaves the language open.
    for (std::size_t at = 0; at < text.size();) {
        char32_t c = next_character(text, at);
        if (c >= 0x3041 && c <= 0x30ff) return "ja";
        if (c >= 0xac00 && c <= 0xd7a3) return "ko";
    }
    return "";
}

// Accents, bars, dots and the like over letters.
bool is_mark(char32_t c) { return (c >= 0x300 && c <= 0x36f) || (c >= 0x20d0 && c <= 0x20ff); }

// The first one over the letter that the font has neither alone nor in one sign with what it stands on; 0: none.
char32_t missing_mark(const FontInstance& font, std::string_view cluster) {
    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* composed = unorm2_getNFCInstance(&error);
    std::size_t at = 0;
    char32_t letter = next_character(cluster, at);
    while (at < cluster.size()) {
        const char32_t mark = next_character(cluster, at);
        if (!is_mark(mark)) return 0;
        // Marks are folded into the letter one by one. For e, circumflex and acute, a font with ê
        // and ế needs neither mark alone: the first pair gives ê, which then pairs with the acute.
        // Where no such sign exists or the font lacks it, the font must have the mark itself.
        const UChar32 both = U_SUCCESS(error) ? unorm2_composePair(composed, UChar32(letter), UChar32(mark)) : -1;
        if (both >= 0 && font.has_glyph(char32_t(both)))
            letter = char32_t(both);
        else if (!font.has_glyph(mark))
            return mark;
    }
    return 0;
}

// One character as people see it. Its first code point decides how it is set.
struct Cluster {
    // Byte offsets into the UTF-8 text, the end exclusive.
    std::size_t start = 0, end = 0;
    char32_t first = 0;
    UScriptCode script = USCRIPT_COMMON;
    bool emoji = false;
};

Cluster read_cluster(std::string_view text, std::size_t start, std::size_t end) {
    Cluster cluster{.start = start, .end = end};
    std::size_t at = start;
    cluster.first = next_character(text, at);
    cluster.script = script_of(cluster.first);
    cluster.emoji = is_emoji_cluster(cluster.first, text.substr(start, end - start));
    return cluster;
}
bool has_script(const Cluster& cluster) {
    return cluster.script > USCRIPT_INHERITED && cluster.script != USCRIPT_UNKNOWN;
}

// Keeps state between calls, so one selector serves one paragraph and its clusters must be passed
// in text order. The text is only viewed and must outlive the selector.
class FontSelector {
public:
    FontSelector(TextLayoutContext& context, std::string_view text) : context_(context), text_(text) {}

    // The style's own font where it can show the cluster, else the best that can. Asked from cluster to cluster.
    Font select_cluster_font(const Cluster& cluster, const RunStyle& style, const Font& own) {
        // Done before any return, so that a later mark finds its neighbour even when the style's
        // own font showed that letter.
        if (has_script(cluster)) before_ = cluster;
        if (shows(own, cluster)) {
            const char32_t mark = missing_mark(*own, text_.substr(cluster.start, cluster.end - cluster.start));
            if (!mark) return own;
            // The letter is there but an accent is not. The whole cluster moves to a font with the
            // accent, so that both match, but only if that font has the letter too.
            const Font font = context_.font_covering(style.font, style.language, mark, false);
            return font && font->has_glyph(cluster.first) ? font : own;
        }
        if (!cluster.emoji && !has_script(cluster)) {  // such marks should match the letters beside them
            Cluster next;
            // The end of the next cluster isn't known here, so an empty range is passed. Its first
            // character and script are read all the same.
            if (cluster.end < text_.size()) next = read_cluster(text_, cluster.end, cluster.end);
            for (const Cluster& letter : {before_, next}) {
                // A neighbour that the own font shows is no help, since that font has just failed
                // for this cluster. A default Cluster has no script, so a missing neighbour is
                // passed over as well.
                Font font = has_script(letter) && !shows(own, letter) ? fallback(letter, style) : nullptr;
                if (font && font->has_glyph(cluster.first)) return font;
            }
        }
        Font font = fallback(cluster, style);
        return font ? font : own;
    }

private:
    static bool shows(const Font& own, const Cluster& cluster) {
        return own && !cluster.emoji && (own->has_glyph(cluster.first) || keeps_font(cluster.first));
    }
    Font fallback(const Cluster& cluster, const RunStyle& style) {
        std::string_view language = style.language;
        if (language.empty() && cluster.script == USCRIPT_HAN) {
            // Searches the paragraph once at most. An empty optional means not yet searched, an
            // empty string that nothing was found.
            if (!han_language_) han_language_ = han_language(text_);
            language = *han_language_;
        }
        return context_.font_covering(style.font, language, cluster.first, cluster.emoji);
    }

    TextLayoutContext& context_;
    std::string_view text_;
    Cluster before_;  // the last letter
    std::optional<std::string_view> han_language_;
};

// Tries it out: the font has small capitals if asking for them turns an "a" into another glyph.
bool has_small_capitals(const FontInstance& font) {
    ShapingParams plain{.script = latin}, small = plain;
    small.features = {{font_tag("smcp"), 1}};
    auto a = shape_text("a", 0, 1, font, plain, 0), b = shape_text("a", 0, 1, font, small, 0);
    return !b.empty() && (a.empty() || a[0].glyph != b[0].glyph);
}

// In "Ab1", small_caps takes only the b, all_small_caps the A and the b.
bool wants_small_capital(CapsStyle caps, char32_t c) {
    if (caps == CapsStyle::small_caps) return u_isULowercase(static_cast<UChar32>(c));
    return caps == CapsStyle::all_small_caps && is_letter(c);
}

std::vector<TextItem> text_items(TextLayoutContext& context, const ShapedParagraph& paragraph, const TextLevels& levels,
                                 SmallCapsCache& small_caps) {
    // One font for each style, at the same index.
    std::vector<Font> own;
    for (const StyleRun& run : paragraph.styles) own.push_back(context.font_for(run.style.font));

    FontSelector fonts(context, paragraph.text);
    std::vector<TextItem> items;
    std::vector<std::size_t> boundaries = grapheme_boundaries(paragraph.text);
    std::size_t style = 0;
    for (std::size_t i = 1; i < boundaries.size(); ++i) {
        // A cluster that reaches over the end of a style takes the style at its first byte. Both
        // lists ascend, so the index never has to go back.
        Cluster cluster = read_cluster(paragraph.text, boundaries[i - 1], boundaries[i]);
        while (style + 1 < paragraph.styles.size() && paragraph.styles[style].end <= cluster.start) ++style;
        const RunStyle& wanted = paragraph.styles[style].style;
        TextItem item{
            .start = cluster.start,
            .end = cluster.end,
            .style = style,
            .font = fonts.select_cluster_font(cluster, wanted, own[style]),
            .script = script_tag(cluster.script),
            .level = levels.at(cluster.start),
        };
        if (item.font && wants_small_capital(wanted.caps, cluster.first)) {
            auto [real, is_new] = small_caps.try_emplace(item.font.get());
            if (is_new) real->second = has_small_capitals(*item.font);
            // Set only where the font lacks small capitals of its own. The answer is kept per
            // font, as finding it takes two shapings.
            item.small_capitals = !real->second;
        }
        bool joins =
            !items.empty() && items.back().style == item.style && items.back().font == item.font &&
            items.back().script == item.script && items.back().level == item.level &&
            items.back().small_capitals == item.small_capitals;
        if (joins)
            items.back().end = item.end;
        else
            items.push_back(std::move(item));
    }
    return items;
}

// Colors and lines don't move letters.
bool spaced_alike(RunStyle a, const RunStyle& b) {
    // The copy takes over the fields that don't matter before the two are compared. Any other
    // field that == looks at keeps the styles apart.
    a.source_run = b.source_run;
    a.underline = b.underline;
    a.strikethrough = b.strikethrough;
    a.no_break = b.no_break;
    return a == b;
}

// The end of the items that are spaced as if they were one.
std::size_t stretch_end(const ShapedParagraph& paragraph, const std::vector<TextItem>& items, std::size_t start) {
    const auto goes_on = [&, &first = items[start]](const TextItem& item) {
        return item.font == first.font && item.script == first.script && item.level == first.level &&
               item.small_capitals == first.small_capitals &&
               spaced_alike(paragraph.styles[first.style].style, paragraph.styles[item.style].style);
    };
    // At least start + 1, so a caller that goes on from here always moves forward. The start must
    // be the index of an item.
    return std::find_if_not(items.begin() + start + 1, items.end(), goes_on) - items.begin();
}

void take_fixed_room(ShapedRun& run, float advance) {
    // Checked for being finite first, because clamp would let a NaN through.
    advance = std::isfinite(advance) ? std::clamp(advance, 0.0f, 100000.0f) : 0;
    const ShapedGlyph* before = nullptr;
    for (ShapedGlyph& glyph : run.glyphs) {
        // Glyphs of one character share its room: with an advance of 10, offsets 0, 0 and 2 get
        // 10, 0 and 10.
        bool same_character = before && before->source_offset == glyph.source_offset;
        glyph = {.source_offset = glyph.source_offset, .advance = same_character ? 0 : advance};
        before = &glyph;
    }
}

std::vector<double> caret_offsets(const ShapedParagraph& paragraph) {
    std::vector<double> offsets(paragraph.text.size() + 1);
    for (const ShapedRun& run : paragraph.runs)
        for (const ShapedGlyph& glyph : run.glyphs) offsets[glyph.source_offset] += glyph.advance;
    double sum = 0;
    // Turns the advance at each byte into the sum of those before it. For three bytes, 5, 0, 7, 0
    // becomes 0, 5, 5, 12: the last entry is the full width, and bytes inside a character hold the
    // position behind it.
    for (double& offset : offsets) sum += std::exchange(offset, sum);
    return offsets;
}

}  // namespace

std::vector<StyleRun> normalize_style_runs(const StyledText& text) {
    std::vector<StyleRun> runs;
    std::size_t size = text.text.size(), before = 0;
    for (const StyleRun& run : text.runs) {
        // An end beyond the text is pulled back, and one inside a character moves on to the next:
        // 1 in a two-byte é becomes 2.
        std::size_t end = std::min(run.end, size);
        while (end < size && !starts_character(text.text[end])) ++end;
        // Drops runs that cover nothing new. An empty text keeps its first run, whose font gives
        // the line its height.
        if (end <= before && !(size == 0 && runs.empty())) continue;
        runs.push_back({run.style, end});
        before = end;
    }
    if (runs.empty()) runs.emplace_back();
    // The last run takes whatever text the runs left uncovered, so every byte has a style.
    runs.back().end = size;
    return runs;
}

ShapedParagraph itemize_paragraph(TextLayoutContext& context, const StyledText& text) {
    ShapedParagraph result{.text = valid_text(text.text), .styles = normalize_style_runs(text)};
    TextLevels levels = text_levels(result.text, text.direction);
    result.base_level = levels.base;

    SmallCapsCache small_caps;
    const std::vector<TextItem> items = text_items(context, result, levels, small_caps);
    for (std::size_t at = 0, end = 0; at != items.size(); at = end) {
        end = stretch_end(result, items, at);
        TextItem whole = items[at];
        // Without a font there is no run, and the text adds nothing to the caret offsets.
        if (!whole.font) continue;
        const RunStyle& style = result.styles[whole.style].style;
        const std::size_t runs_before = result.runs.size();
        for (std::size_t i = at; i != end; ++i)
            result.runs.push_back(shape_run(result.text, items[i], style, small_caps));
        // Taken only after the last push_back of this stretch, since a growing vector would leave
        // the span dangling.
        const std::span runs = std::span(result.runs).subspan(runs_before);
        whole.end = items[end - 1].end;
        // Items shaped apart know nothing of the letters across their seam, as when A is black and
        // V is red. Shaping the stretch once more as a whole supplies that spacing.
        if (runs.size() > 1) kern_as_one(runs, shape_run(result.text, whole, style, small_caps));
        if (style.fixed_advance)
            for (ShapedRun& run : runs) take_fixed_room(run, style.fixed_advance->advance);
    }
    // Has to follow the fixed advances, which replace the shaped ones.
    result.caret_offsets = caret_offsets(result);

    // An empty line takes its height from the font that it would be written in.
    const RunStyle& first = result.styles.front().style;
    if (Font font = result.runs.empty() ? context.font_for(first.font) : nullptr) {
        // Added after the caret offsets are summed, so this run can't shift them.
        TextItem item{.end = result.text.size(), .font = font, .script = latin, .level = levels.base};
        result.runs.push_back(shape_run(result.text, item, first, small_caps));
    }
    return result;
}
