#include "text/hyphen.h"

#include <unicode/ucnv.h>

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>

#include "base/read_file.h"

namespace {

// A piece of a word with a number for every place between its letters. The highest number that any piece gives to a
// place counts, and a word may be broken where it is odd.
struct Piece {
    std::u16string letters;
    std::string numbers;
};

struct Level {
    std::vector<Piece> pieces;                  // sorted by their letters
    std::size_t min_before = 0, min_after = 0;  // letters between a hyphen and the seam of a compound
};

// The first levels find the words that a compound is made of, the last one hyphenates them.
using Patterns = std::vector<Level>;

// The first line names the encoding of the others.
std::u16string read_text(const char* file) {
    std::string bytes = read_file(file).value_or("");
    std::size_t line_end = std::min(bytes.find('\n'), bytes.size());
    std::string encoding = bytes.substr(0, line_end);
    encoding.erase(encoding.find_last_not_of(" \r\t") + 1);

    UErrorCode error = U_ZERO_ERROR;
    std::unique_ptr<UConverter, void (*)(UConverter*)> converter(ucnv_open(encoding.c_str(), &error), ucnv_close);
    if (U_FAILURE(error) || encoding.empty()) return {};
    std::u16string text(bytes.size(), 0);
    int length = ucnv_toUChars(
        converter.get(), text.data(), text.size(), bytes.data() + line_end, static_cast<int>(bytes.size() - line_end),
        &error);
    text.resize(U_SUCCESS(error) ? length : 0);
    return text;
}

std::size_t number_in(std::u16string_view line) {
    std::size_t number = 0;
    for (char16_t c : line)
        if (c >= '0' && c <= '9') number = number * 10 + (c - '0');
    return number;
}

Patterns read_patterns(const char* file) {
    Patterns levels(1);
    std::u16string text = read_text(file);
    for (std::size_t start = 0; start < text.size();) {
        std::size_t end = std::min(text.find(u'\n', start), text.size());
        std::u16string_view line(text.data() + start, end - start);
        start = end + 1;
        // Behind a slash stands how the spelling changes at the hyphen. Such places are left out below.
        std::size_t slash = line.find(u'/');
        bool changes_spelling = slash != line.npos;
        line = line.substr(0, std::min(slash, line.find_last_not_of(u" \t\r") + 1));
        if (line.empty() || line[0] == '#' || line[0] == '%') continue;

        Level& level = levels.back();
        if (line == u"NEXTLEVEL") {
            levels.emplace_back();
        } else if (line.starts_with(u"COMPOUNDLEFT")) {
            level.min_before = number_in(line);
        } else if (line.starts_with(u"COMPOUNDRIGHT")) {
            level.min_after = number_in(line);
        } else if (line.find(u"HYPHEN") == line.npos) {
            Piece piece{{}, std::string(1, 0)};
            for (char16_t c : line) {
                if (c >= '0' && c <= '9') {
                    piece.numbers.back() = static_cast<char>(c - '0');
                } else {
                    piece.letters += c;
                    piece.numbers += '\0';
                }
            }
            if (changes_spelling)
                for (char& number : piece.numbers) number += number & 1;  // even, and above what it stood for
            level.pieces.push_back(std::move(piece));
        }
    }
    for (Level& level : levels) std::ranges::sort(level.pieces, {}, &Piece::letters);
    return levels;
}

// The highest number that any piece gives to each place, from before the first letter to behind the last.
std::string numbers_for(const Level& level, std::u16string_view word, bool compound) {
    std::u16string text = u'.' + std::u16string(word) + u'.';
    std::string numbers(text.size() + 1, 0);
    std::vector<bool> decided(text.size() + 1);
    for (std::size_t start = 0; start < text.size(); ++start) {
        auto from = level.pieces.begin(), to = level.pieces.end();
        for (std::size_t end = start + 1; end <= text.size(); ++end) {
            // All pieces that go on with the next letter of the word.
            std::size_t length = end - start;
            auto letter = [&](const Piece& piece) -> int {
                return piece.letters.size() < length ? -1 : piece.letters[length - 1];
            };
            auto matching = std::ranges::equal_range(from, to, static_cast<int>(text[end - 1]), {}, letter);
            if (matching.empty()) break;
            from = matching.begin();
            to = matching.end();
            // Pieces of compounds are written so that only the longest one that ends at a letter counts.
            if (compound && decided[end]) continue;
            decided[end] = true;
            if (from->letters.size() != length) continue;
            for (std::size_t i = 0; i <= length; ++i)
                numbers[start + i] = std::max(numbers[start + i], from->numbers[i]);
        }
    }
    return numbers.substr(1, word.size() + 1);
}

std::vector<std::size_t> break_positions(
    const Patterns& levels, std::size_t at, std::u16string_view word, bool seam_before, bool seam_after) {
    const Level& level = levels[at];
    bool compound = at + 1 < levels.size();
    std::string numbers = numbers_for(level, word, compound);
    std::vector<std::size_t> found;
    for (std::size_t i = 1; i < word.size(); ++i)
        if (numbers[i] & 1) found.push_back(i);
    if (!compound) return found;

    if (found.empty()) {
        found = break_positions(levels, at + 1, word, seam_before, seam_after);
        std::erase_if(found, [&](std::size_t i) {
            return (seam_before && i < level.min_before) || (seam_after && word.size() - i < level.min_after);
        });
        return found;
    }
    std::vector<std::size_t> seams = std::exchange(found, {});
    seams.push_back(word.size());
    std::size_t start = 0;
    for (std::size_t end : seams) {
        bool first = start == 0, last = end == word.size();
        for (std::size_t i :
             break_positions(levels, at, word.substr(start, end - start), !first || seam_before, !last || seam_after))
            found.push_back(start + i);
        if (!last) found.push_back(end);
        start = end;
    }
    return found;
}

struct PatternFile {
    std::string_view language;
    const char* file;
    // How many letters the language wants before and after a hyphen.
    std::size_t min_before = 2, min_after = 2;
};
constexpr PatternFile pattern_files[] = {
    {"cs", "hyph_cs_CZ.dic"}, {"nl", "hyph_nl_NL.dic"}, {"en", "hyph_en_US.dic", 2, 3}, {"fr", "hyph_fr.dic"},
    {"de", "hyph_de_DE.dic"}, {"hu", "hyph_hu_HU.dic"}, {"it", "hyph_it_IT.dic"},       {"pl", "hyph_pl_PL.dic"},
    {"sk", "hyph_sk_SK.dic"}, {"es", "hyph_es_ES.dic"},
};

const Patterns& patterns(std::size_t number) {
    static std::array<std::once_flag, std::size(pattern_files)> read;
    static std::array<Patterns, std::size(pattern_files)> all;
    std::call_once(read[number], [&] {
        all[number] = read_patterns((std::string("/usr/share/hyphen/") + pattern_files[number].file).c_str());
    });
    return all[number];
}

bool is_vowel(char32_t c) { return std::u32string_view(U"aeiouyâîă").find(c) != std::u32string_view::npos; }

// Romanian syllables follow rules of their own.
std::vector<std::size_t> romanian_break_positions(std::u32string_view word) {
    // Where each sound starts: "ch" and "gh" are one.
    std::vector<std::size_t> sounds;
    for (std::size_t i = 0; i < word.size(); ++i) {
        sounds.push_back(i);
        if ((word[i] == 'c' || word[i] == 'g') && i + 1 < word.size() && word[i + 1] == 'h') ++i;
    }
    auto vowel = [&](std::size_t sound) { return is_vowel(word[sounds[sound]]); };
    auto one_of = [](std::u32string_view letters, char32_t c) { return letters.find(c) != letters.npos; };

    std::vector<std::size_t> found;
    std::size_t at = 0;
    while (at < sounds.size() && !vowel(at)) ++at;
    while (at < sounds.size()) {
        while (at < sounds.size() && vowel(at)) ++at;
        std::size_t next = at;
        while (next < sounds.size() && !vowel(next)) ++next;
        if (next == sounds.size()) break;

        std::size_t consonants = next - at;
        std::u32string_view letters = word.substr(sounds[at], sounds[next] - sounds[at]);
        std::size_t kept = consonants > 1;  // consonants that stay with the vowel before
        if (letters.size() == 2 && one_of(U"bcdfghptv", letters[0]) && one_of(U"lr", letters[1])) kept = 0;
        for (std::u32string_view close :
             {U"lpt", U"mpt", U"mpț", U"ncș", U"nct", U"ncț", U"ndv", U"rct", U"rtf", U"stm"})
            if (letters == close) kept = 2;
        found.push_back(sounds[at + kept]);
        at = next;
    }
    return found;
}

}  // namespace

std::string primary_language(std::string_view tag) {
    std::string language(tag.substr(0, tag.find_first_of("_-")));
    for (char& c : language)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return language;
}

std::vector<std::size_t> hyphen_break_positions(std::u32string_view word, std::string_view tag) {
    std::string language = primary_language(tag);
    if (language == "ro") return romanian_break_positions(word);
    auto file = std::ranges::find(pattern_files, language, &PatternFile::language);
    if (file == std::end(pattern_files)) return {};

    std::u16string letters;
    for (char32_t c : word) letters += static_cast<char16_t>(c > 0xffff ? 0xfffd : c);
    std::vector<std::size_t> found = break_positions(patterns(file - pattern_files), 0, letters, false, false);
    std::erase_if(found, [&](std::size_t i) { return i < file->min_before || word.size() - i < file->min_after; });
    return found;
}
