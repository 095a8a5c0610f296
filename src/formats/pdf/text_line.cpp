#include "formats/pdf/text_line.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "formats/pdf/encoding.h"
#include "text/characters.h"

static constexpr std::pair<std::string_view, char32_t> accents[] = {
    {"`", 0x300}, {"´", 0x301}, {"ˆ", 0x302}, {"˜", 0x303}, {"¯", 0x304}, {"˘", 0x306},
    {"˙", 0x307}, {"¨", 0x308}, {"˚", 0x30a}, {"˝", 0x30b}, {"ˇ", 0x30c}, {"¸", 0x327}};

std::string_view accent_alone(std::string_view mark) {
    std::size_t at = 0;
    const char32_t character = mark.empty() ? 0 : next_character(mark, at);
    const auto* found = std::ranges::find(accents, character, &std::pair<std::string_view, char32_t>::second);
    return at == mark.size() && found != std::end(accents) ? found->first : "";
}

// None where few fonts have such a letter.
static std::string accented(char32_t letter, std::string_view accent) {
    const auto* found = std::ranges::find(accents, accent, &std::pair<std::string_view, char32_t>::first);
    if (found == std::end(accents)) return {};
    if (letter == U'ı') letter = U'i';
    if (letter == U'ȷ') letter = U'j';
    UErrorCode error = U_ZERO_ERROR;
    const UChar32 both = unorm2_composePair(unorm2_getNFCInstance(&error), UChar32(letter), UChar32(found->second));
    constexpr UChar32 last = 0x17f;  // of those that European languages use
    return both > 0 && both <= last ? utf8(static_cast<char32_t>(both)) : std::string();
}

bool PdfTextLine::looks_like(const PdfTextLine& other) const {
    // Some programs make single letters a little wider to fill a line.
    constexpr double unseen_stretch = 0.05, unseen = 1e-3;
    const double own = em(), theirs = other.em();
    const Point along = Point{place.a, place.b} * own - Point{other.place.a, other.place.b} * theirs;
    const Point up = Point{place.c, place.d} * own - Point{other.place.c, other.place.d} * theirs;
    const bool same_clip = clip == other.clip || (clip && other.clip && *clip == *other.clip);  // not the next cell's
    return same_clip && font == other.font && color == other.color && line_color == other.line_color &&
           pattern == other.pattern && mode == other.mode && length(along) < unseen_stretch * own &&
           length(up) < unseen * own;
}

bool PdfTextLine::is_followed_by(Point start) const {
    const Point at = inverse(place).value_or(Transform()) * start;
    const auto is_near = [&](double x) { return at.x - x >= -most_overlap * em() && at.x - x < widest_space * em(); };
    // What many spaces keep apart stays so, as the prices of a list.
    const bool is_apart = at.x - letters.back().to > widest_spaces * em();
    // The room behind its last letter may be taken back.
    return std::abs(at.y) < 0.2 * em() && !is_apart && (is_near(end) || is_near(letters.back().to));
}

void PdfWords::add(std::string_view more, double width, double room_behind) {
    text += more;
    letters.push_back({text.size(), length, length + width});
    length += width + room_behind;
}

std::string_view PdfWords::last_letter() const {
    return std::string_view(text).substr(letters.size() > 1 ? letters[letters.size() - 2].end : 0);
}

bool PdfWords::is_accent() const {
    for (std::size_t at = 0; at != text.size();) {
        const char32_t character = next_character(text, at);
        if (character < 0x300 || character > 0x333) return false;
    }
    return !text.empty() && letters.back().to == 0;
}

void PdfTextLine::append(const PdfTextLine& piece, std::string_view words, std::string& written) {
    const double from = (inverse(place).value_or(Transform()) * (piece.place * Point())).x;
    const bool space = from - end > widest_kerning * em() || space_pending;
    if (space && !written.ends_with(' ') && !words.starts_with(' ')) {
        written += ' ';
        letters.push_back({.end = written.size(), .from = end, .to = from, .is_only_gap = !space_pending});
    }
    has_spaces |= space_pending;
    is_in_pieces |= piece.letters.size() > 1;
    const double stretch = std::hypot(piece.place.a, piece.place.b) / std::hypot(place.a, place.b);
    for (const PdfLetter& letter : piece.letters)
        letters.push_back({written.size() + letter.end, from + letter.from * stretch, from + letter.to * stretch,
                           letter.is_in_formula});
    written += words;
    end = from + piece.end * stretch;
    space_pending = is_accented = false;
}

bool PdfTextLine::take_accent(const PdfTextLine& accent, std::string_view words, std::string& written) {
    // Lines that run to the right have their accents in the order of the page, like their letters.
    if (!runs_left && letters.size() != 1) return false;
    for (std::size_t at = 0; at != words.size();) {
        const char32_t character = next_character(words, at);
        if (character < 0x591 || character > 0x6ed || u_getCombiningClass(character) == 0) return false;
    }
    const PdfLetter& last = letters.front();
    const Point at = inverse(place).value_or(Transform()) * (accent.place * Point());
    const double reach = runs_left ? em() : 0;
    if (at.x < last.from - reach || at.x > last.to + reach || std::abs(at.y) > em()) return false;
    written.insert(last.end, words);
    for (PdfLetter& letter : letters) letter.end += words.size();
    return true;
}

bool PdfTextLine::take_european_accent(const PdfTextLine& accent, std::string_view words, std::string& written) {
    constexpr double farthest = 0.3;  // from a narrow letter; those of the next one are farther
    PdfLetter& last = letters.back();
    const Point at = inverse(place).value_or(Transform()) * (accent.place * Point());
    const bool is_beside = at.x < last.from || at.x > last.to + farthest * em() || std::abs(at.y) > 0.5 * em();
    if (is_beside || written.ends_with(' ')) return false;
    written += words;
    last.end = written.size();
    end = std::max(end, last.to);
    is_accented = true;
    return true;
}

bool PdfTextLine::take_accented_letter(PdfTextLine piece, std::string words, std::string& written) {
    const double farthest = 0.35 * em();
    const Point at = inverse(place).value_or(Transform()) * (piece.place * Point());
    const PdfLetter accent = letters.back();
    const bool is_below = at.x > accent.from - farthest && at.x < (accent.from + accent.to) / 2;
    if (!is_below || std::abs(at.y) > farthest) return false;
    const std::size_t start = letters.size() > 1 ? letters[letters.size() - 2].end : 0;
    std::size_t length = 0;
    const std::string letter = accented(next_character(words, length), std::string_view(written).substr(start));
    if (letter.empty()) return false;
    words.replace(0, length, letter);
    for (PdfLetter& each : piece.letters) each.end += letter.size() - length;
    written.resize(start);
    letters.pop_back();
    if (letters.empty()) {
        piece.node = node;
        *this = std::move(piece);
        written = std::move(words);
    } else {
        end = accent.from;
        append(piece, words, written);
    }
    return true;
}

void PdfTextLine::part_words(std::string& written) {
    constexpr double narrowest_space = 0.18;
    constexpr std::ptrdiff_t few = 3;  // letters that are as far apart may each be a word, as digits in columns are
    const auto is_space = [&](const PdfLetter& letter) { return letter.end != 0 && written[letter.end - 1] == ' '; };
    const auto room_before = [&](auto letter) {
        return letter == letters.begin() || letter == letters.end() ? 0 : letter->from - std::prev(letter)->to;
    };
    std::string parted;
    std::vector<PdfLetter> all;
    std::size_t start = 0;
    const auto add = [&](PdfLetter letter) {
        parted += std::string_view(written).substr(start, letter.end - start);
        start = std::exchange(letter.end, parted.size());
        all.push_back(letter);
    };
    for (auto word = letters.begin(); word != letters.end();) {
        const auto end = std::find_if(word, letters.end(), is_space);
        const bool is_alone = word == letters.begin() && end == letters.end();
        double apart = std::numeric_limits<double>::max();
        for (auto letter = word; letter != end; ++letter)
            if (letter != word) apart = std::min(apart, room_before(letter));
        // Letters of a word that are set apart are so from the space beside it, too.
        if (end - word <= few && !is_alone) apart = std::min(apart, std::max(room_before(word), room_before(end)));
        for (auto letter = word; letter != end; ++letter) {
            const double room = letter == word ? 0 : room_before(letter);
            if (room > narrowest_space * em() && room - apart > widest_kerning * em()) {
                parted += ' ';
                all.push_back({parted.size(), std::prev(letter)->to, letter->from});
            }
            add(*letter);
        }
        word = end;
        if (word != letters.end()) add(*word++);
    }
    letters = std::move(all);
    written = std::move(parted);
}

void PdfTextLine::close_words(std::string& written) {
    if (is_in_pieces) return;
    // Such letters come one by one. Where the file writes no space, it is a single word if all gaps are alike. Where it
    // does, the gaps of words differ by their kerning. A wider one holds a sign that was drawn, as the µ of "(µm)".
    double least = widest_space * em(), most = 0, before = letters[0].to;
    bool begins_word = false;
    for (const PdfLetter& letter : std::span(letters).subspan(1)) {
        if (letter.is_only_gap) continue;
        const bool is_space = std::string_view(written).substr(0, letter.end).ends_with(' ');
        if (!is_space && !begins_word) {
            least = std::min(least, letter.from - before);
            most = std::max(most, letter.from - before);
        }
        begins_word = is_space;
        before = letter.to;
    }
    constexpr double most_kerning = 0.25;
    constexpr std::size_t three_letters = 5;  // with their gaps
    const bool are_words =
        has_spaces ? most - least < most_kerning * em() : letters.size() >= three_letters && most <= 1.5 * least;
    if (!are_words) return;
    std::string closed;
    std::size_t start = 0;
    for (PdfLetter& letter : letters) {
        const std::size_t from = std::exchange(start, letter.end);
        if (!letter.is_only_gap) closed += written.substr(from, letter.end - from);
        letter.end = closed.size();
    }
    std::erase_if(letters, &PdfLetter::is_only_gap);
    written = std::move(closed);
}
