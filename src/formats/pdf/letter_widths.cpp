#include "formats/pdf/letter_widths.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "document/text/text_layout.h"
#include "formats/pdf/font_choice.h"

namespace {

// How far the letters of a family are from having the same proportions.
double unlikeness(const std::array<double, 26>& widths, const FontName& name) {
    TextRun letters{"abcdefghijklmnopqrstuvwxyz", {.family = name.family, .face = name.face, .size = 1000}};
    const std::vector<CaretSpan> carets = line_carets({.runs = {std::move(letters)}});
    double own = 0, other = 0, difference = 0;
    for (const CaretSpan& letter : carets)
        if (const double width = widths[letter.start]; width > 0) {
            own += width;
            other += letter.x1 - letter.x0;
        }
    for (const CaretSpan& letter : carets)
        if (const double width = widths[letter.start]; width > 0)
            difference += std::abs(width / own - (letter.x1 - letter.x0) / other);
    return difference;
}

// Typewriters give all letters the same room, and fonts with serifs share it out differently from those without.
// False where it has too few letters to tell.
bool guess_family(PdfFont& font) {
    std::array<double, 26> widths{};
    double narrowest = 1e9, widest = 0;
    for (const auto& [code, text] : font.texts) {
        const auto width = font.widths.find(code);
        if (text.size() != 1 || text[0] < 'a' || text[0] > 'z' || width == font.widths.end() || !(width->second > 0))
            continue;
        widths[text[0] - 'a'] = width->second;
        narrowest = std::min(narrowest, width->second);
        widest = std::max(widest, width->second);
    }
    if (std::ranges::count(widths, 0.0) > 21) return false;
    if (widest - narrowest < 0.01 * widest)
        font.name.family = "Courier New";
    else if (unlikeness(widths, {"Times New Roman", font.name.face}) <
             unlikeness(widths, {"Helvetica", font.name.face}))
        font.name.family = "Times New Roman";
    return true;
}

// Programs that keep the units in which a font was drawn write capitals that are taller than their size.
bool has_own_units(PdfFile& file, const PdfDictionary& font) {
    const PdfObject about = font_descriptor(file, font);
    return about.dictionary() && file.get(*about.dictionary(), "CapHeight").number().value_or(0) > 1000;
}

// Fonts of type 3 measure in units of their own. False where those are missing.
bool read_units(PdfFile& file, const PdfDictionary& dictionary, PdfFont& font) {
    const PdfObject matrix = file.get(dictionary, "FontMatrix");
    if (!matrix.array() || matrix.array()->size() != 6) return false;
    const auto number = [&](std::size_t i) { return file.resolved((*matrix.array())[i]).number().value_or(0); };
    font.matrix = {number(0), number(1), number(2), number(3), number(4), number(5)};
    const double unit = std::hypot(number(0), number(1));
    if (!(unit > 0)) return false;
    double widest = 0;  // where a text's size is 1
    for (auto& [code, width] : font.widths) {
        width *= 1000 * unit;
        widest = std::max(widest, width / 1000);
    }
    // Some fonts draw their letters downwards and turn them up again. Browsers say so by a box whose lower edge comes
    // last. One that is far too small for letters says nothing.
    const PdfObject box = file.get(dictionary, "FontBBox");
    const auto edge = [&](std::size_t i) {
        return box.array() && box.array()->size() == 4 ? file.resolved((*box.array())[i]).number().value_or(0) : 0;
    };
    const bool has_box = std::max(std::abs(edge(2) - edge(0)), std::abs(edge(3) - edge(1))) * unit > 0.1 * widest;
    font.may_stand_on_head = number(3) < 0 && !(has_box && edge(1) > edge(3));
    return true;
}

}  // namespace

void measure_widths(PdfFont& font) {
    TextRun all{.style = {.family = font.name.family, .face = font.name.face, .size = 1000}};
    std::map<std::size_t, std::uint32_t> starts;  // of each code's text
    for (const auto& [code, text] : font.texts) {
        starts[all.text.size()] = code;
        all.text += text + " ";
    }
    for (const CaretSpan& caret : line_carets({.runs = {std::move(all)}}))
        if (const auto code = starts.find(caret.start); code != starts.end())
            font.widths[code->second] = caret.x1 - caret.x0;
}

// Browsers give letters and digits fonts of their own: the prices of a menu look like its dishes.
void choose_stand_in(PdfFont& font, bool has_serifs, PdfStandIns& known) {
    const std::string family = font.name.family;
    const bool is_told = guess_family(font);
    if (family == "Helvetica") return;  // fonts without a name, which may differ
    if (is_told) known.try_emplace(family, font.name.family);
    if (const auto found = known.find(family); found != known.end())
        font.name.family = found->second;
    else if (has_serifs)
        font.name.family = "Times New Roman";
    if (font.name.family != family) font.replaced = family;
}

// How long the letters are beside those of the font that takes their place tells.
void measure_size(PdfFile& file, const PdfDictionary& dictionary, bool is_drawn, PdfFont& font) {
    if (!(is_drawn ? read_units(file, dictionary, font) : has_own_units(file, dictionary))) return;
    TextRun letters{.style = {.family = font.name.family, .face = font.name.face, .size = 1000}};
    double length = 0;
    for (std::uint32_t code = 0; code != 256; ++code) {
        const auto width = font.widths.find(code);
        const auto text = font.texts.find(code);
        if (width == font.widths.end() || !(width->second > 0) || text == font.texts.end() || text->second == " ")
            continue;
        length += width->second;
        letters.text += text->second;
    }
    const Paragraph line{.runs = {std::move(letters)}};
    const double usual = length > 0 ? line_width(line) : 0;
    const double size = usual > 0 ? length / usual : 1;
    constexpr double widest_letters = 1.6;  // of the usual size
    if (size > widest_letters || size < 1 / widest_letters) font.letter_size = size;
}
