#include "text/shape.h"

#include <hb.h>
#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/edits.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cassert>
#include <cmath>

#include "text/characters.h"

namespace {

// Text as the font is to see it, with the place that each of its bytes came from.
struct PreparedText {
    std::string text;
    std::vector<std::uint32_t> offsets;
};

PreparedText in_capitals(std::string_view text, std::string_view language) {
    const bool dotted = language.starts_with("tr") || language.starts_with("az");
    PreparedText upper;
    icu::StringByteSink<std::string> sink(&upper.text);
    icu::Edits edits;
    UErrorCode error = U_ZERO_ERROR;
    // The Greek rules are the usual ones for all others.
    icu::CaseMap::utf8ToUpper(
        dotted ? "tr" : "el", 0, {text.data(), static_cast<int>(text.size())}, sink, &edits, error);
    upper.offsets.resize(upper.text.size());
    for (auto piece = edits.getFineIterator(); piece.next(error);)
        for (int i = 0; i != piece.newLength(); ++i)
            upper.offsets[piece.destinationIndex() + i] = piece.sourceIndex() + (piece.hasChange() ? 0 : i);
    return upper;
}

// The end, or a place before it behind which no accent has its letter within reach: the shaping library ends the
// program where they are 32,768 glyphs apart.
std::size_t end_of_reach(std::string_view text, std::size_t start, std::size_t end) {
    constexpr std::size_t farthest = 10'000;
    if (end - start <= farthest) return end;
    std::size_t accents = 0;
    for (std::size_t at = start; at < end;) {
        const char32_t character = next_character(text, at);
        const bool is_accent = U_GET_GC_MASK(static_cast<UChar32>(character)) & (U_GC_M_MASK | U_GC_CF_MASK);
        accents = is_accent ? accents + 1 : 0;
        if (accents == farthest) return std::min(at, end);
    }
    return end;
}

bool takes_no_room(char32_t c) { return is_line_end(c) || c == 0xad || (c >= 0x200b && c <= 0x200d) || c == 0xfeff; }

// The sample of a skin tone, which fonts without emoji in that tone show behind the emoji.
bool is_skin_tone(const FontInstance& font, hb_codepoint_t glyph) {
    for (hb_codepoint_t tone = 0x1f3fb; tone <= 0x1f3ff; ++tone)
        if (hb_codepoint_t sample = 0; hb_font_get_nominal_glyph(font.shaper, tone, &sample) && sample == glyph)
            return true;
    return false;
}

hb_buffer_t* scratch_buffer() {
    struct Destroy {
        void operator()(hb_buffer_t* buffer) const { hb_buffer_destroy(buffer); }
    };
    thread_local std::unique_ptr<hb_buffer_t, Destroy> buffer(hb_buffer_create());
    hb_buffer_reset(buffer.get());
    return buffer.get();
}

void kern_by_outlines(std::vector<ShapedGlyph>& glyphs, const FontInstance& font, float scale, float size) {
    auto ink = [&](const ShapedGlyph& glyph) {
        hb_glyph_extents_t extents{};
        return hb_font_get_glyph_extents(font.shaper, glyph.glyph, &extents) ? extents : hb_glyph_extents_t{};
    };
    for (std::size_t i = 1; i < glyphs.size(); ++i) {
        ShapedGlyph &before = glyphs[i - 1], &glyph = glyphs[i];
        if (before.source_offset == glyph.source_offset) continue;
        hb_glyph_extents_t left = ink(before), right = ink(glyph);
        if (left.width <= 0 || right.width <= 0) continue;
        float gap = before.advance - (left.x_bearing + left.width) * scale + right.x_bearing * scale;
        before.advance += std::clamp((0.06f * size - gap) / 2, -0.08f * size, 0.04f * size);
    }
}

float finite(float value, float otherwise) { return std::isfinite(value) ? value : otherwise; }

// Spaced apart, letters of these scripts would be torn from each other.
bool joins_letters(FontTag script) {
    static constexpr FontTag joining[] = {
        font_tag("Arab"), font_tag("Mand"), font_tag("Mong"), font_tag("Nkoo"),
        font_tag("Phag"), font_tag("Rohg"), font_tag("Syrc")};
    return std::ranges::count(joining, script) > 0;
}

// Offsets rise from glyph to glyph, or fall where the text runs right to left.
auto first_glyph_at(const ShapedRun& run, std::size_t offset) {
    return std::ranges::partition_point(run.glyphs, [&](const ShapedGlyph& glyph) {
        return run.right_to_left() ? glyph.source_offset >= offset : glyph.source_offset < offset;
    });
}

}  // namespace

std::vector<ShapedGlyph> shape_text(std::string_view text, std::size_t start, std::size_t end, const FontInstance& font,
                                    const ShapingParams& params, std::uint8_t level) {
    assert(start <= end && end <= text.size());
    if (start == end) return {};
    if (const std::size_t cut = end_of_reach(text, start, end); cut != end) {
        std::vector<ShapedGlyph> left = shape_text(text, start, cut, font, params, level),
                                 right = shape_text(text, cut, end, font, params, level);
        if (level & 1) std::swap(left, right);
        left.insert(left.end(), right.begin(), right.end());
        return left;
    }
    hb_buffer_t* buffer = scratch_buffer();
    PreparedText upper;
    if (params.upper_case) {
        upper = in_capitals(text.substr(start, end - start), params.language);
        hb_buffer_add_utf8(buffer, upper.text.data(), static_cast<int>(upper.text.size()), 0, -1);
    } else {  // with the text around it, whose letters may join
        hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()), start, static_cast<int>(end - start));
    }
    hb_buffer_set_direction(buffer, level & 1 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    if (params.script) hb_buffer_set_script(buffer, hb_script_from_iso15924_tag(params.script));
    if (!params.language.empty()) hb_buffer_set_language(buffer, hb_language_from_string(params.language.c_str(), -1));
    std::vector<hb_feature_t> features;
    for (const FontFeature& feature : params.features)
        features.push_back({feature.tag, feature.value, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END});
    hb_shape(font.shaper, buffer, features.data(), features.size());

    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
    float x_scale = params.scale * params.horizontal_scale;
    std::vector<ShapedGlyph> glyphs(count);
    for (unsigned i = 0; i < count; ++i) {
        ShapedGlyph& glyph = glyphs[i];
        std::size_t source = infos[i].cluster;
        if (params.upper_case) source = start + (source < upper.offsets.size() ? upper.offsets[source] : 0);
        glyph = {
            .source_offset = static_cast<std::uint32_t>(source),
            .glyph = infos[i].codepoint,
            .advance = positions[i].x_advance * x_scale,
            .x_offset = positions[i].x_offset * x_scale,
            .y_offset = -positions[i].y_offset * params.scale,
            .unsafe_to_break = (hb_glyph_info_get_glyph_flags(&infos[i]) & HB_GLYPH_FLAG_UNSAFE_TO_BREAK) != 0,
        };
        char32_t character = next_character(text, source);
        if (takes_no_room(character)) glyph.advance = 0;
        // Fonts have no glyph for these, and would draw a box.
        if (is_line_end(character) || character == '\t') glyph.glyph = no_glyph;
        constexpr char32_t first_emoji = 0x261d;
        const auto joins = [&](unsigned other) { return other < count && infos[other].cluster == infos[i].cluster; };
        if (character >= first_emoji && (joins(i - 1) || joins(i + 1)) && is_skin_tone(font, infos[i].codepoint)) {
            glyph.glyph = no_glyph;
            glyph.advance = 0;
        }
    }
    if (!params.letter_spacing) return glyphs;
    float width = 0;  // of a letter with its accents
    for (unsigned i = 0; i < count; ++i) {
        width += glyphs[i].advance;
        if (i + 1 != count && infos[i + 1].cluster == infos[i].cluster) continue;
        if (std::exchange(width, 0.0f) <= 0) continue;
        glyphs[i].gap = params.letter_spacing;
        glyphs[i].advance += glyphs[i].gap;
    }
    return glyphs;
}

ShapedRun shape_run(std::string_view text, const TextItem& item, const RunStyle& style,
                    const SmallCapsCache& small_caps) {
    Font font = style.variations.empty() ? item.font : with_axes(item.font, style.variations);
    const FontMetrics& metrics = font->metrics;
    float nominal = finite(style.size, 12);
    float width = std::clamp(finite(style.horizontal_scale, 1), 0.1f, 10.0f);
    float height = std::clamp(finite(style.vertical_scale, 1), 0.1f, 10.0f);

    // Taller letters are larger ones, made narrower again.
    float size = std::clamp(nominal, 0.1f, 10000.0f) * height;
    const float tracking = joins_letters(item.script) ? 0 : finite(style.tracking, 0);
    float down = -finite(style.baseline_shift, 0);
    if (style.position == BaselinePosition::superscript) {
        down -= metrics.superscript.offset * size;
        size *= metrics.superscript.size;
    } else if (style.position == BaselinePosition::subscript) {
        down += metrics.subscript.offset * size;
        size *= metrics.subscript.size;
    }
    const float full_size = size;
    if (item.small_capitals) size *= std::clamp(metrics.x_height / std::max(metrics.cap_height, 1.0f), 0.6f, 0.85f);

    std::vector<FontFeature> features;
    if (style.optical_kerning) features.push_back({font_tag("kern"), 0});
    if (!style.ligatures || tracking > 0)  // in spaced words, they would stand out as closed
        for (FontTag tag : {font_tag("liga"), font_tag("clig")}) features.push_back({tag, 0});
    if (auto real = small_caps.find(item.font.get()); real != small_caps.end() && real->second) {
        bool all = style.caps == CapsStyle::all_small_caps;
        if (all || style.caps == CapsStyle::small_caps) features.push_back({font_tag("smcp"), 1});
        if (all) features.push_back({font_tag("c2sc"), 1});
    }
    features.insert(features.end(), style.features.begin(), style.features.end());

    ShapedRun run{
        .glyphs = {},
        .font = font,
        .params = {.features = std::move(features),
                   .language = style.language,
                   .script = item.script,
                   .scale = size / metrics.units_per_em,
                   .horizontal_scale = width / height,
                   .letter_spacing = nominal * tracking / 1000 * width,
                   .upper_case = style.caps == CapsStyle::all_caps || item.small_capitals},
        .start = item.start,
        .end = item.end,
        .style = item.style,
        .font_size = size,
        .full_size = full_size,
        .baseline_offset = down,
        .level = item.level,
    };
    run.glyphs = shape_text(text, run.start, run.end, *font, run.params, run.level);
    if (style.optical_kerning)
        kern_by_outlines(run.glyphs, *font, run.params.scale * run.params.horizontal_scale, size);
    return run;
}

void kern_as_one(std::span<ShapedRun> runs, const ShapedRun& whole) {
    for (ShapedRun& run : runs) {
        auto from = first_glyph_at(whole, run.start), to = first_glyph_at(whole, run.end);
        if (run.right_to_left()) std::swap(from, to);
        const std::span share(from, to);
        if (std::ranges::equal(run.glyphs, share, {}, &ShapedGlyph::glyph, &ShapedGlyph::glyph))
            run.glyphs.assign(from, to);
    }
}

std::vector<ShapedGlyph> run_glyphs_in_range(
    const ShapedParagraph& paragraph, const ShapedRun& run, std::size_t start, std::size_t end) {
    start = std::max(start, run.start);
    end = std::min(end, run.end);
    if (start >= end) return {};
    if (start == run.start && end == run.end) return run.glyphs;

    auto from = first_glyph_at(run, start), to = first_glyph_at(run, end);
    auto cut_shows = [&](std::size_t offset, auto glyph) {  // it lies inside a ligature, or the letters would change
        if (run.right_to_left() && glyph != run.glyphs.begin()) --glyph;
        return glyph == run.glyphs.end() || glyph->source_offset != offset || glyph->unsafe_to_break;
    };
    if ((start > run.start && cut_shows(start, from)) || (end < run.end && cut_shows(end, to)))
        return shape_text(paragraph.text, start, end, *run.font, run.params, run.level);
    return run.right_to_left() ? std::vector(to, from) : std::vector(from, to);
}
