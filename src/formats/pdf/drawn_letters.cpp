#include "formats/pdf/drawn_letters.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>

using Texts = std::unordered_map<std::uint32_t, std::string>;

bool are_codes(const PdfGlyphNames& names) {
    constexpr std::string_view digits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
    return !names.empty() && std::ranges::all_of(names, [&](const auto& letter) {
        const auto& [code, name] = letter;
        // 28 is "a28", or "AS" in files that were PostScript before.
        return code < 256 &&
               (name == fmt::format("a{}", code) || name == std::string{digits[10 + code / 36], digits[code % 36]});
    });
}

// Which font the codes belong to, only they themselves tell.
Texts texts_of_pictures(const PdfGlyphNames& names) {
    const std::uint32_t last = names.rbegin()->first;
    if (names.size() == last + 1) return {};  // converters number the pictures of any letters from 0 on
    if (last > 127) {
        const Texts signs = texts_of_codes(PdfEncoding::tex_signs);
        if (std::ranges::all_of(names | std::views::keys, [&](auto code) { return signs.contains(code); }))
            return signs;
        Texts texts = texts_of_codes(PdfEncoding::tex_european);
        // Russian letters take the place of accented ones, of which a text has fewer than of others.
        const auto letters_from = [&](std::uint32_t first) {
            return std::ranges::count_if(std::views::iota(first, first + 26), [&](std::uint32_t code) {
                return names.contains(code) || names.contains(code + 32);
            });
        };
        if (letters_from(192) <= letters_from('A')) return texts;
        std::erase_if(texts, [](const auto& letter) { return letter.first > 127; });
        for (std::uint32_t code = 192; code != 256; ++code) texts[code] = utf8(U'А' + code - 192);
        texts.insert({{156, "Ё"}, {188, "ё"}, {190, "«"}, {191, "»"}});
        return texts;
    }
    const auto has_any = [&](std::string_view codes) {
        return std::ranges::any_of(codes, [&](char code) { return names.contains(code); });
    };
    if (!has_any(".35alst")) return {};  // they may be signs of formulas, which seldom have these codes
    // Those letters are sure that all fonts share which may have these codes. A font is ruled out by codes that hardly
    // anybody uses in it, but often in others.
    constexpr std::pair<PdfEncoding, std::string_view> fonts[] = {
        {PdfEncoding::tex_european, "\13\14\15\16"},
        {PdfEncoding::tex_text, "\25\26\33\34\35\36\37"},
        {PdfEncoding::tex_italic, "().+01o"}};
    std::optional<Texts> shared;
    for (const auto& [encoding, unusual] : fonts) {
        if (has_any(unusual)) continue;
        const Texts texts = texts_of_codes(encoding);
        if (!shared) shared = texts;
        std::erase_if(*shared, [&](const auto& letter) {
            const auto same = texts.find(letter.first);
            return same == texts.end() || same->second != letter.second;
        });
    }
    return shared.value_or(Texts());
}

void read_drawings(PdfFile& file, const PdfDictionary& dictionary, const PdfGlyphNames& names, PdfFont& font) {
    const PdfObject all = file.get(dictionary, "CharProcs"), resources = file.get(dictionary, "Resources");
    if (!all.dictionary()) return;
    if (const auto* own = std::get_if<std::shared_ptr<const PdfDictionary>>(&resources)) font.resources = *own;
    std::map<std::string_view, std::shared_ptr<const std::string>> known;  // codes may share one
    for (const auto& [code, name] : names) {
        if (font.texts.contains(code)) continue;
        const auto [drawing, is_new] = known.try_emplace(name);
        const PdfObject found = is_new ? file.get(*all.dictionary(), name) : PdfObject();
        if (const auto* stream = std::get_if<PdfStream>(&found))
            if (auto content = file.decode(*stream))
                drawing->second = std::make_shared<const std::string>(std::move(*content));
        if (drawing->second) font.drawings[code] = drawing->second;
    }
}
