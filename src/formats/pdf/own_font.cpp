#include "formats/pdf/own_font.h"

#include <algorithm>
#include <map>
#include <set>

#include "formats/pdf/encoding.h"
#include "formats/pdf/font_choice.h"
#include "text/characters.h"
#include "text/shape.h"

namespace {

using Texts = std::unordered_map<std::uint32_t, std::string>;

// What the glyphs of whole lines say that stand among the texts.
Texts joined_letters(const FontInstance& own, const FontName& here, const Texts& texts) {
    constexpr std::size_t most_lines = 20;
    const auto [weight, italic] = face_weight_and_style(here.face);
    Texts joined;
    std::size_t lines = 0;
    for (const auto& [code, line] : texts) {
        if (!is_line(line) || ++lines > most_lines) continue;
        const StyledText text(line, {.font = {here.family, weight, 100, italic}});
        for (const ShapedRun& run : itemize_paragraph(text_layout_context(), text).runs) {
            std::set<std::size_t> ends{run.end};
            for (const ShapedGlyph& glyph : run.glyphs) ends.insert(glyph.source_offset);
            for (const ShapedGlyph& glyph : run.glyphs) {
                const std::size_t start = glyph.source_offset, end = *ends.upper_bound(start);
                const bool is_same = run.font->outline_bounds(glyph.glyph) == own.outline_bounds(glyph.glyph);
                if (is_same) joined[glyph.glyph] = line.substr(start, end - start);
            }
        }
    }
    return joined;
}

}  // namespace

bool is_line(std::string_view text) {
    constexpr std::size_t longest_letter = 8, longest_line = 1000;
    return text.size() < longest_line && grapheme_boundaries(text).size() > longest_letter;
}

Font own_font(PdfFile& file, const PdfDictionary& font) {
    constexpr std::size_t work_of_letter = 100;  // a few bytes may hold a million of them
    const PdfObject encoding = file.get(font, "Encoding"), descendants = file.get(font, "DescendantFonts");
    const PdfObject inner =
        descendants.array() && !descendants.array()->empty()
            ? file.resolved(descendants.array()->front())
            : PdfObject();
    if (!inner.dictionary() || !encoding.name() || !encoding.name()->starts_with("Identity")) return nullptr;
    const PdfObject numbers = file.get(*inner.dictionary(), "CIDToGIDMap"), about = font_descriptor(file, font);
    if (!about.dictionary() || std::holds_alternative<PdfStream>(numbers)) return nullptr;
    for (const char* kind : {"FontFile2", "FontFile3"}) {
        const PdfObject program = file.get(*about.dictionary(), kind);
        const auto* stream = std::get_if<PdfStream>(&program);
        auto bytes = stream ? file.decode(*stream) : std::nullopt;
        const Font own = bytes ? open_font(std::move(*bytes)) : nullptr;
        if (own) return file.spend(work_of_letter * own->characters().size()) ? own : nullptr;
    }
    return nullptr;
}

void correct_texts(const FontInstance& own, const FontName& here,
                   std::unordered_map<std::uint32_t, std::string>& texts) {
    std::map<std::uint32_t, std::vector<std::string>> letters;  // some look alike
    for (const char32_t letter : own.characters()) {
        // Letters of India and its neighbours are seen in another order than they are read, which only the file knows.
        const bool is_indian = (letter >= 0x900 && letter < 0x10a0) || (letter >= 0x1780 && letter < 0x1800),
                   is_private = letter >= 0xe000 && letter < 0xf900;
        if (letter >= U' ' && !is_indian && !is_private) letters[own.glyph(letter)].push_back(utf8(letter));
    }
    const auto joined = joined_letters(own, here, texts);
    for (const auto& [code, names] : letters) {
        std::string& text = texts[code];
        const auto is_right = [typed = as_typed(text)](const std::string& name) { return as_typed(name) == typed; };
        if (std::ranges::none_of(names, is_right)) text = names[0];
    }
    for (const auto& [code, text] : joined)
        if (!letters.contains(code)) texts[code] = text;
}
