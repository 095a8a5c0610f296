// Letters made large or small.
#pragma once

#include <string>
#include <string_view>

enum class LetterCase : unsigned char { upper, lower, title, sentence };

// Converts a text piece by piece: the next one goes on where the last one ended.
class CaseConverter {
public:
    explicit CaseConverter(LetterCase to) : to_(to) {}
    std::string operator()(std::string_view piece);

private:
    LetterCase to_;
    bool starts_ = true;  // the next letter begins a word or a sentence
};
