// How well something fits the words that a person types to find it.
#pragma once

#include <optional>
#include <string_view>

// None where a word is found nowhere. Words count most at the start of the title's words, least in `rest`. Capitals and
// accents make no difference.
std::optional<int> match_score(std::string_view query, std::string_view title, std::string_view rest);
