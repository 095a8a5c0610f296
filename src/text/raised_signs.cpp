#include "text/raised_signs.h"

#include <algorithm>

#include "text/characters.h"

namespace {

struct Sign {
    char32_t plain;
    std::string_view raised, lowered;
};
constexpr Sign signs[] = {
    {'0', "⁰", "₀"}, {'1', "¹", "₁"}, {'2', "²", "₂"},  {'3', "³", "₃"},  {'4', "⁴", "₄"},
    {'5', "⁵", "₅"}, {'6', "⁶", "₆"}, {'7', "⁷", "₇"},  {'8', "⁸", "₈"},  {'9', "⁹", "₉"},
    {'+', "⁺", "₊"}, {'-', "⁻", "₋"}, {U'−', "⁻", "₋"}, {U'–', "⁻", "₋"}, {'=', "⁼", "₌"},
    {'(', "⁽", "₍"}, {')', "⁾", "₎"}, {'n', "ⁿ", "ₙ"},  {'i', "ⁱ", "ᵢ"}};

}  // namespace

std::string in_raised_signs(std::string_view words, BaselinePosition position) {
    if (position == BaselinePosition::normal) return std::string(words);
    std::string all;
    for (std::size_t at = 0; at != words.size();) {
        const std::size_t start = at;
        const char32_t character = next_character(words, at);
        const auto* sign = std::ranges::find(signs, character, &Sign::plain);
        if (sign != std::end(signs))
            all += position == BaselinePosition::superscript ? sign->raised : sign->lowered;
        else if (is_white_space(character) || character == ',')  // as between the numbers of footnotes
            all += words.substr(start, at - start);
        else
            return std::string(words);
    }
    return all;
}
