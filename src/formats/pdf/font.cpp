#include "formats/pdf/font.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/utf8.h"
#include "document/text/text_layout.h"
#include "text/characters.h"
#include "text/fonts.h"

namespace {

constexpr std::size_t most_codes = 70'000, most_differences = 4096, most_tokens = 500'000, most_operands = 300'000;
constexpr std::uint32_t longest_range = 5000;

constexpr char32_t mac_roman[] =
    U"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø¿¡¬√ƒ≈∆«»… ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔ"
    U"\uf8ffÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ";

std::string utf8(char32_t character) {
    std::string text;
    append_utf8(text, character);
    return text;
}

std::uint32_t code_of(const PdfObject& value, double most = 4294967295.0) {
    return static_cast<std::uint32_t>(std::clamp(value.number().value_or(0), 0.0, most));
}
std::uint32_t big_endian(std::string_view bytes) {
    std::uint32_t code = 0;
    for (const char byte : bytes) code = code << 8 | static_cast<std::uint8_t>(byte);
    return code;
}

char32_t latin(std::uint32_t code, bool mac) {
    if (mac && code >= 128) return mac_roman[code - 128];
    static const std::map<std::uint32_t, char32_t> others{{0x80, U'€'}, {0x85, U'…'}, {0x91, U'‘'},
                                                          {0x92, U'’'}, {0x93, U'“'}, {0x94, U'”'},
                                                          {0x95, U'•'}, {0x96, U'–'}, {0x97, U'—'}};
    const auto found = others.find(code);
    return found == others.end() ? code : found->second;
}

std::string cmap_text(std::string_view bytes) {
    std::string text;
    if (bytes.size() < 2 || bytes.size() % 2) {
        for (const char byte : bytes) append_utf8(text, static_cast<std::uint8_t>(byte));
        return text;
    }
    for (std::size_t i = 0; i < bytes.size(); i += 2) {
        char32_t unit = big_endian(bytes.substr(i, 2));
        const char32_t next = i + 4 <= bytes.size() ? big_endian(bytes.substr(i + 2, 2)) : 0;
        if (unit >= 0xd800 && unit < 0xdc00 && next >= 0xdc00 && next < 0xe000) {
            unit = 0x10000 + ((unit - 0xd800) << 10) + (next - 0xdc00);
            i += 2;
        }
        append_utf8(text, unit >= 0xd800 && unit < 0xe000 ? 0xfffd : unit);
    }
    return text;
}

// The same text with the next character at its end.
void advance_last(std::string& text) {
    std::size_t start = text.size();
    while (start != 0 && (text[start - 1] & 0xc0) == 0x80) --start;
    if (start == 0) return;
    std::size_t at = --start;
    const char32_t next = next_character(text, at) + 1;
    if ((next >= 0xd800 && next < 0xe000) || next > 0x10ffff) return;
    text.resize(start);
    append_utf8(text, next);
}

using Texts = std::unordered_map<std::uint32_t, std::string>;

void read_ranges(const std::vector<PdfObject>& operands, Texts& texts) {
    for (std::size_t i = 0; i + 2 < operands.size(); i += 3) {
        const auto* low = std::get_if<std::string>(&operands[i]);
        const auto* high = std::get_if<std::string>(&operands[i + 1]);
        if (!low || !high) continue;
        const std::uint64_t first = big_endian(*low);
        if (const PdfArray* each = operands[i + 2].array()) {
            for (std::size_t k = 0; k != std::min<std::size_t>(each->size(), longest_range); ++k)
                if (const auto* text = std::get_if<std::string>(&(*each)[k]))
                    texts[static_cast<std::uint32_t>(first + k)] = cmap_text(*text);
        } else if (const auto* start = std::get_if<std::string>(&operands[i + 2])) {
            std::string text = cmap_text(*start);
            const std::uint64_t last = std::min<std::uint64_t>({big_endian(*high), first + longest_range, 0xffffffff});
            for (std::uint64_t code = first; code <= last; ++code) {
                texts[static_cast<std::uint32_t>(code)] = text;
                advance_last(text);
            }
        }
    }
}

Texts read_cmap(std::string_view data) {
    Texts texts;
    PdfLexer lexer(data);
    std::vector<PdfObject> operands;
    for (std::size_t tokens = 0; tokens != most_tokens && texts.size() <= most_codes; ++tokens) {
        auto token = lexer.object();
        if (!token) break;
        const auto* keyword = std::get_if<PdfKeyword>(&*token);
        if (!keyword) {
            if (operands.size() < most_operands) operands.push_back(std::move(*token));
            continue;
        }
        if (keyword->text == "endbfchar") {
            for (std::size_t i = 0; i + 1 < operands.size(); i += 2) {
                const auto* code = std::get_if<std::string>(&operands[i]);
                const auto* text = std::get_if<std::string>(&operands[i + 1]);
                if (code && text) texts[big_endian(*code)] = cmap_text(*text);
            }
        } else if (keyword->text == "endbfrange") {
            read_ranges(operands, texts);
        } else if (keyword->text != "beginbfchar" && keyword->text != "beginbfrange") {
            continue;
        }
        operands.clear();
    }
    return texts;
}

void read_differences(PdfFile& file, const PdfArray& differences, Texts& texts) {
    std::uint32_t code = 0;
    for (std::size_t i = 0; i != std::min(differences.size(), most_differences); ++i) {
        const PdfObject element = file.resolved(differences[i]);
        if (element.number()) {
            code = code_of(element, 255);
        } else if (const std::string* name = element.name()) {
            if (std::string text = text_of_glyph(*name); !text.empty()) texts[code] = std::move(text);
            ++code;
        }
    }
}

void read_composite_widths(PdfFile& file, const PdfArray& all, PdfFont& font) {
    for (std::size_t at = 0; at + 1 < all.size() && font.widths.size() < most_codes;) {
        const std::uint64_t first = code_of(file.resolved(all[at]));
        const PdfObject next = file.resolved(all[at + 1]);
        if (const PdfArray* each = next.array()) {
            for (std::size_t i = 0; i != std::min(each->size(), most_codes); ++i)
                if (const auto width = file.resolved((*each)[i]).number())
                    font.widths[static_cast<std::uint32_t>(first + i)] = *width;
            at += 2;
        } else if (next.number() && at + 2 < all.size()) {
            const double width = file.resolved(all[at + 2]).number().value_or(font.default_width);
            const std::uint64_t last = std::min<std::uint64_t>(code_of(next), first + most_codes);
            for (std::uint64_t code = first; code <= last; ++code)
                font.widths[static_cast<std::uint32_t>(code)] = width;
            at += 3;
        } else {
            break;
        }
    }
}

void read_widths(PdfFile& file, const PdfDictionary& dictionary, PdfFont& font) {
    if (!font.two_byte_codes) {
        const PdfObject widths = file.get(dictionary, "Widths");
        std::uint32_t code = code_of(file.get(dictionary, "FirstChar"));
        if (const PdfArray* all = widths.array())
            for (std::size_t i = 0; i != std::min<std::size_t>(all->size(), 256); ++i, ++code)
                if (const auto width = file.resolved((*all)[i]).number()) font.widths[code] = *width;
        return;
    }
    const PdfObject descendants = file.get(dictionary, "DescendantFonts");
    if (!descendants.array() || descendants.array()->empty()) return;
    const PdfObject inner = file.resolved(descendants.array()->front());
    if (!inner.dictionary()) return;
    font.default_width = file.get(*inner.dictionary(), "DW").number().value_or(1000);
    const PdfObject widths = file.get(*inner.dictionary(), "W");
    if (widths.array()) read_composite_widths(file, *widths.array(), font);
}

void read_name(std::string name, PdfFont& font) {
    name = mended_utf8(name);
    if (const std::size_t tag = name.rfind('+'); tag != name.npos) name.erase(0, tag + 1);
    std::string lower = name;
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    const auto says = [&](std::initializer_list<const char*> words) {
        return std::ranges::any_of(words, [&](const char* word) { return lower.contains(word); });
    };
    font.bold = says({"bold", "black", "heavy"});
    font.italic = says({"italic", "oblique"});
    font.family = name.substr(0, name.find_first_of(",-"));
    static const std::map<std::string_view, const char*> aliases{{"Arial", "Helvetica"},
                                                                 {"ArialMT", "Helvetica"},
                                                                 {"Courier", "Courier New"},
                                                                 {"CourierNew", "Courier New"},
                                                                 {"Times", "Times New Roman"},
                                                                 {"TimesNewRoman", "Times New Roman"},
                                                                 {"TimesNewRomanPSMT", "Times New Roman"}};
    if (const auto alias = aliases.find(font.family); alias != aliases.end()) font.family = alias->second;
}

bool is_installed(const std::string& family) {
    static const std::vector<std::string> all = font_family_names();
    return std::ranges::find(all, family) != all.end();
}

// Fonts that nobody has here, as most that files carry, give way to one of their kind.
void choose_family(PdfFile& file, const PdfDictionary& dictionary, PdfFont& font) {
    const bool is_usual =
        font.family == "Helvetica" || font.family == "Courier New" || font.family == "Times New Roman";
    if (is_usual || is_installed(font.family)) return;
    const PdfObject descendants = file.get(dictionary, "DescendantFonts");
    const PdfObject inner = descendants.array() && !descendants.array()->empty()
                                ? file.resolved(descendants.array()->front())
                                : PdfObject();
    const PdfObject about = file.get(inner.dictionary() ? *inner.dictionary() : dictionary, "FontDescriptor");
    if (!about.dictionary()) return;
    enum Flags : std::uint32_t { fixed = 1, serif = 2, italic = 64, bold = 1 << 18 };
    const std::uint32_t flags = code_of(file.get(*about.dictionary(), "Flags"));
    const std::string& name = font.family;
    // The fonts of scientific texts say nothing of themselves but by their names.
    const auto begins = [&](std::initializer_list<const char*> starts) {
        return std::ranges::any_of(starts, [&](const char* start) { return name.starts_with(start); });
    };
    const bool is_scientific = begins({"CM", "SF", "LM"});
    const bool is_sans =
        name.contains("Sans") || name.contains("sans") || begins({"CMSS", "SFSS", "SFSX", "SFSI", "SFSO"});
    font.italic |= (flags & italic) != 0 || begins({"CMTI", "CMMI", "CMSL", "CMSSI", "SFTI", "SFSL", "SFSI", "SFSO"});
    font.bold |= (flags & bold) != 0 || begins({"CMBX", "CMB1", "CMSSBX", "SFBX", "SFSX"});
    if ((flags & fixed) || name.contains("Mono") || (is_scientific && name.contains("TT")))
        font.family = "Courier New";
    else if (!is_sans && ((flags & serif) || is_scientific))
        font.family = "Times New Roman";
}

// Fonts of type 3 measure in units of their own, and some draw letters far larger or smaller than the size of the text
// says. How long they are beside those of the font that takes their place tells.
void measure_letters(PdfFile& file, const PdfDictionary& dictionary, PdfFont& font) {
    const PdfObject matrix = file.get(dictionary, "FontMatrix");
    if (!matrix.array() || matrix.array()->size() != 6) return;
    const auto number = [&](std::size_t i) { return file.resolved((*matrix.array())[i]).number().value_or(0); };
    const double unit = std::hypot(number(0), number(1));
    if (!(unit > 0)) return;
    for (auto& [code, width] : font.widths) width *= 1000 * unit;
    // Letters reach further above their line than below it. Some fonts draw them downwards and turn them up again.
    const PdfObject box = file.get(dictionary, "FontBBox");
    const auto edge = [&](std::size_t i) {
        return box.array() && box.array()->size() == 4 ? file.resolved((*box.array())[i]).number().value_or(0) : 0;
    };
    font.stands_on_head = number(3) < 0 && edge(3) >= -edge(1);

    TextRun letters{.style = {.family = font.family, .size = 1000}};
    double length = 0;
    for (std::uint32_t code = 33; code != 256; ++code) {
        const auto width = font.widths.find(code);
        const auto text = font.texts.find(code);
        if (width == font.widths.end() || !(width->second > 0) || text == font.texts.end()) continue;
        length += width->second;
        letters.text += text->second;
    }
    const double usual = length > 0 ? line_width({.runs = {std::move(letters)}}) : 0;
    const double size = usual > 0 ? length / usual : 1;
    constexpr double widest_letters = 1.6;  // of the usual size
    if (size > widest_letters || size < 1 / widest_letters) font.letter_size = size;
}

}  // namespace

std::string text_of_glyph(std::string_view name) {
    if (!is_utf8(name)) return {};
    if (name.size() == 7 && name.starts_with("uni")) {
        char32_t value = 0;
        for (const char c : name.substr(3)) {
            const char lower = static_cast<char>(c | 0x20);
            if (c >= '0' && c <= '9')
                value = value * 16 + (c - '0');
            else if (lower >= 'a' && lower <= 'f')
                value = value * 16 + (lower - 'a' + 10);
            else
                return {};
        }
        return value >= 0xd800 && value < 0xe000 ? std::string() : utf8(value);
    }
    if (name.size() == 1) return std::string(name);
    static const std::map<std::string_view, const char*> names{
        {"space", " "},        {"exclam", "!"},     {"quotedbl", "\""},   {"numbersign", "#"},   {"dollar", "$"},
        {"percent", "%"},      {"ampersand", "&"},  {"quotesingle", "'"}, {"parenleft", "("},    {"parenright", ")"},
        {"asterisk", "*"},     {"plus", "+"},       {"comma", ","},       {"hyphen", "-"},       {"period", "."},
        {"slash", "/"},        {"zero", "0"},       {"one", "1"},         {"two", "2"},          {"three", "3"},
        {"four", "4"},         {"five", "5"},       {"six", "6"},         {"seven", "7"},        {"eight", "8"},
        {"nine", "9"},         {"colon", ":"},      {"semicolon", ";"},   {"less", "<"},         {"equal", "="},
        {"greater", ">"},      {"question", "?"},   {"at", "@"},          {"bracketleft", "["},  {"backslash", "\\"},
        {"bracketright", "]"}, {"underscore", "_"}, {"braceleft", "{"},   {"bar", "|"},          {"braceright", "}"},
        {"asciitilde", "~"},   {"quoteleft", "‘"},  {"quoteright", "’"},  {"quotedblleft", "“"}, {"quotedblright", "”"},
        {"quotedblbase", "„"}, {"endash", "–"},     {"emdash", "—"},      {"bullet", "•"},       {"ellipsis", "…"},
        {"euro", "€"},         {"copyright", "©"},  {"registered", "®"},  {"degree", "°"},       {"section", "§"},
        {"germandbls", "ß"},   {"fi", "ﬁ"},         {"fl", "ﬂ"},          {"ff", "ff"},          {"ffi", "ffi"},
        {"ffl", "ffl"}};
    if (const auto found = names.find(name); found != names.end()) return found->second;

    struct Accent {
        std::string_view name, letters;
        std::u32string_view results;
    };
    static constexpr Accent accents[] = {
        {"acute", "aeiouyAEIOUYcnszlrCNSZLR", U"áéíóúýÁÉÍÓÚÝćńśźĺŕĆŃŚŹĹŔ"},
        {"grave", "aeiouAEIOU", U"àèìòùÀÈÌÒÙ"},
        {"circumflex", "aeiouAEIOU", U"âêîôûÂÊÎÔÛ"},
        {"dieresis", "aeiouyAEIOUY", U"äëïöüÿÄËÏÖÜŸ"},
        {"tilde", "anoANO", U"ãñõÃÑÕ"},
        {"ring", "auAU", U"åůÅŮ"},
        {"cedilla", "cstCST", U"çşţÇŞŢ"},
        {"caron", "cdenrstzlCDENRSTZL", U"čďěňřšťžľČĎĚŇŘŠŤŽĽ"},
        {"hungarumlaut", "ouOU", U"őűŐŰ"},
        {"ogonek", "aeAE", U"ąęĄĘ"},
        {"breve", "aA", U"ăĂ"},
        {"dotaccent", "zZ", U"żŻ"},
        {"commaaccent", "stST", U"șțȘȚ"},
    };
    for (const Accent& accent : accents) {
        if (name.empty() || name.substr(1) != accent.name) continue;
        const std::size_t letter = accent.letters.find(name.front());
        return letter == std::string_view::npos ? std::string() : utf8(accent.results[letter]);
    }
    return {};
}

std::shared_ptr<const PdfFont> load_pdf_font(PdfFile& file, const PdfObject& object) {
    const PdfDictionary* dictionary = object.dictionary();
    if (!dictionary) return nullptr;
    auto font = std::make_shared<PdfFont>();
    const PdfObject name = file.get(*dictionary, "BaseFont"), kind = file.get(*dictionary, "Subtype");
    read_name(name.name() ? *name.name() : "Helvetica", *font);
    choose_family(file, *dictionary, *font);
    font->two_byte_codes = kind.name() && *kind.name() == "Type0";

    const PdfObject encoding = file.get(*dictionary, "Encoding");
    const PdfObject base = encoding.dictionary() ? file.get(*encoding.dictionary(), "BaseEncoding") : encoding;
    const bool mac = base.name() && *base.name() == "MacRomanEncoding";
    if (!font->two_byte_codes)
        for (std::uint32_t code = 32; code != 256; ++code) font->texts[code] = utf8(latin(code, mac));
    if (encoding.dictionary()) {
        const PdfObject differences = file.get(*encoding.dictionary(), "Differences");
        if (differences.array()) read_differences(file, *differences.array(), font->texts);
    }
    const PdfObject to_unicode = file.get(*dictionary, "ToUnicode");
    font->codes_are_text = to_unicode.name() && to_unicode.name()->starts_with("Identity");
    if (const auto* stream = std::get_if<PdfStream>(&to_unicode))
        if (const auto data = file.decode(*stream))
            for (auto& [code, text] : read_cmap(*data)) font->texts.insert_or_assign(code, std::move(text));
    read_widths(file, *dictionary, *font);
    if (kind.name() && *kind.name() == "Type3") measure_letters(file, *dictionary, *font);
    if (font->two_byte_codes && font->texts.empty() && !font->codes_are_text) return nullptr;
    return font;
}
