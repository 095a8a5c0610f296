/*
 * Answers questions about UTF-8 text with the help of ICU: decoding, repair, classes of
 * characters, case, accents and places to cut. Offsets are counted in bytes throughout. The
 * functions that cut text share visit_boundaries, which runs a break iterator kept for each
 * thread, and grapheme_boundaries goes round it for simple text.
 */
#include "text/characters.h"

#include <unicode/normalizer2.h>
#include <unicode/ubrk.h>
#include <unicode/ucasemap.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>

namespace {

// ICU's own description of where to cut. Takes long to load, so each thread keeps it.
template <UBreakIteratorType type>
UBreakIterator* cutter() {
    struct Close {
        void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
    };
    // Stays null if ICU can't open its rules; visit_boundaries then visits nothing.
    thread_local std::unique_ptr<UBreakIterator, Close> iterator = [] {
        UErrorCode error = U_ZERO_ERROR;
        return std::unique_ptr<UBreakIterator, Close>(ubrk_open(type, "en", nullptr, 0, &error));
    }();
    return iterator.get();
}

// Calls visit(offset, status) for every boundary after the text's start.
template <UBreakIteratorType type, class Visit>
void visit_boundaries(std::string_view text, Visit&& visit) {
    UBreakIterator* iterator = cutter<type>();
    UErrorCode error = U_ZERO_ERROR;
    UText bytes = UTEXT_INITIALIZER;
    // Lets ICU read the UTF-8 in place, so that the boundaries come out as byte offsets and not as
    // UTF-16 ones.
    utext_openUTF8(&bytes, text.data(), static_cast<std::int64_t>(text.size()), &error);
    // ICU's functions do nothing once the error is set, so a single test after both calls is
    // enough.
    if (iterator) ubrk_setUText(iterator, &bytes, &error);
    if (iterator && U_SUCCESS(error))
        for (int at = ubrk_next(iterator); at != UBRK_DONE; at = ubrk_next(iterator))
            visit(static_cast<std::size_t>(at), ubrk_getRuleStatus(iterator));
    utext_close(&bytes);
}

// Below U+0300 nothing joins the character before it, but for line ends.
bool is_plain(std::string_view text) {
    // U+0300 is written CC 80, and the bytes that continue a character end at BF, so no byte from
    // CC on means no character from U+0300 on. A carriage return is excluded because it forms one
    // unit with a line feed after it.
    return std::ranges::none_of(text, [](char c) { return static_cast<unsigned char>(c) >= 0xcc || c == '\r'; });
}

}  // namespace

char32_t next_character(std::string_view text, std::size_t& at) {
    char32_t character = 0;
    // Moves `at` behind the character and gives U+FFFD for broken bytes. `at` must be less than
    // the text's size.
    U8_NEXT_OR_FFFD(text.data(), at, text.size(), character);
    return character;
}

// Replaces broken bytes without changing the length, so that offsets into the given text fit the
// result as well.
std::string valid_text(std::string_view text) {
    std::string valid(text);
    for (std::size_t at = 0; at < text.size();) {
        std::size_t start = at;
        UChar32 character = 0;
        U8_NEXT(text.data(), at, text.size(), character);
        if (character >= 0) continue;
        auto is_rest = [&](std::size_t i) { return i < text.size() && !starts_character(text[i]); };
        // ED followed by two continuation bytes is refused only for surrogates. Those three bytes
        // become U+FFFD, which takes three bytes too; other broken bytes become one question mark
        // each.
        if (text[start] == '\xed' && is_rest(start + 1) && is_rest(start + 2)) {  // half a surrogate pair
            valid.replace(start, 3, "\ufffd");
            at = start + 3;
        } else {
            std::fill(valid.begin() + start, valid.begin() + at, '?');
        }
    }
    return valid;
}

bool is_white_space(char32_t character) { return u_isUWhiteSpace(character); }
bool is_letter(char32_t character) { return u_isUAlphabetic(character); }
bool is_letter_or_digit(char32_t character) {
    // The mask covers all numbers of Unicode, so Roman numeral characters and fractions such as ½
    // count too.
    return is_letter(character) || (U_GET_GC_MASK(character) & U_GC_N_MASK) != 0;
}

std::string_view trim_white_space(std::string_view text) {
    // These start values leave start behind end when there is nothing but white space, which gives
    // an empty view. For " a b " they become 1 and 4, so the space inside stays.
    std::size_t start = text.size(), end = 0;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t before = at;
        if (is_white_space(next_character(text, at))) continue;
        start = std::min(start, before);
        end = at;
    }
    return start < end ? text.substr(start, end - start) : std::string_view();
}

static const UCaseMap* case_rules(const char* language) {
    UErrorCode error = U_ZERO_ERROR;
    return ucasemap_open(language, 0, &error);
}
static std::string changed_case(std::string_view text, decltype(&ucasemap_utf8ToLower) change, bool is_greek = false) {
    // Opened at the first call and kept until the program ends, as all later calls share them.
    static const UCaseMap *const usual = case_rules(""), *const greek = case_rules("el");
    const UCaseMap* const rules = is_greek ? greek : usual;  // the Greek ones are the usual ones for all others
    std::string changed(text.size() * 3, '\0');              // no character grows more
    UErrorCode error = U_ZERO_ERROR;
    int length = change(rules, changed.data(), changed.size(), text.data(), text.size(), &error);
    // Cuts the spare room off; if ICU fails, the result is empty.
    changed.resize(U_SUCCESS(error) ? length : 0);
    return changed;
}
std::string lower_case(std::string_view text) { return changed_case(text, ucasemap_utf8ToLower); }
std::string upper_case(std::string_view text) { return changed_case(text, ucasemap_utf8ToUpper, true); }
// Without the Greek rules, which drop accents in words of capitals: upper_case makes Α of ά, while
// a single capital keeps its accent as Ά.
std::string capital(std::string_view letter) { return changed_case(letter, ucasemap_utf8ToUpper); }

std::string with_accents(std::string_view text, Accents form) {
    UErrorCode error = U_ZERO_ERROR;
    // Both instances belong to ICU and must not be deleted.
    const icu::Normalizer2* const rules =
        form == Accents::joined ? icu::Normalizer2::getNFCInstance(error) : icu::Normalizer2::getNFDInstance(error);
    std::string changed;
    icu::StringByteSink<std::string> sink(&changed);
    if (rules) rules->normalizeUTF8(0, {text.data(), static_cast<int>(text.size())}, sink, nullptr, error);
    // Text that can't be normalized comes back as it was, not half done.
    return U_SUCCESS(error) ? changed : std::string(text);
}

std::vector<std::size_t> grapheme_boundaries(std::string_view text) {
    // Starts with 0 and ends with the text's size: "aé" has three bytes and gives 0, 1, 3. An
    // empty text gives 0 alone.
    std::vector<std::size_t> found{0};
    found.reserve(text.size() + 1);
    if (is_plain(text)) {
        for (std::size_t at = 1; at <= text.size(); ++at)
            if (at == text.size() || starts_character(text[at])) found.push_back(at);
    } else {
        visit_boundaries<UBRK_CHARACTER>(text, [&](std::size_t at, int) { found.push_back(at); });
    }
    return found;
}

// Unlike grapheme_boundaries this has no 0 at the start, and an empty text gives an empty list.
std::vector<std::size_t> line_boundaries(std::string_view text) {
    std::vector<std::size_t> found;
    visit_boundaries<UBRK_LINE>(text, [&](std::size_t at, int) { found.push_back(at); });
    return found;
}

std::vector<TextRange> words(std::string_view text) {
    std::vector<TextRange> found;
    std::size_t start = 0;
    visit_boundaries<UBRK_WORD>(text, [&](std::size_t at, int status) {
        // Spaces and punctuation lie between boundaries too, with a status below this limit. They
        // are left out, but start moves past them: "hi, you" gives 0 to 2 and 4 to 7.
        if (status >= UBRK_WORD_NONE_LIMIT) found.push_back({start, at});
        start = at;
    });
    return found;
}
