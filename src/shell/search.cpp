#include "shell/search.h"

#include <string>
#include <utility>

#include "text/characters.h"

namespace {

std::string folded(std::string_view text) {
    constexpr std::pair<std::u32string_view, char> accented[] = {
        {U"àáâãäåăą", 'a'}, {U"çćč", 'c'},    {U"ď", 'd'},       {U"èéêëęě", 'e'}, {U"ìíîï", 'i'},
        {U"ĺľł", 'l'},      {U"ñńň", 'n'},    {U"òóôõöøő", 'o'}, {U"ř", 'r'},      {U"śşšș", 's'},
        {U"ţťț", 't'},      {U"ùúûüůű", 'u'}, {U"ýÿ", 'y'},      {U"źżž", 'z'},
    };
    const std::string lower = lower_case(text);
    std::string plain;
    for (std::size_t at = 0; at != lower.size();) {
        const std::size_t start = at;
        const char32_t character = next_character(lower, at);
        char base = 0;
        if (character > 0x7f)
            for (const auto& [letters, letter] : accented)
                if (letters.find(character) != letters.npos) base = letter;
        if (base)
            plain += base;
        else
            plain.append(lower, start, at - start);
    }
    return plain;
}

bool starts_a_word(std::string_view text, std::string_view word) {
    bool inside = false;
    for (std::size_t at = 0; at != text.size();) {
        const std::size_t start = at;
        const bool belongs = is_letter_or_digit(next_character(text, at));
        if (belongs && !inside && text.substr(start).starts_with(word)) return true;
        inside = belongs;
    }
    return false;
}

}  // namespace

std::optional<int> match_score(std::string_view query, std::string_view title, std::string_view rest) {
    const std::string wanted = folded(trim_white_space(query)), name = folded(title), more = folded(rest);
    if (wanted.empty()) return {};
    int score = name.starts_with(wanted) ? 2 : 0;
    for (std::size_t at = 0; at != wanted.size();) {
        const std::size_t start = at;
        std::size_t end = at;
        while (at != wanted.size() && !is_white_space(next_character(wanted, at))) end = at;
        const std::string_view word = std::string_view(wanted).substr(start, end - start);
        if (word.empty()) continue;
        if (starts_a_word(name, word))
            score += 3;
        else if (name.find(word) != name.npos)
            score += 2;
        else if (more.find(word) != more.npos)
            score += 1;
        else
            return {};
    }
    return score;
}
