#include "text/letter_case.h"

#include "text/characters.h"

std::string CaseConverter::operator()(std::string_view piece) {
    if (to_ == LetterCase::upper) return upper_case(piece);
    const std::string small = lower_case(piece);  // as a whole: a sigma looks different at the end of a word
    if (to_ == LetterCase::lower) return small;
    std::string converted;
    for (std::size_t at = 0; at < small.size();) {
        const std::size_t start = at;
        const char32_t character = next_character(small, at);
        const std::string_view letter = std::string_view(small).substr(start, at - start);
        const bool first = starts_ && is_letter(character);
        converted += first ? capital(letter) : letter;
        if (first) starts_ = false;
        if (to_ == LetterCase::title)
            starts_ = is_white_space(character);
        else if (character == '.' || character == '!' || character == '?')
            starts_ = true;
    }
    return converted;
}
